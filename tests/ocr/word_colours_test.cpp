/*
 * Checks which colours are told for the paper and the ink of a word. word_on_paper paints a box of
 * strokes, and the tests vary their width, the colours, and how the box lies to the picture's
 * edges.
 */
#include "ocr/word_colours.h"

#include <gtest/gtest.h>

namespace orvan::ocr {
namespace {

// Paper with upright strokes of this width all over the word's box.
Image word_on_paper(const Colour& paper, const Colour& ink, std::uint32_t stroke) {
    Image image{100, 60, 3, {}};
    for (std::uint32_t y = 0; y < image.height; ++y) {
        for (std::uint32_t x = 0; x < image.width; ++x) {
            // A stroke begins every 10 pixels, so a width of 2 inks a fifth of the box and one of
            // 4 two fifths; paper stays the commoner colour.
            const bool is_ink = x >= 20 && x < 80 && y >= 20 && y < 40 && x % 10 < stroke;
            append(image.pixels, is_ink ? ByteView(ink) : ByteView(paper));
        }
    }
    return image;
}

TEST(WordColours, PaperAndInk) {
    const Colour white{255, 255, 255}, black{0, 0, 0}, yellow{250, 240, 90}, red{180, 20, 10};
    const PixelBox box{20, 20, 80, 40};
    const WordColours plain = sample_word_colours(word_on_paper(white, black, 2), box);
    EXPECT_EQ(plain.paper, white);
    EXPECT_EQ(plain.ink, black);
    const WordColours heavy = sample_word_colours(word_on_paper(yellow, red, 4), box);
    EXPECT_EQ(heavy.paper, yellow);
    EXPECT_EQ(heavy.ink, red);
    // Here the ink is the lighter of the two, so brightness alone cannot tell them apart.
    const WordColours light = sample_word_colours(word_on_paper(red, white, 2), box);
    EXPECT_EQ(light.paper, red);
    EXPECT_EQ(light.ink, white);
}

TEST(WordColours, AtAndBeyondTheEdges) {
    const Image dark{10, 10, 3, Bytes(300, 30)};
    const WordColours all = sample_word_colours(dark, {0, 0, 10, 10});
    EXPECT_EQ(all.paper, (Colour{255, 255, 255}));  // there is none around it
    EXPECT_EQ(all.ink, (Colour{30, 30, 30}));
    // This box lies wholly outside the picture and still gets an answer, black ink.
    EXPECT_EQ(sample_word_colours(dark, {50, 50, 60, 60}).ink, (Colour{0, 0, 0}));
}

}  // namespace
}  // namespace orvan::ocr
