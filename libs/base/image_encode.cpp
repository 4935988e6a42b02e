/*
 * Turns pixels into PNG, JPEG or TIFF files in memory. Both PNG paths meet in png_file, which
 * compresses rows that already carry their filter bytes and wraps them in chunks; a PngCanvas is
 * laid out that way from the start, while an ImageView is first copied row by row. TIFF goes
 * through libtiff one row at a time, and JPEG is passed on to images::encode_jpeg. PNG and TIFF
 * share copy_row, which drops the fourth channel.
 */
#include <libdeflate.h>

#include <cmath>
#include <cstring>
#include <memory>
#include <string>

#include "image.h"
#include "images/jpeg.h"
#include "images/tiff_file.h"

namespace orvan {

namespace {

void append_png_chunk(Bytes& out, std::string_view type, ByteView data) {
    append_big_endian(out, data.size(), 4);
    // The length before this counts the data alone, while the checksum covers the type and the
    // data but not the length. So the start is taken between the two.
    const std::size_t start = out.size();
    append(out, type);
    append(out, data);
    append_big_endian(out, libdeflate_crc32(0, out.data() + start, out.size() - start), 4);
}

std::uint32_t encoded_channels(const ImageView& image) {
    return image.channels == 1 ? 1 : 3;
}

// Writes width times encoded_channels bytes to `out`, which must have room for them. The source is
// reached through its stride, so whatever pads its rows is left behind.
void copy_row(const ImageView& image, std::uint32_t y, std::uint8_t* out) {
    const std::uint8_t* in = image.pixels + y * image.stride;
    if (image.channels != 4) {
        std::memcpy(out, in, std::size_t{image.width} * image.channels);
        return;
    }
    for (std::uint32_t x = 0; x < image.width; ++x, in += 4, out += 3) {
        out[0] = in[0];
        out[1] = in[1];
        out[2] = in[2];
    }
}

void require_pixels(const ImageView& image) {
    if (image.width == 0 || image.height == 0) throw ImageError("the image has no pixels");
}

// `rows` are unfiltered: pages are mostly flat areas and text, which a filter makes larger, and the
// time goes into compression.
Bytes png_file(const ImageView& image, std::uint32_t channels, ByteView rows) {
    constexpr int level = 2;  // on pages faster than 1, and smaller
    const std::unique_ptr<libdeflate_compressor, decltype(&libdeflate_free_compressor)> compressor(
        libdeflate_alloc_compressor(level), libdeflate_free_compressor);
    if (!compressor) throw std::bad_alloc();
    // The most that the compressed rows can take, so the compressor does not run out of room.
    const std::size_t room = libdeflate_zlib_compress_bound(compressor.get(), rows.size());
    const auto packed = std::make_unique_for_overwrite<std::uint8_t[]>(room);
    const std::size_t size =
        libdeflate_zlib_compress(compressor.get(), rows.data(), rows.size(), packed.get(), room);
    // A chunk's length has 31 bits.
    if (size == 0 || size > 0x7FFFFFFF) throw ImageError("the image is too large");

    Bytes header;
    append_big_endian(header, image.width, 4);
    append_big_endian(header, image.height, 4);
    const std::uint8_t colour_type = channels == 1 ? 0 : 2;
    // Eight bits per sample and the colour type, 0 for grey and 2 for RGB; then the standard
    // compression and filter methods, and no interlacing.
    append(header, Bytes{8, colour_type, 0, 0, 0});

    Bytes png;
    // Signature 8, IHDR 25, pHYs 21, IDAT and IEND 12 each besides the data: 78 bytes, so the 96
    // spare a second allocation.
    png.reserve(size + 96);
    append(png, std::string_view("\x89PNG\r\n\x1a\n"));
    append_png_chunk(png, "IHDR", header);
    if (image.dots_per_inch > 0) {
        Bytes resolution;
        // PNG counts pixels per metre, and an inch has 0.0254 of them: 300 dots per inch become
        // 11811, and 72 become 2835. The chunk has to stand before IDAT.
        const auto per_metre = static_cast<std::uint64_t>(std::lround(image.dots_per_inch / 0.0254));
        append_big_endian(resolution, per_metre, 4);
        append_big_endian(resolution, per_metre, 4);
        resolution.push_back(1);  // metres
        append_png_chunk(png, "pHYs", resolution);
    }
    append_png_chunk(png, "IDAT", {packed.get(), size});
    append_png_chunk(png, "IEND", {});
    return png;
}

}  // namespace

PngCanvas::PngCanvas(std::uint32_t width, std::uint32_t height)
    : width_(width), height_(height), rows_(stride() * height, 0xFF) {
    for (std::size_t row = 0; row < rows_.size(); row += stride())
        rows_[row] = 0;
}

Bytes encode_png(const PngCanvas& image) {
    return png_file(image.view(), 3, image.rows());
}

Bytes encode_png(const ImageView& image) {
    require_pixels(image);
    const std::uint32_t channels = encoded_channels(image);
    const std::size_t row_size = std::size_t{image.width} * channels + 1;
    Bytes rows(row_size * image.height);
    for (std::uint32_t y = 0; y < image.height; ++y)
        copy_row(image, y, rows.data() + y * row_size + 1);
    return png_file(image, channels, rows);
}

Bytes encode_jpeg(const ImageView& image, int quality) {
    require_pixels(image);
    return images::encode_jpeg(image, {.quality = quality});
}

Bytes encode_tiff(const ImageView& image) {
    require_pixels(image);
    images::TiffFile file;
    const std::uint32_t channels = encoded_channels(image);
    TIFFSetField(file.get(), TIFFTAG_IMAGEWIDTH, image.width);
    TIFFSetField(file.get(), TIFFTAG_IMAGELENGTH, image.height);
    TIFFSetField(file.get(), TIFFTAG_SAMPLESPERPIXEL, channels);
    TIFFSetField(file.get(), TIFFTAG_BITSPERSAMPLE, 8);
    TIFFSetField(file.get(), TIFFTAG_PHOTOMETRIC,
                 channels == 1 ? PHOTOMETRIC_MINISBLACK : PHOTOMETRIC_RGB);
    TIFFSetField(file.get(), TIFFTAG_PLANARCONFIG, PLANARCONFIG_CONTIG);
    TIFFSetField(file.get(), TIFFTAG_COMPRESSION, COMPRESSION_LZW);
    // libtiff works out the strip from the size of a row, so width, channels and bits must be set
    // before. All tags have to be in place before the first row is written.
    TIFFSetField(file.get(), TIFFTAG_ROWSPERSTRIP, TIFFDefaultStripSize(file.get(), 0));
    if (image.dots_per_inch > 0) {
        TIFFSetField(file.get(), TIFFTAG_RESOLUTIONUNIT, RESUNIT_INCH);
        TIFFSetField(file.get(), TIFFTAG_XRESOLUTION, image.dots_per_inch);
        TIFFSetField(file.get(), TIFFTAG_YRESOLUTION, image.dots_per_inch);
    }
    Bytes row(std::size_t{image.width} * channels);
    for (std::uint32_t y = 0; y < image.height; ++y) {
        copy_row(image, y, row.data());
        if (TIFFWriteScanline(file.get(), row.data(), y) < 0) {
            throw file.error();
        }
    }
    return file.finish();
}

}  // namespace orvan
