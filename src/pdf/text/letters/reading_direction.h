#pragma once

#include <string_view>

namespace orvan::pdf {

// A letter of the Hebrew, the Arabic or another script that is read from right to left.
bool is_right_to_left(char32_t character);

// Whether a text is read from right to left: most of its letters decide, as a line may
// begin with a foreign word.
bool reads_right_to_left(std::u32string_view text);

}  // namespace orvan::pdf
