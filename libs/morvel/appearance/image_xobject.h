#pragma once

#include <cstdint>
#include <optional>
#include <string>

#include "../core/digest.h"

namespace morvel {

enum class ImageFormat : std::uint8_t { Jpeg, Png };

// An image as it goes into the document.
struct ImageXObject {
    Bytes data;  // a JPEG file as it came, or RGB samples that are still to be compressed
    std::string color_space;     // "DeviceRGB" or "DeviceGray"
    std::string filter;          // "DCTDecode" or "FlateDecode"
    std::optional<Bytes> alpha;  // one byte a pixel: becomes the soft mask
    std::uint32_t width = 0;
    std::uint32_t height = 0;
    bool has_alpha = false;
    std::uint8_t bits_per_component = 8;
};

// `format` says how the image is to be stored; what it is decoded as is told by its first bytes.
// Throws AppearanceError.
ImageXObject build_image_xobject(ByteView file, ImageFormat format);

}  // namespace morvel
