#pragma once

#include <string_view>
#include <vector>

namespace orvan::pdf {

inline constexpr std::size_t is_new = static_cast<std::size_t>(-1);

// For each character of the new text where it stood in the old one, or is_new. Of words that
// changed, the letters at their ends stay. Ascending.
std::vector<std::size_t> match_words(std::u32string_view old_text, std::u32string_view new_text);

}  // namespace orvan::pdf
