#pragma once

#include "../document.h"
#include "base/image.h"

namespace orvan::pdfobj {

// An image object of these samples; transparent ones get a mask.
QPDFObjectHandle new_picture(const Document& document, const Image& image);

// The same in the smallest form without any loss: black and white in one bit, few colours as a
// palette.
QPDFObjectHandle new_compact_picture(const Document& document, const Image& image);

// The entries that make a stream of such samples an image.
void describe_picture(QPDFObjectHandle picture, std::uint32_t width, std::uint32_t height,
                      std::uint32_t channels);

}  // namespace orvan::pdfobj
