#pragma once

#include "page_setting.h"

namespace orvan::pdf {

// Which lines go on in the next one because their next word had no room.

// Tells it of the lines of a paragraph, and between which edges these are set. `column` is that of
// the running text around it, if any: cells of tables stand in none.
void find_flow(const PageSetting& page, const Paragraph& paragraph, const TextColumn* column,
               TextPlace& place);

// Tells it of last lines: that of a column is full where its sentence goes on in the next one.
void find_open_ends(const PageSetting& page, std::vector<TextPlace>& places);

// Where other text follows below, there is no next column. To be called once header and footer are
// known.
void close_ends_within(std::vector<TextPlace>& places);

// Which lines may go on in a new one when they get longer. Figures and what is set like them never
// break.
void find_breaking_lines(std::vector<TextPlace>& places);

}  // namespace orvan::pdf
