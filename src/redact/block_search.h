#pragma once

#include <compare>
#include <cstdint>
#include <set>

#include "pdf/text/matching.h"
#include "search.h"

namespace orvan::redact {

struct Span {
    std::uint32_t start = 0;  // in the block's text
    std::uint32_t end = 0;
    auto operator<=>(const Span&) const = default;
};

// What is searched for, in one paragraph. `table` is that of its characters.
std::set<Span> find_in_block(const SearchSpec& spec, const pdf::TextBlock& block,
                             const pdf::CharacterTable& table);

}  // namespace orvan::redact
