/*
 * Changes pixels of an image in the depth and channels that it is stored in, so that the others
 * keep their exact bits. stored_samples unpacks a stream into rows, the methods read and overwrite
 * pixels there as bare sample numbers, and pack_samples compresses the rows again. Pixel access
 * checks no bounds: it relies on rects within the image and on a buffer of stride times height
 * bytes. darkest_pixel interprets the colour space to find numbers that suit fill.
 */
#include "stored_samples.h"

#include <algorithm>
#include <bit>
#include <limits>

#include "base/images/group4.h"
#include "png_rows.h"

namespace orvan::pdfobj {

namespace {

// The first of an array, or the only one there is.
std::string family_of(QPDFObjectHandle space) {
    if (space.isArray() && space.getArrayNItems() > 0) space = space.getArrayItem(0);
    return space.isName() ? space.getName() : "";
}

bool is_stencil(const PackedStream& image) {
    QPDFObjectHandle stencil = entry(image.entries, "/ImageMask");
    return stencil.isBool() && stencil.getBoolValue();
}

bool is_inverted(const PackedStream& image) {
    // The first pair stands for all channels: [1 0] is inverted, and no array means that it is
    // not.
    QPDFObjectHandle decode = entry(image.entries, "/Decode");
    return decode.isArray() && decode.getArrayNItems() >= 2 &&
           number_of(decode.getArrayItem(0)).value_or(0) >
               number_of(decode.getArrayItem(1)).value_or(1);
}

// Gives the index of the palette entry with the lowest sum of channels. With four channels higher
// values mean more ink, so the sign is turned. The RGB entries 255 255 255, 0 0 0 and 200 0 0 add
// up to 765, 0 and 200, which gives 1. Indexes above most are left out because no sample can hold
// them; an empty palette gives 0.
std::uint32_t darkest_of(const Bytes& palette, std::uint32_t channels, std::uint32_t most) {
    const bool is_ink = channels == 4;
    std::uint32_t darkest = 0;
    int least = std::numeric_limits<int>::max();
    for (std::uint32_t i = 0; (i + 1) * channels <= palette.size() && i <= most; ++i) {
        int light = 0;
        for (std::uint32_t c = 0; c < channels; ++c) {
            const int value = palette[i * channels + c];
            light += is_ink ? -value : value;
        }
        if (light < least) {
            least = light;
            darkest = i;
        }
    }
    return darkest;
}

}  // namespace

void StoredSamples::fill(const PixelRect& rect, const std::vector<std::uint32_t>& pixel) {
    for (std::size_t y = rect.top; y < rect.bottom; ++y) {
        std::uint8_t* row = rows.data() + y * stride();
        std::size_t bit = std::size_t{rect.left} * channels * bits;
        for (std::size_t x = rect.left; x < rect.right; ++x) {
            for (const std::uint32_t sample : pixel) {
                if (bits == 16) {
                    row[bit / 8] = static_cast<std::uint8_t>(sample >> 8);
                    row[bit / 8 + 1] = static_cast<std::uint8_t>(sample);
                } else {
                    // Depths below 8 divide a byte evenly, so no sample crosses into the next one.
                    // With 4 bits at bit 12 the shift is 0 and the mask 0x0f, which spares the
                    // neighbour in the upper half.
                    const std::size_t shift = 8 - bits - bit % 8;
                    const std::uint32_t place = ((1u << bits) - 1) << shift;
                    row[bit / 8] = static_cast<std::uint8_t>((row[bit / 8] & ~place) |
                                                             (sample << shift & place));
                }
                bit += bits;
            }
        }
    }
}

// Must unpack with the same bit order that fill packs with.
std::vector<std::uint32_t> StoredSamples::pixel_at(std::uint32_t x, std::uint32_t y) const {
    const std::uint8_t* row = rows.data() + y * stride();
    std::vector<std::uint32_t> pixel;
    for (std::uint32_t i = 0; i < channels; ++i) {
        const std::size_t bit = (std::size_t{x} * channels + i) * bits;
        const std::uint32_t byte = row[bit / 8];
        pixel.push_back(bits == 16 ? byte << 8 | row[bit / 8 + 1]
                                   : byte >> (8 - bits - bit % 8) & ((1u << bits) - 1));
    }
    return pixel;
}

// Compares the samples exactly and with one colour for all rects together, so two plain rects of
// different colours give false. No pixels at all give true.
bool StoredSamples::are_plain(const std::vector<PixelRect>& rects) const {
    std::optional<std::vector<std::uint32_t>> colour;
    for (const PixelRect& rect : rects) {
        for (std::uint32_t y = rect.top; y < rect.bottom; ++y) {
            for (std::uint32_t x = rect.left; x < rect.right; ++x) {
                std::vector<std::uint32_t> pixel = pixel_at(x, y);
                if (!colour)
                    colour = std::move(pixel);
                else if (pixel != *colour)
                    return false;
            }
        }
    }
    return true;
}

// Sorts the pixels of up to 2 columns on either side, from 8 rows above to 8 below, and fills with
// the middle one. That pixel really occurs in the image, whereas an average of palette indexes
// could be an unrelated colour. Away from the borders, a rect 10 rows high gives 26 rows of 4
// pixels, and place 52 of these 104 is taken.
void StoredSamples::fill_like_sides(const PixelRect& rect) {
    constexpr std::uint32_t near = 2;
    constexpr std::uint32_t high = 8;  // paper has a grain, which would show as stripes
    std::vector<std::vector<std::uint32_t>> pixels;
    const std::uint32_t bottom = std::min(rect.bottom + high, size.height);
    // Subtracting no more than there is keeps the unsigned numbers from wrapping at the border.
    for (std::uint32_t y = rect.top - std::min(high, rect.top); y < bottom; ++y) {
        for (std::uint32_t x = rect.left - std::min(near, rect.left); x < rect.left; ++x)
            pixels.push_back(pixel_at(x, y));
        for (std::uint32_t x = rect.right; x < std::min(rect.right + near, size.width); ++x)
            pixels.push_back(pixel_at(x, y));
    }
    // A rect as wide as the image has no sides, and its pixels stay.
    if (pixels.empty()) return;
    const auto middle = pixels.begin() + static_cast<std::ptrdiff_t>(pixels.size() / 2);
    std::ranges::nth_element(pixels, middle);
    fill(rect, *middle);
}

void StoredSamples::spread_edges_over(const std::vector<PixelRect>& rects) {
    struct Part {
        std::uint32_t left, right;
    };
    std::vector<Part> kept(size.height, {0, size.width});  // of each row
    for (const PixelRect& rect : rects) {
        for (std::uint32_t y = rect.top; y < rect.bottom; ++y) {
            Part& part = kept[y];
            // A rect that covers the left end of what is still kept moves that end, another one
            // moves the right end. In a row of 100, rects from 0 to 20 and from 80 to 100 leave 20
            // to 80.
            if (rect.left <= part.left) {
                part.left = std::max(part.left, rect.right);
            } else {
                part.right = std::min(part.right, rect.left);
            }
        }
    }
    const auto is_kept = [](const Part& part) { return part.left < part.right; };
    const auto first = std::ranges::find_if(kept, is_kept);
    if (first == kept.end()) {
        std::ranges::fill(rows, std::uint8_t{0});
        return;
    }
    const auto copy_row = [this](std::size_t from, std::size_t to) {
        std::copy_n(rows.data() + from * stride(), stride(), rows.data() + to * stride());
    };
    const auto first_kept = static_cast<std::uint32_t>(first - kept.begin());
    for (std::uint32_t y = first_kept; y < size.height; ++y) {
        const Part& part = kept[y];
        if (!is_kept(part)) {
            // The row above is already finished, since the loop starts at a row that is kept.
            copy_row(y - 1, y);
            continue;
        }
        fill({0, y, part.left, y + 1}, pixel_at(part.left, y));
        fill({part.right, y, size.width, y + 1}, pixel_at(part.right - 1, y));
    }
    // Comes last because the first kept row needs its own edges filled before it is copied
    // upwards.
    for (std::uint32_t y = 0; y < first_kept; ++y)
        copy_row(first_kept, y);
}

std::optional<StoredSamples> stored_samples(const PackedStream& image, PixelSize size) {
    constexpr std::uint64_t most_bytes = 512u << 20;
    QPDFObjectHandle depth = entry(image.entries, "/BitsPerComponent");
    StoredSamples samples{size, 1, 1, {}};
    // A stencil keeps the one channel of one bit set above, whatever its other entries say.
    if (!is_stencil(image)) {
        const auto channels = stored_channels(entry(image.entries, "/ColorSpace"));
        const long long bits = depth.isInteger() ? depth.getIntValue() : 0;
        const bool known = bits == 1 || bits == 2 || bits == 4 || bits == 8 || bits == 16;
        if (!channels || !known) return std::nullopt;
        samples.channels = *channels;
        samples.bits = static_cast<std::uint32_t>(bits);
    }
    const std::uint64_t expected = std::uint64_t{samples.stride()} * size.height;
    // Checked before unpacking, so that a huge stated size is turned down without making room for
    // it.
    if (expected > most_bytes) return std::nullopt;
    std::optional<UnpackedStream> data = unpack(image, Predictor::Undo, expected);
    if (!data || !data->rest.empty() || data->data.size() < expected) return std::nullopt;
    samples.rows = std::move(data->data);
    samples.rows.resize(expected);
    return samples;
}

std::vector<std::uint32_t> darkest_pixel(const PackedStream& image, const StoredSamples& samples) {
    const std::uint32_t most = (1u << samples.bits) - 1;
    QPDFObjectHandle space = entry(image.entries, "/ColorSpace");
    const std::string family = family_of(space);
    std::uint32_t sample = 0;
    if (family == "/Indexed") {
        const std::optional<ColorSpace> colors = read_color_space(space);
        if (colors && colors->palette) {
            sample = darkest_of(*colors->palette, colors->channels, most);
        }
    } else if (family == "/DeviceCMYK" || family == "/Separation" || family == "/DeviceN" ||
               samples.channels == 4) {
        // Here the samples stand for ink, so the full value is darkest; where they stand for
        // light, it is the 0 from above.
        sample = most;
    }
    // Inverted samples count backwards: with 8 bits, index 3 is stored as 252.
    return std::vector(samples.channels, is_inverted(image) ? most - sample : sample);
}

void pack_samples(PackedStream& image, StoredSamples samples) {
    // Bytes are best guessed from the same byte of the pixel before. Ten RGB pixels of 16 bits
    // make 60 bytes, treated as 10 pixels of 6 channels; below 8 bits each byte passes for a
    // pixel.
    const std::uint32_t whole = samples.bits < 8 ? 1 : samples.channels * samples.bits / 8;
    const auto in_row = static_cast<std::uint32_t>(samples.stride() / whole);
    // The predictors guess bytes from bytes, however many samples these hold.
    const Image bytes{in_row, samples.size.height, whole, std::move(samples.rows)};
    pack_rows(image, bytes);
    if (samples.bits != 1 || samples.channels != 1) return;
    // The encoder takes ones for ink, of which there is less than paper.
    std::size_t ones = 0;
    for (const std::uint8_t byte : bytes.pixels)
        ones += static_cast<std::size_t>(std::popcount(byte));
    // With mostly ones the rows are flipped for the encoder, and /BlackIs1 false then turns its
    // black back into zeros, so the decoded bits match the samples.
    const bool is_ink = ones < bytes.pixels.size() * 4;
    Bytes rows = bytes.pixels;
    if (!is_ink) std::ranges::transform(rows, rows.begin(), std::bit_not());
    Bytes fax = images::encode_group4(rows, samples.size.width, samples.size.height);
    // The stream holds the newly deflated rows by now, so the fax data competes with these and not
    // with the old content.
    if (fax.size() >= image.data.size()) return;
    image.data = std::move(fax);
    image.filters = {make_filter(
        "/CCITTFaxDecode",
        QPDFObjectHandle::parse("<</K -1/BlackIs1 " + std::string(is_ink ? "true" : "false") +
                                "/Columns " + std::to_string(samples.size.width) + "/Rows " +
                                std::to_string(samples.size.height) + ">>"))};
}

}  // namespace orvan::pdfobj
