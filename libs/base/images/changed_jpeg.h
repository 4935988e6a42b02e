#pragma once

#include <span>

#include "../image.h"

namespace orvan::images {

// Pixels from the top left; the ends are exclusive.
struct ChangedArea {
    std::uint32_t left, top, right, bottom;
};

// The JPEG with these samples within the areas, in the source's own quality. The squares of 8 or 16
// pixels that no area touches stay as they are, to the last bit. `samples` are all of the picture,
// grey, RGB or CMYK. Throws ImageError.
Bytes change_jpeg(ByteView file, const Image& samples, std::span<const ChangedArea> areas);

}  // namespace orvan::images
