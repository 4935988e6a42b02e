/*
 * Draws words in a known typeface, pairs each with a reading and checks which readings the ink
 * proves. Page::add appends a line to the picture and records the reading with its box and
 * baseline. proven_in then has the typesetting found from the whole page before the words are
 * proved, and joins the texts that passed in page order. Most pages mix right and wrong readings,
 * so the expected text holds just the right ones.
 */
#include "ocr/ink_proof.h"

#include <gtest/gtest.h>

#include <cmath>

#include "base/fonts/dejavu.h"
#include "base/unicode.h"
#include "ocr/letter_ink.h"

namespace orvan::ocr {
namespace {

constexpr int size = 30;
constexpr std::uint32_t line_height = 50;

// A page with a word on each line, and what was read there.
struct Page {
    Image picture{400, 0, 1, {}};
    std::vector<SeenWord> words{};

    void add(std::string_view written, const std::string& read) {
        // Set up at the first call and then shared by the pages of all tests.
        static DrawnLetters letters(fonts::dejavu_serif(), size);
        const std::uint32_t top = picture.height;
        picture.height += line_height;
        // Rows lie one after the other and the width stays the same, so this adds white rows below
        // and leaves the drawn ones as they are.
        picture.pixels.resize(std::size_t{picture.width} * picture.height, 255);
        const std::u32string characters = code_points(written);
        const std::vector<double> places = letters.places_of(characters);
        for (std::size_t at = 0; at < characters.size(); ++at) {
            const Ink& ink = letters.letter(characters[at]);
            const auto x = static_cast<std::size_t>(7 + std::lround(places[at]));
            for (std::size_t i = 0; i < ink.values.size(); ++i) {
                const auto height = static_cast<std::size_t>(ink.height);
                // The values run down the columns: with a height of 40, value 85 lies in column 2,
                // row 5.
                const std::size_t column = x + i / height, row = top + 10 + i % height;
                // Empty values are skipped, or the white around a letter would wipe out ink of its
                // neighbour. A value of 1 gives grey 55, one of 0.5 gives 155.
                if (ink.values[i] > 0)
                    picture.pixels[row * picture.width + column] =
                        static_cast<std::uint8_t>(255 - 200 * ink.values[i]);
            }
        }
        const auto baseline =
            static_cast<float>(top + 10 + static_cast<std::uint32_t>(letters.above()));
        const PixelBox box{10, baseline - 22, static_cast<float>(10 + places.back()), baseline};
        words.push_back({Word{.text = read,
                              .box = box,
                              .baseline = baseline,
                              .confidence = 96,
                              .line = {.box = box, .size = size, .descent = 7}},
                         200});
    }
};

// What is proven, each with a space behind it.
std::string proven_in(Page page) {
    // The page came in as a copy, so marking its words leaves the caller's page alone.
    find_typesetting(page.picture, page.words);
    prove_words(page.picture, page.words);
    std::string proven;
    for (const SeenWord& seen : page.words)
        proven += seen.is_proven ? seen.word.text + ' ' : "";
    return proven;
}

TEST(InkProof, TellsMisreadWords) {
    Page page;
    std::string sound;
    for (int i = 0; i < 30; ++i) {
        // The amounts keep their form throughout, from 1.112,10 for the first to 3.953,93 for the
        // last.
        const std::string amount = std::to_string(1 + i % 9) + '.' + std::to_string(112 + 29 * i) +
                                   ',' + std::to_string(10 + 37 * i % 90);
        page.add(amount, amount);
        sound += amount + ' ';
    }
    // Each pair has what was drawn and then what was read. The one with the ~ is read as it was
    // drawn and must still not come out as proven.
    for (const auto& [written, read] : {std::pair("25,17", "2517"),
                                        {"57,76", "57,16"},
                                        {"57,76", "57.76"},
                                        {"7.17", "Flt"},
                                        {"61", "6.1"},
                                        {"11-8188", "u-8188"},
                                        {"61,25", "61,25."},
                                        {"~28,10", "~28,10"},
                                        {"Ćuprija", "Cuprija"}})
        page.add(written, read);
    EXPECT_EQ(proven_in(page), sound);
}

// The recognition takes the same letter for another one each time.
TEST(InkProof, TellsWhatIsMisreadThroughoutThePage) {
    Page page;
    std::string sound;
    for (int i = 0; i < 20; ++i) {
        const std::string amount = "$" + std::to_string(120 + 43 * i) + ".50";
        page.add(amount, amount);
        // The S in front is read as $ ten times and as 8 ten times. S$120.50 read as $$120.50 must
        // fail even though the same mistake comes back on other lines.
        page.add("S" + amount, (i % 2 == 0 ? "$" : "8") + amount);
        sound += amount + ' ';
    }
    EXPECT_EQ(proven_in(page), sound);
}

TEST(InkProof, JoinsWhatWasCutInTwo) {
    Page page;
    for (int i = 0; i < 5; ++i)
        page.add("4624,50", "4624,50");
    SeenWord& whole = page.words.back();
    // Copied before the word is shortened, so that it keeps the right edge of the full box.
    SeenWord rest = whole;
    const float cut = whole.word.box.x0 + 0.66F * whole.word.box.width();
    whole.word.text = "4624,";
    whole.word.box.x1 = cut;
    rest.word.text = "50";
    rest.word.box.x0 = cut + 3;
    // Adding a word may move the others and leave the reference to the first half dangling, so
    // this comes after its last use.
    page.words.push_back(rest);
    // Five words and not six, as the halves 4624, and 50 come back as one.
    EXPECT_EQ(proven_in(page), "4624,50 4624,50 4624,50 4624,50 4624,50 ");
}

}  // namespace
}  // namespace orvan::ocr
