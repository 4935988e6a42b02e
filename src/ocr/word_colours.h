#pragma once

#include <array>

#include "base/image.h"
#include "word.h"

namespace orvan::ocr {

using Colour = std::array<std::uint8_t, 3>;  // red, green, blue

struct WordColours {
    Colour paper{255, 255, 255};
    Colour ink{0, 0, 0};
    bool is_bold = false;
};

// How far the area that a word is painted over with reaches beyond the word, in pixels.
inline constexpr float word_margin = 2;

// What a word looks like on an RGB picture, on light paper or dark. `letter_height` is that of the
// line's tall letters, by which the thickness of its strokes is judged.
WordColours sample_word_colours(const Image& picture, const PixelBox& word, float letter_height);

}  // namespace orvan::ocr
