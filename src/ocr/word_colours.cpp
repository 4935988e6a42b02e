#include "word_colours.h"

#include <cmath>
#include <cstdlib>

namespace orvan::ocr {

namespace {

// The pixels that differ most from the paper, which may be dark, without those on the edges of
// letters.
Colour ink_of(std::vector<Colour> pixels, const Colour& paper) {
    constexpr double inked_share = 0.3;
    const auto contrast = [&](const Colour& pixel) { return difference(pixel, paper); };
    std::ranges::stable_sort(pixels, std::greater(), contrast);
    const auto share =
        static_cast<std::size_t>(std::ceil(static_cast<double>(pixels.size()) * inked_share));
    const std::size_t count = std::clamp<std::size_t>(share, 1, pixels.size());
    const int threshold = (contrast(pixels.front()) + contrast(pixels[count - 1])) / 2;
    std::array<std::uint64_t, 3> sums{};
    std::uint64_t taken = 0;
    for (std::size_t i = 0; i < count && (contrast(pixels[i]) >= threshold || taken == 0); ++i) {
        for (std::size_t channel = 0; channel < 3; ++channel)
            sums[channel] += pixels[i][channel];
        ++taken;
    }
    Colour ink{};
    for (std::size_t channel = 0; channel < 3; ++channel)
        ink[channel] = static_cast<std::uint8_t>(sums[channel] / taken);
    return ink;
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
    return {within(std::floor(box.x0 - margin), picture.width),
            within(std::floor(box.y0 - margin), picture.height),
            within(std::ceil(box.x1 + margin), picture.width),
            within(std::ceil(box.y1 + margin), picture.height)};
}

std::vector<Colour> colours_in(const PixelArea& area, const Image& picture, const PixelArea& but) {
    std::vector<Colour> colours;
    for (std::int64_t y = area.top; y < area.bottom; ++y) {
        const bool is_beside = y >= but.top && y < but.bottom;
        for (std::int64_t x = area.left; x < area.right; ++x) {
            if (!is_beside || x < but.left || x >= but.right)
                colours.push_back(colour_at(picture, x, y));
        }
    }
    return colours;
}

Colour colour_at(const Image& picture, std::int64_t x, std::int64_t y) {
    const std::uint8_t* pixel =
        &picture.pixels[static_cast<std::size_t>(y * picture.width + x) * picture.channels];
    return picture.channels == 1 ? Colour{*pixel, *pixel, *pixel}
                                 : Colour{pixel[0], pixel[1], pixel[2]};
}

float ink_in(const Colour& pixel, const WordColours& colours) {
    constexpr float faintest = 0.3F;  // paper has a grain
    float way = 0, length = 0;
    for (std::size_t i = 0; i < 3; ++i) {
        const auto whole = static_cast<float>(colours.ink[i] - colours.paper[i]);
        way += whole * static_cast<float>(pixel[i] - colours.paper[i]);
        length += whole * whole;
    }
    const float share = length > 0 ? way / length : 0;
    return share < faintest ? 0 : std::min(share, 1.0F);
}

WordColours sample_word_colours(const Image& picture, const PixelBox& word) {
    const PixelArea area = area_around(word, word_margin, picture);
    if (area.is_empty()) return {};
    constexpr float band = 3;
    const std::vector<Colour> pixels = colours_in(area, picture);
    const std::vector<Colour> around =
        colours_in(area_around(word, word_margin + band, picture), picture, area);
    WordColours colours;
    for (std::size_t i = 0; i < colours.paper.size() && !around.empty(); ++i)
        colours.paper[i] = middle_of(around, [i](const Colour& colour) { return colour[i]; })[i];
    colours.ink = ink_of(pixels, colours.paper);
    colours.darkest = *std::ranges::max_element(
        pixels, {}, [&](const Colour& pixel) { return difference(pixel, colours.paper); });
    return colours;
}

}  // namespace orvan::ocr
