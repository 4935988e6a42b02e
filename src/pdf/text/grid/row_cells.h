#pragma once

#include <vector>

#include "drawn_shapes.h"
#include "pdf/text/letters/drawn_texts.h"

namespace orvan::pdf {

// Some programs draw the whole row of a table as one text object. This tells its cells apart: one
// object for each, and for each other text that draws anything.
std::vector<TextObject> read_cells(const std::vector<DrawnText>& texts, const DrawnShapes& shapes);

}  // namespace orvan::pdf
