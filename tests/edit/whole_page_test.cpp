/*
 * Checks that torn_places finds nothing on a page whose parts still fit together and something
 * once they have come apart. framed_row builds the page, each case changes places or shifts on it,
 * and the page is then judged. A place tells where a thing stood before; where it ends up is that
 * place plus its shift.
 */
#include "edit/whole_page.h"

#include <gtest/gtest.h>

#include <functional>

namespace orvan::edit {
namespace {

// A row of two words in a frame, and a picture below it.
StandingPage framed_row() {
    const auto word = [](std::size_t block, double left) {
        StandingLine line;
        line.place = {left, 700, left + 40, 707.5};
        line.size = 10;
        line.block = block;
        line.begins_block = true;
        return line;
    };
    // The cases pick shapes by this order: left side, right side, upper line, lower line, picture.
    // The sides may get longer, but the picture is marked is_whole, so its two edges have to move
    // alike.
    return {{word(0, 60), word(1, 160)},
            {{.place = {50, 690, 50, 715}},
             {.place = {250, 690, 250, 715}},
             {.place = {50, 715, 250, 715}},
             {.place = {50, 690, 250, 690}},
             {.place = {50, 600, 250, 680}, .is_whole = true}}};
}

// Different values for the two edges stretch the shape; equal ones carry it along.
void move(StandingShape& shape, double top, double bottom) {
    shape.top_shift = top;
    shape.bottom_shift = bottom;
}

TEST(WholePages, HoldTogetherHoweverTheyMove) {
    const struct {
        const char* what;
        std::function<void(StandingPage&)> change;
        bool is_whole;
    } cases[] = {
        {"nothing", [](StandingPage&) {}, true},
        {"all of it",
         [](StandingPage& page) {
             for (StandingLine& line : page.lines)
                 line.shift = -12;
             for (StandingShape& shape : page.shapes)
                 move(shape, -12, -12);
         },
         true},
        {"a higher row",
         [](StandingPage& page) {
             // The sides keep their top at 715 and now reach down to 678, where the lower line
             // goes too. The picture keeps its 10 points of distance below it.
             move(page.shapes[0], 0, -12);
             move(page.shapes[1], 0, -12);
             move(page.shapes[3], -12, -12);
             move(page.shapes[4], -12, -12);
         },
         true},
        {"half of the row", [](StandingPage& page) { page.lines[1].shift = -3; }, false},
        {"the frame's lower line", [](StandingPage& page) { move(page.shapes[3], -9, -9); }, false},
        {"one side of the frame", [](StandingPage& page) { move(page.shapes[0], 0, -9); }, false},
        {"words out of their frame",
         [](StandingPage& page) { page.lines[0].shift = page.lines[1].shift = -20; }, false},
        {"a stretched picture", [](StandingPage& page) { move(page.shapes[4], 0, -9); }, false},
        {"a picture off the line that it ends at",
         [](StandingPage& page) {
             // Puts the top of the picture on the frame's lower line at 690. The move takes it to
             // 681 while that line stays.
             page.shapes[4].place.top = 690;
             move(page.shapes[4], -9, -9);
         },
         false},
        {"a picture over the frame", [](StandingPage& page) { move(page.shapes[4], 15, 15); },
         false},
        {"a new line on the frame",
         [](StandingPage& page) {
             // From 688 to 695.5 the added line lies across the frame's lower line at 690.
             page.lines.push_back(page.lines[0]);
             page.lines.back().is_new = true;
             page.lines.back().place = {60, 688, 100, 695.5};
         },
         false},
    };
    for (const auto& test : cases) {
        StandingPage page = framed_row();
        test.change(page);
        EXPECT_EQ(torn_places(page).empty(), test.is_whole) << test.what;
    }
}

}  // namespace
}  // namespace orvan::edit
