/*
 * Prepares a grey scan for reading by making its paper white and its ink dark. First, wide dark
 * areas with light writing are found on a coarse grid of cells, joined into connected areas and
 * turned round strip by strip. Then the brightness of the paper is measured tile by tile and each
 * pixel is divided by what the paper has at its place, which evens out shadows. The picture is
 * changed in place, and the second step works on what the first has left.
 */
#include "paper.h"

#include <algorithm>
#include <cmath>
#include <cstdlib>
#include <map>
#include <tuple>
#include <vector>

#include "base/images/connected_pixels.h"
#include "word_colours.h"

namespace orvan::ocr {

namespace {

constexpr std::uint8_t darkest_paper = 160;  // what is darker is drawn

// The picture in square cells: those that are mostly dark, and no part of a level line.
std::vector<std::uint8_t> dark_cells(const Image& grey, std::uint32_t side) {
    // What is left over at the right and bottom edges and fills no cell is ignored.
    const std::uint32_t columns = grey.width / side;
    std::vector<std::uint8_t> cells;
    for (std::uint32_t row = 0; row < grey.height / side; ++row) {
        std::vector<std::uint32_t> inked(columns);
        for (std::uint32_t y = row * side; y < (row + 1) * side; ++y) {
            for (std::uint32_t x = 0; x < columns * side; ++x)
                inked[x / side] += grey.pixels[std::size_t{y} * grey.width + x] < darkest_paper;
        }
        // More than half of the cell must be dark: with a side of 9 at least 41 of 81 pixels.
        for (const std::uint32_t count : inked)
            cells.push_back(2 * count > side * side ? 1 : 0);
    }
    std::vector<std::uint8_t> thick(cells.size());
    constexpr std::size_t near = 2;  // between white letters there is ground
    // A dark cell counts only if the row above or below has a dark one at most two columns away,
    // so a line one cell high drops out. The bounds keep every access inside the vector; the
    // bottom row itself stays 0.
    for (std::size_t i = near; i + columns + near < cells.size(); ++i) {
        const auto has_ground_near = [&](std::size_t at) {
            return std::count(&cells[at - near], &cells[at + near] + 1, 1) > 0;
        };
        const bool is_thick =
            has_ground_near(i + columns) || (i >= columns + near && has_ground_near(i - columns));
        if (cells[i] != 0 && is_thick) thick[i] = 1;
    }
    return thick;
}

// What differs from the ground becomes dark, and the ground white.
std::uint8_t ink_on(int ground, int grey) {
    // Scaled by the largest difference this ground allows, at least 128. On a ground of 30 white
    // is 225 away and becomes 0, while 30 itself becomes 255.
    const int most = std::max(ground, 255 - ground);
    return static_cast<std::uint8_t>(255 - 255 * std::abs(grey - ground) / most);
}

// Part of a dark area, as high as a cell.
struct Strip {
    std::uint32_t left = 0, right = 0;
    int ground = 0;  // what most of it shows
};

void lighten(Image& grey, std::map<std::uint32_t, Strip>& strips, std::uint32_t side) {
    const auto row_at = [&](std::uint32_t y) { return &grey.pixels[std::size_t{y} * grey.width]; };
    // Measures all strips before changing a pixel, since the decision is about the area as a
    // whole. Each strip has its own ground, so one that changes from top to bottom is followed.
    std::ptrdiff_t blank = 0, all = 0;
    for (auto& [top, strip] : strips) {
        Bytes pixels;
        for (std::uint32_t y = top; y < top + side; ++y)
            pixels.insert(pixels.end(), row_at(y) + strip.left, row_at(y) + strip.right);
        const int ground = strip.ground = middle_of(pixels);
        all += std::ssize(pixels);
        blank += std::ranges::count_if(
            pixels, [&](int value) { return ink_on(ground, value) >= darkest_paper; });
    }
    // At least two thirds must be close to their ground; with a ground of 30 that is within 84
    // levels of it.
    if (3 * blank < 2 * all) return;  // photographs have no ground
    for (const auto& [top, strip] : strips) {
        // It begins and ends within a cell.
        const std::uint32_t first = strip.left - std::min(strip.left, side);
        const std::uint32_t last = std::min(strip.right + side, grey.width);
        for (std::uint32_t y = top; y < top + side; ++y) {
            for (std::uint32_t x = first; x < last; ++x) {
                std::uint8_t& value = row_at(y)[x];
                const bool is_inside = x >= strip.left && x < strip.right;
                // In the extra cell on either side pixels may only become lighter. With a ground
                // of 30 a dark rim turns white, and white paper, which would become 0, stays 255.
                value = std::max(ink_on(strip.ground, value), is_inside ? std::uint8_t{0} : value);
            }
        }
    }
}

// White words on a dark ground are taken for photographs, too.
void lighten_dark_areas(Image& grey, double pixels_per_inch) {
    // At 300 pixels to the inch 9 pixels, and never 0.
    const auto side = static_cast<std::uint32_t>(pixels_per_inch / 36) + 1;
    for (const auto& area :
         images::connected_pixels(dark_cells(grey, side), static_cast<int>(grey.width / side))) {
        std::map<std::uint32_t, Strip> strips;  // by their tops
        std::uint32_t widest = 0;
        for (const auto& [x, y] : area) {
            const std::uint32_t left = static_cast<std::uint32_t>(x) * side;
            Strip& strip =
                strips.try_emplace(static_cast<std::uint32_t>(y) * side, left, left).first->second;
            // A strip reaches from the leftmost to the rightmost cell of its row, so gaps that
            // white letters leave in between are covered. The ground is filled in by lighten.
            strip = {std::min(strip.left, left), std::max(strip.right, left + side)};
            widest = std::max(widest, strip.right - strip.left);
        }
        if (widest > pixels_per_inch) lighten(grey, strips, side);  // and no letter
    }
}

}  // namespace

void whiten_paper(Image& grey, double pixels_per_inch) {
    lighten_dark_areas(grey, pixels_per_inch);
    // A quarter of an inch, 75 pixels at 300 to the inch.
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
            // Keeps a tile from being empty, which happens past the edge when the width or height
            // is a multiple of the tile.
            pixels.push_back(darkest_paper);
            const auto light = pixels.begin() + static_cast<std::ptrdiff_t>(pixels.size() * 3 / 4);
            std::ranges::nth_element(pixels, light);
            // Three quarters of the way up from the darkest is still paper where much of the tile
            // is printed. The lower limit keeps dark tiles from passing for paper, and the
            // division below from meeting a zero.
            paper.push_back(std::max(*light, darkest_paper));
            const auto middle = pixels.begin() + static_cast<std::ptrdiff_t>(pixels.size() / 2);
            // The first partition has put the darker pixels in front of `light`, so it is enough
            // to search there.
            std::nth_element(pixels.begin(), middle, light);
            // How far the paper's own brightness spreads. A median of 5 over the tiles sets the
            // limit for ink to 1 - 30 / 255 = 0.88.
            grain.push_back(static_cast<float>(*light - *middle));
        }
    }
    // On a page with hardly any ink Tesseract would take the darker half of the paper's grain for
    // it, and read specks for minutes.
    const float ink = 1 - 6 * middle_of(grain) / 255;  // of the paper's light, at the most
    // The two tiles whose centres lie around a pixel, and how far it is towards the second. With
    // tiles of 75, pixel 112 is the centre of tile 1, and pixel 75 lies about halfway between
    // tiles 0 and 1. Without this the edges of tiles would show as steps.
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
            // On paper of 200 a pixel of 190 gives 0.95 and, with a limit of 0.88, becomes white;
            // one of 100 gives 0.5 and becomes 127.
            const float light = static_cast<float>(*pixel) / std::lerp(upper, lower, down);
            *pixel = light >= ink ? 255 : static_cast<std::uint8_t>(255 * light);
        }
    }
}

}  // namespace orvan::ocr
