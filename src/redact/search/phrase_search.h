#pragma once

#include <compare>
#include <cstddef>
#include <cstdint>
#include <set>
#include <string>
#include <vector>

#include "pdf/text/page_text_layout.h"

namespace orvan::redact {

// Characters of one block.
struct Part {
    std::size_t block = 0;  // its place in the layout
    std::uint32_t start = 0;
    std::uint32_t end = 0;
    auto operator<=>(const Part&) const = default;
};

// In the order in which it is read. Most have one part: a name that is wrapped in a narrow cell, or
// written into the boxes of a form, may have several.
using FoundPhrase = std::vector<Part>;

// Finds the words that a reader sees, however the page has set them: spaced out, broken at the ends
// of lines, with other gaps between the groups of a number. Answers the places of each phrase.
std::vector<std::set<FoundPhrase>> find_phrases(const std::vector<std::string>& phrases,
                                                bool match_case, bool whole_word,
                                                const pdf::PageTextLayout& page);

}  // namespace orvan::redact
