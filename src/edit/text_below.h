#pragma once

#include <unordered_map>

#include "block_edit.h"

namespace orvan::edit {

// Room that edits of a page have taken from the gaps above its lines, in points.
using TakenRoom = std::unordered_map<const pdf::LinePlace*, double>;

// Makes room for a block that has grown, or closes the gap behind one that has shrunk. Everything
// below it follows, with what is drawn there and with links, comments and fields, and texts on one
// line stay together; notes at the foot of the page move those above them. Columns beside it,
// numbers of lines and what stands at the foot of the page keep their places. Throws AppError when
// the page has no room for it.
void make_way(EditedPage& page, const BlockChange& change, TakenRoom& taken);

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
