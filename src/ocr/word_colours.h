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
    Colour ink{0, 0, 0};  // where a stroke fills its pixel, which thin ones hardly do
};

// How far the area that a word is painted over with reaches beyond the word, in pixels.
inline constexpr float word_margin = 2;

// The sum over all parts.
int difference(const Colour& one, const Colour& other);

// Pixels of a picture; the ends are exclusive.
struct PixelArea {
    std::int64_t left = 0, top = 0, right = 0, bottom = 0;
    bool is_empty() const { return left >= right || top >= bottom; }
};

// The part of the picture that reaches so far beyond the box.
PixelArea area_around(const PixelBox& box, float margin, const Image& picture);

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
