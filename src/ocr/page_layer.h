#pragma once

#include <optional>
#include <string>
#include <vector>

#include "placement.h"
#include "word_colours.h"

namespace orvan::ocr {

// How a word of a scan looks: what it is written in when it takes the place of its ink.
struct ScannedLook {
    Rect area;  // all around its ink
    Colour paper{}, ink{};
    std::string typeface;
    double size = 0;  // points to the em
};

struct LayerWord {
    std::string text;
    WordPlace place;
    std::optional<ScannedLook> look{};  // on pages that become editable
    // Takes the place of its ink there. Others are doubted until somebody has checked them.
    bool is_certain = false;
};

// What a recognised page gets. All places are those of the page as it was drawn.
struct PageLayer {
    std::uint16_t page = 0;
    std::vector<LayerWord> words{};  // in the order in which they are read
    // Of a crooked scan: turns it until its lines are level. The words are where they lie then.
    std::optional<Matrix> straightening{};
    bool straightens_scan = false;          // otherwise the words go to where they lie now
    std::optional<int> rotation{};          // the page's new one, in degrees
    std::optional<float> downsample_dpi{};  // of the scan
};

}  // namespace orvan::ocr
