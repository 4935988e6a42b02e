/*
 * Checks how a word in the picture of a page gets its place on the page, where points replace
 * pixels and y grows upwards. The helpers build one page in four orientations and one word in four
 * running directions, and the tests compare what place_word makes of them.
 */
#include "ocr/placement.h"

#include <gtest/gtest.h>

namespace orvan::ocr {
namespace {

// A page of 300 x 400 points, drawn with 2 pixels to the point: 600 x 800.
PictureFrame frame_of(int orientation) {
    const bool is_sideways = orientation == 90 || orientation == 270;
    return {2, {300, 400}, orientation, is_sideways ? 800.0 : 600.0, is_sideways ? 600.0 : 800.0};
}

Word word(Running running) {
    Word word{"word", {100, 40, 180, 60}, 56, 90, {}};
    word.line = {{100, 40, 500, 60}, 0, -4, 20, 4, running};
    if (running == Running::Down || running == Running::Up) {
        // The word is 80 pixels long upright as well as level, so its width is 40 points in each
        // case.
        word.box = {100, 40, 120, 120};
        word.line.box = {100, 40, 120, 500};
    }
    return word;
}

TEST(WordPlaces, AlongTheirLineHoweverItRuns) {
    struct Case {
        int orientation;
        Running running;
        Point origin, direction;
    };
    // In the first case the word begins at x 100 with its baseline at 56, which gives 100 / 2 = 50
    // and 400 - 56 / 2 = 372.
    const Case cases[] = {
        {0, Running::Right, {50, 372}, {1, 0}},
        // The picture was turned clockwise, so its left side is the page's lower one.
        {90, Running::Right, {28, 50}, {0, 1}},
        {180, Running::Right, {250, 28}, {-1, 0}},
        {270, Running::Right, {272, 350}, {0, -1}},
        {0, Running::Down, {52, 380}, {0, -1}},
        {0, Running::Up, {58, 340}, {0, 1}},
        {0, Running::Left, {90, 378}, {-1, 0}},
    };
    for (const Case& c : cases) {
        SCOPED_TRACE(std::to_string(c.orientation) + " " +
                     std::to_string(static_cast<int>(c.running)));
        // For a word running down, the baseline lies 4 pixels from the box's left side and the
        // start is at its top: 104 / 2 = 52 and 400 - 40 / 2 = 380.
        const WordPlace place = place_word(frame_of(c.orientation), word(c.running));
        EXPECT_NEAR(place.origin.x, c.origin.x, 1e-6);
        EXPECT_NEAR(place.origin.y, c.origin.y, 1e-6);
        EXPECT_NEAR(place.direction.x, c.direction.x, 1e-6);
        EXPECT_NEAR(place.direction.y, c.direction.y, 1e-6);
        EXPECT_NEAR(place.width, 40, 1e-6);
        EXPECT_NEAR(place.size, 10, 1e-6);
    }
}

TEST(WordPlaces, WordsOfALineHaveOneSize) {
    Word nose = word(Running::Right);
    // The box is now 12 pixels high instead of 20, so a size taken from it would differ.
    nose.box.y0 = 48;  // no tall letters
    EXPECT_EQ(place_word(frame_of(0), nose).size,
              place_word(frame_of(0), word(Running::Right)).size);
}

}  // namespace
}  // namespace orvan::ocr
