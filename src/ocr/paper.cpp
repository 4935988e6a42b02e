#include "paper.h"

#include <algorithm>
#include <cmath>
#include <tuple>
#include <vector>

#include "word_colours.h"

namespace orvan::ocr {

void whiten_paper(Image& grey, double pixels_per_inch) {
    const auto tile = static_cast<std::uint32_t>(std::max(pixels_per_inch / 4, 8.0));
    const std::uint32_t columns = grey.width / tile + 1, rows = grey.height / tile + 1;
    std::vector<float> paper, grain;
    for (std::uint32_t row = 0; row < rows; ++row) {
        for (std::uint32_t column = 0; column < columns; ++column) {
            Bytes pixels;
            for (std::uint32_t y = row * tile; y < std::min((row + 1) * tile, grey.height); ++y) {
                const auto line = grey.pixels.begin() + std::ptrdiff_t{y} * grey.width;
                pixels.insert(pixels.end(), line + std::min(column * tile, grey.width),
                              line + std::min((column + 1) * tile, grey.width));
            }
            constexpr std::uint8_t darkest = 160;  // what is darker is drawn
            pixels.push_back(darkest);
            const auto light = pixels.begin() + static_cast<std::ptrdiff_t>(pixels.size() * 3 / 4);
            std::ranges::nth_element(pixels, light);
            paper.push_back(std::max(*light, darkest));
            const auto middle = pixels.begin() + static_cast<std::ptrdiff_t>(pixels.size() / 2);
            std::nth_element(pixels.begin(), middle, light);
            grain.push_back(static_cast<float>(*light - *middle));
        }
    }
    // On a page with hardly any ink Tesseract would take the darker half of the paper's grain for
    // it, and read specks for minutes.
    const float ink = 1 - 6 * middle_of(grain) / 255;  // of the paper's light, at the most
    const auto between = [&](std::uint32_t at, std::uint32_t count) {
        const float place =
            std::clamp((static_cast<float>(at) + 0.5F) / static_cast<float>(tile) - 0.5F, 0.0F,
                       static_cast<float>(count - 1));
        const auto first = static_cast<std::uint32_t>(place);
        return std::tuple(first, std::min(first + 1, count - 1), place - static_cast<float>(first));
    };
    std::uint8_t* pixel = grey.pixels.data();
    for (std::uint32_t y = 0; y < grey.height; ++y) {
        const auto [above, below, down] = between(y, rows);
        for (std::uint32_t x = 0; x < grey.width; ++x, ++pixel) {
            const auto [left, right, across] = between(x, columns);
            const float upper =
                std::lerp(paper[above * columns + left], paper[above * columns + right], across);
            const float lower =
                std::lerp(paper[below * columns + left], paper[below * columns + right], across);
            const float light = static_cast<float>(*pixel) / std::lerp(upper, lower, down);
            *pixel = light >= ink ? 255 : static_cast<std::uint8_t>(255 * light);
        }
    }
}

}  // namespace orvan::ocr
