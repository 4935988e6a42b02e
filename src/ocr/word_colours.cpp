/*
 * Reads the colours of a word's paper and ink off a picture. sample_word_colours cuts two nested
 * areas around the word, and takes the paper from the ring between them and the ink from the inner
 * one. area_around clips both to the picture, which colour_at relies on, as it doesn't check its
 * coordinates.
 */
#include "word_colours.h"

#include <cmath>
#include <cstdlib>

namespace orvan::ocr {

namespace {

Colour colour_at(const Image& picture, std::int64_t x, std::int64_t y) {
    const std::uint8_t* pixel =
        &picture.pixels[static_cast<std::size_t>(y * picture.width + x) * picture.channels];
    return picture.channels == 1 ? Colour{*pixel, *pixel, *pixel}
                                 : Colour{pixel[0], pixel[1], pixel[2]};
}

// Those of an area, but for what is in the other one.
std::vector<Colour> colours_in(const PixelArea& area, const Image& picture,
                               const PixelArea& but = {}) {
    std::vector<Colour> colours;
    for (std::int64_t y = area.top; y < area.bottom; ++y) {
        // The default area is empty and leaves nothing out.
        const bool is_beside = y >= but.top && y < but.bottom;
        for (std::int64_t x = area.left; x < area.right; ++x) {
            if (!is_beside || x < but.left || x >= but.right)
                colours.push_back(colour_at(picture, x, y));
        }
    }
    return colours;
}

}  // namespace

int difference(const Colour& a, const Colour& b) {
    int sum = 0;
    for (std::size_t i = 0; i < 3; ++i)
        sum += std::abs(a[i] - b[i]);
    return sum;
}

PixelArea area_around(const PixelBox& box, float margin, const Image& picture) {
    const auto within = [](float at, std::uint32_t length) {
        return static_cast<std::int64_t>(std::clamp(at, 0.0F, static_cast<float>(length)));
    };
    // Rounds outwards: 10.5 to 20.2 with a margin of 2 becomes 8 to 23, the end exclusive.
    return {within(std::floor(box.x0 - margin), picture.width),
            within(std::floor(box.y0 - margin), picture.height),
            within(std::ceil(box.x1 + margin), picture.width),
            within(std::ceil(box.y1 + margin), picture.height)};
}

WordColours sample_word_colours(const Image& picture, const PixelBox& word) {
    const PixelArea area = area_around(word, word_margin, picture);
    if (area.is_empty()) return {};
    constexpr float band = 3;
    const std::vector<Colour> pixels = colours_in(area, picture);
    const std::vector<Colour> around =
        colours_in(area_around(word, word_margin + band, picture), picture, area);
    WordColours colours;
    // Each channel gets its own median. Where the word's area fills the picture there is no ring,
    // and the paper stays white.
    for (std::size_t i = 0; i < colours.paper.size() && !around.empty(); ++i)
        colours.paper[i] = middle_of(around, [i](const Colour& colour) { return colour[i]; })[i];
    // The pixel farthest from the paper's colour, so light letters on dark paper are found too.
    colours.ink = *std::ranges::max_element(
        pixels, {}, [&](const Colour& pixel) { return difference(pixel, colours.paper); });
    return colours;
}

}  // namespace orvan::ocr
