#pragma once

#include "pdf/text/page_text_layout.h"

namespace orvan::pdf {

// Tells the blocks of a page in which row and column they are; none to what is no part of such an
// arrangement. No table goes on behind running text.
void find_table_cells(PageTextLayout& layout);

}  // namespace orvan::pdf
