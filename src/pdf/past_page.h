#pragma once

#include "morvel/changes/page_pictures.h"

namespace orvan::pdf {

struct PastPage {
    SharedBytes file;
    double unit = 1;  // in points, which PDFium does not heed
};

// A document of one page: that of a signed file as it was when the file ended after `length` bytes,
// in the clear. PDFium would count the pages of an evil tree otherwise than others do. It shows all
// but the later annotations, or only what these mark. Throws PdfError and AppError.
PastPage extract_past_page(const SharedBytes& pdf, const std::optional<pdfobj::Password>& password,
                           std::uint64_t length, std::size_t page,
                           std::span<const morvel::LaterLook> later, bool shows_marks);

}  // namespace orvan::pdf
