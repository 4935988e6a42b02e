/*
 * Splits a picture into connected pieces by flood fill. A scan row by row finds the first pixel of
 * a piece, and the growing list of that piece doubles as the queue of pixels whose neighbours are
 * still to be looked at. Taking a pixel clears it in the function's own copy of the picture, so
 * that no pixel lands in two pieces or twice in one.
 */
#include "connected_pixels.h"

#include <algorithm>
#include <utility>

namespace orvan::images {

std::vector<std::vector<Pixel>> connected_pixels(std::vector<std::uint8_t> ink, int width) {
    // A width of 0 or less gives no rows, and so no pieces.
    const int height = width > 0 ? static_cast<int>(ink.size()) / width : 0;
    const auto take = [&](int x, int y) {
        return std::exchange(ink[static_cast<std::size_t>(y) * static_cast<std::size_t>(width) +
                                 static_cast<std::size_t>(x)],
                             0) != 0;
    };
    std::vector<std::vector<Pixel>> pieces;
    for (int top = 0; top < height; ++top) {
        for (int left = 0; left < width; ++left) {
            if (!take(left, top)) continue;
            std::vector<Pixel>& piece = pieces.emplace_back(1, Pixel{left, top});
            for (std::size_t i = 0; i < piece.size(); ++i) {
                // Copied, since push_back below may move the elements.
                const auto [x, y] = piece[i];
                const int right = std::min(x + 1, width - 1), bottom = std::min(y + 1, height - 1);
                for (int near_y = std::max(y - 1, 0); near_y <= bottom; ++near_y) {
                    for (int near_x = std::max(x - 1, 0); near_x <= right; ++near_x)
                        if (take(near_x, near_y)) piece.push_back({near_x, near_y});
                }
            }
        }
    }
    return pieces;
}

}  // namespace orvan::images
