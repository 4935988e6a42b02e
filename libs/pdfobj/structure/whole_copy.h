#pragma once

#include "../full_writer.h"
#include "signature_removal.h"

namespace orvan::pdfobj {

// All that a document has, for whoever takes all of its pages: its title, attachments and
// bookmarks belong to them together. Signatures hold for the signed file only, and are no more than
// pictures in the copy. Throws PdfError.
Document whole_copy(const SharedBytes& file, SignaturePictures pictures = SignaturePictures::Kept);

// Whether these pages, by their indexes, are all of a document in their order.
bool is_whole(const std::vector<std::uint16_t>& indices, std::size_t page_count);

}  // namespace orvan::pdfobj
