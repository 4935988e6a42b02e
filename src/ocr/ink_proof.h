#pragma once

#include <vector>

#include "base/image.h"
#include "typesetting.h"

namespace orvan::ocr {

// Whether each word says what stands on the picture, however sure the recognition was. They are
// drawn as they would stand there: no other letter may explain the ink better, and neither may ink
// be left over nor be missing. Letters look as their like do elsewhere on the page, and as in the
// typeface until that is known.
void prove_words(const Image& picture, std::vector<SeenWord>& words);

}  // namespace orvan::ocr
