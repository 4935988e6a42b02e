#pragma once

#include <cstddef>
#include <optional>

#include "drawn_shapes.h"
#include "table_grid.h"

namespace orvan::pdf {

// What stands around the texts that run one way, on the page turned for them.
struct Surroundings {
    Rect paper;                   // as far as it is seen
    std::size_t page_number = 0;  // from 1
    DrawnShapes shapes;
    std::optional<TableGrid> table;
};

}  // namespace orvan::pdf
