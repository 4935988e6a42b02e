/*
 * Decodes an image of a document to samples of eight bits, or gives none where the result could be
 * wrong. decode_picture checks the dictionary first and then unpacks the data; the filter that is
 * left decides who goes on: read_samples when there is none, otherwise decode_jpeg or
 * decode_jpeg2000. These two compare what the data says about itself with the dictionary before
 * they decode. A JPEG may come out smaller than its full size when less is wanted.
 */
#include "picture.h"

#include <algorithm>

#include "base/images/jpeg.h"

namespace orvan::pdfobj {

namespace {

constexpr std::uint64_t most_sample_bytes = 512u << 20;

// The upper limit also keeps the products of width, height and channels far within 64 bits.
std::optional<std::uint32_t> count_of(QPDFObjectHandle object) {
    if (!object.isInteger()) return std::nullopt;
    const long long value = object.getIntValue();
    if (value < 1 || value > 1'000'000) return std::nullopt;
    return static_cast<std::uint32_t>(value);
}

// Colours that are mixed or rounded would no longer match the ones that a mask names, nor those
// that were multiplied by their opacity.
bool depends_on_exact_colors(const QpdfEntries& image) {
    // An array names ranges of colours to leave out. A stencil, which is a stream, does not depend
    // on colours.
    if (entry(image, "/Mask").isArray()) return true;
    QPDFObjectHandle soft_mask = entry(image, "/SMask");
    return soft_mask.isStream() && soft_mask.getDict().hasKey("/Matte");
}

// The scale of decoding, 8, 4, 2 or 1 eighths. It is halved as long as the result keeps at least
// twice the wanted width and height. For 4000 by 3000 with 500 by 375 wanted, 8 becomes 4 and then
// 2, which gives 1000 by 750; another half would leave only 500.
std::uint32_t eighths_for(PixelSize size, PixelSize wanted) {
    std::uint32_t eighths = 8;
    while (eighths > 1 &&
           std::uint64_t{size.width} * eighths / 2 >= std::uint64_t{wanted.width} * 16 &&
           std::uint64_t{size.height} * eighths / 2 >= std::uint64_t{wanted.height} * 16) {
        eighths /= 2;
    }
    return eighths;
}

std::optional<Picture> decode_jpeg(const UnpackedStream& data, const ColorSpace& space,
                                   PixelSize size, PixelSize wanted) {
    // Viewers differ on data that contradicts the dictionary around it.
    QPDFObjectHandle parameters = data.rest.front().parameters;
    if (parameters.isDictionary() && parameters.hasKey("/ColorTransform")) return std::nullopt;
    const images::JpegHeader header = images::read_jpeg_header(data.data);
    // Compared before decoding, so that data at odds with the dictionary costs no more than its
    // header.
    if (PixelSize{header.width, header.height} != size || header.channels != space.channels ||
        space.palette) {
        return std::nullopt;
    }
    images::JpegSamples jpeg = images::decode_jpeg_samples(data.data, eighths_for(size, wanted));
    return Picture{std::move(jpeg.image), space.object, true, jpeg.has_adobe_marker};
}

// What the data itself says: the dictionary around it need not agree.
std::optional<Jpeg2000> read_jpeg2000_header(ByteView data) {
    constexpr std::uint8_t begin[] = {0xFF, 0x4F, 0xFF, 0x51};  // of the picture and its size
    constexpr std::size_t header_size = 42;
    // Boxes of a JP2 file may come before the picture itself, so its beginning is searched for.
    // When it is not found, the header is empty and the size check refuses it.
    const auto found = std::ranges::search(data, begin);
    const ByteView header = data.subspan(static_cast<std::size_t>(found.begin() - data.begin()));
    if (header.size() < header_size) return std::nullopt;
    const auto number = [&](std::size_t at) {
        return std::uint32_t{header[at]} << 24 | std::uint32_t{header[at + 1]} << 16 |
               std::uint32_t{header[at + 2]} << 8 | header[at + 3];
    };
    // The size is told as the far corner of a grid, and the picture begins at the offset: from 100
    // to 1100 it is 1000 wide.
    const PixelSize end{number(8), number(12)};
    const PixelSize offset{number(16), number(20)};
    // Without this the subtraction below would wrap around to a huge size.
    if (offset.width >= end.width || offset.height >= end.height) return std::nullopt;
    return Jpeg2000{data,
                    {end.width - offset.width, end.height - offset.height},
                    std::uint32_t{header[40]} << 8 | header[41]};
}

std::optional<Picture> decode_jpeg2000(const PackedStream& image, const UnpackedStream& data,
                                       const ColorSpace& space, PixelSize size,
                                       const Jpeg2000Decoder& decoder) {
    const std::optional<Jpeg2000> picture = read_jpeg2000_header(data.data);
    // The test of picture comes first, as the others look into it. /SMaskInData rules the picture
    // out whatever its value.
    const bool is_plain = picture && picture->size == size && !space.palette &&
                          picture->channels == space.channels && space.channels != 4 &&
                          entry(image.entries, "/SMaskInData").isNull();
    if (!is_plain || !decoder) return std::nullopt;
    std::optional<Image> samples = decoder(*picture);
    if (!samples) return std::nullopt;
    return Picture{std::move(*samples), space.object, true};
}

// One sample of 1 to 16 bits, as it stands.
std::uint32_t sample_at(const std::uint8_t* row, std::size_t index, std::uint32_t bits) {
    if (bits == 8) return row[index];
    // The high byte comes first.
    if (bits == 16) return static_cast<std::uint32_t>(row[index * 2] << 8 | row[index * 2 + 1]);
    const std::size_t bit = index * bits;
    // Samples fill a byte from its highest bits. With two bits, index 5 begins at bit 10: byte 1,
    // shifted by 8 - 2 - 2 = 4, of which two bits are kept.
    return row[bit / 8] >> (8 - bits - bit % 8) & ((1u << bits) - 1);
}

std::optional<Picture> read_samples(UnpackedStream&& data, const ColorSpace& space, PixelSize size,
                                    std::uint32_t bits) {
    // With a palette one index stands for the pixel, however many channels its colour has.
    const std::size_t in_row = std::size_t{size.width} * (space.palette ? 1 : space.channels);
    // Each row begins at a whole byte: ten RGB pixels of one bit are 30 bits and take 4 bytes.
    const std::size_t stride = (in_row * bits + 7) / 8;
    if (data.data.size() < stride * size.height) return std::nullopt;

    Picture picture{{size.width, size.height, space.channels, {}}, space.object};
    Bytes& out = picture.samples.pixels;
    // Such samples are already in the form of the result, so the buffer is taken over and only cut
    // to size.
    if (bits == 8 && !space.palette) {
        out = std::move(data.data);
        out.resize(stride * size.height);
        return picture;
    }
    out.reserve(std::size_t{size.width} * size.height * space.channels);
    const std::uint32_t most = (1u << bits) - 1;
    for (std::size_t y = 0; y < size.height; ++y) {
        const std::uint8_t* row = data.data.data() + y * stride;
        for (std::size_t i = 0; i < in_row; ++i) {
            const std::uint32_t sample = sample_at(row, i, bits);
            if (!space.palette) {
                // Stretches the range to 0 to 255: of four bits, 7 becomes 7 * 255 / 15 = 119.
                // Even 65535 * 255 fits into 32 bits.
                out.push_back(static_cast<std::uint8_t>(sample * 255 / most));
                continue;
            }
            const std::size_t color = std::size_t{sample} * space.channels;
            // One index beyond the end of the palette gives up the whole picture. With three
            // channels, index 5 needs bytes 15 to 17.
            if (color + space.channels > space.palette->size()) return std::nullopt;
            append(out, ByteView(*space.palette).subspan(color, space.channels));
        }
    }
    return picture;
}

}  // namespace

std::optional<PixelSize> pixel_size(const QpdfEntries& image) {
    const auto width = count_of(entry(image, "/Width"));
    const auto height = count_of(entry(image, "/Height"));
    if (!width || !height) return std::nullopt;
    return PixelSize{*width, *height};
}

std::optional<Picture> decode_picture(const PackedStream& image, PixelSize wanted,
                                      const Jpeg2000Decoder& jpeg2000) {
    const std::optional<PixelSize> size = pixel_size(image.entries);
    const std::optional<ColorSpace> space = read_color_space(entry(image.entries, "/ColorSpace"));
    if (!size || !space || depends_on_exact_colors(image.entries)) return std::nullopt;
    // /Decode changes what palette entries are chosen; of other samples it stays as it is.
    if (space->palette && !entry(image.entries, "/Decode").isNull()) return std::nullopt;

    const std::size_t expected = std::size_t{size->width} * size->height * space->channels;
    // Refused before anything is unpacked. The channels are those behind a palette: 20000 by 10000
    // pixels in RGB make 600 million bytes, which is over the limit of 536,870,912.
    if (expected > most_sample_bytes) return std::nullopt;
    std::optional<UnpackedStream> data = unpack(image, Predictor::Undo, expected);
    if (!data) return std::nullopt;
    if (data->rest.empty()) {
        const auto bits = count_of(entry(image.entries, "/BitsPerComponent"));
        // A missing number equals none of these and is refused too.
        const bool known = bits == 1 || bits == 2 || bits == 4 || bits == 8 || bits == 16;
        // Indexes have eight bits at most.
        if (!known || (space->palette && *bits > 8)) return std::nullopt;
        return read_samples(std::move(*data), *space, *size, *bits);
    }
    QPDFObjectHandle filter = data->rest[0].name;
    // Only a single filter left over can be handled here.
    if (data->rest.size() != 1) return std::nullopt;
    if (filter.isNameAndEquals("/JPXDecode"))
        return decode_jpeg2000(image, *data, *space, *size, jpeg2000);
    if (!filter.isNameAndEquals("/DCTDecode")) return std::nullopt;
    // Damaged JPEG data counts as a picture that cannot be decoded, not as a failure of the
    // caller.
    try {
        return decode_jpeg(*data, *space, *size, wanted);
    } catch (const ImageError&) {
        return std::nullopt;
    }
}

}  // namespace orvan::pdfobj
