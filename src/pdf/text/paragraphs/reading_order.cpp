#include <algorithm>

#include "paragraphs.h"
#include "pdf/text/grid/page_cuts.h"

namespace orvan::pdf {

namespace {

// Beyond this a page is no text for reading, and the search for its order would take too long.
constexpr std::size_t most_passages = 3000;

void put_in_order(const PagePieces& pieces, bool right_to_left, PagePieces& ordered) {
    const PageCut cut = cut_page(pieces, right_to_left);
    if (cut.parts.size() == 1) {
        ordered.insert(ordered.end(), cut.parts.front().begin(), cut.parts.front().end());
        return;
    }
    for (const PagePieces& part : cut.parts)
        put_in_order(part, right_to_left, ordered);
}

}  // namespace

void sort_by_reading_order(std::vector<Passage>& passages) {
    if (passages.size() > most_passages) return;
    PagePieces pieces;
    std::size_t right_to_left = 0;
    for (const Passage& passage : passages) {
        const TextLine& first = passage.front();
        Rect bounds = band_of(passage);
        bounds.bottom = passage.back().shape.baseline;
        bounds.top = std::max(first.shape.baseline, bounds.bottom) + 0.5 * first.shape.size;
        pieces.push_back({bounds, first.shape.size, passage.size(), pieces.size(), first.cell});
        right_to_left += first.right_to_left;
    }
    find_tables(pieces);
    PagePieces ordered;
    put_in_order(pieces, 2 * right_to_left > pieces.size(), ordered);
    std::vector<Passage> sorted;
    for (const PagePiece& piece : ordered)
        sorted.push_back(std::move(passages[piece.index]));
    passages = std::move(sorted);
}

}  // namespace orvan::pdf
