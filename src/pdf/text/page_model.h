#pragma once

#include <algorithm>
#include <cmath>
#include <compare>
#include <cstddef>
#include <cstdint>
#include <optional>
#include <span>
#include <vector>

#include "base/geometry.h"

namespace orvan::pdf {

// What people see in the texts of a page, told once for all who place, move, mark or search them.
// The page itself holds letters and their places, and nothing of this.
//
// All lengths are points, of the page turned so that the text runs from left to right as it is
// read: x grows with the text, also where that runs leftwards on the paper, and y grows upwards.
// Lines are told by their baselines: how deep letters reach depends on the word.

enum class TextKind : std::uint8_t {
    // Sentences that go on in the next line where a word has no room.
    Running,
    // The same behind a mark of its own, such as "a)" or a bullet: its further lines begin at
    // `text_left`.
    Item,
    // Of a table, with or without drawn lines. It may hold several lines that go on with each
    // other.
    Cell,
    // What stands alone: headings, the lines of an address, "Invoice No. 44", the words of a form.
    // Its writer ended its lines.
    Label,
    // Lines of a table of contents, with what leads to their page numbers.
    Entry,
    // A short text in the margin, beside the text that it is about.
    Note,
    // No text of the page: numbers of its lines, printers' marks, a column of ")" in legal papers.
    Mark,
    // What stands at the edges of the page and keeps its place there. Footnotes are of the footer.
    Header,
    Footer,
};

// Whether it goes on in new lines when it gets longer.
inline bool holds_sentences(TextKind kind) {
    return kind == TextKind::Running || kind == TextKind::Item;
}

// Which part of a line stays in its place when it gets longer or shorter. Point: the decimal sign
// of an amount, in columns where these stand below each other.
enum class TextAnchor : std::uint8_t { Left, Right, Centre, Point };

// Texts side by side that no column's gap parts.
struct LinePlace {
    std::uint32_t first_run = 0;  // of the block's runs; those up to the next line's are on it
    float left = 0;
    float right = 0;  // without blanks at the end
    float baseline = 0;
    float size = 0;  // of the type
    // How far it may reach and touch nothing that stands beside it: other texts, rules of a table,
    // pictures, the margins of the page.
    float room_left = 0;
    float room_right = 0;
    // The sentence goes on in the next line, as its next word had no room here. All other lines
    // were ended by their writer.
    bool flows_on = false;
    // What has no room here may go on in a new line below. So it does in running text, in the
    // cells that lines are drawn around, and where nothing stands behind a text up to the margin.
    bool may_break = false;
};

// Rows or columns of tables, counted over the whole page.
struct TableSpan {
    std::uint32_t first = 0;
    std::uint32_t last = 0;

    bool meets(const TableSpan& other) const { return first <= other.last && other.first <= last; }
    auto operator<=>(const TableSpan&) const = default;
};

// Where a text is among what stands side by side and below each other: in tables with or without
// drawn lines, in forms, and beside each other in letterheads. A cell may reach over several rows
// and columns, which are counted as the table is read, and hold several texts.
struct TableCell {
    TableSpan rows;
    TableSpan columns;
};

// What is told of one block of a page: a paragraph, a cell, a label.
struct TextPlace {
    TextKind kind = TextKind::Label;
    TextAnchor anchor = TextAnchor::Left;
    bool is_justified = false;       // lines that flow on all end at `column_right`
    std::uint16_t direction = 0;     // by how many degrees the text is turned on the page
    std::vector<LinePlace> lines{};  // those with a line feed between them; at least one
    // Between which edges its lines are set, or would be if there were more.
    float column_left = 0;
    float column_right = 0;
    float text_left = 0;  // where its lines but the first begin, or would begin
    // How far down a baseline may come here: above the footer with what is drawn there, or above
    // the margin of the page.
    float foot = 0;
    // The cell that drawn lines and shading make around it.
    std::optional<Rect> cell{};
    std::optional<TableCell> in_table{};
    // A page consists of rows; these of columns side by side, and the columns of rows again. The
    // first number says in which row of the page the text is, the next one in which column of that,
    // and so on, as people read them. What no straight line parts has the same place.
    std::vector<std::uint32_t> part{};
    // The chart or other figure that it is a part of.
    std::optional<Rect> figure{};
};

// Turns the page for texts that run this way.
Matrix turned_for_reading(int direction, bool right_to_left);

// What counts as one, for all who ask. Programs round places and sizes, and the next ones that
// people choose are twice as far away at least.

// Lines begin, end or have their middles together: in points.
inline constexpr double same_place = 0.6;

// Baselines of one line, in type sizes: fonts side by side may be set off by a fifth, and exponents
// stand higher.
inline constexpr double same_line = 0.25;
inline bool are_on_one_line(double baseline, double other, double size) {
    return std::abs(baseline - other) < same_line * size;
}

// Half a point more is another size, in type of any size that pages are written in.
inline constexpr double same_size = 0.03;
inline bool are_of_one_size(double size, double other) {
    return std::abs(size - other) < same_size * std::max(size, other);
}

using orvan::united;

// Where something begins and ends on a line.
struct Edges {
    double left = 0;
    double right = 0;

    double width() const { return right - left; }
    // From the paper to the way that a text is read, and back.
    Edges turned(bool right_to_left) const { return right_to_left ? Edges{-right, -left} : *this; }
};

// From where the first of the lines begins to where the last one ends.
Edges edges_of(std::span<const LinePlace> lines);

// The one that would be at this place if they were sorted.
double nth_of(std::vector<double> values, std::size_t place);

// From its baseline, in type sizes, nearly all letters keep to this. What is drawn differs from
// word to word, and fonts lie about their heights.
inline constexpr double depth_of_type = 0.2;
inline constexpr double height_of_type = 0.75;
inline constexpr double middle_of_type = (height_of_type - depth_of_type) / 2;

// The square of a Chinese or Japanese letter, from where it begins on its baseline.
inline constexpr Rect letter_body{0, -0.12, 1, 0.88};

}  // namespace orvan::pdf
