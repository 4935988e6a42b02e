/*
 * Rebuilds an embedded font program with its glyphs in a requested order and puts the result into
 * a PDF stream. A TrueType program keeps its outlines and gets new tables around them, while CFF
 * and Type 1 programs are drawn anew from the outlines of the open face. Either way the result is
 * opened again and compared glyph by glyph with the old face, and a difference yields nothing.
 * Place i in the glyph, name and CID lists of GlyphOrder is the new glyph number i, so entry 0 has
 * to be there even where it is skipped.
 */
#include "ordered_program.h"

#include <algorithm>
#include <numeric>
#include <unordered_map>

#include "../stream_data.h"
#include "base/fonts/font_file.h"
#include "character_maps.h"
#include "drawn_program.h"
#include "glyph_outlines.h"

#include FT_FONT_FORMATS_H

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
        // Six bytes of header come first, so code 65 lands in byte 71. Codes index the array
        // directly and have to be below 256.
        bytes[6 + code] = static_cast<std::uint8_t>(glyph);
        row[0xF000u + code] = glyph;
    }
    struct Map {
        int platform, encoding;
        Bytes bytes;
    };
    std::vector<Map> maps;
    if (!codes.empty()) maps = {{1, 0, bytes}, {3, 0, make_character_map(row)}};
    if (!characters.empty()) maps.push_back({3, 1, make_character_map(characters)});
    Bytes out;
    append_u16(out, 0);
    append_u16(out, maps.size());
    // Offsets count from the start of the table: four bytes of header, then eight for each map.
    // With three maps the first begins at 28 and the second, behind its 262 bytes, at 290.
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

