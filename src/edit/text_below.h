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

// What stands at or below `top` moves up by `shift`, seen from the block itself; down when
// negative. In points of the page turned for the block.
struct MovedPart {
    double top = 0;
    double shift = 0;
};

// What stands below the block, from the top down. Throws AppError when the page has no room for it.
std::vector<MovedPart> parts_below(EditedPage& page, const BlockChange& change);

// What of the page would follow the block, for those who show it while people type. None when
// nothing would.
std::optional<Rect> area_below(EditedPage& page, const BlockText& block);

}  // namespace orvan::edit
