/*
 * Checks that places_on_page and reading_order undo each other: the first leads from the text as
 * read to the line as seen, the second back again. Both give positions, which taken() turns into
 * text for the comparison.
 */
#include "base/text_order.h"

#include <gtest/gtest.h>

#include "base/unicode.h"

namespace orvan {
namespace {

// Each place is an index into the text: "abc" with 2, 0, 1 gives "cab".
std::string taken(const std::u32string& text, const std::vector<std::size_t>& places) {
    std::u32string out;
    for (const std::size_t place : places)
        out += text[place];
    return utf8_of(out);
}

// Capitals stand for letters that run to the left.
std::u32string with_letters(std::string_view text) {
    std::u32string out;
    // A becomes U+05D0 and Z becomes U+05E9, all of them Hebrew letters; other characters stay as
    // they are.
    for (const char c : text)
        out += c >= 'A' && c <= 'Z' ? U'\u05D0' + static_cast<char32_t>(c - 'A') : c;
    return out;
}

TEST(TextOrder, LinesOfAPageAreReadAsTheyStand) {
    // A number, price or date keeps its digits in order, but two numbers among right-to-left words
    // change places: "20 30" is seen as "30 20".
    const struct {
        const char* read;
        const char* seen;  // brackets as they are read
        bool right_to_left = true;
    } cases[] = {
        {"ABC DEF", "FED CBA"},
        {"(6 ABC)", ")CBA 6("},
        {"ABC : DEF 2017", "2017 FED : CBA"},
        {"ABC 1,275.00 D", "D 1,275.00 CBA"},
        {"ABC 12-05-2026", "12-05-2026 CBA"},
        {"ABC 20 30 D", "D 30 20 CBA"},
        {"A blue lake 12, B", "B ,blue lake 12 A"},
        {"A blue (old) B", "B blue (old) A"},
        {"A blue lake.", ".blue lake A"},
        {"blue ABC DEF, lake", "blue FED CBA, lake", false},
        {"blue 12 lake", "blue 12 lake", false},
    };
    for (const auto& test : cases) {
        const std::u32string read = with_letters(test.read), seen = with_letters(test.seen);
        EXPECT_EQ(taken(read, places_on_page(read, test.right_to_left)), utf8_of(seen))
            << test.read;
        EXPECT_EQ(taken(seen, reading_order(seen, test.right_to_left)), utf8_of(read)) << test.seen;
    }
}

}  // namespace
}  // namespace orvan
