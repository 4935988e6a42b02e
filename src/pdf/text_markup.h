#pragma once

#include <optional>
#include <vector>

#include "base/geometry.h"
#include "pdfobj/appearances/shown.h"

namespace orvan::pdf {

// The words that a highlight or an underline marks, on the page. None when its look
// paints anything but a bar from one end of them to the other, through which they can be read, or
// when viewers might: then it can say anything, as every drawing can. Without a look, viewers draw
// the bars themselves.
std::vector<Rect> words_under_bars(QPDFObjectHandle annotation,
                                   const std::optional<pdfobj::ShownAppearance>& look);

}  // namespace orvan::pdf
