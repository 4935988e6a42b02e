#pragma once

#include <cstdint>
#include <string>
#include <string_view>
#include <vector>

namespace orvan::pdf {

// Text as searching compares it: without accents, all dashes alike, any white space as one blank,
// and small letters when case does not matter.
struct FoldedText {
    std::u32string codes;
    std::vector<std::uint32_t> sources;  // for each code the index of the character it comes from
};

// In a folded text: a hyphen at the end of a line, behind which a word may go on. A blank follows.
inline constexpr char32_t line_end_hyphen = 0x110000;  // no character

enum class Lines { OfAPage, OfAQuery };  // whether hyphens at their ends are told apart

FoldedText fold_text(std::u32string_view text, bool match_case, Lines lines);

}  // namespace orvan::pdf
