/*
 * Tells picture files apart by their first bytes and passes them to the decoder of their kind. The
 * limit on memory is kept in one place, make_image, so that a header with huge sides fails before
 * anything is allocated. A TIFF file with several pictures is served one picture at a time, by
 * pointing the header of a copy at one directory after another.
 */
#include "decoders.h"

namespace orvan {

namespace images {

namespace {

constexpr std::uint64_t max_pixel_bytes = 512ull << 20;

}  // namespace

Image make_image(std::uint64_t width, std::uint64_t height, std::uint32_t channels) {
    constexpr std::uint64_t max_side = 0xFFFFFFFF;
    if (width == 0 || height == 0) throw ImageError("the picture is empty");
    // Dividing the limit can't overflow, as multiplying the sides could. With 4 channels and a
    // height of 10000, the widest picture is 536870912 / 4 / 10000 = 13421 pixels. `channels` must
    // not be 0.
    if (width > max_side || height > max_side || width > max_pixel_bytes / channels / height) {
        throw ImageError("the picture is too large");
    }
    return {static_cast<std::uint32_t>(width), static_cast<std::uint32_t>(height), channels,
            Bytes(width * height * channels)};
}

}  // namespace images

std::optional<ImageFormat> image_format(ByteView file) {
    using namespace std::string_view_literals;
    const std::string_view text = as_text(file);
    if (text.starts_with("\x89PNG\r\n\x1A\n"sv)) return ImageFormat::Png;
    if (text.starts_with("\xFF\xD8\xFF"sv)) return ImageFormat::Jpeg;
    if (text.starts_with("II*\0"sv) || text.starts_with("MM\0*"sv)) return ImageFormat::Tiff;
    const bool riff = text.size() >= 12 && text.starts_with("RIFF"sv);
    if (riff && text.substr(8, 4) == "WEBP"sv) return ImageFormat::WebP;
    if (text.starts_with("BM"sv)) return ImageFormat::Bmp;
    return std::nullopt;
}

void for_each_picture(ByteView file, const std::function<void(ByteView one)>& use) {
    if (image_format(file) != ImageFormat::Tiff) return use(file);
    // One copy serves all pictures, so what `use` gets holds only during the call: the next round
    // changes the header.
    Bytes copy(file.begin(), file.end());
    const bool is_little_endian = file[0] == 'I';
    for (const std::uint32_t place : images::tiff_pictures(file)) {
        // The header says where the first directory stands.
        for (std::size_t i = 0; i < 4; ++i) {
            // A place of 0x1234 is written as 34 12 00 00 in a little-endian file and as 00 00 12
            // 34 in a big-endian one.
            copy[4 + i] = static_cast<std::uint8_t>(place >> 8 * (is_little_endian ? i : 3 - i));
        }
        use(copy);
    }
}

Image decode_image(ByteView file) {
    const std::optional<ImageFormat> format = image_format(file);
    if (!format) throw ImageError("the file is no PNG, JPEG, TIFF, WebP or BMP picture");
    switch (*format) {
        case ImageFormat::Png:
            return images::decode_png(file);
        case ImageFormat::Jpeg:
            return images::decode_jpeg(file);
        case ImageFormat::Tiff:
            return images::decode_tiff(file);
        case ImageFormat::WebP:
            return images::decode_webp(file);
        case ImageFormat::Bmp:
            break;
    }
    return images::decode_bmp(file);
}

}  // namespace orvan
