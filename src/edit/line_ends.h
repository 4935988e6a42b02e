#pragma once

#include <optional>

#include "block_text.h"

namespace orvan::edit {

// How far the lines of a block may reach, and whether those that go on all do.
struct LineEnds {
    double right = 0;
    bool are_justified = false;
    bool are_to_be_uneven = false;  // though they were justified
};
LineEnds line_ends(const EditedPage& page, const BlockText& block,
                   std::optional<double> right = std::nullopt);

struct Column {
    double left = 0;
    double right = 0;
    double width() const { return right - left; }
};

// Between which edges people expect the lines of a block when they align them: running text has its
// own, others those of the column, cell or page that they stand in.
Column column_to_align_in(const EditedPage& page, const BlockText& block);

// How far the lines of an address or a closing may reach: those that their writer ended, as the
// next word had room on them. Nothing for running text.
std::optional<double> own_lines_limit(const EditedPage& page, const BlockText& block);

}  // namespace orvan::edit
