#pragma once

#include <cstdint>
#include <vector>

#include "pdf/text/page_text_layout.h"
#include "pdfobj/page_painting.h"

namespace orvan::edit {

// Where one text draws a row of cells, each cell becomes a text of its own, as the page is read.
// `ids` are those of the painted texts.
void part_rows(const pdf::PageTextLayout& read, pdfobj::PagePainting& painting,
               std::vector<std::uint64_t>& ids);

}  // namespace orvan::edit
