#pragma once

#include <vector>

#include "paragraphs.h"

namespace orvan::pdf {

// Tables need no drawn lines: amounts that stand below each other are in different rows, and so is
// all that stands beside them. Marks the cells and the lines that begin a row. `columns` holds the
// lines that stand below each other, from the top down. False when there are no tables.
bool mark_table_rows(const std::vector<std::vector<TextLine*>>& columns);

}  // namespace orvan::pdf
