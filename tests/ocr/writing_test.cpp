/*
 * Checks on drawn pages that table lines are removed without harm to letters and dashes, and that
 * ink is shared out among the words, with the ink left over returned as boxes.
 */
#include "ocr/writing.h"

#include <gtest/gtest.h>

namespace orvan::ocr {
namespace {

constexpr std::size_t page_width = 900, page_height = 300;

struct Drawing : Image {
    Drawing() : Image{page_width, page_height, 1, Bytes(page_width * page_height, 255)} {}

    void draw(std::size_t left, std::size_t top, std::size_t right, std::size_t bottom,
              std::uint8_t grey = 0) {
        for (std::size_t y = top; y < bottom; ++y)
            std::fill_n(&pixels[page_width * y + left], right - left, grey);
    }
    std::uint8_t at(std::size_t x, std::size_t y) const { return pixels[page_width * y + x]; }
};

TEST(Writing, HasNoTableLinesButWholeLetters) {
    Drawing page;
    page.draw(0, 100, page_width, 103, 170);
    page.draw(600, 0, 602, page_height);
    page.draw(40, 80, 46, 110);  // a letter that the line goes through
    page.draw(50, 85, 110, 90);  // a dash
    remove_lines(page, 300);
    // The lines are gone where they stood alone, but the letter keeps row 101, which one of them
    // crossed, and so does the dash of 60 x 5 pixels.
    EXPECT_EQ(page.at(300, 101), 255);
    EXPECT_EQ(page.at(601, 200), 255);
    EXPECT_EQ(page.at(43, 101), 0);
    EXPECT_EQ(page.at(43, 109), 0);
    EXPECT_EQ(page.at(80, 87), 0);
}

TEST(Writing, EachWordHasItsWholeLettersAndTheRestIsTold) {
    Drawing page;
    page.draw(40, 38, 46, 50);
    page.draw(50, 38, 56, 50);
    page.draw(51, 33, 55, 36);      // its accent
    page.draw(200, 36, 206, 50);    // a digit that nobody has read
    page.draw(400, 100, 500, 200);  // a picture
    page.draw(700, 40, 703, 43);    // dust
    // The box begins inside the first letter and ends past the second. It must come out as the
    // bounds of both and the accent: 40 to 56 across, 33 to 50 down.
    std::vector<Word> words{{"nń", {43, 30, 73, 50}, 50}};
    words.front().line.size = 20;
    const std::vector<PixelBox> left_out = share_ink(page, words);
    EXPECT_EQ(words.front().box, (PixelBox{40, 33, 56, 50}));
    // Neither the picture of 100 x 100 pixels nor the dust of 3 x 3 is told. The test has to stop
    // here if the list is empty, since front() needs an entry.
    ASSERT_EQ(left_out.size(), 1U);
    EXPECT_EQ(left_out.front(), (PixelBox{200, 36, 206, 50}));
}

}  // namespace
}  // namespace orvan::ocr
