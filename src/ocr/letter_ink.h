#pragma once

#include <cmath>
#include <map>
#include <string>
#include <vector>

#include "base/image.h"
#include "pdfobj/fonts/font_face.h"
#include "word_colours.h"

namespace orvan::ocr {

// How much ink there is in each pixel of a line, from 0 to 1, column by column.
struct Ink {
    std::ptrdiff_t height = 0;
    std::vector<float> values;

    std::ptrdiff_t width() const { return height == 0 ? 0 : std::ssize(values) / height; }
    // None outside.
    float at(std::ptrdiff_t pixel) const {
        return pixel >= 0 && pixel < std::ssize(values) ? values[static_cast<std::size_t>(pixel)]
                                                        : 0;
    }
};

// What the ink from this pixel on has in common with a letter, in squares of ink.
float overlap(const Ink& ink, std::ptrdiff_t at, const Ink& letter);

// As dark as `times` tells; less than 0 takes the letter out.
void add(Ink& ink, std::ptrdiff_t at, const Ink& letter, float times = 1);

// Letters as a font has them, blurred as those of a scan are.
class DrawnLetters {
  public:
    // `size` is in pixels to the em; with each round of `blur` a pixel gets half of its ink from
    // its neighbours.
    DrawnLetters(ByteView typeface, double size, int blur = 1);

    // In pixels: where the ink of each letter of a word begins, and where that of the last one
    // ends.
    std::vector<double> places_of(const std::u32string& letters) const;

    // What a typeface leaves blank before a word and behind it.
    std::pair<double, double> room_beside(const std::u32string& letters) const;

    const Ink& letter(char32_t letter);

    double size() const { return size_; }
    // The rows of a line, accents included.
    int above() const { return static_cast<int>(std::lround(0.95 * size_)); }  // the baseline
    int height() const { return above() + static_cast<int>(std::lround(size_ / 4)) + 2; }
    double space() const;
    // What stands so close to a word belongs to it.
    int near() const { return static_cast<int>(std::lround(0.75 * space())); }
    // Beside a word, for letters that were read but aren't there.
    int room() const { return static_cast<int>(std::lround(size_)); }

  private:
    const FT_Glyph_Metrics& metrics_of(char32_t letter) const;

    pdfobj::FontFace face_;
    double size_ = 0;
    int blur_ = 1;
    std::map<char32_t, Ink> letters_;
};

// What is written where a word was read and right beside it. `darkness` is that of its strokes.
Ink ink_of_word(const Image& writing, const Word& word, float darkness,
                const DrawnLetters& letters);

// From 0 to 255, without the edges of letters.
float darkness_of(const Image& writing, const Word& word);

struct PlacedLetter {
    char32_t name = 0;
    std::ptrdiff_t at = 0;  // the pixel of the word's ink where it begins
};

struct PlacedLetters {
    std::vector<PlacedLetter> letters{};
    float explained = 0;  // of the ink
};

// Each letter stands where the typeface puts it behind the one before, give or take the room that
// some pairs have. Which dash was read tells nothing: it gets the name of the one that fits.
PlacedLetters place_letters(const Ink& ink, const std::u32string& text, DrawnLetters& letters);

constexpr std::u32string_view dashes = U"-\u2212\u2013\u2014";

// The pixel near this one from which on the letter explains the most ink. Columns begin and end
// with blank pixels, so that letters may stand a little higher or lower, too.
std::ptrdiff_t best_place(const Ink& ink, std::ptrdiff_t near, const Ink& letter,
                          std::ptrdiff_t reach);

}  // namespace orvan::ocr
