#include "table_grid.h"

#include <algorithm>
#include <cmath>
#include <iterator>
#include <tuple>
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

// Some programs draw a table as a frame around each cell. A frame that none like it touches from
// above or below is no cell: it may stand around a word.
void add_cells(std::vector<Rect> frames, Rules& columns, Rules& rows) {
    const auto key = [](const Rect& frame) {
        return std::tuple(std::lround(frame.left), std::lround(frame.right), frame.bottom);
    };
    std::ranges::sort(frames, {}, key);
    const auto touch = [&](const Rect& lower, const Rect& upper) {
        return std::lround(lower.left) == std::lround(upper.left) &&
               std::lround(lower.right) == std::lround(upper.right) &&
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

// Ascending; edges that touch are one line.
std::vector<double> lines_through(std::vector<double> edges) {
    std::ranges::sort(edges);
    std::vector<double> lines;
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
    std::vector<Rect> cells;
    for (const Rect& area : areas) {
        const auto is_within = [&](const Rect& other) {
            return other != area && other.intersected(area) == other;
        };
        if (std::ranges::none_of(areas, is_within)) cells.push_back(area);
    }
    for (const Rect& table : joined_areas(cells, widest_crossing)) {
        std::vector<Rect> own;
        std::vector<double> across, down;
        for (const Rect& cell : cells) {
            if (cell.intersected(table) != cell) continue;
            own.push_back(cell);
            across.insert(across.end(), {cell.left, cell.right});
            down.insert(down.end(), {cell.bottom, cell.top});
        }
        const std::vector<double> x = lines_through(across), y = lines_through(down);
        if (std::min(x.size(), y.size()) < fewest_lines) continue;
        const auto is_free = [&](double at_x, double at_y) {
            return std::ranges::none_of(own, [&](const Rect& cell) {
                return std::min(at_x - cell.left, cell.right - at_x) > widest_crossing &&
                       std::min(at_y - cell.bottom, cell.top - at_y) > widest_crossing;
            });
        };
        // Heads above it and beside it have no gaps.
        bool has_gap_above = false, has_gap_left = false, has_gap_right = false;
        for (std::size_t i = 1; i < x.size(); ++i) {
            for (std::size_t j = 1; j < y.size(); ++j) {
                if (!is_free((x[i - 1] + x[i]) / 2, (y[j - 1] + y[j]) / 2)) continue;
                has_gap_above |= j + 1 == y.size();
                has_gap_left |= i == 1;
                has_gap_right |= i + 1 == x.size();
            }
        }
        if (has_gap_above || (has_gap_left && has_gap_right)) continue;
        for (std::size_t i = 0; i < x.size(); ++i) {
            for (std::size_t j = 0; j < y.size(); ++j) {
                if (j > 0 && is_free(x[i], (y[j - 1] + y[j]) / 2))
                    columns.push_back({x[i], y[j - 1], y[j]});
                if (i > 0 && is_free((x[i - 1] + x[i]) / 2, y[j]))
                    rows.push_back({y[j], x[i - 1], x[i]});
            }
        }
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

std::optional<TableGrid> find_table_grid(const DrawnShapes& shapes) {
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
    grid.column_rules = joined(std::move(columns));
    grid.columns = places_of(grid.column_rules);
    const std::size_t row_count = places_of(joined(rows)).size();
    const bool is_frame = grid.columns.size() == 2 && row_count == 2;
    if (grid.columns.size() < 2 || row_count < 2 || is_frame) return std::nullopt;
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
