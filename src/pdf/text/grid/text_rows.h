#pragma once

#include <cstddef>
#include <vector>

#include "base/geometry.h"

namespace orvan::pdf {

// What a text takes up on its line, as in TextObject.
struct TextRoom {
    Rect bounds;
    double size = 0;        // of the type
    std::size_t index = 0;  // for whoever asks
};

// Texts side by side, from left to right.
struct TextRow {
    Rect band;
    std::vector<std::size_t> texts;  // their indexes
};

// From the top down.
std::vector<TextRow> find_rows(std::vector<TextRoom> texts);

}  // namespace orvan::pdf
