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

// The indexes of texts side by side, from left to right.
using TextRow = std::vector<std::size_t>;

// From the top down.
std::vector<TextRow> find_rows(std::vector<TextRoom> texts);

}  // namespace orvan::pdf
