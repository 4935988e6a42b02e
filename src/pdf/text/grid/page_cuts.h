#pragma once

#include <cstddef>
#include <vector>

#include "base/geometry.h"

namespace orvan::pdf {

// Texts that belong together, on their way into an order.
struct PagePiece {
    // From the last baseline to the middle of the first line: closely set lines reach into each
    // other.
    Rect bounds;
    std::size_t lines = 0;
    std::size_t index = 0;  // for whoever asks
};
using PagePieces = std::vector<PagePiece>;

// Pages are made of rows and columns, which are made of rows and columns again. This is one step
// down: parts below each other, or side by side, as people read them.
struct PageCut {
    enum class Along { Rows, Columns };
    Along along = Along::Rows;
    std::vector<PagePieces> parts;  // one: its pieces reach into each other
};
PageCut cut_page(const PagePieces& pieces, bool right_to_left);

}  // namespace orvan::pdf