// A TrueType program with these glyphs in this order, the first of them number 0, and behind them
// what they are put together from. `codes` are those of fonts with single-byte codes, written as in
// fonts for symbols, which all viewers read alike; `characters` are the program's own. Nothing in
// it tells of other glyphs. None for a damaged program.
std::optional<Bytes> ordered_true_type(ByteView program, std::vector<std::uint32_t> glyphs,
                                       const CodePlaces& codes, const CodePlaces& characters,
                                       const LetterBox& box) try {
    const fonts::Font font(program);
    const GlyphOutlines outlines(font);
    if (font.table("glyf").size() == 0 || font.table("hhea").size() < 36) return std::nullopt;

    std::unordered_map<std::uint32_t, std::uint32_t> numbers;  // new by old
    for (std::uint32_t i = 0; i < glyphs.size(); ++i)
        numbers.emplace(glyphs[i], i);
    // The list grows while it is walked, so parts of parts are found too. If 9 is built from 4 and
    // 7, {0, 9} becomes {0, 9, 4, 7}. The loop goes by index because push_back may move the
    // elements.
    for (std::size_t i = 0; i < glyphs.size(); ++i) {
        const Table glyph = outlines.glyph(glyphs[i]);
        GlyphOutlines::for_each_part(glyph, [&](std::size_t at) {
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
        GlyphOutlines::for_each_part(
            glyph, [&](std::size_t at) { fonts::set_u16(bytes, at, numbers.at(glyph.u16(at))); });
        append(drawn, bytes);
        fonts::pad(drawn, 4);
        append_u16(metrics, font.advance(static_cast<std::uint16_t>(old)).value_or(0));
        // Glyphs from `advances` on have only a bearing of two bytes, behind the pairs of four.
        // With 3 pairs, the bearing of glyph 5 is at 3 * 4 + 2 * 2 = 16.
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
    if (!codes.empty() || !characters.empty()) tables["cmap"] = make_maps(codes, characters);
    // The extremes are taken from a complete font, so the tables are joined once for that and once
    // more with the replaced ones.
    const Bytes joined = fonts::join_tables(tables);
    for (auto& [tag, table] : tables_of_extremes(joined, box))
        tables[tag] = std::move(table);
    return fonts::join_tables(tables);
} catch (const fonts::FontError&) {
    return std::nullopt;
}

// What accented letters are made of, and what several letters share, would tell of others.
OrderedProgram drawn_anew(const FontFace& face, const GlyphOrder& order, const LetterBox& box) {
    DrawnProgram program{.box = box, .units_per_em = face.get()->units_per_EM};
    for (const std::uint32_t glyph : order.glyphs) {
        const FT_Outline* outline = face.outline(glyph);
        // The advance comes from the glyph slot of the face, which holds one glyph at a time, so
        // it has to be read after outline() was called for this glyph. A glyph without an outline
        // still gets a drawing, which keeps the numbers in step.
        LetterDrawing drawing(static_cast<double>(face.get()->glyph->metrics.horiAdvance));
        if (outline != nullptr) drawing.add(*outline);
        program.drawings.push_back(drawing.finish());
    }
    if (!face.has_cids()) {
        // Names and CIDs are handed over from glyph 1 on; glyph 0 has none of its own in the
        // program.
        program.names.assign(order.names.begin() + 1, order.names.end());
    } else if (!order.cids.empty()) {
        program.cids.assign(order.cids.begin() + 1, order.cids.end());
    } else {
        // Without CIDs each glyph gets its new number: four glyphs have the CIDs 1, 2 and 3 behind
        // glyph 0.
        program.cids.resize(order.glyphs.size() - 1);
        std::iota(program.cids.begin(), program.cids.end(), 1U);
    }
    return {write_program(program), order.is_composite ? "/CIDFontType0C" : "/Type1C", {}};
}

// Compares the outlines of each glyph in both faces. Where glyphs go by names, they are looked up
// by their new names, so a name that was lost counts as a difference. Glyph 0 is compared by its
// place, as FT_Get_Name_Index returns 0 for names it doesn't find.
bool looks_the_same(const FontFace& before, const FontFace& after, const GlyphOrder& order,
                    bool goes_by_names) {
    if (!after.good()) return false;
    for (std::size_t i = 0; i < order.glyphs.size(); ++i) {
        auto now = static_cast<FT_UInt>(i);
        if (goes_by_names && i > 0) {
            now = FT_Get_Name_Index(after.get(), const_cast<char*>(order.names[i].c_str()));
            if (now == 0) return false;
        }
        if (!same_outline(before, order.glyphs[i], after, now)) return false;
    }
    return true;
}

}  // namespace

std::optional<OrderedProgram> ordered_program(ByteView program, const FontFace& face,
                                              const GlyphOrder& order) {
    const char* name = FT_Get_Font_Format(face.get());
    const std::string_view format = name != nullptr ? name : "";
    // The box of the family comes first; the one around these glyphs serves where there is none.
    const LetterBox box = family_box(face).value_or(box_around(face, order.glyphs));
    std::optional<OrderedProgram> ordered;
    if (format == "TrueType") {
        CodePlaces characters;
        for (const auto& [character, glyph] : face.characters()) {
            const auto place = std::ranges::find(order.glyphs, glyph);
            // Characters of glyphs outside the order are left out, so the new map doesn't mention
            // them. With the glyphs {0, 36, 72}, a character that led to 72 now leads to 2.
            if (place == order.glyphs.end() || character >= 0xFFFF) continue;
            characters[character] = static_cast<std::uint32_t>(place - order.glyphs.begin());
        }
        if (auto data = ordered_true_type(program, order.glyphs, order.codes, characters, box)) {
            // The size has to be read before the data is moved away. It becomes the only length,
            // "/Length1".
            const std::size_t size = data->size();
            ordered = OrderedProgram{std::move(*data), "", {size}};
        }
    } else if (format == "CFF" || format == "Type 1") {
        ordered = drawn_anew(face, order, box);
    }
    if (!ordered) return std::nullopt;
    const bool goes_by_names = format != "TrueType" && !face.has_cids();
    if (!looks_the_same(face, FontFace(ordered->data), order, goes_by_names)) return std::nullopt;
    return ordered;
}

void store_program(QPDFObjectHandle stream, const OrderedProgram& program) {
    replace_data(stream, program.data);
    QPDFObjectHandle entries = stream.getDict();
    // The old lengths have to go first: a Type 1 stream has three, and a new program with fewer
    // would otherwise leave stale ones behind.
    for (const char* key : {"/Length1", "/Length2", "/Length3", "/Metadata"})
        entries.removeKey(key);
    for (std::size_t i = 0; i < program.lengths.size(); ++i) {
        entries.replaceKey(
            "/Length" + std::to_string(i + 1),
            QPDFObjectHandle::newInteger(static_cast<long long>(program.lengths[i])));
    }
    if (!program.subtype.empty()) {
        entries.replaceKey("/Subtype", QPDFObjectHandle::newName(program.subtype));
    }
}

}  // namespace orvan::pdfobj
