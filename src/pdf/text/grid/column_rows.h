#pragma once

#include <optional>
#include <vector>

#include "pdf/text/page_text_layout.h"

namespace orvan::pdf {

// All that stands above each other in the column of a block, from the top down: whole rows, each
// with what stands side by side in it and the notes in the margin that begin there. When one of
// them gets longer or shorter, the others can make way. Marks, header and footer keep their places;
// but for a block of the footer these are the rows of the footer. Lengths are those of the block's
// TextPlace.
struct ColumnRow {
    double top = 0;                   // the upper edge of its highest letters
    double bottom = 0;                // its lowest baseline
    std::vector<std::size_t> blocks;  // of the layout
    // The lowest baseline of what else stands above this row and keeps its place, such as a longer
    // cell beside the block.
    std::optional<double> held_at{};
    // Columns stand in rows of wider columns: those have lower numbers. A row with another column
    // beside the block comes before the rows of the block's own one.
    int depth = 0;
    // Drawings belong to the texts that they are nearest to: up to here to this column.
    Edges reach{};
};

struct ColumnRows {
    std::vector<ColumnRow> rows;
    std::size_t own = 0;  // which of them is the block

    // By how much each row moves when the block, whose last baseline is `old_end`, ends at
    // `new_end` and nothing above it moves. Negative downwards.
    std::vector<double> shifts(double old_end, double new_end) const;
};

ColumnRows rows_of_column(const PageTextLayout& layout, std::size_t block);

}  // namespace orvan::pdf
