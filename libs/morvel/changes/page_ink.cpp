/*
 * Joins boxes, and gathers connected ink from a mask that has one byte for each pixel.
 */
#include "page_ink.h"

#include <algorithm>
#include <utility>

namespace morvel {

PixelBox united(const PixelBox& one, const PixelBox& other) {
    return {std::min(one.left, other.left), std::min(one.top, other.top),
            std::max(one.right, other.right), std::max(one.bottom, other.bottom)};
}

// Ink is cleared as it is taken, so no pixel is taken twice and the search ends. Without ink at x,
// y the result is empty.
std::vector<PixelBox> take_piece(std::vector<std::uint8_t>& ink, int width, int x, int y) {
    const int height = static_cast<int>(ink.size()) / width;
    std::vector<PixelBox> piece;
    const auto take = [&](int at_x, int at_y) {
        const auto index = static_cast<std::size_t>(at_y) * static_cast<std::size_t>(width);
        if (std::exchange(ink[index + static_cast<std::size_t>(at_x)], 0) != 0)
            piece.push_back({at_x, at_y, at_x, at_y});
    };
    take(x, y);
    // The piece is also the queue: take() appends to it meanwhile, so entries are read by index,
    // as a reference could dangle. Pixels that touch at a corner are connected.
    for (std::size_t i = 0; i < piece.size(); ++i) {
        const int right = std::min(piece[i].left + 1, width - 1);
        const int bottom = std::min(piece[i].top + 1, height - 1);
        for (int near_y = std::max(piece[i].top - 1, 0); near_y <= bottom; ++near_y) {
            for (int near_x = std::max(piece[i].left - 1, 0); near_x <= right; ++near_x)
                take(near_x, near_y);
        }
    }
    return piece;
}

}  // namespace morvel
