#include <algorithm>

#include "decoders.h"
#include "tiff_file.h"

namespace orvan::images {

namespace {

bool is_transparent(const TiffFile& file) {
    std::uint16_t count = 0;
    std::uint16_t* kinds = nullptr;
    TIFFGetFieldDefaulted(file.get(), TIFFTAG_EXTRASAMPLES, &count, &kinds);
    return count > 0 && kinds[0] != EXTRASAMPLE_UNSPECIFIED;
}

// libtiff answers colours multiplied by their opacity.
void divide_by_alpha(Image& image) {
    for (std::size_t i = 0; i < image.pixels.size(); i += 4) {
        std::uint8_t* pixel = image.pixels.data() + i;
        const int alpha = pixel[3];
        if (alpha == 0 || alpha == 255) continue;
        for (int c = 0; c < 3; ++c) {
            pixel[c] =
                static_cast<std::uint8_t>(std::min(255, (pixel[c] * 255 + alpha / 2) / alpha));
        }
    }
}

void keep_channels(Image& image, std::uint32_t channels) {
    const std::size_t count = image.pixels.size() / 4;
    for (std::size_t i = 0; i < count; ++i) {
        std::copy_n(image.pixels.data() + i * 4, channels, image.pixels.data() + i * channels);
    }
    image.pixels.resize(count * channels);
    image.channels = channels;
}

}  // namespace

Image decode_tiff(ByteView bytes) {
    const TiffFile file(bytes);
    Image image = make_image(file.field<std::uint32_t>(TIFFTAG_IMAGEWIDTH),
                             file.field<std::uint32_t>(TIFFTAG_IMAGELENGTH), 4);
    // Without it a file that is cut off in the middle would pass for a whole one.
    constexpr int stop_on_error = 1;
    if (!TIFFReadRGBAImageOriented(file.get(), image.width, image.height,
                                   reinterpret_cast<std::uint32_t*>(image.pixels.data()),
                                   ORIENTATION_TOPLEFT, stop_on_error)) {
        throw file.error();
    }
    if (is_transparent(file)) {
        divide_by_alpha(image);
        return image;
    }
    const auto photometric = file.field<std::uint16_t>(TIFFTAG_PHOTOMETRIC);
    const bool grey =
        photometric == PHOTOMETRIC_MINISBLACK || photometric == PHOTOMETRIC_MINISWHITE;
    keep_channels(image, grey ? 1 : 3);
    return image;
}

}  // namespace orvan::images
