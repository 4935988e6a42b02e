/*
 * Rebuilds single image streams in a smaller form and returns nothing when the result would not be
 * worth it or the image cannot be handled. There are three ways: shrink_image may lose quality,
 * since it scales down and encodes a JPEG; repack_samples packs 8-bit samples anew without loss;
 * shrink_bilevel turns one-bit images into CCITT Group 4. Each starts from a copy of the image's
 * dictionary entries and puts new data and filters beside them, so the stream passed in stays as
 * it was.
 */
#include "image_shrinking.h"

#include <algorithm>
#include <bit>

#include "base/images/group4.h"
#include "base/images/jpeg.h"
#include "pdfobj/pictures/png_rows.h"
#include "pdfobj/pictures/resample.h"

namespace orvan::compress {

namespace {

// Every further JPEG generation costs quality, which a few bytes are not worth.
constexpr double worthwhile = 0.9;

QPDFObjectHandle integer(std::uint32_t value) {
    return QPDFObjectHandle::newInteger(value);
}

// The entries were copied from the old image, so whatever the decoding or scaling changed has to
// be overwritten, or the dictionary would no longer fit the new data.
void describe(pdfobj::PackedStream& out, const pdfobj::Picture& picture) {
    out.entries["/Width"] = integer(picture.samples.width);
    out.entries["/Height"] = integer(picture.samples.height);
    out.entries["/BitsPerComponent"] = integer(8);
    out.entries["/ColorSpace"] = picture.color_space;
}

Bytes as_jpeg(const pdfobj::Picture& picture, int quality) {
    const Image& image = picture.samples;
    const std::size_t stride = std::size_t{image.width} * image.channels;
    using Four = images::JpegSettings::FourChannels;
    return images::encode_jpeg(
        {image.width, image.height, image.channels, stride, image.pixels.data()},
        {quality, true, picture.has_adobe_marker ? Four::CmykWithAdobeMarker : Four::Cmyk});
}

// A picture that was a JPEG before is not tried without loss. For others the estimate saves
// needless packing: against a JPEG of 40000 bytes, rows are packed only if they are estimated
// below 60000, and kept only if they really take 40000 or less.
pdfobj::PackedStream smallest_form(pdfobj::PackedStream out, const pdfobj::Picture& picture,
                                   int quality) {
    Bytes jpeg = as_jpeg(picture, quality);
    // Drawings and screenshots are often smaller without any loss.
    if (!picture.from_jpeg && pdfobj::estimated_size(picture.samples) < jpeg.size() * 3 / 2) {
        pdfobj::PackedStream lossless;
        pdfobj::pack_rows(lossless, picture.samples);
        if (lossless.data.size() <= jpeg.size()) {
            out.data = std::move(lossless.data);
            out.filters = std::move(lossless.filters);
            return out;
        }
    }
    out.data = std::move(jpeg);
    out.filters = {pdfobj::make_filter("/DCTDecode")};
    return out;
}

bool has_one_channel(const pdfobj::QpdfEntries& image) {
    QPDFObjectHandle object = pdfobj::entry(image, "/ColorSpace");
    if (object.isNull()) return true;  // a mask
    const std::optional<pdfobj::ColorSpace> space = pdfobj::read_color_space(object);
    // A palette image counts as one channel, since each sample is a single index whatever the
    // colours behind it. A colour space that cannot be read gives false.
    return space && (space->channels == 1 || space->palette);
}

}  // namespace

std::optional<pdfobj::PackedStream> shrink_image(const pdfobj::PackedStream& image,
                                                 const ImageTarget& target) {
    // Small icons suffer most from a JPEG and gain least.
    constexpr std::size_t small = 4096;
    if (image.data.size() < small) return std::nullopt;
    std::optional<pdfobj::Picture> picture = pdfobj::decode_picture(image, target.size);
    if (!picture) return std::nullopt;
    // The decoder is told the target size, but its result may still be larger. Taking the lesser
    // of each side means that a picture already below the target is never enlarged.
    const pdfobj::PixelSize size{std::min(picture->samples.width, target.size.width),
                                 std::min(picture->samples.height, target.size.height)};
    if (size != pdfobj::PixelSize{picture->samples.width, picture->samples.height}) {
        picture->samples = pdfobj::scaled_down(picture->samples, size.width, size.height);
    }
    pdfobj::PackedStream out{image.entries, {}, {}};
    describe(out, *picture);
    out = smallest_form(std::move(out), *picture, target.jpeg_quality);
    // An image of 100000 bytes is replaced only if the new one has at most 90000.
    const double limit = worthwhile * static_cast<double>(image.data.size());
    if (static_cast<double>(out.data.size()) > limit) return std::nullopt;
    return out;
}

std::optional<pdfobj::PackedStream> repack_samples(const pdfobj::PackedStream& image) {
    if (pdfobj::entry(image.entries, "/BitsPerComponent").unparseResolved() != "8")
        return std::nullopt;
    const std::optional<pdfobj::ColorSpace> space =
        pdfobj::read_color_space(pdfobj::entry(image.entries, "/ColorSpace"));
    const std::optional<pdfobj::PixelSize> size = pdfobj::pixel_size(image.entries);
    if (!size || !space || space->palette) return std::nullopt;
    // One byte for each channel of each pixel: 100 by 50 pixels in three channels make 15000
    // bytes.
    const std::size_t expected = std::size_t{size->width} * size->height * space->channels;
    std::optional<pdfobj::UnpackedStream> data =
        pdfobj::unpack(image, pdfobj::Predictor::Keep, expected);
    // With a predictor still in place the bytes are not plain samples, and their number would not
    // match the expected one.
    if (!data || !data->rest.empty() || !data->predictor.isNull()) return std::nullopt;
    if (data->data.size() < expected) return std::nullopt;
    // Surplus bytes at the end are cut off, while too few already ended the work above.
    data->data.resize(expected);

    const Image samples{size->width, size->height, space->channels, std::move(data->data)};
    if (pdfobj::estimated_size(samples) > image.data.size()) return std::nullopt;
    pdfobj::PackedStream out{image.entries, {}, {}};
    pdfobj::pack_rows(out, samples);
    return out;
}

bool is_bilevel(const pdfobj::QpdfEntries& image) {
    // A mask has one bit per sample even where its dictionary leaves /BitsPerComponent out.
    return pdfobj::entry(image, "/ImageMask").unparseResolved() == "true" ||
           pdfobj::entry(image, "/BitsPerComponent").unparseResolved() == "1";
}

std::optional<pdfobj::PackedStream> shrink_bilevel(const pdfobj::PackedStream& image) {
    const std::optional<pdfobj::PixelSize> size = pdfobj::pixel_size(image.entries);
    if (!has_one_channel(image.entries)) return std::nullopt;
    std::optional<pdfobj::UnpackedStream> data = pdfobj::unpack(image, pdfobj::Predictor::Undo);
    if (!size || !data || !data->rest.empty()) return std::nullopt;
    // Rows are padded to whole bytes: 10 pixels take 2 bytes.
    const std::size_t row_bytes = (std::size_t{size->width} + 7) / 8;
    Bytes& rows = data->data;
    if (rows.size() < row_bytes * size->height) return std::nullopt;
    rows.resize(row_bytes * size->height);

    std::size_t ones = 0;
    for (const std::uint8_t byte : rows)
        ones += static_cast<std::size_t>(std::popcount(byte));
    // Half of all bits is four per byte: in 100 bytes, up to 400 ones count as black. Padding bits
    // are counted too.
    const bool ones_are_black = ones <= rows.size() * 4;
    if (!ones_are_black) {
        // The rarer value is to be black for the encoder, so a page that is mostly ones is
        // inverted first. /BlackIs1 below is then false, which makes a reader put out zeros for
        // black and so restores the original bits.
        for (std::uint8_t& byte : rows)
            byte = static_cast<std::uint8_t>(~byte);
    }
    pdfobj::PackedStream out{image.entries, {}, {}};
    out.data = images::encode_group4(rows, size->width, size->height);
    // Nothing is lost here, so any gain at all is enough, unlike in shrink_image.
    if (out.data.size() >= image.data.size()) return std::nullopt;

    QPDFObjectHandle parameters = QPDFObjectHandle::newDictionary();
    // A negative /K stands for Group 4, which is what the data holds.
    parameters.replaceKey("/K", QPDFObjectHandle::newInteger(-1));
    parameters.replaceKey("/Columns", integer(size->width));
    parameters.replaceKey("/Rows", integer(size->height));
    parameters.replaceKey("/BlackIs1", QPDFObjectHandle::newBool(ones_are_black));
    out.filters = {pdfobj::make_filter("/CCITTFaxDecode", parameters)};
    return out;
}

}  // namespace orvan::compress
