#pragma once

#include <functional>
#include <qpdf/QPDFObjectHandle.hh>
#include <unordered_set>

#include "base/geometry.h"

namespace orvan::edit {

// Moves links, comments and form fields of a page along with what they belong to. `shift_of` tells
// by how much, for a place on the page. Those in `left_out` stay: numbers in the page's list.
void move_annotations(QPDFObjectHandle page, const std::unordered_set<int>& left_out,
                      const std::function<Point(const Rect&)>& shift_of);

}  // namespace orvan::edit
