#pragma once

#include "header_footer_manifest.h"
#include "pdfobj/page_painting.h"

namespace orvan::stamp_content {

// Other tools change the texts of headers and footers as any text. Where all pages of an entry have
// the same other text than it says, it gets that one: people go on from what they see. Not for
// texts without marks, which are known by what the entry says.
void take_standing_texts(const pdfobj::Document& document, pdfobj::FontTable& fonts,
                         HeaderFooterEntry& entry);

// For texts with marks.
HeaderFooterOnPages read_on_pages(const pdfobj::Document& document, pdfobj::FontTable& fonts,
                                  HeaderFooterEntry& entry);

}  // namespace orvan::stamp_content
