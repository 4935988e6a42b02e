#include "edit/font_parts.h"

#include <gtest/gtest.h>

#include "base/unicode.h"

namespace orvan::edit {
namespace {

// The parts that need another font than one with these letters, in brackets.
std::string divided(const char* text, const char* letters, bool right_to_left = false) {
    const std::u32string all = code_points(text);
    const std::u32string known = code_points(letters);
    const auto fits = [&](std::size_t begin, std::size_t end) {
        return all.substr(begin, end - begin).find_first_not_of(known) == all.npos;
    };
    std::string out;
    for (const FontPart& part : divide_by_font(all, right_to_left, fits)) {
        if (!part.fits) out += '[';
        for (std::size_t i = part.begin; i < part.end; ++i)
            append_utf8(out, all[i]);
        if (!part.fits) out += ']';
    }
    return out;
}

TEST(FontParts, TakeNoMoreLettersThanTheyMust) {
    const struct {
        const char* text;
        const char* letters;
        const char* parts;
    } cases[] = {
        {"a letter", "aletr", "a letter"},
        {"Mr Nikoli\u0107 signs", "MrNikolsgn", "Mr Nikoli[\u0107 ]signs"},
        {"\u0111ak", "ak", "[\u0111]ak"},
        {"  ak\u0111", "ak", "  ak[\u0111]"},
        // The accent goes with its letter.
        {"kor\u0323ak", "korak", "ko[r\u0323]ak"},
        // Most of the word would look different anyway.
        {"a \u0452\u0430\u043A", "a\u0430", "a [\u0452\u0430\u043A]"},
        // Letters that join.
        {"\u0633\u0644\u0627\u0645", "\u0633\u0644\u0627", "[\u0633\u0644\u0627\u0645]"},
        {"\u0928\u092E\u0938\u0947", "\u0928\u092E\u0938", "[\u0928\u092E\u0938\u0947]"},
        // These do not.
        {"\u6F22\u5B57\u4EEE", "\u6F22\u5B57", "\u6F22\u5B57[\u4EEE]"},
    };
    for (const auto& test : cases)
        EXPECT_EQ(divided(test.text, test.letters), test.parts) << test.text;
}

TEST(FontParts, KeepWhatRunsAgainstTheLineWhole) {
    const struct {
        const char* text;
        const char* letters;
        const char* parts;
    } cases[] = {
        {"\u05D0\u05D1 12 \u05D2", "\u05D0\u05D21", "[\u05D0\u05D1 12 ]\u05D2"},
        {"\u05D0 Blue Lake 12 \u05D0", "\u05D0BlueLak1", "\u05D0 [Blue Lake 12 ]\u05D0"},
    };
    for (const auto& test : cases)
        EXPECT_EQ(divided(test.text, test.letters, true), test.parts) << test.text;
}

}  // namespace
}  // namespace orvan::edit
