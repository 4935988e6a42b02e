/*
 * Checks that a text on a page and a text typed by someone who looks for it fold to equal codes
 * where a reader would call them the same, and to different codes where not. The left string of
 * each comparison is folded as a line of a page and the right one as a line of a query, so each
 * check runs through both modes. The scripts argument decides whether Cyrillic and Latin spellings
 * may meet.
 */
#include "pdf/text/letters/folding.h"

#include <gtest/gtest.h>

namespace orvan::pdf {
namespace {

TEST(Folding, LettersAndFiguresOfOtherKeyboardsAreTheSame) {
    const std::u32string_view same[][2] = {
        {U"\u0645\u0635\u0631\u064A", U"\u0645\u0635\u0631\u06CC"},  // final yeh: with its dots
        {U"\u0639\u0644\u0649", U"\u0639\u0644\u06CC"},              // or without
        {U"\u0643\u062A\u0627\u0628", U"\u06A9\u062A\u0627\u0628"},
        {U"\uFBFF\uFB90", U"\u064A\u0643"},  // as pages draw them
        {U"\u0661\u0663\u0668\u0667", U"1387"},
        {U"\u06F1\u06F3\u06F8\u06F7", U"1387"},
    };
    for (const auto& [one, other] : same) {
        EXPECT_EQ(fold_text(one, true, Lines::OfAPage, Scripts::Own).codes,
                  fold_text(other, true, Lines::OfAQuery, Scripts::Own).codes);
    }
    // Beh and teh have one shape and differ in their dots alone, so folding must not go as far as
    // dropping dots.
    EXPECT_NE(fold_text(U"\u0628", true, Lines::OfAPage, Scripts::Own).codes,
              fold_text(U"\u062A", true, Lines::OfAQuery, Scripts::Own).codes);
}

TEST(Folding, NamesAreTheSameInBothScriptsForWhoeverLooksForThem) {
    const auto is_same = [](std::u32string_view one, std::u32string_view other, Scripts scripts) {
        return fold_text(one, true, Lines::OfAPage, scripts).codes ==
               fold_text(other, true, Lines::OfAQuery, scripts).codes;
    };
    EXPECT_TRUE(is_same(U"Љубиша Живковић", U"Ljubiša Živković", Scripts::Any));
    // The letters match one for one across the scripts, so it is Scripts::Own that keeps them
    // apart.
    EXPECT_FALSE(is_same(U"до", U"do", Scripts::Own));
}

}  // namespace
}  // namespace orvan::pdf
