#pragma once

#include <vector>

#include "../image.h"

namespace orvan::images {

// One decoder a file kind. All throw ImageError.
Image decode_png(ByteView file);
Image decode_jpeg(ByteView file);
Image decode_tiff(ByteView file);
// Where the directories of a TIFF file's pictures stand. Small copies and masks are none.
std::vector<std::uint32_t> tiff_pictures(ByteView file);
Image decode_webp(ByteView file);
Image decode_bmp(ByteView file);

// The room for a picture, or ImageError when it has no pixels or would take over 512 MiB. Every
// decoder gets its memory here, before it believes anything else that the file says.
Image make_image(std::uint64_t width, std::uint64_t height, std::uint32_t channels);

}  // namespace orvan::images
