#pragma once

#include <optional>
#include <vector>

#include "page_text_layout.h"

namespace orvan::pdf {

// What makes way on a page when one of its blocks gets longer or shorter at its end: whole rows,
// each with all that stands side by side in it and the notes in the margin that begin there.
// Columns beside the block, marks, header and footer keep their places. Lengths are those of the
// block's TextPlace.
struct FollowingRow {
    double top = 0;                   // the upper edge of its highest letters
    double bottom = 0;                // its lowest baseline
    std::vector<std::size_t> blocks;  // of the layout
    // The lowest baseline of what else stands above this row and keeps its place, such as a longer
    // cell beside the block.
    std::optional<double> held_at;
};

struct FollowingRows {
    std::vector<FollowingRow> rows;  // from the top down
    // By how much each row moves when the block, whose last baseline is `old_end`, ends at
    // `new_end`. Negative downwards.
    std::vector<double> shifts(double old_end, double new_end) const;
};

FollowingRows rows_below(const PageTextLayout& layout, std::size_t block);

}  // namespace orvan::pdf
