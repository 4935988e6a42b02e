#pragma once

#include <functional>
#include <qpdf/QPDFObjectHandle.hh>
#include <unordered_set>

#include "base/geometry.h"

namespace orvan::edit {

// By how much an annotation moves that stands in this place.
using ShiftOfAnnotation = std::function<Point(QPDFObjectHandle annotation, const Rect& place)>;

// Moves links, comments and form fields of a page along with what they belong to. Those in
// `left_out` stay: numbers in the page's list.
void move_annotations(QPDFObjectHandle page, const std::unordered_set<int>& left_out,
                      const ShiftOfAnnotation& shift_of);

// Whether people fill in a form there. `place` is told with the page turned by `turn`.
bool has_field_in(QPDFObjectHandle page, const Rect& place, const Matrix& turn);

}  // namespace orvan::edit
