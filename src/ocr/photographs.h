#pragma once

#include <vector>

#include "base/image.h"
#include "word.h"

namespace orvan::ocr {

// Tesseract takes white words on a dark ground, as in the last row of a table, for a photograph,
// and reads only some of them. Draws what stands on the photographs of a grey picture dark on
// white, whatever colours it has.
void draw_words_dark(Image& picture, const std::vector<PixelBox>& photographs);

}  // namespace orvan::ocr
