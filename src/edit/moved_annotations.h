#pragma once

#include <functional>
#include <qpdf/QPDFObjectHandle.hh>

#include "base/geometry.h"

namespace orvan::edit {

// Moves links, comments and form fields of a page along with what they belong to. `shift_of` tells
// by how much, for a place on the page.
void move_annotations(QPDFObjectHandle page, const std::function<Point(const Rect&)>& shift_of);

}  // namespace orvan::edit
