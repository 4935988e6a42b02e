#pragma once

#include <cstddef>

#include "font_programs.h"
#include "page_text_layout.h"
#include "pdf/pdfium_document.h"

namespace orvan::pdf {

// Reads one page's text anew and changes nothing. Throws AppError. Whoever may wait for a copy of
// the process uses read_page_text() instead.
PageTextLayout inspect_page_text(const PdfiumDocument& document, std::size_t page);

// The same, with the fonts that it meets.
PageTextLayout inspect_page_text(const PdfiumDocument& document, std::size_t page,
                                 FontPrograms& fonts);

}  // namespace orvan::pdf
