#include "table_grid.h"

#include <algorithm>
#include <cmath>
#include <iterator>
#include <utility>

#include "pdf/text/page_model.h"

namespace orvan::pdf {

namespace {

using Rules = std::vector<TableGrid::Rule>;

// Pieces of one rule often leave room for what crosses it.
constexpr double widest_crossing = 2 * thickest_rule;

// Rules that are drawn in pieces, or twice, count once.
Rules joined(Rules pieces) {
    std::ranges::sort(pieces, {}, &TableGrid::Rule::place);
    double border = 0;
    for (std::size_t i = 0; i < pieces.size(); ++i) {
        if (i == 0 || pieces[i].place - border > thickest_rule) border = pieces[i].place;
        pieces[i].place = border;
    }
    std::ranges::sort(pieces);
    Rules rules;
    for (const TableGrid::Rule& piece : pieces) {
        const bool goes_on = !rules.empty() && rules.back().place == piece.place &&
                             piece.begin <= rules.back().end + widest_crossing;
        if (goes_on) {
            rules.back().end = std::max(rules.back().end, piece.end);
        } else {
            rules.push_back(piece);
        }
    }
    return rules;
}

std::vector<double> places_of(const Rules& rules) {
    std::vector<double> places;
    for (const TableGrid::Rule& rule : rules) {
        if (places.empty() || places.back() != rule.place) places.push_back(rule.place);
    }
    return places;
}

// The next rules on both sides of a place that are at least as long as `length`.
std::optional<Extent> rules_around(const Rules& rules, double place, Extent length) {
    std::optional<double> before, after;
    for (const TableGrid::Rule& rule : rules) {
        if (rule.begin > length.begin + widest_crossing || rule.end < length.end - widest_crossing)
            continue;
        if (rule.place > place) {
            after = rule.place;
            break;
        }
        before = rule.place;
    }
    if (!before || !after) return std::nullopt;
    return Extent{*before, *after};
}

// Some programs draw a table as a frame around each cell. One that none like it touches from above
// or below is no cell: it may stand around a word.
void add_cells(std::vector<Rect> frames, Rules& columns, Rules& rows) {
    const auto sides_of = [](const Rect& frame) {
        return std::pair(std::lround(frame.left), std::lround(frame.right));
    };
    std::ranges::sort(frames, {},
                      [&](const Rect& frame) { return std::pair(sides_of(frame), frame.bottom); });
    const auto touch = [&](const Rect& lower, const Rect& upper) {
        return sides_of(lower) == sides_of(upper) &&
               std::abs(upper.bottom - lower.top) <= thickest_rule;
    };
    for (std::size_t i = 0; i < frames.size(); ++i) {
        const Rect& frame = frames[i];
        const bool is_cell = (i > 0 && touch(frames[i - 1], frame)) ||
                             (i + 1 < frames.size() && touch(frame, frames[i + 1]));
        if (!is_cell) continue;
        for (const double x : {frame.left, frame.right})
            columns.push_back({x, frame.bottom, frame.top});
        for (const double y : {frame.bottom, frame.top})
            rows.push_back({y, frame.left, frame.right});
    }
}

}  // namespace

bool TableGrid::part(const std::vector<Rule>& rules, double from, double to, double across) {
    const auto first = std::ranges::lower_bound(rules, from, {}, &Rule::place);
    const auto end = std::ranges::upper_bound(first, rules.end(), to, {}, &Rule::place);
    return std::any_of(
        first, end, [&](const Rule& rule) { return rule.begin <= across && across <= rule.end; });
}

std::optional<Rect> TableGrid::cell_at(Point point) const {
    std::optional<Extent> across, upward = Extent{point.y, point.y};
    // The side of a box to tick, or a line to write on, is no border of the cell that it stands in:
    // the second time they are told from those.
    for (int i = 0; i < 2; ++i) {
        across = rules_around(column_rules, point.x, *upward);
        if (across) upward = rules_around(row_rules, point.y, *across);
        if (!across || !upward) return std::nullopt;
    }
    return Rect{across->begin, upward->begin, across->end, upward->end};
}

TableGrid find_table_grid(const DrawnShapes& shapes) {
    Rules columns, rows;
    for (const Rect& rule : shapes.rules) {
        if (rule.width() >= shortest_rule) {
            rows.push_back({(rule.bottom + rule.top) / 2, rule.left, rule.right});
        } else {
            columns.push_back({(rule.left + rule.right) / 2, rule.bottom, rule.top});
        }
    }
    add_cells(shapes.frames, columns, rows);
    TableGrid grid;
    grid.column_rules = joined(columns);
    rows = joined(std::move(rows));
    grid.columns = places_of(grid.column_rules);
    const std::size_t row_count = places_of(rows).size();
    const bool is_frame = grid.columns.size() == 2 && row_count == 2;
    if (grid.columns.size() < 2 || row_count < 2 || is_frame) {
        constexpr double shortest = 72;  // several lines of text
        std::erase_if(grid.column_rules, [](const TableGrid::Rule& rule) {
            return rule.end - rule.begin <= shortest;
        });
        return {.column_rules = std::move(grid.column_rules)};
    }
    // Rows of a table also end where their shading does.
    for (const Rect& area : shapes.grounds) {
        for (const double y : {area.bottom, area.top})
            rows.push_back({y, area.left, area.right});
    }
    grid.row_rules = joined(std::move(rows));
    grid.rows = places_of(grid.row_rules);
    return grid;
}

}  // namespace orvan::pdf
