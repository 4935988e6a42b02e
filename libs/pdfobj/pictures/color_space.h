#pragma once

#include <optional>
#include <qpdf/QPDFObjectHandle.hh>

#include "base/bytes.h"

namespace orvan::pdfobj {

// What an image's samples mean, as far as changing their number and precision needs it.
struct ColorSpace {
    std::uint32_t channels = 0;  // of one pixel, a palette undone
    QPDFObjectHandle object;     // of those channels: the palette's base where there is one
    std::optional<Bytes> palette;
};

// How many numbers stand for one pixel. None for patterns, and for what is no colour space.
std::optional<std::uint32_t> stored_channels(QPDFObjectHandle object);

// None for spaces whose samples cannot simply be mixed or stored as a JPEG: Lab, spot colours
// beyond one, patterns.
std::optional<ColorSpace> read_color_space(QPDFObjectHandle object);

}  // namespace orvan::pdfobj
