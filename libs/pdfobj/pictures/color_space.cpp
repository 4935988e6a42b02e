/*
 * Finds out how many numbers make a pixel and, for a palette, which colours its indexes choose.
 * stored_channels goes by the space's name alone; read_color_space calls it on the base of a
 * palette, so that the count is that of the colours, not of the indexes.
 */
#include "color_space.h"

#include "../document.h"
#include "../stream_data.h"
#include "../structure/dictionary_parts.h"
#include "base/word_list.h"

namespace orvan::pdfobj {

namespace {

std::optional<Bytes> read_palette(QPDFObjectHandle table) {
    if (table.isString()) return to_bytes(table.getStringValue());
    if (!table.isStream()) return std::nullopt;
    constexpr std::size_t most_colors = 256;
    constexpr std::size_t most_channels = 4;
    Bytes colors;
    // 2048 bytes, twice what 256 colours of four channels take.
    const std::size_t limit = 2 * most_colors * most_channels;  // some end in white space
    if (!append_decoded_data(colors, table, limit)) return std::nullopt;
    return colors;
}

}  // namespace

std::optional<std::uint32_t> stored_channels(QPDFObjectHandle object) {
    constexpr std::size_t most_inks = 32;
    std::vector<QPDFObjectHandle> parts = items_of(object);
    const std::string name = parts.empty() ? "" : parts[0].unparseResolved();
    // For /Indexed this is the index itself, whatever its base has.
    if (has_word("/DeviceGray /CalGray /Separation /Indexed", name)) return 1;
    if (has_word("/DeviceRGB /CalRGB /Lab", name)) return 3;
    if (name == "/DeviceCMYK") return 4;
    if (parts.size() < 2) return std::nullopt;
    // The second item is the list of ink names for /DeviceN, and the profile's stream, with its
    // /N, for /ICCBased.
    const std::size_t inks = items_of(parts[1]).size();
    if (name == "/DeviceN" && inks <= most_inks) return static_cast<std::uint32_t>(inks);
    const auto count = number_of(entries_of(parts[1]).getKeyIfDict("/N"));
    if (name != "/ICCBased" || (count != 1 && count != 3 && count != 4)) return std::nullopt;
    return static_cast<std::uint32_t>(*count);
}

std::optional<ColorSpace> read_color_space(QPDFObjectHandle object) {
    const bool indexed = object.isArray() && object.getArrayNItems() == 4 &&
                         object.getArrayItem(0).isNameAndEquals("/Indexed");
    QPDFObjectHandle base = indexed ? object.getArrayItem(1) : object;
    const std::optional<std::uint32_t> channels = stored_channels(base);
    std::vector<QPDFObjectHandle> parts = items_of(base);
    // A palette whose base is another palette ends here, and so does an /Indexed array without
    // exactly four items, since base is then the object itself.
    if (!channels || has_word("/Lab /DeviceN /Indexed", parts[0].unparseResolved()))
        return std::nullopt;
    ColorSpace space{*channels, base, std::nullopt};
    if (indexed) {
        space.palette = read_palette(object.getArrayItem(3));
        if (!space.palette) return std::nullopt;
    }
    return space;
}

}  // namespace orvan::pdfobj
