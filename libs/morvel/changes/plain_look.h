#pragma once

#include "pdfobj/raw_object.h"

namespace morvel {

// Whether all readers draw the look or the annotation, if it is one, at the same place. With more
// or fewer numbers than it needs, a box is where each reader thinks it is. A look for the pressed
// button alone is drawn by some as the usual one.
bool has_plain_look(const orvan::pdfobj::Document& document, const orvan::pdfobj::RawValue& value);

}  // namespace morvel
