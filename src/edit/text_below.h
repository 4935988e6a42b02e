#pragma once

#include <unordered_set>

#include "block_edit.h"

namespace orvan::edit {

// Makes room for a block that has grown, or closes the gap behind one that has shrunk: the row of a
// table grows with everything under it, elsewhere the texts below the block follow.
void move_what_is_below(EditedPage& page, const TextEdit& edit, const BlockChange& change);

}  // namespace orvan::edit
