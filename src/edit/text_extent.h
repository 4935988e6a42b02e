#pragma once

#include "pdfobj/page_painting.h"

namespace orvan::edit {

// Where a text begins and ends on a page that is turned by `from_page`.
struct TextExtent {
    double start = 0;
    double end = 0;
    double baseline = 0;
    double size = 0;
    double unit = 1;
    bool runs_along = true;  // false when it runs another way
};
TextExtent measure_text(const pdfobj::PaintedText& text, const Matrix& from_page);

}  // namespace orvan::edit
