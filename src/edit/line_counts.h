#pragma once

#include "block_edit.h"

namespace orvan::edit {

// Where numbers in the margin count the lines of a page, each goes where its line is now.
void follow_lines(EditedPage& page, const std::vector<BlockChange>& changes);

}  // namespace orvan::edit
