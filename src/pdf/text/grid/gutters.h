#pragma once

#include <cstddef>
#include <optional>
#include <string>
#include <vector>

#include "pdf/text/page_model.h"
#include "table_grid.h"

namespace orvan::pdf {

// Letters with no blank between them, on the page turned for them.
struct Word {
    struct Piece {
        std::size_t text = 0;
        Edges edges;
    };
    std::vector<Piece> pieces{};  // that it is drawn in, or that lie on it
    Edges edges;
    double baseline = 0;
    double size = 0;         // of the type
    double blank = 0;        // as its font has it, or most words of the page
    double drawn_blank = 0;  // as its text has it at most, which may be stretched
    double text_blank = 0;   // as wide as its text has them on this row
    std::u32string letters{};
    std::optional<Rect> cell{};  // that lines make around it
    double white_before = 0;     // down the page, see white_through()
    const void* font = nullptr;  // if its blanks are drawn
    int blanks_before = 0;       // that are drawn
    bool is_figure = false;
    bool begins_column = false;  // another one than the word before it
};

// Side by side, from left to right.
using WordRow = std::vector<Word>;

// Columns need no lines between them: where they stand side by side, a gap goes through the rows.
// `rules` are the upright lines that are drawn.
std::vector<WordRow> find_columns(std::vector<Word> words,
                                  const std::vector<TableGrid::Rule>& rules);

}  // namespace orvan::pdf
