#pragma once

#include <span>

#include "block_edit.h"

namespace orvan::edit {

// Makes room for blocks that have grown, and closes the gaps behind those that have shrunk.
// Everything below them follows, with what is drawn there and with links, comments and fields, and
// texts on one line stay together; notes at the foot of the page move those above them. Columns
// beside them, numbers of lines and what stands at the foot of the page keep their places.
void make_way(EditedPage& page, std::span<const BlockChange> changes);

// Throws AppError when the page has no room for the last one of the changes.
void check_room(EditedPage& page, std::span<const BlockChange> changes);

// A part of the page that goes up as it is, with all that is drawn there.
struct MovedArea {
    Rect place;
    double shift = 0;
};

// What will make way for the block, for those who show it while people type.
struct MadeWay {
    double own_shift = 0;            // of the block itself, upwards as people see it
    std::vector<MovedArea> areas{};  // on the page
};
// Throws AppError when the page has no room for it.
MadeWay find_way(EditedPage& page, const BlockChange& change);

}  // namespace orvan::edit
