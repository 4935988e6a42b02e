#pragma once

#include <array>
#include <optional>
#include <vector>

#include "base/image.h"

namespace morvel {

// A part of a picture.
struct PixelArea {
    int left = 0, top = 0, right = 0, bottom = 0;  // without the last two
    int width() const { return right - left; }
    int height() const { return bottom - top; }
};

// Where two pictures of one size differ, with so many pixels around it; none when they do not.
std::optional<PixelArea> differing_area(const orvan::Image& a, const orvan::Image& b, int margin);

using Colour = std::array<int, 3>;

Colour colour_at(const orvan::Image& image, int x, int y);

// Of the channel that differs most, of 255.
int distance(const Colour& a, const Colour& b);

// Between two colours that people tell apart.
constexpr int visible_step = 24;

constexpr double shortest_rule = 36;  // in points: longer than the dashes of any text

// The outlines of what stands in a part of a picture: pixels from which the next one differs. Long
// thin lines that stand free are left out, dotted ones included: people put their signature on
// them.
class Outlines {
  public:
    // `scale` is in pixels for a point.
    Outlines(const orvan::Image& image, const PixelArea& area, double scale);

    bool has(int x, int y) const { return marks_[index(x, y)] != 0; }

  private:
    using Marks = std::vector<std::uint8_t>;
    class Lines;

    std::size_t index(int x, int y) const {
        return static_cast<std::size_t>(y) * static_cast<std::size_t>(width_) +
               static_cast<std::size_t>(x);
    }

    int width_, height_;
    Marks marks_;
};

}  // namespace morvel
