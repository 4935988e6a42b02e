#pragma once

#include "pdf/pdfium_document.h"
#include "pdfobj/appearances/shown.h"
#include "pdfobj/document.h"

namespace orvan::redact {

// Typed words, stamps and watermarks show what the page could show itself. Notes, links and fields
// do something, and go or stay as a whole.
bool is_mere_drawing(QPDFObjectHandle annotation);

// A new page like the annotation's own that draws nothing but what the annotation shows: that is a
// program like any page's content, and is read and cut like one.
QPDFObjectHandle stage_of(const pdfobj::Document& document, QPDFObjectHandle page,
                          const pdfobj::ShownAppearance& shown);

// A document of nothing but these stages. The one that they were made for is of no use any more.
pdf::PdfiumDocument load_stages(const pdfobj::Document& document,
                                const std::vector<QPDFObjectHandle>& stages);
// The same with all that annotations of the document draw; none when they draw nothing.
std::optional<pdf::PdfiumDocument> drawings_of_annotations(const pdfobj::Document& document);

}  // namespace orvan::redact
