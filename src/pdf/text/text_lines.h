#pragma once

#include <vector>

#include "column_gaps.h"
#include "text_rows.h"

namespace orvan::pdf {

// From the top down, and from left to right. The rows are those of one cell, or of the page outside
// of all cells; their texts are moved into the lines.
std::vector<TextLine> cut_into_lines(const std::vector<TextRow>& rows, const ColumnGaps& gaps);

}  // namespace orvan::pdf
