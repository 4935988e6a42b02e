/*
 * Measures a painted text from its matrices: which way its letters run, and where it lies on a
 * page that is turned for reading.
 */
#include "text_extent.h"

#include <algorithm>
#include <cmath>

namespace orvan::edit {

Matrix type_matrix(const pdfobj::PaintedText& text) {
    const pdfobj::GraphicsState& state = *text.state;
    // A negative size turns both axes; a negative scale as well turns `along` back to 1.
    const double up = state.font_size < 0 ? -1 : 1;
    const double along = state.scale < 0 ? -up : up;
    return Matrix{along, 0, 0, up, 0, 0}.then(text.matrix).then(state.matrix);
}

TextExtent measure_text(const pdfobj::PaintedText& text, const Matrix& from_page) {
    const Matrix m = text.matrix.then(text.state->matrix).then(from_page);
    const Point begin = m.apply({0, text.state->rise});
    const Point end = m.apply({text.advance, text.state->rise});
    const double width = std::hypot(m.a, m.b);
    // Area by width, so slanted letters do not seem taller: {12, 0, 4, 12} gives 144 / 12 = 12.
    const double height = width > 0 ? std::abs(m.a * m.d - m.b * m.c) / width : 0;
    const bool runs_back = text.state->font_size * text.state->scale < 0;
    return {.start = std::min(begin.x, end.x),
            .end = std::max(begin.x, end.x),
            .baseline = begin.y,
            .size = std::abs(text.state->font_size) * height,
            .unit = runs_back ? -width : width,
            .runs_along = std::abs(m.b) < 0.01 * width};
}

}  // namespace orvan::edit
