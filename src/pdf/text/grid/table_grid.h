#pragma once

#include <optional>
#include <vector>

#include "base/geometry.h"
#include "drawn_shapes.h"

namespace orvan::pdf {

// The lines of a ruled table: at least two each way, ascending, in the page's space.
struct TableGrid {
    std::vector<double> columns{};
    std::vector<double> rows{};

    // Where a rule is really drawn: a form has several tables, and text that no rule crosses.
    struct Rule {
        double place = 0;  // one of the columns or rows
        double begin = 0;
        double end = 0;
        auto operator<=>(const Rule&) const = default;
    };
    std::vector<Rule> column_rules{};  // sorted
    std::vector<Rule> row_rules{};

    // Whether one of these stands between two places on a line at `across`.
    static bool part(const std::vector<Rule>& rules, double from, double to, double across);

    // None for a point that rules do not enclose.
    std::optional<Rect> cell_at(Point point) const;
};

// Without rows when the page has no table, or a single frame only: then long upright rules still
// part columns.
TableGrid find_table_grid(const DrawnShapes& shapes);

}  // namespace orvan::pdf
