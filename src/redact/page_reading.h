#pragma once

#include <cstdint>
#include <string>
#include <vector>

#include "pdf/text/page_text_layout.h"

namespace orvan::redact {

// Where the text of a block ends, and a reader may go on in another one: in the next line of a
// list, at the top of the next column.
inline constexpr char32_t text_end = U'\f';
// The same where nearly always one text goes on: between lines of one cell, between the boxes that
// forms have for each digit, and between words that are drawn together, though far apart.
inline constexpr char32_t text_gap = U'\v';

// What a reader reads on, whatever texts the page was taken apart into: all that stands in a cell
// of a table, or the lines and columns of a letter.
struct ReadText {
    struct Source {
        std::size_t block = 0;
        std::uint32_t character = 0;  // of the block's text
        std::uint32_t line = 0;       // of the block
    };
    std::u32string codes;
    std::vector<Source> sources;  // for each code; an end between two blocks has the next one's
    bool is_row = false;          // of texts side by side, which others hold as well
};

// Each text of the page is in one of them, and in a row besides where others stand close to it: it
// may be a line that is stretched to the edges of its column.
std::vector<ReadText> read_on(const pdf::PageTextLayout& page);

}  // namespace orvan::redact
