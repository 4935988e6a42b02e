#pragma once

#include <vector>

#include "page_parts.h"
#include "pdf/text/page_model.h"
#include "pdf/text/paragraphs/paragraphs.h"

namespace orvan::pdf {

// Tells the texts of a page in which row and column they are; none to what is no part of such an
// arrangement. No table goes on behind running text. All are in the order in which they are read,
// and counted on from the rows and columns that there are already.
void find_table_cells(const PagePieces& pieces, const std::vector<Paragraph>& paragraphs,
                      bool right_to_left, std::vector<TextPlace>& places, TableSpan& counted);

}  // namespace orvan::pdf
