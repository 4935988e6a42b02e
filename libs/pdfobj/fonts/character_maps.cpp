#include "character_maps.h"

#include "base/fonts/font_file.h"

#include FT_TRUETYPE_TABLES_H

namespace orvan::pdfobj {

using fonts::append_u16;
using fonts::append_u32;

namespace {

std::map<std::uint32_t, std::uint32_t> used_characters(FT_Face face, const UsedGlyphs& used) {
    std::map<std::uint32_t, std::uint32_t> characters;
    FT_UInt glyph = 0;
    for (FT_ULong c = FT_Get_First_Char(face, &glyph); glyph != 0;
         c = FT_Get_Next_Char(face, c, &glyph)) {
        if (c < 0xFFFF && used.glyphs.contains(glyph))
            characters[static_cast<std::uint32_t>(c)] = glyph;
    }
    return characters;
}

}  // namespace

Bytes make_character_map(const std::map<std::uint32_t, std::uint32_t>& characters) {
    const std::size_t segments = characters.size() + 1;
    std::size_t power = 1;
    std::size_t log = 0;
    while (power * 2 <= segments) {
        power *= 2;
        ++log;
    }
    Bytes out;
    append_u16(out, 4);
    append_u16(out, 16 + segments * 8);
    append_u16(out, 0);  // language
    append_u16(out, segments * 2);
    append_u16(out, power * 2);
    append_u16(out, log);
    append_u16(out, (segments - power) * 2);
    for (const auto& [c, glyph] : characters)
        append_u16(out, c);  // ends
    append_u16(out, 0xFFFF);
    append_u16(out, 0);
    for (const auto& [c, glyph] : characters)
        append_u16(out, c);  // starts
    append_u16(out, 0xFFFF);
    for (const auto& [c, glyph] : characters)
        append_u16(out, glyph - c);  // differences
    append_u16(out, 1);
    for (std::size_t i = 0; i < segments; ++i)
        append_u16(out, 0);  // offsets: unused
    return out;
}

Bytes cut_character_maps(const FontFace& face, const UsedGlyphs& used) {
    constexpr int variation_sequences = 14;
    std::vector<FT_CharMap> kept;
    for (int i = 0; i < face.get()->num_charmaps; ++i) {
        FT_CharMap map = face.get()->charmaps[i];
        if (FT_Get_CMap_Format(map) != variation_sequences) kept.push_back(map);
    }
    Bytes table;
    Bytes maps;
    append_u16(table, 0);
    append_u16(table, kept.size());
    for (FT_CharMap map : kept) {
        append_u16(table, map->platform_id);
        append_u16(table, map->encoding_id);
        append_u32(table, 4 + kept.size() * 8 + maps.size());
        FT_Set_Charmap(face.get(), map);
        append(maps, make_character_map(used_characters(face.get(), used)));
    }
    append(table, maps);
    return table;
}

}  // namespace orvan::pdfobj
