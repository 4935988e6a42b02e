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
    // As if the page were turned so that the text runs from left to right.
    Rect bounds;
    Rect page_bounds;
};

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
