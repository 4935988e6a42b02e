#include "ocr/ink_proof.h"

#include <gtest/gtest.h>

#include <cmath>

#include "base/fonts/dejavu.h"
#include "base/unicode.h"
#include "ocr/letter_ink.h"

namespace orvan::ocr {
namespace {

constexpr InkRows rows{24, 8};
constexpr int size = 30;
constexpr std::uint32_t line_height = 50;

// A page with a word on each line, and what was read there.
struct Page {
    Image picture{400, 0, 3, {}};
    std::vector<SeenWord> words{};

    void add(std::string_view written, const std::string& read) {
        static DrawnLetters letters(fonts::dejavu_serif(), size, rows);
        const std::uint32_t top = picture.height;
        picture.height += line_height;
        picture.pixels.resize(std::size_t{3} * picture.width * picture.height, 255);
        const std::u32string characters = code_points(written);
        const std::vector<double> places = letters.places_of(characters);
        for (std::size_t at = 0; at < characters.size(); ++at) {
            const Ink& ink = letters.letter(characters[at]);
            const auto x = static_cast<std::size_t>(9 + std::lround(places[at]));
            for (std::size_t i = 0; i < ink.values.size(); ++i) {
                const auto height = static_cast<std::size_t>(ink.height);
                const std::size_t column = x + i / height, row = top + 10 + i % height;
                const auto grey = static_cast<std::uint8_t>(255 - 200 * ink.values[i]);
                std::fill_n(picture.pixels.begin() +
                                static_cast<std::ptrdiff_t>(3 * (row * picture.width + column)),
                            ink.values[i] > 0 ? 3 : 0, grey);
            }
        }
        const auto baseline = static_cast<float>(top + 10 + rows.above);
        const PixelBox box{10, baseline - 22, static_cast<float>(10 + places.back()), baseline};
        words.push_back({Word{.text = read,
                              .box = box,
                              .baseline = baseline,
                              .confidence = 96,
                              .line = {.box = box, .size = size, .descent = 7}},
                         WordColours{.ink = {55, 55, 55}}});
    }
};

TEST(InkProof, TellsMisreadAmounts) {
    Page page;
    for (int i = 0; i < 30; ++i) {
        const std::string amount = std::to_string(12 + 31 * i) + (i % 2 == 0 ? "," : ".") +
                                   std::to_string(10 + 37 * i % 90);
        page.add(amount, amount);
    }
    const std::size_t sound = page.words.size();
    page.add("25,17", "2517");
    page.add("57,76", "57,16");
    page.add("57,76", "57.76");
    page.add("7.17", "Flt");
    page.add("61", "6.1");
    const std::vector<bool> proven = find_proven(page.picture, page.words);
    for (std::size_t i = 0; i < proven.size(); ++i)
        EXPECT_EQ(proven[i], i < sound) << page.words[i].word.text;
}

// The recognition takes the same letter for another one each time.
TEST(InkProof, TellsWhatIsMisreadThroughoutThePage) {
    Page page;
    for (int i = 0; i < 20; ++i) {
        const std::string amount = "$" + std::to_string(120 + 43 * i) + ".50";
        page.add(amount, amount);
        page.add("S" + amount, (i % 2 == 0 ? "$" : "8") + amount);
    }
    const std::vector<bool> proven = find_proven(page.picture, page.words);
    for (std::size_t i = 0; i < proven.size(); ++i)
        EXPECT_EQ(proven[i], i % 2 == 0) << page.words[i].word.text;
}

}  // namespace
}  // namespace orvan::ocr
