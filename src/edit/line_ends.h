#pragma once

#include <optional>

#include "block_text.h"

namespace orvan::edit {

// How far the lines of a block may reach, and whether those that go on all do.
struct LineEnds {
    double right = 0;
    bool are_justified = false;
};
LineEnds line_ends(const EditedPage& page, const BlockText& block,
                   std::optional<double> right = std::nullopt);

// How far the lines of an address or a closing may reach: those that their writer ended, as the
// next word had room on them. Nothing for running text.
std::optional<double> own_lines_limit(const EditedPage& page, const BlockText& block);

}  // namespace orvan::edit
