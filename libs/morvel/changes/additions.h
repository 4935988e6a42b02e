#pragma once

#include <vector>

#include "page_pictures.h"

namespace morvel {

// What is new and hangs together: a word, a whole signature.
struct Addition {
    PixelBox box;
    MarkColour colour;
    bool is_seen = true;  // in this viewer; others may draw anything there
};

std::vector<Addition> find_additions(const PartOfPage& part);

}  // namespace morvel
