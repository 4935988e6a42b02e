#pragma once

#include <functional>

#include "../stream_packing.h"
#include "base/image.h"
#include "color_space.h"

namespace orvan::pdfobj {

struct PixelSize {
    std::uint32_t width = 0;
    std::uint32_t height = 0;
    bool operator==(const PixelSize&) const = default;
};

// An image object's /Width and /Height; none when they are no sizes.
std::optional<PixelSize> pixel_size(const QpdfEntries& image);

// The samples of an image object, still in its own colour space: 1, 3 or 4 (CMYK) channels of
// 8 bits.
struct Picture {
    Image samples;
    QPDFObjectHandle color_space;  // a palette is undone
    bool from_jpeg = false;
    bool has_adobe_marker = false;
};

// A picture of one or three channels and their size, as its data states them.
struct Jpeg2000 {
    ByteView data;
    PixelSize size;
    std::uint32_t channels = 0;
};
// Gives the samples, or none when it cannot read them.
using Jpeg2000Decoder = std::function<std::optional<Image>(const Jpeg2000& picture)>;

// None for images that cannot be changed without harm: those whose colours select what is
// transparent, in exotic colour spaces, or damaged. A JPEG may come smaller than it is, but no
// smaller than twice the wanted size. Those in JPEG 2000 need somebody who decodes them.
std::optional<Picture> decode_picture(const PackedStream& image, PixelSize wanted,
                                      const Jpeg2000Decoder& jpeg2000 = {});

}  // namespace orvan::pdfobj
