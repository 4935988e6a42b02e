#include "color_space.h"

#include "../stream_data.h"

namespace orvan::pdfobj {

namespace {

std::optional<std::uint32_t> channels_of(QPDFObjectHandle object) {
    const bool array = object.isArray() && object.getArrayNItems() > 0;
    QPDFObjectHandle kind = array ? object.getArrayItem(0) : object;
    if (!kind.isName()) return std::nullopt;
    const std::string name = kind.getName();
    if (name == "/DeviceGray" || name == "/CalGray" || name == "/Separation") return 1;
    if (name == "/DeviceRGB" || name == "/CalRGB") return 3;
    if (name == "/DeviceCMYK") return 4;
    if (name != "/ICCBased" || !array) return std::nullopt;
    QPDFObjectHandle profile = object.getArrayItem(1);
    if (!profile.isStream()) return std::nullopt;
    QPDFObjectHandle count = profile.getDict().getKey("/N");
    if (!count.isInteger()) return std::nullopt;
    const long long n = count.getIntValue();
    if (n != 1 && n != 3 && n != 4) return std::nullopt;
    return static_cast<std::uint32_t>(n);
}

std::optional<Bytes> read_palette(QPDFObjectHandle table) {
    if (table.isString()) return to_bytes(table.getStringValue());
    if (!table.isStream()) return std::nullopt;
    constexpr std::size_t most_colors = 256;
    constexpr std::size_t most_channels = 4;
    Bytes colors;
    const std::size_t limit = 2 * most_colors * most_channels;  // some end in white space
    if (!append_decoded_data(colors, table, limit)) return std::nullopt;
    return colors;
}

}  // namespace

std::optional<ColorSpace> read_color_space(QPDFObjectHandle object) {
    const bool indexed = object.isArray() && object.getArrayNItems() == 4 &&
                         object.getArrayItem(0).isNameAndEquals("/Indexed");
    QPDFObjectHandle base = indexed ? object.getArrayItem(1) : object;
    const std::optional<std::uint32_t> channels = channels_of(base);
    if (!channels) return std::nullopt;
    ColorSpace space{*channels, base, std::nullopt};
    if (indexed) {
        space.palette = read_palette(object.getArrayItem(3));
        if (!space.palette) return std::nullopt;
    }
    return space;
}

}  // namespace orvan::pdfobj
