#include "new_picture.h"

#include <algorithm>

#include "../stream_data.h"

namespace orvan::pdfobj {

namespace {

QPDFObjectHandle picture_of(const Document& document, const Bytes& samples, const Image& image,
                            std::uint32_t channels) {
    QPDFObjectHandle picture = new_stream(document, samples);
    describe_picture(picture, image.width, image.height, channels);
    return picture;
}

}  // namespace

void describe_picture(QPDFObjectHandle picture, std::uint32_t width, std::uint32_t height,
                      std::uint32_t channels) {
    QPDFObjectHandle entries = picture.getDict();
    entries.replaceKey("/Type", QPDFObjectHandle::newName("/XObject"));
    entries.replaceKey("/Subtype", QPDFObjectHandle::newName("/Image"));
    entries.replaceKey("/Width", QPDFObjectHandle::newInteger(width));
    entries.replaceKey("/Height", QPDFObjectHandle::newInteger(height));
    entries.replaceKey("/BitsPerComponent", QPDFObjectHandle::newInteger(8));
    entries.replaceKey("/ColorSpace",
                       QPDFObjectHandle::newName(channels == 1 ? "/DeviceGray" : "/DeviceRGB"));
}

QPDFObjectHandle new_picture(const Document& document, const Image& image) {
    if (image.channels != 4) return picture_of(document, image.pixels, image, image.channels);
    Bytes colors;
    Bytes opacity;
    colors.reserve(image.pixels.size() / 4 * 3);
    opacity.reserve(image.pixels.size() / 4);
    for (std::size_t i = 0; i + 3 < image.pixels.size(); i += 4) {
        colors.insert(colors.end(), &image.pixels[i], &image.pixels[i + 3]);
        opacity.push_back(image.pixels[i + 3]);
    }
    QPDFObjectHandle picture = picture_of(document, colors, image, 3);
    const bool opaque =
        std::ranges::all_of(opacity, [](std::uint8_t value) { return value == 255; });
    if (!opaque) picture.getDict().replaceKey("/SMask", picture_of(document, opacity, image, 1));
    return picture;
}

}  // namespace orvan::pdfobj
