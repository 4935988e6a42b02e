#pragma once

#include <optional>
#include <vector>

#include "page_lines.h"
#include "pdf/text/search/matching.h"
#include "redact/words/spelling.h"

namespace orvan::redact {

// A sign of a page's text: its block's place in the layout, and its own in the block's spelling.
struct Spot {
    std::size_t block = 0;
    std::size_t sign = 0;
    auto operator<=>(const Spot&) const = default;
};

// A letter with blanks on both sides.
bool stands_alone(std::u32string_view signs, std::size_t letter);

// What a reader's eye goes on to, whatever paragraphs the page was taken apart into: the next line
// of a cell, the next box of a form with one letter in each, the next character of a column.
class TextNeighbours {
  public:
    // Both have to live on.
    TextNeighbours(const pdf::PageTextLayout& layout, const std::vector<Spelling>& texts);

    // Where the text may go on behind the line of `spot`.
    struct Next {
        Spot begin;
        bool is_beside = false;
        bool leaves_text = false;
    };
    std::vector<Next> ways_on(Spot spot) const;

    // Of characters that are written from the top down: the next one of the column, or the first
    // one of the next column.
    std::optional<Spot> character_below(Spot spot) const;

    // Whether no column can begin between them.
    bool are_of_one_line(Spot letter, Spot other) const {
        return line_of(letter) == line_of(other);
    }

    // Whether they begin and end their lines.
    bool are_whole_lines(Spot first, Spot last) const;

    // Whether two letters of different lines have the same left edge.
    bool begin_alike(Spot letter, Spot other) const;

    // Whether two letters of a line, which follow each other, stand no further apart than those
    // beside them. Between words there is a blank more, and the spacing of the letters twice.
    bool are_evenly_apart(Spot letter, Spot next) const;

  private:
    const NormRect* box_of(Spot spot) const;
    // From this letter of a line to the next one that is not drawn in one piece with it, forwards
    // or backwards; none when there is none.
    std::optional<float> gap_beside(Spot spot, int step) const;
    const PageLine* line_of(Spot spot) const;
    Spot spot_of(std::size_t block, std::uint32_t character) const;

    const pdf::PageTextLayout& layout_;
    const std::vector<Spelling>& texts_;
    const std::vector<std::u32string> block_texts_;
    const PageLines lines_;
    std::vector<pdf::CharacterTable> tables_;
    std::vector<Spot> characters_;  // that may stand in columns
};

}  // namespace orvan::redact
