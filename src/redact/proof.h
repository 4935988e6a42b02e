#pragma once

#include "marked_annotations.h"
#include "pdf/pdfium_document.h"
#include "pdfobj/structure/object_set.h"

namespace orvan::redact {

// Whether a letter, visible or not, can still be read under the marks of a page. As another reader
// of the file sees it: PDFium, which had no part in taking them away.
bool has_text_under_marks(const pdf::PdfiumDocument& document, const MarkedPage& page);

// Throws AppError when an image or form that was taken from under a mark is still in the file.
void require_gone(const pdfobj::Document& document, const pdfobj::ObjectSet& taken,
                  const std::vector<MarkedPage>& pages);

}  // namespace orvan::redact
