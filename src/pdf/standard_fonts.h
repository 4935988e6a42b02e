#pragma once

#include "pdfium_document.h"
#include "pdfobj/fonts/font_codes.h"

namespace orvan::pdf {

// How wide letters are in the fonts that every viewer brings along, such as Helvetica: documents
// need not tell. In ems; half an em for a font that is none of these. For as long as the document
// is open, and on the engine thread only.
pdfobj::StandardWidth standard_widths(const PdfiumDocument& document);

}  // namespace orvan::pdf
