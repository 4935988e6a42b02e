/*
 * Finds the tables of a font file and reads its general metrics and advances. The constructor must
 * settle where the directory is before anything calls table(), which searches that directory anew
 * each time. Fields that are absent read as zero, and much of read_metrics uses this to fall back
 * to other values.
 */
#include "truetype.h"

#include <algorithm>

namespace orvan::fonts {

namespace {

// Packs a tag as u32() reads it, first letter highest: "ttcf" becomes 0x74746366.
constexpr std::uint32_t tag_number(std::string_view tag) {
    std::uint32_t number = 0;
    for (const char c : tag)
        number = number << 8 | static_cast<std::uint8_t>(c);
    return number;
}

std::int16_t first_non_zero(std::initializer_list<int> values) {
    for (const int value : values) {
        if (value != 0) return static_cast<std::int16_t>(value);
    }
    return 0;
}

}  // namespace

Table Table::part(std::size_t begin, std::size_t length) const {
    // Limiting begin first keeps the subtraction below from wrapping. Of 10 bytes, part(8, 5)
    // gives 2 and part(12, 5) none.
    begin = std::min(begin, size());
    return Table(bytes_.subspan(begin, std::min(length, size() - begin)));
}

Font::Font(ByteView file) : file_(file) {
    // In a collection, the offset of the first face follows the tag, version and face count.
    if (file_.u32(0) == tag_number("ttcf")) directory_ = file_.u32(12);
    const std::uint32_t kind = file_.u32(directory_);
    if (kind != 0x00010000 && kind != tag_number("true") && kind != tag_number("OTTO")) {
        throw FontError(FontError::Kind::NotAFont, "not a TrueType or OpenType font");
    }
    const Table horizontal = table("hhea");
    const Table limits = table("maxp");
    glyph_count_ = limits.u16(4);
    if (table("head").size() < 54 || horizontal.size() < 36 || limits.size() < 6 ||
        glyph_count_ == 0) {
        throw FontError(FontError::Kind::NotAFont, "a required font table is missing");
    }
    // A font may claim more full entries than it has glyphs.
    long_metrics_ = std::min(horizontal.u16(34), glyph_count_);
    advances_ = table("hmtx");
    read_metrics();
}

void Font::read_metrics() {
    const Table head = table("head");
    const Table horizontal = table("hhea");
    const Table os2 = table("OS/2");
    const Table post = table("post");

    metrics_.units_per_em = head.u16(18);
    if (metrics_.units_per_em == 0)
        throw FontError(FontError::Kind::NoUnitsPerEm, "font has zero units_per_em");
    for (std::size_t i = 0; i < 4; ++i)
        metrics_.bbox[i] = head.i16(36 + i * 2);

    const std::uint16_t selection = os2.size() >= 64 ? os2.u16(62) : 0;
    metrics_.bold = selection & 1 << 5;
    // PANOSE: from 2 on the kinds of serifs, from 11 on those without.
    metrics_.serif = os2.u8(32) == 2 && os2.u8(33) >= 2 && os2.u8(33) < 11;
    // The flag that prefers the typographic values is defined from table version 4 on.
    const bool typographic = os2.u16(0) >= 4 && selection & 1 << 7;
    if (typographic) {
        metrics_.ascender = os2.i16(68);
        metrics_.descender = os2.i16(70);
    } else {
        metrics_.ascender = first_non_zero({horizontal.i16(4), os2.i16(68), os2.u16(74)});
        // The last choice counts downwards as positive, hence the minus sign.
        metrics_.descender = first_non_zero({horizontal.i16(6), os2.i16(70), -os2.u16(76)});
    }
    const bool has_cap_height = os2.u16(0) >= 2 && os2.size() >= 90;
    metrics_.cap_height = has_cap_height ? os2.i16(88) : metrics_.ascender;
    // A signed 16.16 fixed-point number: 0xFFF40000 is -786432, which gives -12 degrees.
    metrics_.italic_angle = static_cast<float>(static_cast<std::int32_t>(post.u32(4))) / 65536.0f;
    metrics_.fixed_pitch = post.u32(12) != 0;
}

Table Font::table(std::string_view tag) const {
    const std::size_t count = file_.u16(directory_ + 4);
    for (std::size_t i = 0; i < count; ++i) {
        const std::size_t record = directory_ + 12 + i * 16;
        if (file_.u32(record) != tag_number(tag)) continue;
        // Offsets count from the start of the file, even in a collection, so directory_ is not
        // added.
        return file_.part(file_.u32(record + 8), file_.u32(record + 12));
    }
    return {};
}

std::optional<std::uint16_t> Font::advance(std::uint16_t glyph) const {
    // Without these checks a missing hmtx table would look like an advance of 0, and long_metrics_
    // - 1u would wrap.
    if (glyph >= glyph_count_ || long_metrics_ == 0 || advances_.size() == 0) return std::nullopt;
    // Glyphs beyond the last full entry share its advance.
    const std::size_t entry = std::min<std::size_t>(glyph, long_metrics_ - 1u);
    return advances_.u16(entry * 4);
}

}  // namespace orvan::fonts
