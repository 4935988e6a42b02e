/*
 * Decodes a BMP file with gdk-pixbuf into an Image of three channels, or four when some pixel is
 * not opaque. The size that the header claims is checked first, then the whole file goes through a
 * loader, and at last the pixels are copied out of the loader's picture into rows without padding.
 */
#include <gdk-pixbuf/gdk-pixbuf.h>

#include <algorithm>
#include <memory>

#include "../late_function.h"
#include "decoders.h"

namespace orvan::images {

namespace {

LATE("libgdk_pixbuf-2.0.so.0", gdk_pixbuf_get_height);
LATE("libgdk_pixbuf-2.0.so.0", gdk_pixbuf_get_n_channels);
LATE("libgdk_pixbuf-2.0.so.0", gdk_pixbuf_get_rowstride);
LATE("libgdk_pixbuf-2.0.so.0", gdk_pixbuf_get_width);
LATE("libgdk_pixbuf-2.0.so.0", gdk_pixbuf_loader_close);
LATE("libgdk_pixbuf-2.0.so.0", gdk_pixbuf_loader_get_pixbuf);
LATE("libgdk_pixbuf-2.0.so.0", gdk_pixbuf_loader_new_with_type);
LATE("libgdk_pixbuf-2.0.so.0", gdk_pixbuf_loader_write);
LATE("libgdk_pixbuf-2.0.so.0", gdk_pixbuf_read_pixels);
LATE("libgobject-2.0.so.0", g_object_unref);

// The library takes the memory for as large a picture as the file claims.
void check_size(ByteView file) {
    // 14 bytes of file header and the first 12 of the second one, which is as far as either form
    // of the sizes reaches: the last is read at 22 to 25.
    constexpr std::size_t header = 26;
    if (file.size() < header) throw ImageError("the BMP file is cut off");
    const auto side = [&](std::size_t at, std::size_t size) {
        std::int64_t value = 0;
        // The numbers stand with their lowest byte first, so this goes from the last byte back: 80
        // 02 in hexadecimal gives 2, then 2 * 256 + 128 = 640. A height of four bytes may be
        // negative, which means rows from top to bottom; -480 counts as 480.
        for (std::size_t i = size; i-- > 0;)
            value = value << 8 | file[at + i];
        return static_cast<std::uint64_t>(size == 4 ? std::abs(static_cast<std::int32_t>(value))
                                                    : value);
    };
    const bool is_old = file[14] == 12;  // the size of its second header
    // The image is dropped at once: the call matters for the ImageError it throws when the picture
    // is too large. The old header has sides of two bytes at 18 and 20, the later ones have four
    // at 18 and 22.
    make_image(is_old ? side(18, 2) : side(18, 4), is_old ? side(20, 2) : side(22, 4), 3);
}

}  // namespace

Image decode_bmp(ByteView file) {
    check_size(file);
    const std::unique_ptr<GdkPixbufLoader, void (*)(GdkPixbufLoader*)> loader(
        gdk_pixbuf_loader_new_with_type("bmp", nullptr),
        [](GdkPixbufLoader* one) { g_object_unref(static_cast<gpointer>(one)); });
    if (!loader) throw ImageError("this system cannot read BMP pictures");
    const bool is_read = gdk_pixbuf_loader_write(loader.get(), file.data(), file.size(), nullptr);
    // The loader must be closed before it is released, so this runs even when the write has
    // failed, and the results are judged together below.
    const bool is_whole = gdk_pixbuf_loader_close(loader.get(), nullptr);
    // The picture belongs to the loader, so it and its pixels are good only while `loader` lives.
    const GdkPixbuf* picture = gdk_pixbuf_loader_get_pixbuf(loader.get());
    if (!is_read || !is_whole || picture == nullptr) throw ImageError("the BMP file is damaged");
    const auto width = static_cast<std::size_t>(gdk_pixbuf_get_width(picture));
    const auto height = static_cast<std::size_t>(gdk_pixbuf_get_height(picture));
    const auto stride = static_cast<std::size_t>(gdk_pixbuf_get_rowstride(picture));
    const bool has_alpha = gdk_pixbuf_get_n_channels(picture) == 4;
    const std::uint8_t* const pixels = gdk_pixbuf_read_pixels(picture);
    bool is_transparent = false;  // packed pictures may be, and seldom are
    // Pixel i lies in row i / width and column i % width. With a width of 10 and a stride of 40,
    // pixel 23 is in row 2, column 3, and its alpha is byte 80 + 12 + 3 = 95. An empty picture
    // never gets to the division.
    for (std::size_t i = 0; has_alpha && i < width * height; ++i)
        is_transparent |= pixels[i / width * stride + i % width * 4 + 3] != 255;
    Image image = make_image(width, height, is_transparent ? 4 : 3);
    std::uint8_t* out = image.pixels.data();
    for (std::size_t i = 0; i < width * height; ++i, out += image.channels)
        std::copy_n(&pixels[i / width * stride + i % width * (has_alpha ? 4 : 3)], image.channels,
                    out);
    return image;
}

}  // namespace orvan::images
