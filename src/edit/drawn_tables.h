#pragma once

#include <cstdint>
#include <set>
#include <utility>
#include <vector>

#include "moving_parts.h"
#include "pdf/text/grid/drawn_shapes.h"

namespace orvan::edit {

// Edges of cells as near as this make one line, with the white that may be between them.
inline constexpr double line_width = 2 * pdf::thickest_rule;

// Cells that touch each other or share rows of the page, and all that is between the first and the
// last of them.
struct DrawnTable {
    std::vector<const pdf::TextBlock*> texts{};  // in the cells
    // TextPlace::part of its first and last row, down to where these differ.
    std::vector<std::uint32_t> first{}, last{};
    Rect place{};
    std::vector<double> lines{};  // above, between and below its rows, from the top down
    // Top and bottom of cells side by side that hold rows which no line parts.
    std::set<std::pair<double, double>> bands{};
    std::set<std::pair<double, double>> shared{};  // the same of cells with texts of several rows

    bool holds(const std::vector<std::uint32_t>& part) const;
    Rect cell_of(const PagePart& text) const;
};
std::vector<DrawnTable> find_drawn_tables(const std::vector<const pdf::TextBlock*>& texts);

// Moves the lines between the rows so that all cells have room for their texts. These keep their
// places in them: at the top, in the middle or at the bottom.
void settle_rows(PagePart& table, double shift);

}  // namespace orvan::edit
