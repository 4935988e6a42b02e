#pragma once

#include "../image.h"

namespace orvan::images {

// The samples of a JPEG file as they were stored, but for luminance and chrominance, which are
// turned back into RGB or CMYK.
struct JpegSamples {
    Image image;  // 1 channel grey, 3 RGB, 4 CMYK (not RGBA)
    // Programs that write this marker store CMYK inverted: 255 is no ink.
    bool has_adobe_marker = false;
    bool is_whole = true;  // all of the data made sense
};

struct JpegHeader {
    std::uint32_t width = 0;
    std::uint32_t height = 0;
    std::uint32_t channels = 0;
};

// Throws ImageError.
JpegHeader read_jpeg_header(ByteView file);

// Throws ImageError. `eighths` of 1 to 8 decode a picture of that much of its size, which is faster
// than making it smaller afterwards. Data that breaks off leaves the rest of the picture grey, as
// in viewers.
JpegSamples decode_jpeg_samples(ByteView file, std::uint32_t eighths = 8);

struct JpegSettings {
    int quality = 75;
    // Takes twice the time and saves about a tenth.
    bool smallest = false;
    // What four channels are: red, green, blue and an unused one, or CMYK, as JpegSamples has it.
    enum class FourChannels { RgbUnused, Cmyk, CmykWithAdobeMarker } four_channels{};
    double vertical_dots_per_inch = 0;  // where these are others than those across
};

// Throws ImageError.
Bytes encode_jpeg(const ImageView& image, const JpegSettings& settings);

}  // namespace orvan::images
