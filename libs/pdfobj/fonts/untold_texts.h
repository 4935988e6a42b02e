#pragma once

#include "../document.h"

namespace orvan::pdfobj {

// Fonts of which PDFium reads letters otherwise than their encodings say: symbol fonts with the
// letters of Windows, and ligatures that are named after their parts ("f_f"). Writes into these
// what their letters stand for. False when the document has none.
bool tell_texts_of_fonts(const Document& document);

}  // namespace orvan::pdfobj
