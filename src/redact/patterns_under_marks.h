#pragma once

#include <optional>

#include "pdfobj/document.h"
#include "text_cut.h"

namespace orvan::redact {

// Where a shading that can hold a whole picture paints, in its own space. None for colours that
// flow into each other, which tell nothing.
std::optional<Rect> picture_in(QPDFObjectHandle shading);

// A pattern repeats one drawing. Answers where the marks meet that drawing, moved to the place that
// it would have without being repeated. Nothing when it stays to be seen elsewhere: `painted` are
// the areas that are filled with it, on the page, as are the marks. `matrix` leads to the page.
Boxes marks_in_pattern(QPDFObjectHandle pattern, const Matrix& matrix, const Boxes& painted,
                       const Boxes& marks);

}  // namespace orvan::redact
