/*
 * Checks on drawn grey pages that whitening turns shaded, grainy and dark grounds white while the
 * writing on them stays or becomes dark. Each test paints 600 x 300 pixels, whitens them in place
 * and looks at single pixels, at the extremes or at a count.
 */
#include "ocr/paper.h"

#include <gtest/gtest.h>

#include <algorithm>
#include <random>

namespace orvan::ocr {
namespace {

TEST(Paper, ShadedPaperBecomesWhiteAndInkStays) {
    Image grey{600, 300, 1, Bytes(600 * 300)};
    const auto is_ink = [](std::size_t x, std::size_t y) { return y % 30 < 6 && x % 12 < 4; };
    for (std::size_t y = 0; y < 300; ++y) {
        // The paper runs from 180 at the left to 239 at the right edge.
        for (std::size_t x = 0; x < 600; ++x)
            grey.pixels[y * 600 + x] = static_cast<std::uint8_t>(is_ink(x, y) ? 40 : 180 + x / 10);
    }
    whiten_paper(grey, 300);
    std::uint8_t darkest_paper = 255, lightest_ink = 0;
    for (std::size_t y = 0; y < 300; ++y) {
        for (std::size_t x = 0; x < 600; ++x) {
            const std::uint8_t value = grey.pixels[y * 600 + x];
            if (is_ink(x, y))
                lightest_ink = std::max(lightest_ink, value);
            else
                darkest_paper = std::min(darkest_paper, value);
        }
    }
    EXPECT_GT(darkest_paper, 240);
    EXPECT_LT(lightest_ink, 70);
}

// On a page with hardly any ink its specks would be taken for it.
TEST(Paper, GrainBecomesWhiteAndFaintInkStays) {
    Image grey{600, 300, 1, Bytes(600 * 300)};
    // The engine has its default seed and gives the same numbers in each run.
    std::minstd_rand random;
    std::normal_distribution<float> grain(225, 12);
    // White is just 2.5 deviations above the mean of 225, so some values must be clamped before
    // they fit a byte.
    for (std::uint8_t& pixel : grey.pixels)
        pixel = static_cast<std::uint8_t>(std::clamp(grain(random), 0.0F, 255.0F));
    // A dash nine pixels long and one high; pixel 304, checked below, is its middle.
    std::fill_n(&grey.pixels[600 * 150 + 300], 9, 130);
    whiten_paper(grey, 300);
    const auto specks = std::ranges::count_if(grey.pixels, [](auto value) { return value < 255; });
    // Fewer than 900 of the 180000 pixels may stay darker than white, those of the dash included.
    EXPECT_LT(specks, 600 * 300 / 200);
    EXPECT_LT(grey.pixels[600 * 150 + 304], 160);
}

TEST(Paper, WordsOnDarkGroundsBecomeBlackOnWhite) {
    Image grey{600, 300, 1, Bytes(600 * 300, 250)};
    const auto draw = [&](std::size_t left, std::size_t top, std::size_t right, std::size_t bottom,
                          std::uint8_t value) {
        for (std::size_t y = top; y < bottom; ++y)
            std::fill_n(&grey.pixels[600 * y + left], right - left, value);
    };
    draw(50, 100, 550, 160, 60);
    draw(200, 110, 206, 140, 255);
    whiten_paper(grey, 300);
    // In turn: the light stroke, the bar beside it, the bar just inside its left edge, and the
    // paper outside.
    EXPECT_LT(grey.pixels[600 * 120 + 203], 20);
    EXPECT_EQ(grey.pixels[600 * 120 + 230], 255);
    EXPECT_EQ(grey.pixels[600 * 120 + 51], 255);
    EXPECT_GT(grey.pixels[600 * 120 + 40], 250);
}

}  // namespace
}  // namespace orvan::ocr
