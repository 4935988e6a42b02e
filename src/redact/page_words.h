#pragma once

#include "compared_words.h"
#include "marked_page.h"
#include "pdf/pdfium_document.h"

namespace orvan::redact {

// Words with a letter under a mark, visible or not. As another reader of the file sees it: PDFium,
// which has no part in taking them away.
Words words_under_marks(const pdf::PdfiumDocument& document, const MarkedPage& page);

// Where any sign at all can be read there: the middle of each, so that its neighbours are left out.
// All marks when the page can't be read.
Boxes letters_under_marks(const pdf::PdfiumDocument& document, const MarkedPage& page);

// Which of these words stand on the pages.
Words words_on_pages(const pdf::PdfiumDocument& document, Words wanted);

}  // namespace orvan::redact
