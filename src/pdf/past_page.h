#pragma once

#include "morvel/changes/page_pictures.h"

namespace orvan::pdf {

// A document of one page: that of a signed file as it was when the file ended after `length` bytes,
// in the clear. PDFium would count the pages of an evil tree otherwise than others do. What is
// listed as later hides at least as much as in any viewer. Throws PdfError and AppError.
SharedBytes extract_past_page(const SharedBytes& pdf,
                              const std::optional<pdfobj::Password>& password, std::uint64_t length,
                              std::size_t page, const std::vector<morvel::LaterLook>& later);

}  // namespace orvan::pdf
