#pragma once

#include "../document.h"

namespace orvan::pdfobj {

// Whether it marks words in a colour that hides nothing.
bool is_marker(QPDFObjectHandle annotation);

// Whether all readers go by its look or, where it has none, draw the same sign or marker: some do
// not look at the looks of all kinds.
bool has_usual_look(QPDFObjectHandle annotation);

}  // namespace orvan::pdfobj
