#pragma once

#include <cstddef>
#include <cstdint>
#include <optional>
#include <span>
#include <vector>

#include "drawn_shapes.h"
#include "pdf/text/page_model.h"
#include "pdf/text/paragraphs/paragraphs.h"

namespace orvan::pdf {

// Finds the rows and columns that a page consists of, TextPlace::part, and puts its texts into the
// order in which people read them. The paragraphs are all that run one way. `counted` are the rows
// and columns of the page so far.
void find_page_parts(std::vector<Paragraph>& paragraphs, std::vector<TextPlace>& places,
                     const DrawnShapes& shapes, TableSpan& counted);

// What a text takes up on its page.
struct PagePiece {
    // From the last baseline to the middle of the first line: closely set lines reach into each
    // other.
    Rect bounds;
    double size = 0;  // of the type
    std::size_t lines = 0;
    std::size_t index = 0;       // for whoever asks
    bool is_running = false;     // sentences go on over several rows
    std::optional<Rect> cell{};  // that is drawn around it, or the figure that it is in
    // Around the cells of its table, where something else stands beside that.
    std::optional<Rect> table{};
    std::span<const std::uint32_t> part{};  // TextPlace::part
};
using PagePieces = std::vector<PagePiece>;

PagePiece piece_of(const TextPlace& place, bool right_to_left, std::size_t index);
Rect around(const PagePieces& pieces);

// Parts texts that are one part of the page down to this level: rows when that is even, or else
// columns. None where that part has no others in it.
std::vector<PagePieces> parts_at(std::size_t level, const PagePieces& pieces);

// Tells the texts of a page in which row and column they are; none to what is no part of such an
// arrangement. No table goes on behind running text. All are in the order in which they are read,
// and counted on from the rows and columns that there are already.
void find_table_cells(const PagePieces& pieces, const std::vector<Paragraph>& paragraphs,
                      bool right_to_left, std::vector<TextPlace>& places, TableSpan& counted);

}  // namespace orvan::pdf
