#pragma once

#include <string>
#include <vector>

namespace orvan::edit {

// The text in stretches that are each written in one font: words, with the blanks behind them, and
// single letters of scripts without blanks. What runs against the way in which the line is read
// stays together: its words would be set the other way round.
std::vector<std::u32string> font_parts(const std::u32string& text, bool right_to_left);

}  // namespace orvan::edit
