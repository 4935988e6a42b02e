#pragma once

#include "read_back.h"

namespace orvan::edit {

// Answers the places of the edits, among those given, that have torn a sentence apart. Where a line
// of a paragraph goes on with a text that passes for another one's, as it was painted between this
// line and the next, its words must still lead to that text, or the next line must begin as it did.
std::vector<std::size_t> find_tearing_edits(const pdf::PageTextLayout& before,
                                            const pdf::PageTextLayout& after,
                                            const std::vector<MadeEdit>& edits);

}  // namespace orvan::edit
