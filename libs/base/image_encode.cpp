// clang-format off
#include <cstdio>  // jpeglib.h uses FILE without declaring it
#include <jpeglib.h>
// clang-format on
#include <libdeflate.h>
#include <tiffio.h>

#include <array>
#include <csetjmp>
#include <cstdlib>
#include <cstring>
#include <memory>
#include <string>

#include "image.h"

namespace orvan {

namespace {

void append_u32(Bytes& out, std::uint32_t value) {
    for (int shift = 24; shift >= 0; shift -= 8) {
        out.push_back(static_cast<std::uint8_t>(value >> shift));
    }
}

void append_png_chunk(Bytes& out, std::string_view type, ByteView data) {
    append_u32(out, static_cast<std::uint32_t>(data.size()));
    const std::size_t start = out.size();
    append(out, type);
    append(out, data);
    append_u32(out, libdeflate_crc32(0, out.data() + start, out.size() - start));
}

std::uint32_t encoded_channels(const ImageView& image) {
    return image.channels == 1 ? 1 : 3;
}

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

struct JpegErrors {
    jpeg_error_mgr manager;  // first: libjpeg hands back a pointer to it
    std::jmp_buf escape;
    std::array<char, JMSG_LENGTH_MAX> text;
};

void leave_jpeg(j_common_ptr info) {
    auto* errors = reinterpret_cast<JpegErrors*>(info->err);
    info->err->format_message(info, errors->text.data());
    std::longjmp(errors->escape, 1);
}

// No object with a destructor may live in here: libjpeg leaves by longjmp.
bool compress_jpeg(const ImageView& image, int quality, JpegErrors& errors, unsigned char*& data,
                   unsigned long& size) {
    jpeg_compress_struct info;
    info.err = jpeg_std_error(&errors.manager);
    errors.manager.error_exit = leave_jpeg;
    jpeg_create_compress(&info);
    if (setjmp(errors.escape) != 0) {
        jpeg_destroy_compress(&info);
        return false;
    }
    jpeg_mem_dest(&info, &data, &size);
    info.image_width = image.width;
    info.image_height = image.height;
    info.input_components = static_cast<int>(image.channels);
    info.in_color_space = image.channels == 1   ? JCS_GRAYSCALE
                          : image.channels == 3 ? JCS_RGB
                                                : JCS_EXT_RGBX;
    jpeg_set_defaults(&info);
    jpeg_set_quality(&info, quality, TRUE);
    jpeg_start_compress(&info, TRUE);
    while (info.next_scanline < info.image_height) {
        auto* row = const_cast<JSAMPROW>(image.pixels + info.next_scanline * image.stride);
        jpeg_write_scanlines(&info, &row, 1);
    }
    jpeg_finish_compress(&info);
    jpeg_destroy_compress(&info);
    return true;
}

// libtiff writes through these, seeking back to fill in offsets.
struct TiffMemory {
    Bytes bytes;
    std::size_t position = 0;
};

tmsize_t tiff_read(thandle_t, void*, tmsize_t) {
    return 0;
}

tmsize_t tiff_write(thandle_t handle, void* data, tmsize_t size) {
    auto& file = *static_cast<TiffMemory*>(handle);
    const std::size_t end = file.position + static_cast<std::size_t>(size);
    if (end > file.bytes.size()) file.bytes.resize(end);
    std::memcpy(file.bytes.data() + file.position, data, static_cast<std::size_t>(size));
    file.position = end;
    return size;
}

toff_t tiff_seek(thandle_t handle, toff_t offset, int whence) {
    auto& file = *static_cast<TiffMemory*>(handle);
    if (whence == SEEK_CUR) offset += file.position;
    if (whence == SEEK_END) offset += file.bytes.size();
    file.position = offset;
    return offset;
}

int tiff_close(thandle_t) {
    return 0;
}

toff_t tiff_size(thandle_t handle) {
    return static_cast<TiffMemory*>(handle)->bytes.size();
}

}  // namespace

Bytes encode_png(const ImageView& image) {
    require_pixels(image);
    // Rows go out unfiltered. Pages are mostly flat areas and text, which a filter makes larger,
    // and compression is what the time goes into.
    const std::size_t row_size = std::size_t{image.width} * encoded_channels(image) + 1;
    const std::size_t size = row_size * image.height;
    const auto rows = std::make_unique_for_overwrite<std::uint8_t[]>(size);
    for (std::uint32_t y = 0; y < image.height; ++y) {
        std::uint8_t* row = rows.get() + y * row_size;
        *row = 0;
        copy_row(image, y, row + 1);
    }

    const std::unique_ptr<libdeflate_compressor, decltype(&libdeflate_free_compressor)> compressor(
        libdeflate_alloc_compressor(1), libdeflate_free_compressor);
    if (!compressor) throw std::bad_alloc();
    const std::size_t room = libdeflate_zlib_compress_bound(compressor.get(), size);
    const auto packed = std::make_unique_for_overwrite<std::uint8_t[]>(room);
    const std::size_t packed_size =
        libdeflate_zlib_compress(compressor.get(), rows.get(), size, packed.get(), room);
    // A chunk's length has 31 bits.
    if (packed_size == 0 || packed_size > 0x7FFFFFFF) throw ImageError("the image is too large");

    Bytes header;
    append_u32(header, image.width);
    append_u32(header, image.height);
    const std::uint8_t colour_type = encoded_channels(image) == 1 ? 0 : 2;
    append(header, Bytes{8, colour_type, 0, 0, 0});

    Bytes png;
    png.reserve(packed_size + 64);
    append(png, std::string_view("\x89PNG\r\n\x1a\n"));
    append_png_chunk(png, "IHDR", header);
    append_png_chunk(png, "IDAT", {packed.get(), packed_size});
    append_png_chunk(png, "IEND", {});
    return png;
}

Bytes encode_jpeg(const ImageView& image, int quality) {
    require_pixels(image);
    JpegErrors errors;
    unsigned char* data = nullptr;
    unsigned long size = 0;
    const bool good = compress_jpeg(image, quality, errors, data, size);
    const std::unique_ptr<unsigned char, decltype(&std::free)> owner(data, std::free);
    if (!good) throw ImageError(errors.text.data());
    return Bytes(data, data + size);
}

Bytes encode_tiff(const ImageView& image) {
    require_pixels(image);
    TiffMemory file;
    std::unique_ptr<TIFF, decltype(&TIFFClose)> tiff(
        TIFFClientOpen("image", "w", &file, tiff_read, tiff_write, tiff_seek, tiff_close, tiff_size,
                       nullptr, nullptr),
        TIFFClose);
    if (!tiff) throw ImageError("the image could not be started");
    const std::uint32_t channels = encoded_channels(image);
    TIFFSetField(tiff.get(), TIFFTAG_IMAGEWIDTH, image.width);
    TIFFSetField(tiff.get(), TIFFTAG_IMAGELENGTH, image.height);
    TIFFSetField(tiff.get(), TIFFTAG_SAMPLESPERPIXEL, channels);
    TIFFSetField(tiff.get(), TIFFTAG_BITSPERSAMPLE, 8);
    TIFFSetField(tiff.get(), TIFFTAG_PHOTOMETRIC,
                 channels == 1 ? PHOTOMETRIC_MINISBLACK : PHOTOMETRIC_RGB);
    TIFFSetField(tiff.get(), TIFFTAG_PLANARCONFIG, PLANARCONFIG_CONTIG);
    TIFFSetField(tiff.get(), TIFFTAG_COMPRESSION, COMPRESSION_LZW);
    TIFFSetField(tiff.get(), TIFFTAG_ROWSPERSTRIP, TIFFDefaultStripSize(tiff.get(), 0));
    Bytes row(std::size_t{image.width} * channels);
    for (std::uint32_t y = 0; y < image.height; ++y) {
        copy_row(image, y, row.data());
        if (TIFFWriteScanline(tiff.get(), row.data(), y) < 0) {
            throw ImageError("the image could not be compressed");
        }
    }
    if (TIFFWriteDirectory(tiff.get()) == 0) throw ImageError("the image could not be finished");
    tiff.reset();
    return std::move(file.bytes);
}

}  // namespace orvan
