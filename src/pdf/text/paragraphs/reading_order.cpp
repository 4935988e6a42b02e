/*
 * Sorts the paragraphs of a page by cutting the page into ever smaller parts. Each paragraph is
 * stood for by a piece that carries its place in the vector, and tables are found among the pieces
 * first. ReadingOrder then parts text from tables, cuts between passages, or falls back on
 * parallel rows, and calls itself for each part. What cannot be cut further is appended to the
 * result. The paragraphs themselves are moved only at the end, by the numbers in the pieces.
 */
#include <algorithm>
#include <map>

#include "paragraphs.h"
#include "pdf/text/grid/page_cuts.h"

namespace orvan::pdf {

namespace {

// Beyond this a page is no text for reading, and the search for its order would take too long.
constexpr std::size_t most_paragraphs = 5000;

// The bounds are tighter than the band: with baselines at 700 and 676 and size 10, they reach from
// 676 to 705. The paragraph must have a line.
PagePiece piece_of(const Paragraph& paragraph, std::size_t index) {
    const TextLine& first = paragraph.lines.front();
    Rect bounds = paragraph.band();
    bounds.bottom = paragraph.lines.back().shape.baseline;
    // Should the last baseline lie above the first, the top still ends up no lower than the
    // bottom.
    bounds.top = std::max(first.shape.baseline, bounds.bottom) + 0.5 * first.shape.size;
    return {bounds, first.shape.size, paragraph.lines.size(), index, first.cell};
}

class ReadingOrder {
  public:
    ReadingOrder(const std::vector<Paragraph>& paragraphs, bool right_to_left)
        : paragraphs_(paragraphs), right_to_left_(right_to_left) {}

    // Columns are told by their passages: single lines stand beside others by chance. Only where
    // passages reach into each other, or stand in rows, these part them.
    void add(const PagePieces& paragraphs) {
        // A single part means that nothing was split off, and the search goes on below with all
        // paragraphs.
        const std::vector<PagePieces> texts = text_beside_tables(paragraphs, right_to_left_);
        if (texts.size() > 1) {
            for (const PagePieces& text : texts)
                add(text);
            return;
        }
        const std::vector<PagePieces> passages = passages_of(paragraphs);
        PagePieces pieces;
        for (const PagePieces& passage : passages)
            pieces.push_back(piece_around(passage, pieces.size()));
        // A lone passage offers no cut, so its paragraphs keep the order they came in.
        if (passages.size() == 1) return append(paragraphs);
        const PageCut cut = cut_page(pieces, right_to_left_);
        std::vector<PagePieces> parts;
        // Rows are tried only where the passages could not be cut or fell into columns; any other
        // cut is used as it is.
        if (cut.parts.size() == 1 || cut.along == PageCut::Along::Columns)
            parts = parallel_rows(paragraphs, right_to_left_);
        for (const PagePieces& part : parts)
            add(part);
        if (!parts.empty()) return;
        for (const PagePieces& part : cut.parts) {
            PagePieces own;
            // In the cut, `index` is the number of a passage, given by piece_around. Here it is
            // turned back into that passage's paragraphs.
            for (const PagePiece& piece : part)
                own.insert(own.end(), passages[piece.index].begin(), passages[piece.index].end());
            // Adding an uncut set again would come back here without end, so it is appended.
            cut.parts.size() == 1 ? append(own) : add(own);
        }
    }

    PagePieces take() { return std::move(ordered_); }

  private:
    // Passages come in the order in which their first paragraph appears, and their paragraphs keep
    // their order.
    std::vector<PagePieces> passages_of(const PagePieces& paragraphs) const {
        std::vector<PagePieces> passages;
        std::map<std::size_t, std::size_t> known;
        for (const PagePiece& piece : paragraphs) {
            const auto [own, is_new] =
                known.try_emplace(paragraphs_[piece.index].passage, passages.size());
            if (is_new) passages.emplace_back();
            passages[own->second].push_back(piece);
        }
        return passages;
    }

    static PagePiece piece_around(const PagePieces& passage, std::size_t index) {
        PagePiece piece = passage.front();
        piece.index = index;
        piece.bounds = around(passage);
        piece.lines = 0;
        for (const PagePiece& paragraph : passage)
            piece.lines += paragraph.lines;
        return piece;
    }

    void append(const PagePieces& paragraphs) {
        ordered_.insert(ordered_.end(), paragraphs.begin(), paragraphs.end());
    }

    const std::vector<Paragraph>& paragraphs_;
    const bool right_to_left_;
    PagePieces ordered_;
};

}  // namespace

void sort_by_reading_order(std::vector<Paragraph>& paragraphs) {
    // Without paragraphs, or with too many, the vector is left as it was.
    if (paragraphs.empty() || paragraphs.size() > most_paragraphs) return;
    PagePieces pieces;
    std::size_t right_to_left = 0;
    for (const Paragraph& paragraph : paragraphs) {
        pieces.push_back(piece_of(paragraph, pieces.size()));
        right_to_left += paragraph.lines.front().right_to_left;
    }
    find_tables(pieces);
    // More than half must begin with a line read from right to left: 3 of 5, but not 2 of 4.
    ReadingOrder order(paragraphs, 2 * right_to_left > pieces.size());
    order.add(pieces);
    std::vector<Paragraph> sorted;
    // `order` refers to the paragraphs, so they are replaced only after the loop has taken them
    // all.
    for (const PagePiece& piece : order.take())
        sorted.push_back(std::move(paragraphs[piece.index]));
    paragraphs = std::move(sorted);
}

}  // namespace orvan::pdf
