/*
 * Checks match_words, which gives for each character of a new text its place in the old one, or
 * is_new.
 */
#include "pdf/text/search/word_matching.h"

#include <gtest/gtest.h>

namespace orvan::pdf {
namespace {

// What of the new text stood in the old one.
std::u32string kept(std::u32string_view old_text, std::u32string_view new_text) {
    const std::vector<std::size_t> places = match_words(old_text, new_text);
    std::u32string out;
    for (std::size_t i = 0; i < places.size(); ++i) {
        if (places[i] == is_new) continue;
        EXPECT_EQ(old_text.at(places[i]), new_text[i]);
        out += new_text[i];
    }
    return out;
}

TEST(MatchWords, FindsWhatStays) {
    EXPECT_EQ(kept(U"the nose of\nthe cat", U"the nose of\nthe cat"), U"the nose of\nthe cat");
    // "nose" and "horse" share the ending "se"; their common "o" stands apart from it and counts
    // as new, so words are not matched letter by letter.
    EXPECT_EQ(kept(U"the nose of\nthe cat", U"the horse of\na cat"), U"the se of\n cat");
    EXPECT_EQ(kept(U"one two three", U"zero one three four"), U"one three");
    EXPECT_EQ(kept(U"", U"new"), U"");
    EXPECT_EQ(kept(U"old", U""), U"");
}

}  // namespace
}  // namespace orvan::pdf
