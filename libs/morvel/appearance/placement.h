#pragma once

#include <array>
#include <cstdint>
#include <variant>

namespace morvel {

enum class LengthUnit : std::uint8_t { Pt, Mm, Cm, In };

struct Length {
    LengthUnit unit = LengthUnit::Pt;
    float value = 0;
    float points() const;
};

// Two opposite corners in the page's user space.
struct RectPlacement {
    float x1 = 0, y1 = 0, x2 = 0, y2 = 0;
};

// x and y lead from the page's top-left corner to the box's, y downwards.
struct BoxPlacement {
    Length x, y, width, height;
};

using Placement = std::variant<RectPlacement, BoxPlacement>;

// The widget's /Rect: x1 y1 x2 y2 in points.
std::array<float, 4> placement_to_rect(const Placement& placement, float page_height);

}  // namespace morvel
