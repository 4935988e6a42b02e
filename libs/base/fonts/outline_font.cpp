/*
 * Builds a font file in memory from drawn letters. Letters take glyph numbers in the order they
 * come, after an empty glyph 0. make_true_type turns them into tables, the OS/2, post and name
 * tables are added, and join_tables makes one file of all.
 */
#include "outline_font.h"

#include "font_file.h"

namespace orvan::fonts {

namespace {

constexpr Metrics metrics{.units_per_em = 1000, .ascender = 800, .descender = -200};

// The table that systems read names, weights and heights from.
Bytes make_description() {
    // Fields are placed by position: each resize jumps to the offset where the next known field
    // belongs, here 62 for the style flags.
    Bytes out;
    append_u16(out, 4);
    append_u16(out, metrics.units_per_em / 2);
    append_u16(out, 400);
    append_u16(out, 5);
    out.resize(62);
    append_u16(out, 0x40);  // regular
    append_u16(out, ' ');
    append_u16(out, 0xFFFF);
    append_u16(out, as_u16(metrics.ascender));
    append_u16(out, as_u16(metrics.descender));
    append_u16(out, 0);
    append_u16(out, as_u16(metrics.ascender));
    // This field counts downwards as a positive number, so -200 is written as 200.
    append_u16(out, as_u16(-metrics.descender));
    out.resize(96);
    return out;
}

}  // namespace

Bytes make_font(const std::vector<LetterOutline>& letters) {
    std::vector<CharacterGlyph> characters;
    std::vector<DrawnGlyph> glyphs{{500, {}}};  // what stands for missing letters is empty
    for (const LetterOutline& letter : letters) {
        // Glyph numbers and their count have 16 bits, so letters beyond 65534 are left out
        // silently.
        if (glyphs.size() == 0xFFFF) break;
        characters.push_back({letter.character, static_cast<std::uint16_t>(glyphs.size())});
        glyphs.push_back(letter.glyph);
    }
    std::map<std::string_view, Bytes> tables = make_true_type(metrics, glyphs, characters);
    tables["OS/2"] = make_description();
    append_u32(tables["post"], 0x00030000);  // no names here
    tables["post"].resize(32);
    for (const std::size_t number : {0, 0, 6})
        append_u16(tables["name"], number);
    return join_tables(tables);
}

}  // namespace orvan::fonts
