/*
 * Checks where a text is cut into parts that may be set one by one. Each case is cut by
 * font_parts() and written with every part in square brackets, so that blanks at the end of a part
 * show in the comparison.
 */
#include <gtest/gtest.h>

#include "base/unicode.h"
#include "edit/line_breaking.h"

namespace orvan::edit {
namespace {

std::string divided(const char* text, bool right_to_left) {
    std::string out;
    for (const std::u32string& part : font_parts(code_points(text), right_to_left))
        out += '[' + utf8_of(part) + ']';
    return out;
}

// Only the last case is set from right to left. There the Latin words and the number stay one
// part, though blanks stand between them.
TEST(FontParts, AreWordsAndWhatMustStayTogether) {
    const struct {
        const char* text;
        const char* parts;
        bool right_to_left = false;
    } cases[] = {
        {"Mr Nikoli\u0107 signs", "[Mr ][Nikoli\u0107 ][signs]"},
        {"  ak\u0111", "[  ][ak\u0111]"},
        {"\u6F22\u5B57 kana", "[\u6F22][\u5B57 ][kana]"},
        {"ta\uFFFDle", "[ta][\uFFFD][le]"},
        // The accent goes with its letter.
        {"kor\u0323ak", "[kor\u0323ak]"},
        // Words that run against the line.
        {"\u05D0 Blue Lake 12 \u05D0", "[\u05D0 ][Blue Lake 12 ][\u05D0]", true},
    };
    for (const auto& test : cases)
        EXPECT_EQ(divided(test.text, test.right_to_left), test.parts) << test.text;
}

}  // namespace
}  // namespace orvan::edit
