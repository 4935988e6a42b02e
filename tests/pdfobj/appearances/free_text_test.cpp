/*
 * Checks how the text of a free text annotation is broken into lines for a given width, and the
 * size of the box around them.
 */
#include "pdfobj/appearances/free_text.h"

#include <gtest/gtest.h>

namespace orvan::pdfobj {
namespace {

TEST(FreeText, IsBrokenIntoLinesWithinItsBox) {
    using Lines = std::vector<std::string>;
    // "\r\n" is one break and a lone "\r" another, hence the empty line. Even a width of 1 leaves
    // one letter on each line.
    const struct {
        const char* text;
        float width;
        Lines lines;
    } cases[] = {
        {"one two\r\n\rthree", 500, {"one two", "", "three"}},
        {"one two three", 60, {"one two", "three"}},
        {"жжжжжж", 40, {"жжж", "жжж"}},
        {"wide", 1, {"w", "i", "d", "e"}},
        {"", 50, {""}},
    };
    for (const auto& [text, width, lines] : cases)
        EXPECT_EQ(wrapped_free_text(text, 12, width), lines) << text;
}

TEST(FreeText, NeedsABoxAroundItsLines) {
    const FreeTextBox one = free_text_box_metrics({"i"}, 12);
    EXPECT_NEAR(one.height, 18.276, 0.001);
    EXPECT_NEAR(one.baseline, 4.98, 0.01);
    EXPECT_EQ(one.width, 12);
    // A second line adds 32.232 - 18.276 = 13.956, or 1.163 times the font size.
    EXPECT_NEAR(free_text_box_metrics({"i", "i"}, 12).height, 32.232, 0.001);
    EXPECT_EQ(free_text_box_metrics({"i"}, 4).padding, 2);
    EXPECT_EQ(free_text_box_metrics({"i"}, 144).padding, 8);
}

}  // namespace
}  // namespace orvan::pdfobj
