#pragma once

#include "pdfobj/document.h"

namespace orvan::ocr {

// Takes all text out of a page that shows none but stamps, which stay: what an earlier recognition
// has left, by whatever program. Some write it into a form of its own.
void remove_invisible_text(const pdfobj::Document& document, QPDFObjectHandle page);

}  // namespace orvan::ocr
