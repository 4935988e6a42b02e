/*
 * Builds a new "cmap" table for a font that keeps only some glyphs. Each map of the face is
 * filtered down to the used glyphs and written again in format 4, whatever format it had, behind a
 * directory that says where each begins.
 */
#include "character_maps.h"

#include <bit>

#include "base/fonts/font_file.h"

#include FT_TRUETYPE_TABLES_H

namespace orvan::pdfobj {

using fonts::append_u16;
using fonts::append_u32;

Bytes make_character_map(const std::map<std::uint32_t, std::uint32_t>& characters) {
    // Format 4 must close with a segment for 0xFFFF, so that there is one even without characters.
    const std::size_t segments = characters.size() + 1;
    // Helps readers with their binary search. Five characters make 6 segments: power 4 and log 2,
    // written as 8, 2 and 4.
    const std::size_t power = std::bit_floor(segments);
    const auto log = static_cast<std::size_t>(std::bit_width(power)) - 1;
    Bytes out;
    append_u16(out, 4);
    append_u16(out, 16 + segments * 8);
    append_u16(out, 0);  // language
    append_u16(out, segments * 2);
    append_u16(out, power * 2);
    append_u16(out, log);
    append_u16(out, (segments - power) * 2);
    // The search needs ascending ends, which the order of std::map provides.
    for (const auto& [c, glyph] : characters)
        append_u16(out, c);  // ends
    append_u16(out, 0xFFFF);
    append_u16(out, 0);
    for (const auto& [c, glyph] : characters)
        append_u16(out, c);  // starts
    append_u16(out, 0xFFFF);
    // Readers add this to the character modulo 65536: character 65 with glyph 3 gives 65474, and
    // 65474 + 65 comes back to 3.
    for (const auto& [c, glyph] : characters)
        append_u16(out, glyph - c);  // differences
    // Leads 0xFFFF to glyph 0.
    append_u16(out, 1);
    for (std::size_t i = 0; i < segments; ++i)
        append_u16(out, 0);  // offsets: unused
    return out;
}

std::vector<FontFace::Map> used_characters(const FontFace& face, const UsedGlyphs& used) {
    std::vector<FontFace::Map> maps = face.maps();
    for (FontFace::Map& map : maps)
        std::erase_if(map, [&](const auto& entry) { return !used.glyphs.contains(entry.second); });
    return maps;
}

Bytes cut_character_maps(const FontFace& face, const UsedGlyphs& used) {
    constexpr int variation_sequences = 14;
    std::vector<FT_CharMap> kept;
    for (int i = 0; i < face.get()->num_charmaps; ++i) {
        FT_CharMap map = face.get()->charmaps[i];
        // Such a map is about pairs of a character and a selector, which format 4 can't express.
        if (FT_Get_CMap_Format(map) != variation_sequences) kept.push_back(map);
    }
    // Paired with `kept` by position below, so face.maps() has to leave out the same maps.
    std::vector<FontFace::Map> characters = used_characters(face, used);
    Bytes table;
    Bytes maps;
    append_u16(table, 0);
    append_u16(table, kept.size());
    for (std::size_t i = 0; i < kept.size(); ++i) {
        append_u16(table, kept[i]->platform_id);
        append_u16(table, kept[i]->encoding_id);
        // Counted from the start of the table: 4 bytes of header, 8 for each record, then the maps
        // so far. With two maps the first is at 20; if it has two characters it takes 40 bytes,
        // and the second is at 60.
        append_u32(table, 4 + kept.size() * 8 + maps.size());
        append(maps, make_character_map({characters[i].begin(), characters[i].end()}));
    }
    append(table, maps);
    return table;
}

}  // namespace orvan::pdfobj
