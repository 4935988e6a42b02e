#pragma once

#include <optional>
#include <span>
#include <vector>

#include "pdf/text/page_text_layout.h"

namespace orvan::pdf {

// Some lines of a block, which stand in one row.
struct ColumnPiece {
    std::size_t block = 0;  // of the layout
    std::size_t first_line = 0;
    std::size_t end_line = 0;
    bool operator==(const ColumnPiece&) const = default;

    std::span<const LinePlace> lines(const PageTextLayout& layout) const {
        return std::span(layout[block].place.lines).subspan(first_line, end_line - first_line);
    }
};

// One for the whole block; but for a list that has something beside its lines, such as names and
// what is said of each, one for each row, though no line is drawn and no figure tells of a table.
std::vector<ColumnPiece> rows_in(const PageTextLayout& layout, std::size_t block);

// All that stands above each other in the column of a block, from the top down: whole rows, each
// with what stands side by side in it and the notes in the margin that begin there. When one of
// them gets longer or shorter, the others can make way. Marks, header and footer keep their places;
// but for a block of the footer these are the rows of the footer. Lengths are those of the block's
// TextPlace.
struct ColumnRow {
    double top = 0;     // the upper edge of its highest letters
    double bottom = 0;  // its lowest baseline
    std::vector<ColumnPiece> pieces;
    // The lowest baseline of what else stands above this row and keeps its place, such as a longer
    // cell beside the block.
    std::optional<double> held_at{};
    // Columns stand in rows of wider columns: those have lower numbers. A row with another column
    // beside the block comes before the rows of the block's own one.
    int depth = 0;
    // Drawings belong to the texts that they are nearest to: up to here to this column.
    Edges reach{};
};

struct ColumnRows {
    std::vector<ColumnRow> rows;
    std::size_t own = 0;  // which of them is the block

    // By how much each row moves when the block, whose last baseline is `old_end`, ends at
    // `new_end` and nothing above it moves. Negative downwards.
    std::vector<double> shifts(double old_end, double new_end) const;
};

// `own` is one of those in its block, or several that follow each other.
ColumnRows rows_of_column(const PageTextLayout& layout, const ColumnPiece& own);

}  // namespace orvan::pdf
