#pragma once

#include <vector>

#include "header_footer_manifest.h"
#include "pdfobj/page_painting.h"

namespace orvan::stamp_content {

// Takes the texts of these entries off all pages, whatever other tools have made of them since.
// Throws PdfError when a page cannot be changed without harm to the rest of it.
void remove_header_footer_texts(const pdfobj::Document& document, pdfobj::FontTable& fonts,
                                const std::vector<HeaderFooterEntry>& entries);

// Earlier versions put no marks around their texts: the pages among the entry's own on which texts
// without a mark read as it says.
std::vector<std::uint16_t> pages_with_unmarked_texts(const pdfobj::Document& document,
                                                     pdfobj::FontTable& fonts,
                                                     const HeaderFooterEntry& entry);

}  // namespace orvan::stamp_content
