#pragma once

#include <vector>

#include "base/image.h"
#include "word.h"

namespace orvan::ocr {

// What is written on a page is one picture, which words are read from and proven by.

// Takes the lines of tables out of a grey picture on white paper, since Tesseract loses the cells
// between them.
void remove_lines(Image& grey, double pixels_per_inch);

// Tesseract's boxes may end within a letter, and it leaves out single digits and whole cells. Gives
// each word of a level line the box of its own ink: whole letters with their accents. What else
// looks as if it had been written is returned, each word as one box.
std::vector<PixelBox> share_ink(const Image& writing, std::vector<Word>& words);

}  // namespace orvan::ocr
