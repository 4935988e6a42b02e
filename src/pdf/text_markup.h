#pragma once

#include <optional>

#include "base/geometry.h"
#include "pdfobj/appearances/shown.h"

namespace orvan::pdf {

// Whether it only highlights or underlines words: its look paints nothing but a bar from one end of
// them to the other, through which they can be read, and so do all viewers. Without a look, they
// draw the bars themselves.
bool marks_words(QPDFObjectHandle annotation, const std::optional<pdfobj::ShownAppearance>& look);

}  // namespace orvan::pdf
