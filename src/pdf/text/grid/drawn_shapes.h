#pragma once

#include <vector>

#include "base/geometry.h"
#include "pdf/pdfium_owners.h"

namespace orvan::pdf {

// What is drawn on a page between its texts and parts them.
struct DrawnShapes {
    std::vector<Rect> rules;   // lines, upright and level
    std::vector<Rect> frames;  // upright rectangles of which the border is drawn, without its width
    std::vector<Rect> pictures;

    // As they lie when the page is turned by a right angle.
    DrawnShapes turned(const Matrix& turn) const;
};

inline constexpr double thickest_rule = 2;
inline constexpr double shortest_rule = 6;

DrawnShapes read_drawn_shapes(const Page& page);

}  // namespace orvan::pdf
