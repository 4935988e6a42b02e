#include "photographs.h"

#include <algorithm>
#include <cstdlib>
#include <span>

namespace orvan::ocr {

namespace {

// Where an edge lies, on the picture.
std::size_t pixel(float at, std::uint32_t length) {
    return static_cast<std::size_t>(std::clamp(at, 0.0F, static_cast<float>(length)));
}

// Most of a row is ground, whatever its colour.
void draw_dark(std::span<std::uint8_t> row) {
    Bytes sorted(row.begin(), row.end());
    const auto middle = sorted.begin() + static_cast<std::ptrdiff_t>(sorted.size() / 2);
    std::ranges::nth_element(sorted, middle);
    const int ground = *middle;
    const int most = std::max(ground, 255 - ground);
    for (std::uint8_t& grey : row)
        grey = static_cast<std::uint8_t>(255 - 255 * std::abs(grey - ground) / most);
}

}  // namespace

void draw_words_dark(Image& picture, const std::vector<PixelBox>& photographs) {
    for (const PixelBox& box : photographs) {
        const std::size_t left = pixel(box.x0, picture.width);
        const std::size_t right = pixel(box.x1, picture.width);
        const std::size_t bottom = pixel(box.y1, picture.height);
        for (std::size_t y = pixel(box.y0, picture.height); y < bottom && left < right; ++y)
            draw_dark(std::span(picture.pixels).subspan(y * picture.width + left, right - left));
    }
}

}  // namespace orvan::ocr
