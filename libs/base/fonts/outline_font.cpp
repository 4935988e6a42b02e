#include "outline_font.h"

#include <algorithm>
#include <cmath>

#include "cff_writing.h"
#include "font_file.h"

namespace orvan::fonts {

namespace {

constexpr double units_per_em = 1000;
constexpr std::size_t ascent = 800;
constexpr std::size_t descent = 200;

int to_units(double ems) {
    return static_cast<int>(std::lround(std::clamp(ems * units_per_em, -16000.0, 16000.0)));
}

// The outlines are written as CFF and not as TrueType: FreeType takes those of TrueType fonts
// without instructions for something to be improved, and bends small letters.

Bytes draw(const LetterOutline& letter) {
    Bytes out;
    CffPen pen(out, units_per_em);
    pen.number(letter.advance);
    for (const LetterOutline::Contour& contour : letter.contours) {
        pen.go_to(contour.start);
        pen.operate(CffPen::Move);
        for (const LetterOutline::Curve& curve : contour.curves) {
            pen.go_to(curve.control1);
            pen.go_to(curve.control2);
            pen.go_to(curve.end);
            pen.operate(CffPen::Curve);
        }
    }
    pen.operate(CffPen::End);
    return out;
}

Bytes make_outlines(const std::vector<Bytes>& drawings) {
    constexpr std::size_t dictionary_size = 23;
    Bytes out{1, 0, 4, 4};
    append(out, make_index({to_bytes("Typing")}));
    const std::size_t start = out.size() + make_index({Bytes(dictionary_size)}).size() +
                              make_index({}).size() * 2;  // no names, no shared drawings
    const std::size_t names_size = 5;
    Bytes dictionary;
    add_entry(dictionary, CffKey::Charset, {start});
    add_entry(dictionary, CffKey::CharStrings, {start + names_size});
    add_entry(dictionary, CffKey::Private, {0, start});
    append(out, make_index({dictionary}));
    append(out, make_index({}));
    append(out, make_index({}));
    // Glyphs go by their numbers; they have names because they must.
    out.push_back(2);
    append_u16(out, 1);
    append_u16(out, drawings.size() < 2 ? 0 : drawings.size() - 2);
    append(out, make_index(drawings));
    return out;
}

Bytes make_head() {
    Bytes head;
    append_u32(head, 0x00010000);
    append_u32(head, 0x00010000);
    append_u32(head, 0);  // the sum over the file, which join_tables puts in
    append_u32(head, 0x5F0F3CF5);
    append_u16(head, 0);
    append_u16(head, static_cast<std::size_t>(units_per_em));
    head.resize(head.size() + 16);  // dates
    for (const double side : {-1.0, -1.0, 2.0, 2.0})
        append_u16(head, as_u16(to_units(side)));
    append_u16(head, 0);
    append_u16(head, 6);  // the smallest size that can be read
    append_u16(head, 2);
    append_u16(head, 1);  // 32-bit offsets
    append_u16(head, 0);
    return head;
}

Bytes make_line_metrics(std::size_t glyph_count) {
    Bytes hhea;
    append_u32(hhea, 0x00010000);
    append_u16(hhea, ascent);
    append_u16(hhea, 0x10000 - descent);
    append_u16(hhea, 0);                    // no gap between lines
    append_u16(hhea, as_u16(to_units(4)));  // the widest advance
    append_u16(hhea, 0);
    append_u16(hhea, 0);
    append_u16(hhea, as_u16(to_units(4)));
    append_u16(hhea, 1);  // an upright caret
    hhea.resize(34);
    append_u16(hhea, glyph_count);
    return hhea;
}

// The table that systems read names, weights and heights from.
Bytes make_description() {
    Bytes out;
    append_u16(out, 4);
    append_u16(out, as_u16(to_units(0.5)));
    append_u16(out, 400);
    append_u16(out, 5);
    out.resize(62);
    append_u16(out, 0x40);  // regular
    append_u16(out, ' ');
    append_u16(out, 0xFFFF);
    append_u16(out, ascent);
    append_u16(out, 0x10000 - descent);
    append_u16(out, 0);
    append_u16(out, ascent);
    append_u16(out, descent);
    out.resize(96);
    return out;
}

}  // namespace

Bytes make_font(const std::vector<LetterOutline>& letters) {
    std::vector<CharacterGlyph> characters;
    // What stands for missing letters is empty.
    std::vector<Bytes> drawings{draw({.character = 0, .advance = 0.5, .contours = {}})};
    Bytes hmtx;
    const auto add_metrics = [&](double advance) {
        append_u16(hmtx, as_u16(to_units(std::max(advance, 0.0))));
        append_u16(hmtx, 0);
    };
    add_metrics(0.5);
    for (const LetterOutline& letter : letters) {
        if (drawings.size() == 0xFFFF) break;
        characters.push_back({letter.character, static_cast<std::uint16_t>(drawings.size())});
        drawings.push_back(draw(letter));
        add_metrics(letter.advance);
    }

    std::map<std::string_view, Bytes> tables;
    tables["CFF "] = make_outlines(drawings);
    tables["cmap"] = make_character_map(characters);
    tables["hmtx"] = std::move(hmtx);
    tables["head"] = make_head();
    tables["hhea"] = make_line_metrics(drawings.size());
    tables["OS/2"] = make_description();
    append_u32(tables["maxp"], 0x00005000);
    append_u16(tables["maxp"], drawings.size());
    append_u32(tables["post"], 0x00030000);  // no names here
    tables["post"].resize(32);
    for (const std::size_t number : {0, 0, 6})
        append_u16(tables["name"], number);
    return join_tables(tables);
}

}  // namespace orvan::fonts
