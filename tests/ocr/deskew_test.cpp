/*
 * Checks that the skew of a scanned page is measured and undone, on pictures drawn here with a
 * known angle. Positive angles mean lines that fall towards the right. The tests measure,
 * straighten by the result and measure again; the others cover pictures without lines, the range
 * worth turning and the colour of new corners.
 */
#include "ocr/deskew.h"

#include <gtest/gtest.h>

#include <cmath>
#include <numbers>

namespace orvan::ocr {
namespace {

// Lines of text, as far as these matter here, that fall towards the right by this angle.
Image lines(double angle, std::uint32_t width = 800) {
    Image image{width, 900, 1, Bytes(std::size_t{width} * 900, 250)};
    const double slope = std::tan(angle * std::numbers::pi / 180);
    for (std::uint32_t y = 0; y < image.height; ++y) {
        for (std::uint32_t x = 100; x + 100 < width; ++x) {
            // The row this pixel would have on a level page. At 5 degrees the slope is 0.087, so
            // at x = 400 a line lies 35 pixels lower. Of every 25 rows 8 are inked, and gaps in x
            // stand for letters.
            const double row = y - slope * x;
            const bool is_inked = row > 200 && row < 700 && std::fmod(row, 25) < 8 && x % 11 < 6;
            if (is_inked) image.pixels[std::size_t{y} * width + x] = 20;
        }
    }
    return image;
}

TEST(Deskew, MeasuresAndUndoesTheAngle) {
    for (const double angle : {-9.0, -1.2, 0.0, 0.7, 5.0, 13.0}) {
        for (const std::uint32_t width : {800U, 1600U}) {
            const Image image = lines(angle, width);
            const float measured = measure_skew(image);
            EXPECT_NEAR(measured, angle, 0.11) << width;
            // Straightening takes the measured angle as it is, without a change of sign.
            EXPECT_NEAR(measure_skew(straightened(image, measured)), 0, 0.11) << angle;
        }
    }
}

TEST(Deskew, LeavesAloneWhatHasNoLines) {
    EXPECT_EQ(measure_skew({50, 50, 1, Bytes(2500, 255)}), 0);
    Image dust{100, 100, 1, Bytes(10000, 255)};
    // One dark pixel in the middle, row 50 and column 50, is not enough for a line.
    dust.pixels[5050] = 0;
    EXPECT_EQ(measure_skew(dust), 0);
}

TEST(Deskew, WhatIsWorthIt) {
    // The sign does not matter, and 15 degrees itself still counts.
    for (const float angle : {0.4F, -0.4F, 15.0F})
        EXPECT_TRUE(is_worth_straightening(angle));
    for (const float angle : {0.0F, 0.3F, -15.1F})
        EXPECT_FALSE(is_worth_straightening(angle));
}

TEST(Deskew, NewCornersAreWhite) {
    const Image turned = straightened({60, 60, 3, Bytes(10800, 0)}, 10);
    EXPECT_EQ(turned.pixels.front(), 255);
    // The middle pixel, reckoned with an unchanged width of 60, stays black: only what the turn
    // uncovers is white.
    EXPECT_EQ(turned.pixels[3 * (30 * 60 + 30)], 0);
}

}  // namespace
}  // namespace orvan::ocr
