/*
 * Builds the hit for characters `start` to `end` of one block, with its text, its rectangles and a
 * snippet that shows some of the text around it.
 */
#include "search_hit.h"

#include <algorithm>

#include "pdf/text/search/line_rects.h"

namespace orvan::redact {

SearchHit build_search_hit(std::size_t page, std::uint64_t block_id,
                           const pdf::CharacterTable& table, std::uint32_t start,
                           std::uint32_t end) {
    constexpr std::size_t context = 24;  // characters on either side
    // Never takes away more than `start`, so the unsigned index can't wrap: 10 gives 0, 30 gives
    // 6.
    const std::size_t first = start - std::min<std::size_t>(start, context);
    const std::size_t last = std::min(end + context, table.size());
    const std::string snippet = (first > 0 ? "…" : "") + pdf::span_text(table, first, last) +
                                (last < table.size() ? "…" : "");
    return {pdf::span_text(table, start, end),
            snippet,
            pdf::line_rects(table, start, end),
            block_id,
            start,
            end,
            page};
}

}  // namespace orvan::redact
