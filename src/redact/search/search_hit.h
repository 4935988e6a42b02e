#pragma once

#include "pdf/text/search/matching.h"

namespace orvan::redact {

// Characters of one block.
struct BlockSpan {
    std::uint64_t block_id = 0;
    std::uint32_t start = 0;
    std::uint32_t end = 0;
};

// A found text as a list of results shows it, with some of the words around it.
struct SearchHit {
    std::string text;
    std::string snippet;
    std::vector<NormRect> rects;  // one for each line
    std::uint64_t block_id = 0;
    std::uint32_t start = 0;  // in the block's text
    std::uint32_t end = 0;
    std::size_t page = 0;
    std::vector<BlockSpan> further{};  // where it goes on in other places of the page
};

SearchHit build_search_hit(std::size_t page, std::uint64_t block_id,
                           const pdf::CharacterTable& table, std::uint32_t start,
                           std::uint32_t end);

}  // namespace orvan::redact
