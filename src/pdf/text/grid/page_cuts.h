#pragma once

#include <cstddef>
#include <optional>
#include <span>
#include <vector>

#include "base/geometry.h"
#include "pdf/text/page_model.h"

namespace orvan::pdf {

// Texts that belong together, on their way into an order.
struct PagePiece {
    // From the last baseline to the middle of the first line: closely set lines reach into each
    // other.
    Rect bounds;
    double size = 0;  // of the type
    std::size_t lines = 0;
    std::size_t index = 0;       // for whoever asks
    std::optional<Rect> cell{};  // that lines or shading make around it
    // Around the cells of its table, where another one stands beside that: see find_tables().
    std::optional<Rect> table{};
    // Where people read it among the others, once that is known; the same for parts of one text.
    std::size_t order = 0;
};
using PagePieces = std::vector<PagePiece>;

Rect around(const PagePieces& pieces);

PagePiece piece_of(std::span<const LinePlace> lines, bool right_to_left,
                   const std::optional<Rect>& cell, std::size_t index);

// Pages are made of rows and columns, which are made of rows and columns again. This is one step
// down: parts below each other, or side by side, as people read them. Drawn cells come first: what
// stands in one takes up all of it, and is in one row with what stands beside it, however many
// lines either has.
struct PageCut {
    enum class Along { Rows, Columns };
    Along along = Along::Rows;
    std::vector<PagePieces> parts;  // one: its pieces reach into each other
};
// Those that the cells of the pieces make. To be called before a page is cut for the first time.
void find_tables(PagePieces& pieces);
PageCut cut_page(const PagePieces& pieces, bool right_to_left);

// Where short texts of all columns begin anew together, behind some white, as in the head of an
// invoice: what stands above them is a part of the page of its own.
std::vector<PagePieces> cut_into_bands(const PagePieces& columns);

// Parts running text from a table without lines that stands beside it. One part where there is
// none.
std::vector<PagePieces> text_beside_tables(const PagePieces& paragraphs, bool right_to_left);

// What stands in two languages side by side begins together, paragraph for paragraph, and so do the
// entries of a list and what is said of each: the shorter side waits for the other. Columns that
// are read one after the other wait for nobody, though all of their paragraphs may be equally long:
// then there are no such rows.
std::vector<PagePieces> parallel_rows(const PagePieces& pieces, bool right_to_left);

}  // namespace orvan::pdf
