/*
 * Turns a line of text into letters of several fonts: the line is split into parts of one
 * direction, those into pieces that share a face and a script, and each piece is shaped by its
 * face. A face is sought among those already loaded, then in the program's own, then in the
 * computer's fonts. Faces are added at the end and stay, so that their numbers hold in the cache
 * and in the letters given out.
 */
#include "line_shaper.h"

#include <algorithm>

#include "base/fonts/dejavu.h"

namespace orvan::pdfobj {

namespace {

bool is_control(char32_t c) {
    return c < ' ' || (c >= 0x7F && c < 0xA0);
}

bool is_joiner(char32_t c) {
    return c == 0x200C || c == 0x200D;
}

bool is_kana(char32_t c) {
    return c >= 0x3040 && c <= 0x30FF;
}

// Characters that several scripts share, such as spaces and digits, give 0, so that they do not
// cut a piece by themselves.
int script_of(char32_t character) {
    const hb_script_t script = hb_unicode_script(hb_unicode_funcs_get_default(), character);
    const bool is_shared = script == HB_SCRIPT_COMMON || script == HB_SCRIPT_INHERITED;
    return is_shared ? 0 : static_cast<int>(script);
}

}  // namespace

LineShaper::LineShaper(ByteView file, EmSize em, FontLook look, bool uses_system_fonts)
    : em_(em), look_(look), uses_system_fonts_(uses_system_fonts) {
    faces_.emplace_back(file, em_);
}

// Of the program's faces these know the most letters.
void LineShaper::add_own_faces() {
    if (look_.is_bold) faces_.emplace_back(fonts::dejavu_sans_bold(), em_);
    faces_.emplace_back(fonts::dejavu_sans(), em_);
    has_own_faces_ = true;
}

std::optional<std::size_t> LineShaper::find_face(char32_t character) {
    const auto among_known = [&]() -> std::optional<std::size_t> {
        const auto found = std::ranges::find_if(
            faces_, [&](const ShapingFace& face) { return face.glyph(character) != 0; });
        if (found == faces_.end()) return std::nullopt;
        return static_cast<std::size_t>(found - faces_.begin());
    };
    if (const auto known = among_known()) return known;
    if (!has_own_faces_) {
        add_own_faces();
        if (const auto known = among_known()) return known;
    }
    if (!uses_system_fonts_) return std::nullopt;
    const std::optional<SystemFont> font = system_font_for(character, look_, language_);
    if (!font) return std::nullopt;
    faces_.emplace_back(font->path, font->index, em_);
    // Searches again instead of answering the last face, as the font that was found may lack the
    // letter after all.
    return among_known();
}

std::optional<std::size_t> LineShaper::face_of(char32_t character) {
    // A character that no font has is kept as well, so that the search through the computer's
    // fonts is not repeated for it.
    const auto [entry, is_new] = face_of_.try_emplace(character);
    if (is_new) entry->second = find_face(character);
    return entry->second;
}

bool LineShaper::covers(char32_t character) {
    return is_control(character) || is_joiner(character) || face_of(character).has_value();
}

std::vector<LineShaper::Piece> LineShaper::pieces_of(std::u32string_view line,
                                                     const DirectedPart& part) {
    std::vector<Piece> pieces;
    for (std::size_t i = part.begin; i < part.end; ++i) {
        const char32_t c = line[i];
        const int script = script_of(c);
        // Accents and joiners are drawn with the letter before them.
        const bool belongs_to_last =
            !pieces.empty() &&
            (is_joiner(c) || (is_mark(c) && faces_[pieces.back().face].glyph(c) != 0));
        const std::size_t face = belongs_to_last ? pieces.back().face : face_of(c).value_or(0);
        // In "a1б" the digit has script 0 and joins the "a", and the piece stays Latin; the
        // Cyrillic letter then begins a new piece, even in the same face.
        const bool continues =
            !pieces.empty() && face == pieces.back().face &&
            (script == 0 || pieces.back().script == 0 || script == pieces.back().script);
        if (!continues) pieces.push_back({.begin = i, .face = face});
        pieces.back().end = i + 1;
        if (script != 0) pieces.back().script = script;
    }
    // Pieces were gathered in reading order, but the letters go out from left to right.
    if (part.runs_left) std::ranges::reverse(pieces);
    return pieces;
}

std::vector<LineShaper::Letter> LineShaper::shape(std::u32string line) {
    // covers() accepts control characters because they become spaces here, one for one, which
    // keeps the places in the line.
    std::ranges::replace_if(line, is_control, U' ');
    // Chinese and Japanese share characters, but not all of their shapes.
    if (language_.empty() && std::ranges::any_of(line, is_kana)) language_ = "ja";
    std::vector<Letter> letters;
    for (const DirectedPart& part : directed_parts(line)) {
        for (const Piece& piece : pieces_of(line, part)) {
            for (ShapedLetter& letter :
                 faces_[piece.face].shape(line, piece.begin, piece.end, part.runs_left)) {
                letters.push_back({piece.face, std::move(letter)});
            }
        }
    }
    return letters;
}

}  // namespace orvan::pdfobj
