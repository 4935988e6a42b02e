#pragma once

#include <vector>

#include "pdf/text/page_text_layout.h"

namespace orvan::edit {

// Numbers in the margin may count the lines of a page. Answers how far each goes up when the lines
// that stood at these heights stand at others now. Empty when they count something else.
std::vector<double> follow_lines(const pdf::TextBlock& numbers, std::vector<double> old_lines,
                                 std::vector<double> lines);

}  // namespace orvan::edit
