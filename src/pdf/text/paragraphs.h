#pragma once

#include <vector>

#include "base/geometry.h"
#include "page_text_layout.h"

namespace orvan::pdf {

// A text object on its way into a paragraph.
struct PlacedText {
    TextRun run;
    std::uint64_t id = 0;
    bool right_to_left = false;
    bool is_before_blank = false;
    Rect bounds;       // the room that it takes, as in TextObject
    Rect page_bounds;  // around what is drawn
    // Objects that draw the same once more, a hair's breadth beside: so some programs make letters
    // bold.
    std::vector<std::uint64_t> repeats;
};

// The smallest rectangle around both.
Rect united(const Rect& a, const Rect& b);

// Makes texts that are drawn several times in one place into one, with `repeats`.
std::vector<PlacedText> without_repeats(std::vector<PlacedText> texts);

struct Paragraph {
    std::vector<PlacedText> texts;  // in reading order, with line feeds and blanks between them
    Rect bounds;
    std::size_t lines = 1;
};

// Texts that lie side by side make lines, lines that belong together paragraphs: geometry and type
// size tell, as a page holds nothing else about it.
std::vector<Paragraph> group_paragraphs(std::vector<PlacedText> texts);

// Puts paragraphs into the order in which people read them: columns one after the other, tables
// row by row.
void sort_by_reading_order(std::vector<Paragraph>& paragraphs);

}  // namespace orvan::pdf
