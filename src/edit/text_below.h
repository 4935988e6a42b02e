#pragma once

#include "block_edit.h"

namespace orvan::edit {

// Makes room for a block that has grown, or closes the gap behind one that has shrunk. Everything
// below it follows, with what is drawn there and with links, comments and fields, and texts on one
// line stay together. Columns beside it, numbers of lines and what stands at the foot of the page
// keep their places. Throws AppError when the page has no room for it.
void move_what_is_below(EditedPage& page, const BlockChange& change);

// How far the first of it moves up, in points; down when negative.
double shift_below(EditedPage& page, const BlockChange& change);

// What of the page would follow the block, for those who show it while people type. None when
// nothing would.
std::optional<Rect> area_below(EditedPage& page, const TextEdit& edit);

}  // namespace orvan::edit
