#pragma once

#include "base/geometry.h"
#include "word.h"

namespace orvan::ocr {

// Places on a page are told in points from the lower left corner of the page as people see it: its
// visible box, turned.

// The picture of a page that was recognised: drawn, and then turned upright.
struct PictureFrame {
    double scale = 1;     // pixels to the point
    Size page;            // points
    int orientation = 0;  // degrees clockwise that the drawn picture was turned: 0, 90, 180 or 270
    double width = 0;     // of the turned picture
    double height = 0;
};

// From the turned picture back to the picture as it was drawn.
Matrix to_drawn_picture(const PictureFrame& frame);

// The upright box around the transformed one.
PixelBox bounds(const Matrix& matrix, const PixelBox& box);

Matrix to_page(const PictureFrame& frame);

struct WordPlace {
    Point origin;      // where its baseline begins
    Point direction;   // of the baseline; of length 1
    double width = 0;  // along the baseline
    double size = 0;   // of its line, from the top of tall letters to the bottom of deep ones
};

// By how much a height above the baseline is too large or small for a line of this size, otherwise
// 0. Where in the line a word's ink is cannot be told from its letters: a dash, a speck or a stroke
// may have been read as any of them.
double height_outside_line(double height, double size);

WordPlace place_word(const PictureFrame& frame, const Word& word);

}  // namespace orvan::ocr
