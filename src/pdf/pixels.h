#pragma once

#include <algorithm>
#include <cstdlib>
#include <ranges>

#include "morvel/changes/page_pictures.h"

namespace orvan::pdf {

// Pictures are RGB ones here.

inline morvel::PixelBox area_of(const Image& picture) {
    return {0, 0, static_cast<int>(picture.width) - 1, static_cast<int>(picture.height) - 1};
}

inline morvel::PixelBox widened(const morvel::PixelBox& box, int pixels) {
    return {box.left - pixels, box.top - pixels, box.right + pixels, box.bottom + pixels};
}

struct Pixel {
    int x, y;
};

// Row by row.
inline auto pixels_in(const morvel::PixelBox& box) {
    const int width = std::max(box.width(), 0), height = std::max(box.height(), 0);
    return std::views::iota(0, width * height) | std::views::transform([box, width](int i) {
               return Pixel{box.left + i % width, box.top + i / width};
           });
}

// Its colours. It must lie within the picture.
template <typename Picture>
auto* colours_at(Picture& picture, const Pixel& pixel) {
    return &picture.pixels[3 * (static_cast<std::size_t>(pixel.y) * picture.width +
                                static_cast<std::size_t>(pixel.x))];
}

// As the eye weighs its colours.
inline int lightness_at(const Image& picture, const Pixel& pixel) {
    const std::uint8_t* colours = colours_at(picture, pixel);
    return (77 * colours[0] + 150 * colours[1] + 29 * colours[2]) / 256;
}

// A difference that nobody sees, of 255.
constexpr int invisible_step = 8;

// As much as the noise of photographs, beside which nobody notices it either.
constexpr int noise_step = 24;

inline bool differ_at(const Image& one, const Image& other, const Pixel& pixel,
                      int step = invisible_step) {
    return !std::equal(colours_at(one, pixel), colours_at(one, pixel) + 3, colours_at(other, pixel),
                       [&](int a, int b) { return std::abs(a - b) <= step; });
}

}  // namespace orvan::pdf
