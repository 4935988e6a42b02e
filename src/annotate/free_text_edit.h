#pragma once

#include <string>

#include "pdfobj/document.h"

namespace orvan::annotate {

// Draws a text box anew with other words, in its old size and colours. The box grows downwards when
// it is too small for them.
void redraw_free_text(const pdfobj::Document& document, QPDFObjectHandle page,
                      QPDFObjectHandle annotation, const std::string& text);

}  // namespace orvan::annotate
