#pragma once

#include <cstdint>
#include <vector>

#include "../document.h"

namespace orvan::pdfobj {

// What stays on a page where somebody had signed.
enum class SignaturePictures : std::uint8_t { Kept, Removed };

// Makes the document ready to give away its pages. Signatures hold for the whole file that was
// signed: their fields go, and what they showed is part of the page from now on, or gone as well.
// Fields that nobody has signed stay.
void remove_signatures(const Document& document, const std::vector<QPDFObjectHandle>& pages,
                       SignaturePictures pictures);

}  // namespace orvan::pdfobj
