#pragma once

#include <cstdint>
#include <optional>
#include <vector>

#include "pdf/text/page_text_layout.h"

namespace orvan::pdf {

// Rows or columns of tables, counted over the whole page.
struct TableSpan {
    std::uint32_t first = 0;
    std::uint32_t last = 0;
    bool operator==(const TableSpan&) const = default;
};

// A cell may reach over several of both. Columns are counted as the table is read.
struct TableCell {
    TableSpan rows;
    TableSpan columns;
};

// Which cells the blocks of a page are: what stands side by side and below each other, in tables
// with or without drawn lines, in forms and beside each other in letterheads. None for what is no
// part of such an arrangement. No table goes on behind running text.
std::vector<std::optional<TableCell>> find_table_cells(const PageTextLayout& layout);

}  // namespace orvan::pdf
