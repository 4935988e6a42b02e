#pragma once

#include <vector>

#include "pdf/text/paragraphs/paragraphs.h"

namespace orvan::pdf {

// Texts side by side, from left to right.
struct TextRow {
    Rect band;
    std::vector<PlacedText*> texts;
};

// From the top down.
std::vector<TextRow> find_rows(const std::vector<PlacedText*>& texts);

}  // namespace orvan::pdf
