/*
 * Builds a table of running sums once, so that the total over a rectangle takes four lookups
 * whatever its size. The table's extra first row and column stay zero, which spares the edges a
 * special case. Queries cut the rectangle to the image and also tell how many pixels were left.
 */
#pragma once

#include <algorithm>
#include <cstddef>
#include <cstdint>
#include <vector>

namespace orvan {

// Numbers for each pixel, with their sums for any rectangle.
class PixelSums {
  public:
    template <typename Value>
    PixelSums(int width, int height, const Value& value)
        : width_(width), height_(height), sums_(index(0, height + 1)) {
        for (int y = 0; y < height; ++y) {
            std::uint32_t row = 0;
            for (int x = 0; x < width; ++x) {
                row += static_cast<std::uint32_t>(value(x, y));
                // The rows above plus this row so far.
                sums_[index(x + 1, y + 1)] = sums_[index(x + 1, y)] + row;
            }
        }
    }

    struct Sum {
        std::int64_t total, count;
    };
    // With the last two. Sums that run over are right again once they are subtracted.
    Sum within(int left, int top, int right, int bottom) const {
        left = std::max(left, 0), top = std::max(top, 0);
        right = std::min(right + 1, width_), bottom = std::min(bottom + 1, height_);
        if (left >= right || top >= bottom) return {0, 0};
        // For one row of 1, 2, 3, within(1, 0, 2, 0) takes 6 - 1 - 0 + 0: total 5, count 2. The
        // total itself must fit 32 bits.
        return {
            static_cast<std::uint32_t>(sums_[index(right, bottom)] - sums_[index(left, bottom)] -
                                       sums_[index(right, top)] + sums_[index(left, top)]),
            std::int64_t{right - left} * (bottom - top)};
    }
    Sum around(int x, int y, int reach) const {
        return within(x - reach, y - reach, x + reach, y + reach);
    }

  private:
    std::size_t index(int x, int y) const {
        return static_cast<std::size_t>(y) * (static_cast<std::size_t>(width_) + 1) +
               static_cast<std::size_t>(x);
    }

    // width_ stands before sums_, because index() reads it to size the table.
    int width_, height_;
    std::vector<std::uint32_t> sums_;
};

}  // namespace orvan
