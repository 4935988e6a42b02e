#pragma once

#include "read_back.h"

namespace orvan::edit {

// Answers the places of the edits, among those given, after which words lie on each other that did
// not before. It looks at the letters alone, so that it also finds what was set wrongly because the
// paragraphs of the page were misread.
std::vector<std::size_t> find_overprinting_edits(const pdf::PageTextLayout& before,
                                                 const pdf::PageTextLayout& after,
                                                 const std::vector<MadeEdit>& edits);

}  // namespace orvan::edit
