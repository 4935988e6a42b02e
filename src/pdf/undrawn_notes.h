#pragma once

#include "pdfium_document.h"

namespace orvan::pdf {

// Comments may leave their look to viewers, and PDFium shows nothing then of some kinds, such as
// texts and lines. Puts them on the page much as others draw them: who signs or sends it is to see
// what those will read. For copies of the process, as the page keeps them.
void draw_undrawn_notes(const PdfiumDocument& document, FPDF_PAGE page);

}  // namespace orvan::pdf
