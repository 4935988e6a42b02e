#pragma once

#include "document.h"

namespace orvan::pdfobj {

// Whether two objects, maybe of two documents, say the same: references lead to the same numbers,
// and streams hold the same data.
bool is_same_object(QPDFObjectHandle first, QPDFObjectHandle second);

}  // namespace orvan::pdfobj
