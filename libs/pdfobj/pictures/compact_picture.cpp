/*
 * Stores samples without loss in a form chosen by their colours. An image with opacity is split
 * first: its three colour channels go through new_compact_picture again, and the opacity becomes
 * the /SMask. Otherwise find_palette counts the colours: black and white alone go to Group 4, few
 * enough colours to an indexed picture, and the rest to packed_picture, which keeps eight bits a
 * sample.
 */
#include <algorithm>
#include <unordered_map>

#include "../stream_data.h"
#include "base/images/group4.h"
#include "new_picture.h"
#include "png_rows.h"

namespace orvan::pdfobj {

namespace {

constexpr std::uint32_t black = 0x000000;
constexpr std::uint32_t white = 0xFFFFFF;

// Colours stand in the order in which they first appear, and colors[indexes[i]] is the colour of
// pixel i.
struct Palette {
    std::vector<std::uint32_t> colors;  // 0xRRGGBB
    std::vector<std::uint8_t> indexes;  // of each pixel
};

// None when there are more colours than a palette holds.
std::optional<Palette> find_palette(const Image& image) {
    Palette palette;
    std::unordered_map<std::uint32_t, std::uint8_t> known;
    palette.indexes.reserve(std::size_t{image.width} * image.height);
    std::uint32_t last = 0;
    std::uint8_t last_index = 0;
    for (std::size_t i = 0; i < image.pixels.size(); i += image.channels) {
        const std::uint8_t* p = &image.pixels[i];
        // Gray is spread over all three parts, 0x80 to 0x808080, so that later tests need not tell
        // gray from RGB.
        const std::uint32_t color = image.channels == 1
                                        ? p[0] * 0x010101u
                                        : static_cast<std::uint32_t>(p[0] << 16 | p[1] << 8 | p[2]);
        // Runs of one colour skip the lookup. The first pixel must not, even when it is black and
        // so equals the initial value of last: no colour is known yet.
        if (color != last || palette.colors.empty()) {
            const auto [entry, is_new] =
                known.try_emplace(color, static_cast<std::uint8_t>(palette.colors.size()));
            if (is_new) {
                // The 257th colour gives up. Its index, 256 cut down to 0, is in the map by then
                // but is never used.
                if (palette.colors.size() == 256) return std::nullopt;
                palette.colors.push_back(color);
            }
            last = color;
            last_index = entry->second;
        }
        palette.indexes.push_back(last_index);
    }
    return palette;
}

// Several to a byte, each row in whole bytes.
Bytes packed_rows(const Image& image, const Palette& palette, unsigned bits) {
    const std::size_t per_byte = 8 / bits;
    // Rounded up: ten pixels of one bit take (10 + 7) / 8 = 2 bytes.
    const std::size_t row_size = (image.width + per_byte - 1) / per_byte;
    Bytes rows(row_size * image.height);
    std::size_t pixel = 0;
    for (std::size_t y = 0; y < image.height; ++y) {
        for (std::size_t x = 0; x < image.width; ++x) {
            // The leftmost pixel takes the highest bits. With two bits, pixels 0 to 3 are shifted
            // by 6, 4, 2 and 0. This holds for 1, 2, 4 and 8 bits, where no pixel crosses a byte.
            const std::size_t shift = 8 - bits * (x % per_byte + 1);
            rows[y * row_size + x / per_byte] |=
                static_cast<std::uint8_t>(palette.indexes[pixel++] << shift);
        }
    }
    return rows;
}

// Takes a palette of black and white only, and a copy of it, as the indexes are rewritten.
QPDFObjectHandle bilevel_picture(const Document& document, const Image& image, Palette palette) {
    // The encoder takes ones for ink.
    const std::uint8_t ink = palette.colors.front() == black ? 0 : 1;
    for (std::uint8_t& index : palette.indexes)
        index = index == ink ? 1 : 0;
    const Bytes data =
        images::encode_group4(packed_rows(image, palette, 1), image.width, image.height);
    QPDFObjectHandle picture =
        QPDFObjectHandle::newStream(&document.qpdf(), std::string(as_text(data)));
    // Has to come before the entries below, as it sets eight bits a sample.
    describe_picture(picture, image.width, image.height, 1);
    QPDFObjectHandle entries = picture.getDict();
    entries.replaceKey("/BitsPerComponent", QPDFObjectHandle::newInteger(1));
    entries.replaceKey("/Filter", QPDFObjectHandle::newName("/CCITTFaxDecode"));
    // A /K below zero means Group 4. /BlackIs1 stays at its default, false, so that ink is decoded
    // to 0, which is black in /DeviceGray.
    entries.replaceKey("/DecodeParms",
                       QPDFObjectHandle::parse("<</K -1/Columns " + std::to_string(image.width) +
                                               "/Rows " + std::to_string(image.height) + ">>"));
    return picture;
}

QPDFObjectHandle palette_picture(const Document& document, const Image& image,
                                 const Palette& palette) {
    const std::size_t count = palette.colors.size();
    // The least width that holds the highest index: three colours take two bits, 17 take eight.
    const unsigned bits = count <= 2 ? 1 : count <= 4 ? 2 : count <= 16 ? 4 : 8;
    QPDFObjectHandle picture = new_stream(document, packed_rows(image, palette, bits));
    describe_picture(picture, image.width, image.height, 3);
    std::string colors;
    for (const std::uint32_t color : palette.colors) {
        // Red, green, blue, each cut to its low byte: 0x12AB34 gives 12, AB, 34.
        for (const int shift : {16, 8, 0})
            colors += static_cast<char>(color >> shift);
    }
    QPDFObjectHandle entries = picture.getDict();
    entries.replaceKey("/BitsPerComponent", QPDFObjectHandle::newInteger(bits));
    // Replaces the /DeviceRGB that describe_picture wrote. The number in it is the highest index,
    // not the count: 4 for five colours.
    entries.replaceKey(
        "/ColorSpace",
        QPDFObjectHandle::newArray({QPDFObjectHandle::newName("/Indexed"),
                                    QPDFObjectHandle::newName("/DeviceRGB"),
                                    QPDFObjectHandle::newInteger(static_cast<long long>(count) - 1),
                                    QPDFObjectHandle::newString(colors)}));
    return picture;
}

struct SplitImage {
    Image colors;
    std::optional<Image> opacity;  // none where nothing shines through
};

// Expects four channels, opacity last. The opacity is gathered in any case and dropped at the end
// if every pixel had 255.
SplitImage split_opacity(const Image& image) {
    const std::size_t count = image.pixels.size() / 4;
    SplitImage split{{image.width, image.height, 3, {}}, Image{image.width, image.height, 1, {}}};
    split.colors.pixels.reserve(count * 3);
    split.opacity->pixels.reserve(count);
    bool is_opaque = true;
    for (std::size_t i = 0; i < count; ++i) {
        const std::uint8_t* pixel = image.pixels.data() + i * 4;
        append(split.colors.pixels, ByteView(pixel, 3));
        split.opacity->pixels.push_back(pixel[3]);
        is_opaque = is_opaque && pixel[3] == 255;
    }
    if (is_opaque) split.opacity.reset();
    return split;
}

QPDFObjectHandle packed_picture(const Document& document, const Image& image) {
    PackedStream packed;
    pack_rows(packed, image);
    // Must come before filter is used, which looks in these entries and gives null for what is not
    // there.
    store_filters(packed.entries, packed.filters);
    QPDFObjectHandle picture = QPDFObjectHandle::newStream(&document.qpdf());
    describe_picture(picture, image.width, image.height, image.channels);
    const auto filter = [&](const char* key) {
        const auto entry = packed.entries.find(key);
        return entry == packed.entries.end() ? QPDFObjectHandle::newNull() : entry->second;
    };
    picture.replaceStreamData(std::string(as_text(packed.data)), filter("/Filter"),
                              filter("/DecodeParms"));
    return picture;
}

}  // namespace

QPDFObjectHandle new_compact_picture(const Document& document, const Image& image) {
    if (image.channels == 4) {
        const auto [colors, opacity] = split_opacity(image);
        // Goes no deeper than this one call, since colors has three channels.
        QPDFObjectHandle picture = new_compact_picture(document, colors);
        // Not by way of a palette, even for few levels: a soft mask has to be in /DeviceGray.
        if (opacity) picture.getDict().replaceKey("/SMask", packed_picture(document, *opacity));
        return picture;
    }
    if (const std::optional<Palette> palette = find_palette(image)) {
        const auto is_ink_or_paper = [](std::uint32_t color) {
            return color == black || color == white;
        };
        if (std::ranges::all_of(palette->colors, is_ink_or_paper)) {
            return bilevel_picture(document, image, *palette);
        }
        // More than 16 grays would need indexes of eight bits, as large as the samples themselves,
        // and the table besides.
        if (image.channels == 3 || palette->colors.size() <= 16) {
            return palette_picture(document, image, *palette);
        }
    }
    return packed_picture(document, image);
}

}  // namespace orvan::pdfobj
