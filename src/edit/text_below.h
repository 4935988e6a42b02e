#pragma once

#include <unordered_map>

#include "block_edit.h"

namespace orvan::edit {

// Room that edits of a page have taken from the gaps above its blocks, in points.
using TakenRoom = std::unordered_map<std::size_t, double>;

// Makes room for a block that has grown, or closes the gap behind one that has shrunk. Everything
// below it follows, with what is drawn there and with links, comments and fields, and texts on one
// line stay together; notes at the foot of the page move those above them. Columns beside it,
// numbers of lines and what stands at the foot of the page keep their places. Throws AppError when
// the page has no room for it.
void make_way(EditedPage& page, const BlockChange& change, TakenRoom& taken);

// How far what stands below the block moves up, in points; down when negative. Throws AppError when
// the page has no room for it.
double shift_below(EditedPage& page, const BlockChange& change);

// What of the page would follow the block, for those who show it while people type. None when
// nothing would.
std::optional<Rect> area_below(EditedPage& page, const TextEdit& edit);

}  // namespace orvan::edit
