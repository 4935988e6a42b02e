/*
 * Makes smaller streams out of image objects, or gives none when a step fails or gains too little.
 * Shrinking decodes the picture, scales it and chooses between JPEG and lossless rows. Repacking
 * 8-bit samples and turning bilevel images into fax data work on the stored samples instead and
 * keep their values. Results start from a copy of the image's entries.
 */
#include "shrinking.h"

#include <algorithm>
#include <bit>

#include "base/images/group4.h"
#include "base/images/jpeg.h"
#include "png_rows.h"
#include "resample.h"

namespace orvan::pdfobj {

namespace {

// Every further JPEG generation costs quality, which a few bytes are not worth.
constexpr double worthwhile = 0.9;

QPDFObjectHandle integer(std::uint32_t value) {
    return QPDFObjectHandle::newInteger(value);
}

void describe(PackedStream& out, const Picture& picture) {
    out.entries["/Width"] = integer(picture.samples.width);
    out.entries["/Height"] = integer(picture.samples.height);
    out.entries["/BitsPerComponent"] = integer(8);
    out.entries["/ColorSpace"] = picture.color_space;
}

Bytes as_jpeg(const Picture& picture, int quality) {
    const Image& image = picture.samples;
    const std::size_t stride = std::size_t{image.width} * image.channels;
    using Four = images::JpegSettings::FourChannels;
    return images::encode_jpeg(
        {image.width, image.height, image.channels, stride, image.pixels.data()},
        {quality, true, picture.has_adobe_marker ? Four::CmykWithAdobeMarker : Four::Cmyk});
}

PackedStream smallest_form(PackedStream out, const Picture& picture, int quality) {
    Bytes jpeg = as_jpeg(picture, quality);
    // Drawings and screenshots are often smaller without any loss.
    if (!picture.from_jpeg && estimated_size(picture.samples) < jpeg.size() * 3 / 2) {
        // The estimate is rough, so it may exceed the JPEG by almost half: against 10000 bytes an
        // estimate of 14000 is still tried, but the real result must then be 10000 or less. It is
        // packed into a stream of its own, so that out is untouched if the JPEG wins.
        PackedStream lossless;
        pack_rows(lossless, picture.samples);
        if (lossless.data.size() <= jpeg.size()) {
            out.data = std::move(lossless.data);
            out.filters = std::move(lossless.filters);
            return out;
        }
    }
    out.data = std::move(jpeg);
    out.filters = {make_filter("/DCTDecode")};
    return out;
}

bool has_one_channel(const QpdfEntries& image) {
    QPDFObjectHandle object = entry(image, "/ColorSpace");
    if (object.isNull()) return true;  // a mask
    const std::optional<ColorSpace> space = read_color_space(object);
    // A palette's colours have several channels, but the data holds one index for each pixel.
    return space && (space->channels == 1 || space->palette);
}

}  // namespace

std::optional<PackedStream> shrink_image(const PackedStream& image, const ImageTarget& target) {
    // Small icons suffer most from a JPEG and gain least.
    constexpr std::size_t small = 4096;
    if (image.data.size() < small) return std::nullopt;
    std::optional<Picture> picture = decode_picture(image, target.size, target.jpeg2000);
    if (!picture) return std::nullopt;
    // Each side is capped on its own and neither grows: 1000 x 800 with a target of 500 x 900
    // becomes 500 x 800.
    const PixelSize size{std::min(picture->samples.width, target.size.width),
                         std::min(picture->samples.height, target.size.height)};
    if (size != PixelSize{picture->samples.width, picture->samples.height}) {
        picture->samples = scaled_down(picture->samples, size.width, size.height);
    }
    PackedStream out{image.entries, {}, {}};
    // Has to come after the scaling, since it writes the size of the samples as they are now.
    describe(out, *picture);
    out = smallest_form(std::move(out), *picture, target.jpeg_quality);
    // An image of 5000 bytes must come down to 4500 or less.
    const double limit = worthwhile * static_cast<double>(image.data.size());
    if (static_cast<double>(out.data.size()) > limit) return std::nullopt;
    return out;
}

std::optional<PackedStream> repack_samples(const PackedStream& image) {
    if (entry(image.entries, "/BitsPerComponent").unparseResolved() != "8") return std::nullopt;
    const std::optional<ColorSpace> space = read_color_space(entry(image.entries, "/ColorSpace"));
    const std::optional<PixelSize> size = pixel_size(image.entries);
    if (!size || !space || space->palette) return std::nullopt;
    const std::size_t expected = std::size_t{size->width} * size->height * space->channels;
    // Keep leaves differences as they are and reports their predictor, so that data already stored
    // that way can be told apart and left alone.
    std::optional<UnpackedStream> data = unpack(image, Predictor::Keep, expected);
    if (!data || !data->rest.empty() || !data->predictor.isNull()) return std::nullopt;
    // Too few samples mean damage, while bytes after the last row are merely dropped.
    if (data->data.size() < expected) return std::nullopt;
    data->data.resize(expected);

    const Image samples{size->width, size->height, space->channels, std::move(data->data)};
    if (estimated_size(samples) > image.data.size()) return std::nullopt;
    PackedStream out{image.entries, {}, {}};
    pack_rows(out, samples);
    return out;
}

bool is_bilevel(const QpdfEntries& image) {
    return entry(image, "/ImageMask").unparseResolved() == "true" ||
           entry(image, "/BitsPerComponent").unparseResolved() == "1";
}

// Takes the data as one bit per pixel without checking the depth, so the image should have passed
// is_bilevel.
std::optional<PackedStream> shrink_bilevel(const PackedStream& image) {
    const std::optional<PixelSize> size = pixel_size(image.entries);
    if (!has_one_channel(image.entries)) return std::nullopt;
    std::optional<UnpackedStream> data = unpack(image, Predictor::Undo);
    if (!size || !data || !data->rest.empty()) return std::nullopt;
    // Rows end on whole bytes: 10 pixels take 2.
    const std::size_t row_bytes = (std::size_t{size->width} + 7) / 8;
    Bytes& rows = data->data;
    if (rows.size() < row_bytes * size->height) return std::nullopt;
    rows.resize(row_bytes * size->height);

    std::size_t ones = 0;
    for (const std::uint8_t byte : rows)
        ones += static_cast<std::size_t>(std::popcount(byte));
    // Four ones per byte are half of all bits. The rarer value becomes the encoder's ones: 100
    // bytes with 500 ones are flipped and have 300 left.
    const bool ones_are_black = ones <= rows.size() * 4;
    if (!ones_are_black) {
        for (std::uint8_t& byte : rows)
            byte = static_cast<std::uint8_t>(~byte);
    }
    PackedStream out{image.entries, {}, {}};
    out.data = images::encode_group4(rows, size->width, size->height);
    if (out.data.size() >= image.data.size()) return std::nullopt;

    QPDFObjectHandle parameters = QPDFObjectHandle::newDictionary();
    parameters.replaceKey("/K", QPDFObjectHandle::newInteger(-1));
    parameters.replaceKey("/Columns", integer(size->width));
    parameters.replaceKey("/Rows", integer(size->height));
    // Tells the decoder whether black comes out as ones or zeros, which undoes the flip. The
    // decoded bits equal the original ones, so the entries about colour still fit.
    parameters.replaceKey("/BlackIs1", QPDFObjectHandle::newBool(ones_are_black));
    out.filters = {make_filter("/CCITTFaxDecode", parameters)};
    return out;
}

}  // namespace orvan::pdfobj
