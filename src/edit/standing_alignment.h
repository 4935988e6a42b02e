#pragma once

#include "block_text.h"
#include "line_ends.h"

namespace orvan::edit {

// How a line stands on its page, when it stands alone: with the amounts above and below it, or in
// the middle of a page, column or cell. Its place there stays when its length changes.
struct StandingAlignment {
    enum class Kind : std::uint8_t { Left, Centre, Right };
    Kind kind = Kind::Left;
    double room = 0;  // by how much it may get longer
};

StandingAlignment standing_alignment(const EditedPage& page, const BlockText& block);

// How far the lines may reach when the block keeps that alignment.
LineEnds line_ends(const EditedPage& page, const BlockText& block,
                   const StandingAlignment& alignment);

}  // namespace orvan::edit
