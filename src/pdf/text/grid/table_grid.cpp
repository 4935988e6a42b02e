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

bool parts(const Rules& rules, Extent sides, Extent length) {
    return std::ranges::any_of(rules, [&](const TableGrid::Rule& rule) {
        return rule.place > sides.begin + widest_crossing &&
               rule.place < sides.end - widest_crossing &&
               rule.begin < length.begin + widest_crossing &&
               rule.end > length.end - widest_crossing;
    });
}

// Some programs draw a table as a frame around each cell, or around all. A frame that no rule parts
// and none like it touches from above or below is no cell: it may stand around a word.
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
    const Rules upright = columns, level = rows;
    for (std::size_t i = 0; i < frames.size(); ++i) {
        const Rect& frame = frames[i];
        const Extent across{frame.left, frame.right}, upward{frame.bottom, frame.top};
        const bool is_cell = (i > 0 && touch(frames[i - 1], frame)) ||
                             (i + 1 < frames.size() && touch(frame, frames[i + 1])) ||
                             (parts(upright, across, upward) && parts(level, upward, across));
        if (!is_cell) continue;
        for (const double x : {frame.left, frame.right})
            columns.push_back({x, frame.bottom, frame.top});
        for (const double y : {frame.bottom, frame.top})
            rows.push_back({y, frame.left, frame.right});
    }
}

// Where the cells begin and end, ascending; edges that touch are one line.
std::vector<double> lines_between(const std::vector<Rect>& cells, double Rect::*begin,
                                  double Rect::*end) {
    std::vector<double> edges, lines;
    for (const Rect& cell : cells)
        edges.insert(edges.end(), {cell.*begin, cell.*end});
    std::ranges::sort(edges);
    for (auto edge = edges.begin(); edge != edges.end();) {
        const auto next = std::upper_bound(edge, edges.end(), *edge + widest_crossing);
        lines.push_back((*edge + *std::prev(next)) / 2);
        edge = next;
    }
    return lines;
}

// Cells may be told by their colours alone. What these leave white between them are cells as well.
void add_coloured_cells(const std::vector<Rect>& areas, Rules& columns, Rules& rows) {
    constexpr std::size_t most_areas = 3000, fewest_lines = 4;  // few boxes are no table
    if (areas.size() > most_areas) return;
    const auto is_in = [](const Rect& cell, const Rect& area) {
        return cell.intersected(area) == cell;
    };
    std::vector<Rect> all = areas;
    std::erase_if(all, [&](const Rect& area) {
        return std::ranges::any_of(
            areas, [&](const Rect& other) { return other != area && is_in(other, area); });
    });
    for (const Rect& table : joined_areas(all, widest_crossing)) {
        std::vector<Rect> cells = all;
        std::erase_if(cells, [&](const Rect& cell) { return !is_in(cell, table); });
        const std::vector<double> x = lines_between(cells, &Rect::left, &Rect::right);
        const std::vector<double> y = lines_between(cells, &Rect::bottom, &Rect::top);
        if (std::min(x.size(), y.size()) < fewest_lines) continue;
        const auto is_free = [&](double across, double up) {
            return std::ranges::none_of(cells, [&](const Rect& cell) {
                return std::min({across - cell.left, cell.right - across, up - cell.bottom,
                                 cell.top - up}) > widest_crossing;
            });
        };
        Rules upright, level;
        bool has_gap_beside = false;
        for (std::size_t i = 1; i < x.size(); ++i) {
            for (std::size_t j = 1; j < y.size(); ++j) {
                const double across = (x[i - 1] + x[i]) / 2, up = (y[j - 1] + y[j]) / 2;
                for (const double side : {x[i - 1], x[i]})
                    if (is_free(side, up)) upright.push_back({side, y[j - 1], y[j]});
                for (const double side : {y[j - 1], y[j]})
                    if (is_free(across, side)) level.push_back({side, x[i - 1], x[i]});
                const bool is_outer = i == 1 || i + 1 == x.size() || j + 1 == y.size();
                has_gap_beside |= is_outer && is_free(across, up);
            }
        }
        // Heads above it and beside it have no gaps.
        if (has_gap_beside) continue;
        columns.insert(columns.end(), upright.begin(), upright.end());
        rows.insert(rows.end(), level.begin(), level.end());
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
    add_coloured_cells(shapes.areas, columns, rows);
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
