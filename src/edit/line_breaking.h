#pragma once

#include <string>
#include <vector>

#include "block_text.h"

namespace orvan::edit {

// Where lines may end, and how words go from one to another. Only the words are known here: how
// much room they take is Typesetter's business.

// A line may end before this letter of this piece.
struct LineEnd {
    std::size_t piece = 0;
    std::size_t letter = 0;
    auto operator<=>(const LineEnd&) const = default;
};
// From the first to the last. Words stay whole, but where a script has no blanks between them.
std::vector<LineEnd> possible_ends(const NewLine& line);
// For a word that no line has room for.
std::vector<LineEnd> ends_in_words(const NewLine& line);

// Answers what stood behind the end.
NewLine cut_line(NewLine& line, const LineEnd& end);

// Puts the next line's words behind those of this one, with the blank that the line's end stood
// for, and without the hyphen that only broke a word.
void join_lines(NewLine& line, NewLine next, NearbyWords& words);

// The text in stretches that are each written in one font: words, with the blanks behind them, and
// single letters of scripts without blanks. What runs against the way in which the line is read
// stays together: its words would be set the other way round.
std::vector<std::u32string> font_parts(const std::u32string& text, bool right_to_left);

}  // namespace orvan::edit
