#pragma once

#include <vector>

#include "page_text_layout.h"

namespace orvan::pdf {

// What makes way on a page when one of its blocks gets longer or shorter at its end: whole rows,
// each with all that stands side by side in it, from the top down. Columns beside the block,
// notes, marks, header and footer keep their places. Lengths are those of the block's TextPlace.
struct FollowingRow {
    double top = 0;     // the upper edge of its highest letters
    double bottom = 0;  // the lowest baseline
    std::vector<std::size_t> blocks;  // of the layout
    // By how much the block may grow before this row has to move: something else reaches lower than
    // the block, such as a longer cell beside it.
    double slack = 0;
};

struct FollowingRows {
    std::vector<FollowingRow> rows;
    double foot = 0;  // the lowest place for a baseline: above the footer, or the page's margin
};

FollowingRows rows_below(const PageTextLayout& layout, std::size_t block);

}  // namespace orvan::pdf
