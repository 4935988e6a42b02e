/*
 * Checks two steps for writing inside photographs: words found there are added to the words
 * already read, and the photographs' pixels are made into dark writing on white.
 */
#include "ocr/photographs.h"

#include <gtest/gtest.h>

namespace orvan::ocr {
namespace {

Word word(const char* text, PixelBox box, float confidence = 96) {
    return {.text = text, .box = box, .confidence = confidence};
}

TEST(Photographs, WordsThatWereOverlookedComeInTheirRows) {
    std::vector<Word> words = {word("fee", {0, 0, 50, 20}), word("total", {0, 30, 50, 50})};
    Image ink{400, 60, 1, Bytes(std::size_t{400} * 60, 255)};
    // A solid black block from x 290 to 339, which encloses the box of the word leaf.
    for (std::size_t y = 30; y < 60; ++y)
        std::fill_n(&ink.pixels[400 * y + 290], 50, 0);
    // The word 452,50 is taken in spite of its confidence of 12, while leaf, * and cut, which are
    // all surer, are left out. The box of cut ends at 400, right at the photograph's edge.
    add_words_of_photographs(words, {{0, 0, 400, 60}}, ink,
                             {
                                 word("17", {100, 3, 120, 18}),
                                 word("340,00", {200, 3, 250, 18}),
                                 word("tota1", {1, 31, 49, 50}),          // known
                                 word("452,50", {200, 32, 250, 48}, 12),  // doubtful
                                 word("leaf", {300, 32, 330, 48}, 80),
                                 word("*", {360, 32, 370, 48}),
                                 word("cut", {385, 32, 400, 48}),
                             });
    std::string all;
    for (const Word& each : words)
        all += each.text + ' ';
    EXPECT_EQ(all, "fee 17 340,00 total 452,50 ");
}

TEST(Photographs, WordsAreDarkOnAnyGround) {
    // The third pixel of each row differs from its ground, lighter in the outer rows and darker in
    // the middle one, and comes out black each time. The nines lie outside the photograph, which
    // ends at x 4, and become white.
    const Image picture{5,
                        3,
                        1,
                        {0, 0, 255, 0, 9,      //
                         200, 200, 0, 200, 9,  //
                         55, 55, 255, 55, 9}};
    const Image ink = only_photographs(picture, {{0, 0, 4, 3}}, 300);
    EXPECT_EQ(ink.pixels, (Bytes{255, 255, 0, 255, 255,  //
                                 255, 255, 0, 255, 255,  //
                                 255, 255, 0, 255, 255}));
}

}  // namespace
}  // namespace orvan::ocr
