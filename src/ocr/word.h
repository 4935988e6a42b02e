#pragma once

#include <algorithm>
#include <string>

namespace orvan::ocr {

// In pixels from the top left of the picture that was recognised; y grows downwards.
struct PixelBox {
    float x0 = 0, y0 = 0, x1 = 0, y1 = 0;
    float width() const { return x1 - x0; }
    float height() const { return y1 - y0; }
    bool is_empty() const { return x0 >= x1 || y0 >= y1; }
    bool operator==(const PixelBox&) const = default;
};

inline PixelBox common_part(const PixelBox& one, const PixelBox& other) {
    return {std::max(one.x0, other.x0), std::max(one.y0, other.y0), std::min(one.x1, other.x1),
            std::min(one.y1, other.y1)};
}

enum class Running { Right, Down, Left, Up };

struct Line {
    PixelBox box;
    float slope = 0;   // of the baseline, from the box's lower left corner
    float offset = 0;  // of the baseline there
    float size = 0;    // from the top of tall letters to the bottom of deep ones; 0: not known
    float descent = 0;
    Running running = Running::Right;
};

// The text of what is written on a page and couldn't be read.
inline constexpr const char* unread = " ";

struct Word {
    std::string text;  // never empty
    PixelBox box;
    float baseline = 0;    // at the box's left edge
    float confidence = 0;  // 0 to 100
    Line line{};
};

}  // namespace orvan::ocr
