#pragma once

#include <vector>

#include "finding.h"
#include "pdf/pdfium_document.h"
#include "pdfobj/page_painting.h"

namespace orvan::redact {

// What the document carries besides that which its pages show: a finding for each category, in
// their order, though up to four for hidden text. What can't be read has nothing to tell. The
// document is a copy of the caller's own: annotations in it become objects.
std::vector<HiddenDataFinding> inspect_hidden_data(const pdf::PdfiumDocument& shown,
                                                   const pdfobj::Document& document,
                                                   pdfobj::FontTable& fonts);

}  // namespace orvan::redact
