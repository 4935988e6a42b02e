/*
 * Decodes a WebP file into an Image of three channels, or four when it has alpha or is animated.
 * The header is read first, because it gives the size of the image and chooses the path: a still
 * picture is decoded straight into the image's pixels, while an animation goes through
 * first_frame. Every failure of libwebp becomes an ImageError.
 */
#include <webp/decode.h>
#include <webp/demux.h>

#include <algorithm>
#include <memory>

#include "decoders.h"

namespace orvan::images {

namespace {

Image first_frame(ByteView file, Image image) {
    const WebPData data{file.data(), file.size()};
    const std::unique_ptr<WebPAnimDecoder, decltype(&WebPAnimDecoderDelete)> decoder(
        WebPAnimDecoderNew(&data, nullptr), WebPAnimDecoderDelete);
    std::uint8_t* canvas = nullptr;  // the decoder's own
    int timestamp = 0;
    if (!decoder || !WebPAnimDecoderGetNext(decoder.get(), &canvas, &timestamp)) {
        throw ImageError("the WebP data is damaged");
    }
    // The canvas holds four bytes for each pixel, so the image has to have four channels. It is
    // copied here because it goes away with the decoder.
    std::copy_n(canvas, image.pixels.size(), image.pixels.data());
    return image;
}

}  // namespace

Image decode_webp(ByteView file) {
    WebPBitstreamFeatures features;
    if (WebPGetFeatures(file.data(), file.size(), &features) != VP8_STATUS_OK) {
        throw ImageError("the WebP data is damaged");
    }
    // An animation counts as RGBA even without alpha, to match the animation decoder's canvas.
    const bool rgba = features.has_alpha || features.has_animation;
    Image image = make_image(static_cast<std::uint64_t>(features.width),
                             static_cast<std::uint64_t>(features.height), rgba ? 4 : 3);
    if (features.has_animation) return first_frame(file, std::move(image));

    const auto decode = rgba ? WebPDecodeRGBAInto : WebPDecodeRGBInto;
    // Bytes in a row, without padding: 10 pixels of RGB take 30.
    const int stride = features.width * static_cast<int>(image.channels);
    if (!decode(file.data(), file.size(), image.pixels.data(), image.pixels.size(), stride)) {
        throw ImageError("the WebP data is damaged");
    }
    return image;
}

}  // namespace orvan::images
