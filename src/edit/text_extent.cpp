#include "text_extent.h"

#include <algorithm>
#include <cmath>

namespace orvan::edit {

TextExtent measure_text(const pdfobj::PaintedText& text, const Matrix& from_page) {
    const Matrix m = text.matrix.then(text.state->matrix).then(from_page);
    const Point begin = m.apply({0, text.state->rise});
    const Point end = m.apply({text.advance, text.state->rise});
    const double unit = std::hypot(m.a, m.b);
    const double height = unit > 0 ? std::abs(m.a * m.d - m.b * m.c) / unit : 0;
    return {.start = std::min(begin.x, end.x),
            .end = std::max(begin.x, end.x),
            .baseline = begin.y,
            .size = std::abs(text.state->font_size) * height,
            .unit = unit,
            .runs_along = std::abs(m.b) < 0.01 * unit};
}

}  // namespace orvan::edit
