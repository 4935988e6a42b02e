#pragma once

#include "letters.h"

namespace orvan::edit {

// A text of a page as it is drawn, and as it reads.
struct ShownText {
    std::vector<pdfobj::TextElement> letters{};
    std::u32string text{};
    std::vector<std::uint32_t> stops{};  // as in pdf::TextRun: it draws several cells of a row
    std::vector<double> rules{};         // that cross it then, in text space from its beginning
};

// What draws one character, with the gaps behind it.
struct DrawnCharacter {
    std::vector<pdfobj::TextElement> elements{};
    bool is_in_ligature = false;  // with the one before it: nothing of its own draws it
};

// The words of a text, the last one first.
std::u32string words_turned_round(std::u32string_view text);

// Whether the letters show a row of numbers that is read from the right: each of them runs to the
// right all the same.
bool show_numbers_from_right(const std::vector<pdfobj::TextElement>& elements,
                             const pdfobj::FontCodes& font, std::u32string_view text);

// One for each character of the text. Empty when nobody can tell.
std::vector<DrawnCharacter> characters_of(const ShownText& text, const pdfobj::FontCodes& font);

// How far each character leads along the text, in text space. Empty when nobody can tell.
std::vector<double> widths_of(const ShownText& text, const pdfobj::GraphicsState& state);

// For each character of the new text where it is in the old one, and can stay as it is drawn,
// whatever the font says about it; or pdf::is_new.
std::vector<std::size_t> find_kept(const ShownText& old, std::u32string_view new_text,
                                   const pdfobj::FontCodes& font);

// Whether the font has all letters that are new between two places of the text.
bool can_write(const std::vector<std::size_t>& kept, std::u32string_view text,
               const pdfobj::FontCodes& font, std::size_t begin, std::size_t end);

inline constexpr const char* no_room =
    "There is no room beside this text for so many letters, so nothing was changed. Write fewer.";

// Writes what is new, and keeps the other letters with the gaps between them, as the document's
// author set them.
std::vector<pdfobj::TextElement> rewrite_letters(const ShownText& old, std::u32string_view new_text,
                                                 const pdfobj::GraphicsState& state,
                                                 bool right_to_left);

// What a part of a row's new text has to know of the others.
struct RowPart {
    double shift = 0;        // of its beginning, from that of the old text
    bool continues = false;  // the cell that the part before it ends with
    bool goes_on = false;    // its last cell does in the next part
};

// The same for a text that draws several cells of a row. Numbers keep their right edge and words
// their left one; the gaps between the cells give way. Empty when nobody can tell the cells apart.
// Throws AppError when one has no room.
std::vector<pdfobj::TextElement> rewrite_row(const ShownText& row,
                                             const pdfobj::GraphicsState& old_state,
                                             std::u32string_view text, const RowPart& part,
                                             const pdfobj::GraphicsState& state);

}  // namespace orvan::edit
