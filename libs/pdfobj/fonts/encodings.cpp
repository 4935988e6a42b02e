/*
 * Translates between the codes of simple fonts, the names of glyphs and Unicode characters. Codes
 * are looked up in fixed tables, while a name goes through several readings until one fits: a
 * hexadecimal number, a common name, a numbered Cyrillic letter. The common names are read from
 * the DejaVu font at the first request and kept from then on. Lists of differences are turned into
 * a map by code and back again. A character of 0 means that nothing is known.
 */
#include "encodings.h"

#include <array>
#include <unordered_map>

#include "../structure/dictionary_parts.h"
#include "base/fonts/dejavu.h"
#include "base/numbers.h"
#include "font_face.h"

namespace orvan::pdfobj {

namespace {

// Characters of the codes 80 to 9F in WinAnsiEncoding; the others are Latin-1.
constexpr std::array<char16_t, 32> windows_characters{
    0x20AC, 0x2022, 0x201A, 0x0192, 0x201E, 0x2026, 0x2020, 0x2021, 0x02C6, 0x2030, 0x0160,
    0x2039, 0x0152, 0x2022, 0x017D, 0x2022, 0x2022, 0x2018, 0x2019, 0x201C, 0x201D, 0x2022,
    0x2013, 0x2014, 0x02DC, 0x2122, 0x0161, 0x203A, 0x0153, 0x2022, 0x017E, 0x0178};

// From A0.
constexpr std::array<char16_t, 96> standard_characters{
    0,      0x00A1, 0x00A2, 0x00A3, 0x2044, 0x00A5, 0x0192, 0x00A7, 0x00A4, 0x0027, 0x201C, 0x00AB,
    0x2039, 0x203A, 0xFB01, 0xFB02, 0,      0x2013, 0x2020, 0x2021, 0x00B7, 0,      0x00B6, 0x2022,
    0x201A, 0x201E, 0x201D, 0x00BB, 0x2026, 0x2030, 0,      0x00BF, 0,      0x0060, 0x00B4, 0x02C6,
    0x02DC, 0x00AF, 0x02D8, 0x02D9, 0x00A8, 0,      0x02DA, 0x00B8, 0,      0x02DD, 0x02DB, 0x02C7,
    0x2014, 0,      0,      0,      0,      0,      0,      0,      0,      0,      0,      0,
    0,      0,      0,      0,      0,      0x00C6, 0,      0x00AA, 0,      0,      0,      0,
    0x0141, 0x00D8, 0x0152, 0x00BA, 0,      0,      0,      0,      0,      0x00E6, 0,      0,
    0,      0x0131, 0,      0,      0x0142, 0x00F8, 0x0153, 0x00DF, 0,      0,      0,      0,
};

// From 80.
constexpr std::array<char16_t, 128> mac_characters{
    0x00C4, 0x00C5, 0x00C7, 0x00C9, 0x00D1, 0x00D6, 0x00DC, 0x00E1, 0x00E0, 0x00E2, 0x00E4, 0x00E3,
    0x00E5, 0x00E7, 0x00E9, 0x00E8, 0x00EA, 0x00EB, 0x00ED, 0x00EC, 0x00EE, 0x00EF, 0x00F1, 0x00F3,
    0x00F2, 0x00F4, 0x00F6, 0x00F5, 0x00FA, 0x00F9, 0x00FB, 0x00FC, 0x2020, 0x00B0, 0x00A2, 0x00A3,
    0x00A7, 0x2022, 0x00B6, 0x00DF, 0x00AE, 0x00A9, 0x2122, 0x00B4, 0x00A8, 0x2260, 0x00C6, 0x00D8,
    0x221E, 0x00B1, 0x2264, 0x2265, 0x00A5, 0x00B5, 0x2202, 0x2211, 0x220F, 0x03C0, 0x222B, 0x00AA,
    0x00BA, 0x03A9, 0x00E6, 0x00F8, 0x00BF, 0x00A1, 0x00AC, 0x221A, 0x0192, 0x2248, 0x2206, 0x00AB,
    0x00BB, 0x2026, 0x00A0, 0x00C0, 0x00C3, 0x00D5, 0x0152, 0x0153, 0x2013, 0x2014, 0x201C, 0x201D,
    0x2018, 0x2019, 0x00F7, 0x25CA, 0x00FF, 0x0178, 0x2044, 0x20AC, 0x2039, 0x203A, 0xFB01, 0xFB02,
    0x2021, 0x00B7, 0x201A, 0x201E, 0x2030, 0x00C2, 0x00CA, 0x00C1, 0x00CB, 0x00C8, 0x00CD, 0x00CE,
    0x00CF, 0x00CC, 0x00D3, 0x00D4, 0xF8FF, 0x00D2, 0x00DA, 0x00DB, 0x00D9, 0x0131, 0x02C6, 0x02DC,
    0x00AF, 0x02D8, 0x02D9, 0x02DA, 0x00B8, 0x02DD, 0x02DB, 0x02C7,
};

// Cyrillic letters go by numbers in many older fonts.
char32_t numbered_cyrillic(std::string_view name) {
    // The name begins with four letters, which the caller has checked; "afii10017" leaves 10017,
    // the capital A at 0x0410. What is not a number becomes 0 and falls through to the end.
    const auto number = parse_number<unsigned>(name.substr(4)).value_or(0);
    const auto from = [&](unsigned first, char32_t character) {
        return static_cast<char32_t>(character + number - first);
    };
    if (number == 10023) return 0x0401;
    if (number == 10071) return 0x0451;
    if (number == 10145) return 0x040F;
    if (number == 10193) return 0x045F;
    if (number == 10050) return 0x0490;
    if (number == 10098) return 0x0491;
    // The numbers follow the alphabet, in which IO comes after IE, while Unicode keeps it
    // elsewhere. So 10022 is 0x0415 and 10024 is 0x0416, with 10023 handled above.
    if (number >= 10017 && number <= 10022) return from(10017, 0x0410);
    if (number >= 10024 && number <= 10049) return from(10024, 0x0416);
    // This run ends at 0x040C. Unicode has another letter at 0x040D, so 10062 needs its own line.
    if (number >= 10051 && number <= 10061) return from(10051, 0x0402);
    if (number == 10062) return 0x040E;
    if (number >= 10065 && number <= 10070) return from(10065, 0x0430);
    if (number >= 10072 && number <= 10097) return from(10072, 0x0436);
    if (number >= 10099 && number <= 10109) return from(10099, 0x0452);
    if (number == 10110) return 0x045E;
    return 0;
}

// DejaVu names its letters as everybody does.
std::unordered_map<std::string, char32_t> read_common_names() {
    // These come first and are not replaced below, so a blank that does not break is read as a
    // plain one.
    std::unordered_map<std::string, char32_t> names{
        {"ff", 0xFB00},   {"ffi", 0xFB03},           {"ffl", 0xFB04},    {"dotlessj", 0x0237},
        {"nbspace", ' '}, {"nonbreakingspace", ' '}, {"sfthyphen", '-'}, {"hyphenminus", '-'}};
    const FontFace face(fonts::dejavu_sans());
    FT_UInt glyph = 0;
    // Characters come in ascending order and glyph 0 ends them. Where several share a glyph, the
    // name goes to the lowest.
    for (FT_ULong character = FT_Get_First_Char(face.get(), &glyph); glyph != 0;
         character = FT_Get_Next_Char(face.get(), character, &glyph)) {
        names.try_emplace(face.glyph_name(glyph), static_cast<char32_t>(character));
    }
    return names;
}

}  // namespace

char32_t character_of_code(BaseEncoding encoding, std::uint8_t code) {
    switch (encoding) {
        case BaseEncoding::Windows:
            // 0x93 is the entry 0x13 of the table, the opening quote 0x201C. Other codes are
            // returned as they are, control characters included.
            return code >= 0x80 && code < 0xA0 ? windows_characters[code - 0x80] : code;
        case BaseEncoding::Mac:
            return code >= 0x80 ? mac_characters[code - 0x80] : code;
        case BaseEncoding::Standard:
            // In this encoding the two codes are curly quotes rather than the straight signs of
            // ASCII.
            if (code == 0x27) return 0x2019;
            if (code == 0x60) return 0x2018;
            // Nothing is assigned from 80 to 9F, and the table starts after that.
            if (code >= 0x80) return code >= 0xA0 ? standard_characters[code - 0xA0] : 0;
            return code;
    }
    return 0;
}

char32_t character_of_glyph_name(std::string_view name) {
    static const std::unordered_map<std::string, char32_t> names = read_common_names();
    // The search starts at the second character, so that ".notdef" does not become empty.
    name = name.substr(0, name.find('.', 1));  // "a.alt" is an "a" too
    const auto hexadecimal = [&](std::size_t prefix) -> char32_t {
        std::uint32_t value = 0;
        const char* end = name.data() + name.size();
        const auto read = std::from_chars(name.data() + prefix, end, value, 16);
        // The digits have to reach the end of the name: "uni010D" gives 0x10D, but "uni01XY" gives
        // 0 instead of 1. A number too large for Unicode gives 0 as well.
        const bool whole = read.ec == std::errc() && read.ptr == end;
        return whole && value <= 0x10FFFF ? value : 0;
    };
    if (name.starts_with("uni") && name.size() == 7) return hexadecimal(3);
    // Names are looked up before the short form with a "u", because ordinary ones such as
    // "underscore" begin with that letter too.
    if (const auto known = names.find(std::string(name)); known != names.end()) {
        return known->second;
    }
    if (name.starts_with("afii")) return numbered_cyrillic(name);
    // At least four digits are needed, as in "u1F600".
    return name.starts_with('u') && name.size() >= 5 ? hexadecimal(1) : 0;
}

GlyphNames read_glyph_names(QPDFObjectHandle encoding) {
    GlyphNames names;
    std::uint32_t code = 0;
    for (QPDFObjectHandle item : values_under(encoding, "/Differences")) {
        if (item.isInteger()) code = static_cast<std::uint32_t>(item.getIntValue());
        // A number sets the code, and each name takes the current one and moves on: [65 /A /B 97
        // /a] names 65, 66 and 97. Names before any number count from 0, and a code named twice
        // keeps the later name.
        if (item.isName()) names[code++] = item.getName().substr(1);
    }
    return names;
}

QPDFObjectHandle list_glyph_names(const GlyphNames& names) {
    QPDFObjectHandle list = QPDFObjectHandle::newArray();
    std::uint32_t next = 0;
    for (const auto& [code, name] : names) {
        // The map is sorted by code, so a number is only needed after a gap. For 65, 66 and 97 the
        // list gets 65 and 97. A list that begins with code 0 needs no number, since reading
        // starts there too.
        if (code != next) list.appendItem(QPDFObjectHandle::newInteger(code));
        list.appendItem(QPDFObjectHandle::newName("/" + name));
        next = code + 1;
    }
    return list;
}

}  // namespace orvan::pdfobj
