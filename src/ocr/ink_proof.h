#pragma once

#include <vector>

#include "base/image.h"
#include "word.h"
#include "word_colours.h"

namespace orvan::ocr {

struct SeenWord {
    Word word;
    WordColours colours;
    bool is_bold = false;
};

// Whether each word says what stands on the picture, however sure the recognition was: none of its
// letters may look more like another one, and no ink may be left over. Letters are held against
// those of the same name that stand elsewhere on the page, and where there are none, against drawn
// ones.
std::vector<bool> find_proven(const Image& picture, const std::vector<SeenWord>& words);

}  // namespace orvan::ocr
