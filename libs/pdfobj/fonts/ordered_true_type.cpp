#include "ordered_true_type.h"

#include <unordered_map>

#include "base/fonts/font_file.h"

namespace orvan::pdfobj {

namespace {

using fonts::append_u16;
using fonts::append_u32;
using fonts::Table;

class Outlines {
  public:
    explicit Outlines(const fonts::Font& font)
        : outlines_(font.table("glyf")),
          places_(font.table("loca")),
          has_long_places_(font.table("head").u16(50) != 0) {}

    Table glyph(std::size_t number) const {
        const std::size_t begin = place(number), end = place(number + 1);
        return end > begin ? outlines_.part(begin, end - begin) : Table();
    }

    // Calls `visit` with the place of each number of another glyph that this one is made of.
    template <typename Visit>
    static void for_each_part(const Table& glyph, const Visit& visit) {
        if (glyph.i16(0) >= 0) return;
        constexpr unsigned has_words = 1, has_scale = 8, goes_on = 0x20, has_two_scales = 0x40,
                           has_matrix = 0x80;
        unsigned flags = goes_on;
        for (std::size_t at = 10; (flags & goes_on) != 0 && at + 4 <= glyph.size();) {
            flags = glyph.u16(at);
            visit(at + 2);
            at += 4 + ((flags & has_words) != 0 ? 4 : 2);
            if ((flags & has_scale) != 0) at += 2;
            if ((flags & has_two_scales) != 0) at += 4;
            if ((flags & has_matrix) != 0) at += 8;
        }
    }

  private:
    std::size_t place(std::size_t number) const {
        return has_long_places_ ? places_.u32(number * 4)
                                : std::size_t{places_.u16(number * 2)} * 2;
    }

    Table outlines_;
    Table places_;
    bool has_long_places_;
};

// The same codes in the two maps where viewers look for those of symbols: as they are, and in a row
// of their own.
Bytes symbol_maps(const std::map<std::uint8_t, std::uint32_t>& codes) {
    Bytes bytes(256);  // format 0 has room for 256 glyphs, as many as there are codes
    Bytes ends, starts, differences;
    for (const auto& [code, glyph] : codes) {
        bytes[code] = static_cast<std::uint8_t>(glyph);
        const std::size_t character = 0xF000u + code;
        append_u16(ends, character);
        append_u16(starts, character);
        append_u16(differences, glyph - character);
    }
    const std::size_t segments = codes.size() + 1;
    std::size_t power = 1, log = 0;
    while (power * 2 <= segments) {
        power *= 2;
        ++log;
    }
    Bytes out;
    append_u16(out, 0);
    append_u16(out, 2);
    append_u16(out, 1);  // Macintosh, Roman
    append_u16(out, 0);
    append_u32(out, 20);
    append_u16(out, 3);  // Windows, symbols
    append_u16(out, 0);
    append_u32(out, 20 + 262);
    append_u16(out, 0);  // format
    append_u16(out, 262);
    append_u16(out, 0);
    append(out, bytes);
    append_u16(out, 4);  // format
    append_u16(out, 16 + segments * 8);
    append_u16(out, 0);
    append_u16(out, segments * 2);
    append_u16(out, power * 2);
    append_u16(out, log);
    append_u16(out, (segments - power) * 2);
    append(out, ends);
    append_u16(out, 0xFFFF);
    append_u16(out, 0);
    append(out, starts);
    append_u16(out, 0xFFFF);
    append(out, differences);
    append_u16(out, 1);
    for (std::size_t i = 0; i < segments; ++i)
        append_u16(out, 0);
    return out;
}

}  // namespace

std::optional<Bytes> ordered_true_type(ByteView program, std::vector<std::uint32_t> glyphs,
                                       const std::map<std::uint8_t, std::uint32_t>& codes) try {
    const fonts::Font font(program);
    const Outlines outlines(font);
    if (font.table("glyf").size() == 0 || font.table("hhea").size() < 36) return std::nullopt;

    std::unordered_map<std::uint32_t, std::uint32_t> numbers;  // new by old
    for (std::uint32_t i = 0; i < glyphs.size(); ++i)
        numbers.emplace(glyphs[i], i);
    for (std::size_t i = 0; i < glyphs.size(); ++i) {
        const Table glyph = outlines.glyph(glyphs[i]);
        Outlines::for_each_part(glyph, [&](std::size_t at) {
            const auto number = static_cast<std::uint32_t>(glyphs.size());
            if (numbers.emplace(glyph.u16(at), number).second) glyphs.push_back(glyph.u16(at));
        });
    }
    if (glyphs.size() > 0xFFFF) return std::nullopt;

    const Table bearings = font.table("hmtx");
    const std::size_t advances = font.table("hhea").u16(34);
    Bytes drawn, places, metrics;
    for (const std::uint32_t old : glyphs) {
        append_u32(places, drawn.size());
        const Table glyph = outlines.glyph(old);
        Bytes bytes = to_bytes(glyph.bytes());
        Outlines::for_each_part(
            glyph, [&](std::size_t at) { fonts::set_u16(bytes, at, numbers.at(glyph.u16(at))); });
        append(drawn, bytes);
        fonts::pad(drawn, 4);
        append_u16(metrics, font.advance(static_cast<std::uint16_t>(old)).value_or(0));
        append_u16(metrics, old < advances ? bearings.u16(old * 4 + 2)
                                           : bearings.u16(advances * 4 + (old - advances) * 2));
    }
    append_u32(places, drawn.size());

    std::map<std::string_view, Bytes> tables;
    for (const char* tag : {"head", "hhea", "maxp", "cvt ", "fpgm", "prep"}) {
        const Table table = font.table(tag);
        if (table.size() > 0) tables[tag] = to_bytes(table.bytes());
    }
    tables["head"].resize(54);
    fonts::set_u32(tables["head"], 8, 0);   // the sum over the file
    fonts::set_u16(tables["head"], 50, 1);  // long places
    fonts::set_u16(tables["hhea"], 34, glyphs.size());
    tables["maxp"].resize(std::max<std::size_t>(tables["maxp"].size(), 6));
    fonts::set_u16(tables["maxp"], 4, glyphs.size());
    tables["glyf"] = std::move(drawn);
    tables["loca"] = std::move(places);
    tables["hmtx"] = std::move(metrics);
    Bytes names(32);  // none
    fonts::set_u32(names, 0, 0x00030000);
    tables["post"] = std::move(names);
    if (!codes.empty()) tables["cmap"] = symbol_maps(codes);
    return fonts::join_tables(tables);
} catch (const fonts::FontError&) {
    return std::nullopt;
}

}  // namespace orvan::pdfobj
