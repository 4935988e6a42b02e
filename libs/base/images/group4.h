#pragma once

#include "../bytes.h"

namespace orvan::images {

// Rows of one-bit pixels, each padded to whole bytes, as CCITT group 4 data. Pixels of 1 are the
// black ones; the data is smallest when these are few. Throws ImageError.
Bytes encode_group4(ByteView rows, std::uint32_t width, std::uint32_t height);

}  // namespace orvan::images
