/*
 * Checks on a drawn page that a word's box, once fitted to the ink, holds its letters whole, with
 * the accent above them, and none of the table lines nearby.
 */
#include "ocr/ink_box.h"

#include <gtest/gtest.h>

namespace orvan::ocr {
namespace {

TEST(InkBox, HoldsWholeLettersAndNoLinesOfTables) {
    Image picture{200, 100, 1, Bytes(std::size_t{200} * 100, 255)};
    const auto draw = [&](std::size_t left, std::size_t top, std::size_t right, std::size_t bottom,
                          std::uint8_t grey) {
        for (std::size_t y = top; y < bottom; ++y) {
            for (std::size_t x = left; x < right; ++x)
                picture.pixels[200 * y + x] = grey;
        }
    };
    draw(40, 38, 46, 50, 0);
    draw(50, 38, 56, 50, 0);
    draw(51, 33, 55, 36, 0);    // its accent
    draw(0, 25, 200, 26, 150);  // the table
    draw(70, 0, 71, 100, 150);
    // The box is off on purpose: it begins at 43, inside the first letter, and reaches to 73, past
    // the table's upright line at 70.
    std::vector<Word> words{{"nń", {43, 25, 73, 50}, 50}};
    words.front().line.size = 20;
    fit_boxes_to_ink(picture, words);
    const PixelBox& box = words.front().box;
    EXPECT_EQ(box.x0, 40);
    EXPECT_EQ(box.y0, 33);
    EXPECT_EQ(box.x1, 56);
    EXPECT_EQ(box.y1, 50);
}

}  // namespace
}  // namespace orvan::ocr
