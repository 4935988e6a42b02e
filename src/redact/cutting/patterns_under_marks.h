#pragma once

#include <optional>

#include "base/boxes.h"
#include "pdfobj/document.h"

namespace orvan::redact {

// Where a shading paints on the page, if it has details of a picture under the marks. Colours that
// flow into each other there tell nothing. `matrix` leads to the page.
std::optional<Rect> picture_in(QPDFObjectHandle shading, const Matrix& matrix, const Boxes& marks);

// A pattern repeats one drawing. Answers where the marks meet that drawing, moved to the place that
// it would have without being repeated. Nothing when it stays to be seen elsewhere: `painted` are
// the areas that are filled with it, on the page, as are the marks. `matrix` leads to the page.
Boxes marks_in_pattern(QPDFObjectHandle pattern, const Matrix& matrix, const Boxes& painted,
                       const Boxes& marks);

}  // namespace orvan::redact
