#pragma once

#include <optional>
#include <vector>

#include "base/geometry.h"
#include "pdf/text/letters/text_objects.h"
#include "pdf/text/lines/line_shape.h"
#include "pdf/text/page_text_layout.h"

namespace orvan::pdf {

// A text object on its way into a paragraph.
struct PlacedText : TextObject {
    TextRun run{};
    std::size_t painted = 0;  // how many were painted before it
    // Objects that draw the same once more, a hair's breadth beside: so some programs make letters
    // bold.
    std::vector<std::uint64_t> repeats{};
};

// Makes texts that are drawn several times in one place into one, with `repeats`.
std::vector<PlacedText> without_repeats(std::vector<PlacedText> texts);

// Texts side by side that no gap of a column parts.
struct TextLine {
    Rect band;
    std::optional<Rect> cell{};  // of a table, as it is drawn around the line
    std::size_t row = 0;         // lines of one row stand side by side
    bool right_to_left = false;
    bool is_cell = false;             // of a table, with or without drawn lines
    bool begins_row = false;          // of that table: it has nothing to do with the line above it
    bool is_written_on = false;       // as one text with the line above it, with others beside
    bool is_rest_of_cell = false;     // that was written at once, in a row with others
    std::optional<bool> goes_on{};    // the text of the line above it, where the page tells
    std::vector<PlacedText> texts{};  // in reading order
    LineShape shape{};
};

// From the top down, and from left to right: those of each cell that rules enclose, and of the page
// outside of them. The texts are moved into the lines.
std::vector<std::vector<TextLine>> cut_into_lines(std::vector<PlacedText>& texts);

// Tables need no drawn lines: amounts that stand below each other are in different rows, and so is
// all that stands beside them. Marks the cells and the lines that begin a row. `columns` holds the
// lines that stand below each other, from the top down.
void mark_table_rows(const std::vector<std::vector<TextLine*>>& columns);

// Lines below each other that belong to one column and one size of type: one paragraph or several.
using Passage = std::vector<TextLine>;

// From the top down. `cells` holds the lines of each. What rules are drawn between does not belong
// together.
std::vector<Passage> group_passages(std::vector<std::vector<TextLine>> cells,
                                    std::vector<Rect> rules);

// Whether most of what the texts say is read from right to left.
bool read_right_to_left(const std::vector<PlacedText>& texts);

// Lines in reading order. Their texts have line feeds and blanks between them.
struct Paragraph {
    std::vector<TextLine> lines{};
    // How much rather their writer ended the lines than that the next word had no room in them.
    double odds_of_lines = unlimited;
    bool counts_lines = false;  // of the page

    // Whether it is one text that was broken where its lines are full.
    bool is_running() const { return odds_of_lines < 1; }
    Rect band() const;
};

// A page holds nothing about paragraphs: they are told as readers tell them, by the distance of the
// lines, by indents, and by lines that end early. The passages are those of one page.
std::vector<Paragraph> break_into_paragraphs(std::vector<Passage> passages);

// Takes the numbers out that count the lines of a page in its margin, as courts ask for them: they
// are no part of what the lines say. Without lines when there are none.
Paragraph take_line_numbers(std::vector<PlacedText>& texts);
// None for a text that is no such number.
std::optional<int> line_number_in(const TextRun& run);

}  // namespace orvan::pdf
