#pragma once

#include "letters.h"

namespace orvan::edit {

// A text of a page as it is drawn, and as it reads.
struct ShownText {
    std::vector<pdfobj::TextElement> letters{};
    std::u32string text{};
    bool right_to_left = false;  // the way that the text around is read
};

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

}  // namespace orvan::edit
