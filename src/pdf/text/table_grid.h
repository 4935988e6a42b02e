#pragma once

#include <optional>
#include <vector>

#include "base/geometry.h"
#include "pdf/pdfium_owners.h"

namespace orvan::pdf {

// The lines of a ruled table: at least two each way, ascending, in the page's space.
struct TableGrid {
    std::vector<double> columns;
    std::vector<double> rows;

    struct Cell {
        std::size_t column = 0;
        std::size_t row = 0;  // from the bottom
        auto operator<=>(const Cell&) const = default;
    };
    // None for a point outside of the table.
    std::optional<Cell> cell_at(Point point) const;
};

// None when the page has no rules, or a single frame only.
std::optional<TableGrid> detect_table_grid(const Page& page);

}  // namespace orvan::pdf
