#pragma once

#include "pdfobj/document.h"

namespace orvan::ocr {

// Gives the page's only picture fewer pixels when it has clearly more than `dpi` to the inch, and
// when that makes it smaller. Pictures of black and white only and such with masks stay.
void shrink_scan(const pdfobj::Document& document, QPDFObjectHandle page, float dpi);

}  // namespace orvan::ocr
