#pragma once

#include "header_footer_manifest.h"

namespace orvan::stamp_content {

// Makes the page numbers and page counts in headers and footers true again after pages have come,
// gone or moved. Texts that somebody has changed since stay as they are. Answers whether there are
// any.
bool renew_page_numbers(const pdfobj::Document& document);

// The same question alone.
bool has_page_numbers(const pdfobj::Document& document);

}  // namespace orvan::stamp_content
