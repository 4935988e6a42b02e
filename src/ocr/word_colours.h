#pragma once

#include <algorithm>
#include <array>
#include <functional>
#include <vector>

#include "base/image.h"
#include "word.h"

namespace orvan::ocr {

using Colour = std::array<std::uint8_t, 3>;  // red, green, blue

struct WordColours {
    Colour paper{255, 255, 255};
    Colour ink{0, 0, 0};
    Colour darkest{0, 0, 0};  // ink where a stroke fills its pixel, which thin ones hardly do
};

// How far the area that a word is painted over with reaches beyond the word, in pixels.
inline constexpr float word_margin = 2;

// The sum over all parts.
int difference(const Colour& one, const Colour& other);

Colour colour_at(const Image& picture, std::int64_t x, std::int64_t y);

// How much ink there is in a pixel, from 0 to 1: its way from the paper's colour to the ink's.
float ink_in(const Colour& pixel, const WordColours& colours);

// Pixels of a picture; the ends are exclusive.
struct PixelArea {
    std::int64_t left = 0, top = 0, right = 0, bottom = 0;
    bool is_empty() const { return left >= right || top >= bottom; }
};

// The part of the picture that reaches so far beyond the box.
PixelArea area_around(const PixelBox& box, float margin, const Image& picture);

// Those of an area, but for what is in the other one.
std::vector<Colour> colours_in(const PixelArea& area, const Image& picture,
                               const PixelArea& but = {});

// The one in the middle, in the order of what `by` says of each; there has to be one.
template <typename Value, typename By = std::identity>
Value middle_of(std::vector<Value> values, By by = {}) {
    const auto middle = values.begin() + std::ssize(values) / 2;
    std::ranges::nth_element(values, middle, {}, by);
    return *middle;
}

// What a word looks like on a picture, on light paper or dark.
WordColours sample_word_colours(const Image& picture, const PixelBox& word);

}  // namespace orvan::ocr
