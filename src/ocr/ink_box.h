#pragma once

#include <vector>

#include "base/image.h"
#include "word.h"

namespace orvan::ocr {

// Tesseract's boxes may end within a letter, or reach as far as the lines of a table. Gives each
// word of a level line the box of its own ink: whole letters with their accents, and nothing else.
void fit_boxes_to_ink(const Image& picture, std::vector<Word>& words);

}  // namespace orvan::ocr
