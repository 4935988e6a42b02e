/*
 * Puts the query to the text blocks of a page one after the other and turns its hits into
 * FindMatch values that also carry the page and the block. For a whole document, find_on_page runs
 * on each page's layout and the lists are joined.
 */
#include "find_text.h"

#include "pdf/text/page_texts.h"

namespace orvan::find {

using Matches = std::vector<FindMatch>;

Matches find_on_page(std::size_t page, const pdf::PageTextLayout& text,
                     const pdf::TextQuery& query) {
    Matches matches;
    for (const pdf::TextBlock& block : text) {
        for (pdf::TextMatch& match : query.find_in(block)) {
            // Filled in by position, so this order must follow the fields of FindMatch.
            matches.push_back({page, block.id, match.run, match.index_in_run, match.length,
                               std::move(match.prefix), std::move(match.suffix), match.rect,
                               std::move(match.rects)});
        }
    }
    return matches;
}

Matches find_text(pdf::Engine& engine, const std::string& document_id,
                  const pdf::TextQuery& query) {
    const auto pages =
        pdf::map_page_texts<Matches>(engine, pdf::RequestKind::ReadDocument, document_id,
                                     [&query](std::size_t page, const pdf::PageTextLayout& text) {
                                         return find_on_page(page, text, query);
                                     });
    Matches all;
    // The order of the lists is kept as it comes; nothing is sorted afterwards.
    for (const Matches& page : pages)
        all.insert(all.end(), page.begin(), page.end());
    return all;
}

}  // namespace orvan::find
