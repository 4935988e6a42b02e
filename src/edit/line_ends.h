#pragma once

#include "block_text.h"

namespace orvan::edit {

// How far the lines of a block may reach, and whether those that go on all do.
struct LineEnds {
    double right = 0;
    bool are_justified = false;
};
LineEnds line_ends(const EditedPage& page, const BlockText& block,
                   std::optional<double> right = std::nullopt);

}  // namespace orvan::edit
