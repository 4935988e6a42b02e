#pragma once

#include <vector>

#include "base/image.h"
#include "word.h"

namespace orvan::ocr {

// Tesseract takes white words on a dark ground, as in the last row of a table, for a photograph,
// and reads only some of them. So photographs are looked at once more, each piece of text for
// itself.

// What stands on the photographs of a grey picture, dark on a blank page, whatever colours they
// have.
Image only_photographs(const Image& picture, const std::vector<PixelBox>& photographs,
                       double pixels_per_inch);

// Adds the words that were found on that picture only, in the reading order of their rows.
void add_words_of_photographs(std::vector<Word>& words, const std::vector<PixelBox>& photographs,
                              const Image& ink, const std::vector<Word>& found);

}  // namespace orvan::ocr
