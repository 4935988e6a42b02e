#pragma once

#include <string>
#include <string_view>

#include "pdf/text/letters/folding.h"
#include "pdf/text/page_text_layout.h"

namespace orvan::redact {

// Text as somebody compares it who looks for a name: as it is read and typed, not as it is written.
// Accents and vowel points are left out, "Straße" is "strasse", and "Đoković" is "dokovic" as well
// as "djokovic", and so is "Ђоковић". For words that are to be blacked out, one place too many is
// better than one too few; where words are replaced, pdf::fold_text() is for it.
using Spelling = pdf::FoldedText;

// Added to a sign that some write and others leave out, such as the "e" in "Mueller".
inline constexpr char32_t may_miss = 0x200000;
// Added to the further signs of one letter: half of an "ß" is no "s".
inline constexpr char32_t of_letter_before = 0x400000;
constexpr char32_t without_flags(char32_t sign) {
    return sign & 0x1FFFFF;
}

// Added to the figures and letters of a footnote's mark, which belong to no word.
inline constexpr char32_t of_note_mark = 0x800000;

// Printed mails have it before the lines that they answer. There it belongs to no text.
inline constexpr char32_t quote_mark = U'>';

// What parts the words of a block.
inline constexpr char32_t blank = U' ', line_end = U'\n';
bool is_gap(char32_t sign);

// Whether a run of the block is such a mark: smaller than the word that it touches, and without two
// letters side by side, as small capitals have them.
bool is_note_mark(const pdf::TextBlock& block, std::size_t run);

Spelling spell_block(const pdf::TextBlock& block, bool match_case);

// One character in small letters, without signs that others leave out. Holds until the next call.
std::u32string_view spelled(char32_t character);

// With blanks only, and none at its ends.
std::u32string spell_query(std::string_view text, bool match_case);

}  // namespace orvan::redact
