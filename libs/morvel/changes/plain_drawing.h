#pragma once

#include "pdfobj/document.h"

namespace morvel {

// Whether a form's content holds nothing but well-formed, common operations, which all viewers
// draw alike. What one of them cannot read, it leaves out, and others may draw it all the same.
bool is_plain_drawing(QPDFObjectHandle form);

}  // namespace morvel
