#pragma once

#include <qpdf/QPDFObjectHandle.hh>
#include <vector>

#include "base/geometry.h"

namespace orvan::edit {

// The upright rectangles around an annotation's quadrilaterals, one for each line of marked words.
// Empty when it has none.
std::vector<Rect> quads_of(QPDFObjectHandle annotation);

// The annotation's rectangle, and the quadrilaterals themselves where it is to have some.
void set_area(QPDFObjectHandle annotation, const std::vector<Rect>& quads, bool with_quads);

}  // namespace orvan::edit
