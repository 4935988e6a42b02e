#pragma once

#include <string_view>
#include <utility>
#include <vector>

#include "pdfobj/page_painting.h"
#include "pdfobj/shown_text.h"

namespace orvan::edit {

// Text as the letters of a font, and the other way round. Texts hold one line.

// The letters of a text of which the font does not say what they are: these are read from the page.
// Empty when nobody can tell which is which.
std::vector<std::pair<std::uint32_t, char32_t>> unnamed_letters(
    const std::vector<pdfobj::TextElement>& elements, const pdfobj::FontCodes& font,
    std::u32string_view text);

// Whether the font can write all of the text. White space needs no letter: gaps do as well.
bool covers(const pdfobj::FontCodes& font, std::u32string_view text);

// The width of a blank in fonts that have none, in ems.
inline constexpr double usual_blank = 0.3;

// What is wider, also in ems, parts no words: it stands behind the number of a heading, as behind a
// tab. Only lines that are stretched to their edge have wider blanks.
inline constexpr double widest_blank = 0.7;

// That of a font, in ems.
double natural_blank(const pdfobj::FontCodes& font);
// How far the letters of a word stand apart, all of them, beyond what their font says.
double letter_spacing(const std::vector<pdfobj::TextElement>& word,
                      const pdfobj::GraphicsState& state);

bool is_blank(char32_t c);
bool is_blank(const pdfobj::TextElement& element, const pdfobj::FontCodes& font);

// How much of the letters' width is blank at the end of what is read, in text space. Text that is
// read to the left ends with the first letter.
double hanging_blank(const std::vector<pdfobj::TextElement>& letters,
                     const pdfobj::GraphicsState& state, bool right_to_left);

// Characters that the font cannot write are left out. `state` is the one in which the letters will
// be shown; `blank` the width of a space, in ems, where the font has none. `right_to_left` is how
// the text around is read.
std::vector<pdfobj::TextElement> write_letters(std::u32string_view text,
                                               const pdfobj::GraphicsState& state, double blank,
                                               bool right_to_left);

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
