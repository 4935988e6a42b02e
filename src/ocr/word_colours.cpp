#include "word_colours.h"

#include <algorithm>
#include <cmath>
#include <vector>

namespace orvan::ocr {

namespace {

struct Area {
    std::int64_t left, top, right, bottom;  // the ends are exclusive
    bool is_empty() const { return left >= right || top >= bottom; }
    bool contains(std::int64_t x, std::int64_t y) const {
        return x >= left && x < right && y >= top && y < bottom;
    }
};

Area area_around(const PixelBox& word, const Image& picture) {
    const auto begin = [](float at) {
        return static_cast<std::int64_t>(std::floor(std::max(at - word_margin, 0.0F)));
    };
    const auto end = [](float at, std::uint32_t length) {
        return static_cast<std::int64_t>(
            std::ceil(std::min(at + word_margin, static_cast<float>(length))));
    };
    return {begin(word.x0), begin(word.y0), end(word.x1, picture.width),
            end(word.y1, picture.height)};
}

Colour colour_at(const Image& picture, std::int64_t x, std::int64_t y) {
    const std::uint8_t* pixel =
        picture.pixels.data() + 3 * static_cast<std::size_t>(y * picture.width + x);
    return {pixel[0], pixel[1], pixel[2]};
}

float luma(const Colour& colour) {
    return 0.299F * colour[0] + 0.587F * colour[1] + 0.114F * colour[2];
}

// The middle value of each channel in the band around the word.
Colour paper_around(const Area& word, const Image& picture) {
    constexpr std::int64_t band = 3;
    const Area outer{std::max<std::int64_t>(word.left - band, 0),
                     std::max<std::int64_t>(word.top - band, 0),
                     std::min<std::int64_t>(word.right + band, picture.width),
                     std::min<std::int64_t>(word.bottom + band, picture.height)};
    std::array<std::vector<std::uint8_t>, 3> channels;
    for (std::int64_t y = outer.top; y < outer.bottom; ++y) {
        for (std::int64_t x = outer.left; x < outer.right; ++x) {
            if (word.contains(x, y)) {
                x = word.right - 1;
                continue;
            }
            const Colour colour = colour_at(picture, x, y);
            for (std::size_t i = 0; i < 3; ++i)
                channels[i].push_back(colour[i]);
        }
    }
    Colour paper{255, 255, 255};
    for (std::size_t i = 0; i < 3 && !channels[i].empty(); ++i) {
        const auto middle =
            channels[i].begin() + static_cast<std::ptrdiff_t>(channels[i].size() / 2);
        std::nth_element(channels[i].begin(), middle, channels[i].end());
        paper[i] = *middle;
    }
    return paper;
}

// The darkest pixels, without those on the edges of letters. `pixels` begins with the darkest.
Colour ink_of(const std::vector<Colour>& pixels) {
    constexpr double darkest_share = 0.3;
    const auto share =
        static_cast<std::size_t>(std::ceil(static_cast<double>(pixels.size()) * darkest_share));
    const std::size_t count = std::clamp<std::size_t>(share, 1, pixels.size());
    const float threshold = (luma(pixels.front()) + luma(pixels[count - 1])) / 2;
    std::array<std::uint64_t, 3> sums{};
    std::uint64_t taken = 0;
    for (std::size_t i = 0; i < count; ++i) {
        if (luma(pixels[i]) > threshold && taken > 0) break;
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

WordColours sample_word_colours(const Image& picture, const PixelBox& word, float letter_height) {
    const Area area = area_around(word, picture);
    if (area.is_empty()) return {};
    std::vector<Colour> pixels;
    for (std::int64_t y = area.top; y < area.bottom; ++y) {
        for (std::int64_t x = area.left; x < area.right; ++x)
            pixels.push_back(colour_at(picture, x, y));
    }
    std::ranges::stable_sort(pixels, {}, luma);

    WordColours colours{.paper = paper_around(area, picture), .ink = ink_of(pixels)};
    const float dark = 0.6F * luma(colours.paper);
    const auto dark_count = std::ranges::lower_bound(pixels, dark, {}, luma) - pixels.begin();
    const double height = std::max(static_cast<double>(area.bottom - area.top),
                                   double{letter_height} + 2 * word_margin);
    const double room = height * static_cast<double>(area.right - area.left);
    colours.is_bold = static_cast<double>(dark_count) > 0.3 * room;
    return colours;
}

}  // namespace orvan::ocr
