#pragma once

#include <string>
#include <string_view>
#include <vector>

#include "pdfobj/page_painting.h"
#include "pdfobj/shown_text.h"

namespace orvan::edit {

// Text as the letters of a font, and the other way round. Texts hold one line.

// Whether the font can write all of the text. White space needs no letter: gaps do as well.
bool covers(const pdfobj::FontCodes& font, std::u32string_view text);

// The width of a blank in fonts that have none, in ems.
inline constexpr double usual_blank = 0.3;

// Where blanks end: before the next word, or at the end of all.
std::vector<std::size_t> blank_ends(const std::vector<pdfobj::TextElement>& letters,
                                    const pdfobj::FontCodes& font);

// Makes all blanks between words as wide as `width`, in ems: lines are set anew from there.
void even_blanks(std::vector<pdfobj::TextElement>& letters, const pdfobj::GraphicsState& state,
                 double width);

// How much of the letters' width is blank at their end, in text space.
double hanging_blank(const std::vector<pdfobj::TextElement>& letters,
                     const pdfobj::GraphicsState& state);

// Characters that the font cannot write are left out. `state` is the one in which the letters will
// be shown; `blank` the width of a space, in ems, where the font has none.
std::vector<pdfobj::TextElement> write_letters(std::u32string_view text,
                                               const pdfobj::GraphicsState& state, double blank);

// The same for the new text of something that is there. What both texts have in common at their
// ends keeps its letters and the gaps between them, as the document's author set them.
// `old_text` is what `old_letters` read as.
std::vector<pdfobj::TextElement> rewrite_letters(
    const std::vector<pdfobj::TextElement>& old_letters, std::u32string_view old_text,
    std::u32string_view new_text, const pdfobj::GraphicsState& state);

}  // namespace orvan::edit
