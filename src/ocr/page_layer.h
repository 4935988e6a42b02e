#pragma once

#include <optional>
#include <string>
#include <vector>

#include "placement.h"
#include "word_colours.h"

namespace orvan::ocr {

struct LayerWord {
    std::string text;
    WordPlace place;
    bool is_bold = false;  // these two of visible ones
    Colour colour{};
};

struct PaintedArea {
    Rect area;
    Colour colour{};
};

// What a recognised page gets. All places are those of the page as it was drawn.
struct PageLayer {
    std::uint16_t page = 0;
    std::vector<LayerWord> invisible{};
    std::vector<PaintedArea> painted_over{};  // below the visible words
    std::vector<LayerWord> visible{};
    // Of a crooked scan: turns it until its lines are level. The words are where they lie then.
    std::optional<Matrix> straightening{};
    bool straightens_scan = false;          // otherwise the words go to where they lie now
    std::optional<int> rotation{};          // the page's new one, in degrees
    std::optional<float> downsample_dpi{};  // of the scan
};

}  // namespace orvan::ocr
