#pragma once

#include "base/image.h"

namespace orvan::pdfobj {

// The picture at a smaller size. Every old pixel counts, so fine lines turn grey but stay.
Image scaled_down(const Image& image, std::uint32_t width, std::uint32_t height);

}  // namespace orvan::pdfobj
