#include "image_xobject.h"

#include "../core/errors.h"
#include "base/images/jpeg.h"

namespace morvel {

namespace {

orvan::Image decode(ByteView file, const char* format_name) {
    try {
        return orvan::decode_image(file);
    } catch (const orvan::ImageError& error) {
        throw AppearanceError(AppearanceError::Kind::ImageProcessing,
                              std::string("Failed to decode ") + format_name + ": " + error.what());
    }
}

bool is_grey_or_rgb_jpeg(ByteView file) {
    return orvan::image_format(file) == orvan::ImageFormat::Jpeg &&
           orvan::images::read_jpeg_header(file).channels != 4;
}

// Splits RGBA samples into colours and opacity.
void split_alpha(const Bytes& pixels, ImageXObject& out) {
    out.data.reserve(pixels.size() / 4 * 3);
    out.alpha.emplace().reserve(pixels.size() / 4);
    for (std::size_t i = 0; i < pixels.size(); i += 4) {
        out.data.insert(out.data.end(), {pixels[i], pixels[i + 1], pixels[i + 2]});
        out.alpha->push_back(pixels[i + 3]);
    }
    out.has_alpha = true;
}

Bytes rgb_from_grey(const Bytes& pixels) {
    Bytes rgb;
    rgb.reserve(pixels.size() * 3);
    for (const std::uint8_t grey : pixels)
        rgb.insert(rgb.end(), 3, grey);
    return rgb;
}

}  // namespace

ImageXObject build_image_xobject(ByteView file, ImageFormat format) {
    orvan::Image image = decode(file, format == ImageFormat::Jpeg ? "JPEG" : "PNG");
    ImageXObject out;
    out.width = image.width;
    out.height = image.height;
    out.color_space = "DeviceRGB";

    // Readers of a document take only real JPEG data under that filter, and CMYK pictures would
    // need a colour space and often inverted values too: both are stored as samples.
    if (format == ImageFormat::Jpeg && is_grey_or_rgb_jpeg(file)) {
        out.data.assign(file.begin(), file.end());
        if (image.channels == 1) out.color_space = "DeviceGray";
        out.filter = "DCTDecode";
        return out;
    }

    out.filter = "FlateDecode";
    if (image.channels == 4) {
        split_alpha(image.pixels, out);
    } else {
        out.data = image.channels == 1 ? rgb_from_grey(image.pixels) : std::move(image.pixels);
    }
    return out;
}

}  // namespace morvel
