/*
 * Writes a TrueType program anew with only the requested glyphs and the parts they are built from.
 * The first pass completes the glyph list and gives each old number a new one; the second copies
 * the outlines, puts the new numbers into composite glyphs and collects offsets and metrics in the
 * same order. The tables that depend on the number of glyphs are then adjusted, and the rest of
 * the font is dropped. Errors of the font reader end in an empty result.
 */
#include "ordered_true_type.h"

#include <unordered_map>

#include "base/fonts/font_file.h"
#include "character_maps.h"
#include "glyph_outlines.h"

namespace orvan::pdfobj {

namespace {

using fonts::append_u16;
using fonts::append_u32;
using fonts::Table;

// The codes stand in the two maps where viewers look for those of symbols: as they are, and in a
// row of their own. By the characters whoever smooths small letters finds out which these are.
Bytes make_maps(const CodePlaces& codes, const CodePlaces& characters) {
    Bytes bytes;  // format 0 has room for 256 glyphs, as many as there are codes
    append_u16(bytes, 0);
    append_u16(bytes, 262);
    append_u16(bytes, 0);
    bytes.resize(262);
    CodePlaces row;
    for (const auto& [code, glyph] : codes) {
        bytes[6 + code] = static_cast<std::uint8_t>(glyph);
        row[0xF000u + code] = glyph;
    }
    struct Map {
        int platform, encoding;
        Bytes bytes;
    };
    std::vector<Map> maps;
    // Records of a character map table are sorted by platform and then by encoding, so this order
    // has to stay.
    if (!codes.empty()) maps = {{1, 0, bytes}, {3, 0, make_character_map(row)}};
    if (!characters.empty()) maps.push_back({3, 1, make_character_map(characters)});
    Bytes out;
    append_u16(out, 0);
    append_u16(out, maps.size());
    std::size_t place = 4 + maps.size() * 8;
    for (const Map& map : maps) {
        append_u16(out, static_cast<std::size_t>(map.platform));
        append_u16(out, static_cast<std::size_t>(map.encoding));
        append_u32(out, place);
        place += map.bytes.size();
    }
    for (const Map& map : maps)
        append(out, map.bytes);
    return out;
}

}  // namespace

std::optional<Bytes> ordered_true_type(ByteView program, std::vector<std::uint32_t> glyphs,
                                       const CodePlaces& codes, const CodePlaces& characters,
                                       const LetterBox& box) try {
    const fonts::Font font(program);
    const GlyphOutlines outlines(font);
    // The number of full metrics stands in bytes 34 and 35 of "hhea", which is read and later
    // overwritten, so 36 bytes are needed.
    if (font.table("glyf").size() == 0 || font.table("hhea").size() < 36) return std::nullopt;

    std::unordered_map<std::uint32_t, std::uint32_t> numbers;  // new by old
    for (std::uint32_t i = 0; i < glyphs.size(); ++i)
        numbers.emplace(glyphs[i], i);
    for (std::size_t i = 0; i < glyphs.size(); ++i) {
        const Table glyph = outlines.glyph(glyphs[i]);
        GlyphOutlines::for_each_part(glyph, [&](std::size_t at) {
            const auto number = static_cast<std::uint32_t>(glyphs.size());
            // Only a part seen for the first time is added; its number is the size of the list
            // before it grows.
            if (numbers.emplace(glyph.u16(at), number).second) glyphs.push_back(glyph.u16(at));
        });
    }
    // The number of glyphs is stored in 16 bits, in "maxp" as well as in "hhea".
    if (glyphs.size() > 0xFFFF) return std::nullopt;

    const Table bearings = font.table("hmtx");
    const std::size_t advances = font.table("hhea").u16(34);
    Bytes drawn, places, metrics;
    for (const std::uint32_t old : glyphs) {
        // Each offset is noted before its glyph is added, and one more after the last, because a
        // glyph's length is the distance to the next offset. An empty glyph therefore has two
        // equal offsets.
        append_u32(places, drawn.size());
        const Table glyph = outlines.glyph(old);
        Bytes bytes = to_bytes(glyph.bytes());
        GlyphOutlines::for_each_part(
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
    // The index operator adds a missing table, and resize() fills it with zeros, so the fixed
    // positions below exist in any case.
    tables["head"].resize(54);
    fonts::set_u32(tables["head"], 8, 0);   // the sum over the file
    fonts::set_u16(tables["head"], 50, 1);  // long places
    // Each glyph was given both advance and bearing, so all of them count as full metrics.
    fonts::set_u16(tables["hhea"], 34, glyphs.size());
    tables["maxp"].resize(std::max<std::size_t>(tables["maxp"].size(), 6));
    fonts::set_u16(tables["maxp"], 4, glyphs.size());
    tables["glyf"] = std::move(drawn);
    tables["loca"] = std::move(places);
    tables["hmtx"] = std::move(metrics);
    // Version 3 of "post" has 32 bytes and no glyph names, so old names don't survive here.
    Bytes names(32);  // none
    fonts::set_u32(names, 0, 0x00030000);
    tables["post"] = std::move(names);
    if (!codes.empty() || !characters.empty()) tables["cmap"] = make_maps(codes, characters);
    const Bytes joined = fonts::join_tables(tables);
    for (auto& [tag, table] : tables_of_extremes(joined, box))
        tables[tag] = std::move(table);
    return fonts::join_tables(tables);
} catch (const fonts::FontError&) {
    return std::nullopt;
}

}  // namespace orvan::pdfobj
