#include <algorithm>
#include <cmath>
#include <functional>
#include <span>

#include "page_setting.h"

namespace orvan::pdf {

namespace {

// Between the texts of two columns, in type sizes.
constexpr double column_gap = 0.6;

struct PlacedLine {
    const LinePlace* line = nullptr;
    const TextPlace* place = nullptr;
};

// From the top down.
std::vector<PlacedLine> lines_of(const std::vector<TextPlace>& places) {
    std::vector<PlacedLine> lines;
    for (const TextPlace& place : places) {
        for (const LinePlace& line : place.lines)
            lines.push_back({&line, &place});
    }
    std::ranges::sort(lines, std::greater(),
                      [](const PlacedLine& line) { return line.line->baseline; });
    return lines;
}

// That all of its lines have.
Edges room_of(const TextPlace& place) {
    return {std::ranges::max(place.lines, {}, &LinePlace::room_left).room_left,
            std::ranges::min(place.lines, {}, &LinePlace::room_right).room_right};
}

// A cell without drawn lines, and what stands beside it in its row.
struct OpenCell {
    TextPlace* place = nullptr;
    const Paragraph* paragraph = nullptr;
    Edges own;
    std::vector<Edges> beside{};

    // What it has in common with the others of its column.
    double edge() const {
        return place->anchor == TextAnchor::Centre ? (own.left + own.right) / 2 : own.left;
    }
    double end_before() const {
        double end = -unlimited;
        for (const Edges& other : beside) {
            if (other.right <= own.left) end = std::max(end, other.right);
        }
        return end;
    }
    // Full lines had no room for the next word, even with closer blanks.
    double end_of_full_lines() const {
        double end = unlimited;
        for (std::size_t i = 0; i + 1 < place->lines.size(); ++i) {
            const LineShape& line = paragraph->lines[i].shape;
            const double word = paragraph->lines[i + 1].shape.first_word;
            if (place->lines[i].flows_on) end = std::min(end, line.right + word + 0.15 * line.size);
        }
        return end;
    }
    double begin_behind() const {
        double begin = unlimited;
        for (const Edges& other : beside) {
            if (other.left >= own.right) begin = std::min(begin, other.left);
        }
        return begin;
    }
};

OpenCell open_cell(TextPlace& place, const Paragraph& paragraph,
                   const std::vector<PlacedLine>& lines) {
    OpenCell cell{&place, &paragraph, edges_of(place.lines)};
    for (const LinePlace& own : place.lines) {
        const double reach = same_line * own.size;
        auto other =
            std::ranges::lower_bound(lines, own.baseline + reach, std::greater(),
                                     [](const PlacedLine& line) { return line.line->baseline; });
        for (; other != lines.end() && other->line->baseline > own.baseline - reach; ++other) {
            if (other->place != &place)
                cell.beside.push_back({other->line->left, other->line->right});
        }
    }
    return cell;
}

// Whether two cells below each other have another column in common. What begins at one edge may
// be of several tables.
bool are_of_one_table(const OpenCell& a, const OpenCell& b) {
    return std::ranges::any_of(a.beside, [&](const Edges& one) {
        return std::ranges::any_of(b.beside, [&](const Edges& other) {
            return std::abs(one.left - other.left) < same_place ||
                   std::abs(one.right - other.right) < same_place ||
                   std::abs(one.left + one.right - other.left - other.right) < 2 * same_place;
        });
    });
}

// The next word had no room in front of the column's end.
void find_full_lines(const Paragraph& paragraph, TextPlace& place) {
    for (std::size_t i = 0; i + 1 < place.lines.size(); ++i) {
        const LineShape& line = paragraph.lines[i].shape;
        const LineShape& next = paragraph.lines[i + 1].shape;
        place.lines[i].flows_on |=
            !line.ends_with_comma && line.flows_into(next, place.column_right);
    }
    if (place.lines[0].flows_on) place.text_left = place.lines[1].left;
}

// Tells the cells of one column of a table how far its texts may reach: up to where the longest
// ones of the next column begin.
void set_column(std::span<const OpenCell*> cells) {
    Edges longest{unlimited, -unlimited};
    Edges column{-unlimited, unlimited};
    for (const OpenCell* cell : cells) {
        const double gap = column_gap * cell->place->lines.front().size;
        column.left = std::max(column.left, cell->end_before() + gap);
        column.right =
            std::min({column.right, cell->begin_behind() - gap, cell->end_of_full_lines()});
        if (cell->begin_behind() == unlimited) continue;
        longest = {std::min(longest.left, cell->own.left),
                   std::max(longest.right, cell->own.right)};
    }
    column = {std::min(column.left, longest.left), std::max(column.right, longest.right)};
    for (const OpenCell* cell : cells) {
        TextPlace& place = *cell->place;
        const Edges room = room_of(place);
        if (place.anchor == TextAnchor::Centre) {
            const double middle = cell->edge();
            const double half = std::min({column.right - middle, room.right - middle,
                                          middle - column.left, middle - room.left});
            place.column_left = static_cast<float>(middle - half);
            place.column_right = static_cast<float>(middle + half);
        } else {
            // What has its row for itself may be one cell from there to the end of the table.
            const double end =
                cell->begin_behind() == unlimited ? cell->end_of_full_lines() : column.right;
            place.column_right = static_cast<float>(std::min(room.right, end));
            if (cell->begin_behind() != unlimited) find_full_lines(*cell->paragraph, place);
        }
    }
}

}  // namespace

void find_cell_columns(const PageSetting& page, std::vector<TextPlace>& places) {
    const std::vector<PlacedLine> lines = lines_of(places);
    std::vector<OpenCell> cells;
    for (std::size_t i = 0; i < places.size(); ++i) {
        TextPlace& place = places[i];
        if (place.kind != TextKind::Cell) continue;
        if (place.anchor != TextAnchor::Left) {
            const Edges room = room_of(place);
            place.column_left = static_cast<float>(room.left);
            if (place.cell) place.column_right = static_cast<float>(room.right);
        }
        const bool may_wrap =
            place.anchor == TextAnchor::Left || place.anchor == TextAnchor::Centre;
        if (!place.cell && may_wrap) cells.push_back(open_cell(place, page.paragraphs[i], lines));
    }
    std::vector<const OpenCell*> rest;
    for (const OpenCell& cell : cells)
        rest.push_back(&cell);
    while (!rest.empty()) {
        // Those of one column come to the front, one after the other.
        std::size_t count = 1;
        for (std::size_t known = 0; known < count; ++known) {
            const auto others = std::ranges::partition(
                rest.begin() + static_cast<std::ptrdiff_t>(count), rest.end(),
                [&](const OpenCell* other) {
                    return other->place->anchor == rest[known]->place->anchor &&
                           std::abs(other->edge() - rest[known]->edge()) < same_place &&
                           are_of_one_table(*rest[known], *other);
                });
            count = static_cast<std::size_t>(others.begin() - rest.begin());
        }
        set_column(std::span(rest).first(count));
        rest.erase(rest.begin(), rest.begin() + static_cast<std::ptrdiff_t>(count));
    }
}

}  // namespace orvan::pdf
