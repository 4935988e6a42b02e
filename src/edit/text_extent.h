#pragma once

#include "pdfobj/page_painting.h"

namespace orvan::edit {

// The way that a text's letters run on the page. Negative sizes of type and widths turn them round.
Matrix type_matrix(const pdfobj::PaintedText& text);

// Where a text begins and ends on a page that is turned by `from_page`.
struct TextExtent {
    double start = 0;
    double end = 0;
    double baseline = 0;
    double size = 0;
    double unit = 1;  // for a unit of text space; negative where that runs against the letters
    bool runs_along = true;  // false when it runs another way
};
TextExtent measure_text(const pdfobj::PaintedText& text, const Matrix& from_page);

}  // namespace orvan::edit
