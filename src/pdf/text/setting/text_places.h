#pragma once

#include <optional>
#include <vector>

#include "pdf/text/grid/drawn_shapes.h"
#include "pdf/text/page_model.h"
#include "pdf/text/paragraphs/paragraphs.h"

namespace orvan::pdf {

// What stands around the texts that run one way, on the page turned for them.
struct Surroundings {
    Rect paper;                   // as far as it is seen
    std::size_t page_number = 0;  // from 1
    DrawnShapes shapes;
};

// What each of the paragraphs is, in their order. They are all that run one way.
std::vector<TextPlace> tell_places(const std::vector<Paragraph>& paragraphs,
                                   const Surroundings& around);

// Where no lines are drawn, the cells of a column tell together how far it reaches. They have to be
// known, TextPlace::in_table.
void find_cell_columns(const std::vector<Paragraph>& paragraphs, std::vector<TextPlace>& places);

}  // namespace orvan::pdf
