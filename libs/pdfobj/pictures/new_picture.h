#pragma once

#include "../document.h"
#include "base/image.h"

namespace orvan::pdfobj {

// An image object of these samples, in the smallest form without any loss: black and white in one
// bit, few colours as a palette, and what shines through in a mask of its own.
QPDFObjectHandle new_compact_picture(const Document& document, const Image& image);

// A picture file, whose decoded `image` is at hand. JPEG data and most of PNG's stays as it is.
QPDFObjectHandle new_picture_from_file(const Document& document, ByteView file, const Image& image);

// The entries that make a stream of such samples an image.
void describe_picture(QPDFObjectHandle picture, std::uint32_t width, std::uint32_t height,
                      std::uint32_t channels);

}  // namespace orvan::pdfobj
