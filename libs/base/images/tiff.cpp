/*
 * Decodes TIFF pictures through libtiff and lists where the pictures of a file stand. Most kinds
 * go through libtiff's own conversion to RGBA, after which the channels that aren't needed are
 * dropped or the colours are freed from their alpha. Some forms of CMYK are read row by row and
 * converted here instead. Each function opens the file anew, and decode_tiff reads the directory
 * that the header points to.
 */
#include <algorithm>

#include "decoders.h"
#include "tiff_file.h"

namespace orvan::images {

namespace {

bool is_transparent(const TiffFile& file) {
    std::uint16_t count = 0;
    std::uint16_t* kinds = nullptr;
    TIFFGetFieldDefaulted(file.get(), TIFFTAG_EXTRASAMPLES, &count, &kinds);
    // Extra samples of an unspecified kind are no opacity.
    return count > 0 && kinds[0] != EXTRASAMPLE_UNSPECIFIED;
}

// libtiff answers colours multiplied by their opacity.
void divide_by_alpha(Image& image) {
    // Undoes the multiplication with rounding: a stored 64 with an alpha of 128 gives (64 * 255 +
    // 64) / 128 = 128. The limit of 255 catches colours greater than their alpha, which a file can
    // hold. An alpha of 0 would divide by zero, and 255 changes nothing.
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

// Takes an image of four channels and closes the gaps in place, from front to back, so that no
// pixel is overwritten before it has been moved. For grey the first channel is enough, as red,
// green and blue are equal.
void keep_channels(Image& image, std::uint32_t channels) {
    const std::size_t count = image.pixels.size() / 4;
    for (std::size_t i = 0; i < count; ++i) {
        std::copy_n(image.pixels.data() + i * 4, channels, image.pixels.data() + i * channels);
    }
    image.pixels.resize(count * channels);
    image.channels = channels;
}

// Photo programs also write CMYK with 16 bits, or each ink and further ones on their own: more than
// TIFFReadRGBAImage takes.
bool is_unusual_cmyk(const TiffFile& file) {
    const auto bits = file.field<std::uint16_t>(TIFFTAG_BITSPERSAMPLE);
    const auto samples = file.field<std::uint16_t>(TIFFTAG_SAMPLESPERPIXEL);
    const bool inks_apart =
        file.field<std::uint16_t>(TIFFTAG_PLANARCONFIG) == PLANARCONFIG_SEPARATE;
    return file.field<std::uint16_t>(TIFFTAG_PHOTOMETRIC) == PHOTOMETRIC_SEPARATED &&
           file.field<std::uint16_t>(TIFFTAG_INKSET) == INKSET_CMYK && samples >= 4 &&
           !TIFFIsTiled(file.get()) && (bits == 16 || (bits == 8 && inks_apart && samples > 4));
}

// With inks stored together, the outer loop runs once and takes four inks from each pixel. With
// inks apart it runs four times, and each round fills one channel of all pixels. Further inks are
// passed over either way.
Image decode_cmyk(const TiffFile& file) {
    const std::size_t sample_size = file.field<std::uint16_t>(TIFFTAG_BITSPERSAMPLE) / 8u;
    const bool inks_apart =
        file.field<std::uint16_t>(TIFFTAG_PLANARCONFIG) == PLANARCONFIG_SEPARATE;
    const std::size_t samples = inks_apart ? 1 : file.field<std::uint16_t>(TIFFTAG_SAMPLESPERPIXEL);
    const std::size_t inks = inks_apart ? 1 : 4;  // at a time

    Image image = make_image(file.field<std::uint32_t>(TIFFTAG_IMAGEWIDTH),
                             file.field<std::uint32_t>(TIFFTAG_IMAGELENGTH), 4);
    const auto row_size = static_cast<std::size_t>(TIFFScanlineSize(file.get()));
    constexpr std::size_t largest_row = 64 << 20;
    // The row must be long enough for the loop below, which steps by the sizes that the file
    // states, and its own memory is limited too.
    if (row_size > largest_row || row_size < image.width * samples * sample_size) {
        throw file.error();
    }
    Bytes row(row_size);
    for (std::size_t first = 0; first < 4; first += inks) {
        std::uint8_t* out = image.pixels.data() + first;
        for (std::uint32_t y = 0; y < image.height; ++y) {
            if (TIFFReadScanline(file.get(), row.data(), y, static_cast<std::uint16_t>(first)) < 0)
                throw file.error();
            // libtiff gives 16 bits in the machine's order: the upper half stands last.
            const std::uint8_t* in = row.data() + sample_size - 1;
            for (std::uint32_t x = 0; x < image.width; ++x, in += samples * sample_size, out += 4) {
                for (std::size_t ink = 0; ink < inks; ++ink)
                    out[ink] = in[ink * sample_size];
            }
        }
    }
    // 255 is full ink here. No cyan and a black of 51 give (255 * 204 + 127) / 255 = 204 for red.
    // Black stands in the fourth byte, which isn't overwritten while the other three are worked
    // out.
    for (std::size_t i = 0; i < image.pixels.size(); i += 4) {
        std::uint8_t* pixel = image.pixels.data() + i;
        for (int c = 0; c < 3; ++c) {
            pixel[c] =
                static_cast<std::uint8_t>(((255 - pixel[c]) * (255 - pixel[3]) + 127) / 255);
        }
    }
    keep_channels(image, 3);
    return image;
}

}  // namespace

std::vector<std::uint32_t> tiff_pictures(ByteView bytes) {
    const TiffFile file(bytes);
    std::vector<std::uint32_t> places;
    do {
        const auto kind = file.field<std::uint32_t>(TIFFTAG_SUBFILETYPE);
        const bool is_companion = (kind & (FILETYPE_REDUCEDIMAGE | FILETYPE_MASK)) != 0;
        // The first picture is listed even if it is marked as a small copy or a mask, so the list
        // is never empty.
        if (places.empty() || !is_companion) {
            places.push_back(static_cast<std::uint32_t>(TIFFCurrentDirOffset(file.get())));
        }
    } while (TIFFReadDirectory(file.get()));
    // Pages behind a damaged one must not vanish without a word.
    if (!TIFFLastDirectory(file.get())) throw file.error();
    return places;
}

Image decode_tiff(ByteView bytes) {
    const TiffFile file(bytes);
    if (is_unusual_cmyk(file)) return decode_cmyk(file);
    Image image = make_image(file.field<std::uint32_t>(TIFFTAG_IMAGEWIDTH),
                             file.field<std::uint32_t>(TIFFTAG_IMAGELENGTH), 4);
    // Without it a file that is cut off in the middle would pass for a whole one.
    constexpr int stop_on_error = 1;
    // Asks for the top row first, since libtiff would otherwise begin at the bottom.
    if (!TIFFReadRGBAImageOriented(file.get(), image.width, image.height,
                                   reinterpret_cast<std::uint32_t*>(image.pixels.data()),
                                   ORIENTATION_TOPLEFT, stop_on_error)) {
        throw file.error();
    }
    // Has to come before the grey case: grey with opacity stays RGBA.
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
