#pragma once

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

// The rows of a line of text, in pixels.
struct InkRows {
    int above = 0;  // the baseline
    int below = 0;
    std::ptrdiff_t height() const { return above + below; }
};

constexpr int ink_margin = 3;  // before and behind a word, in pixels

// What stands on a picture where a word was read, as far as it's painted over with the word.
Ink ink_of_word(const Image& picture, const Word& word, const WordColours& colours, InkRows rows);

// What the ink from this pixel on has in common with a letter, in squares of ink.
float overlap(const Ink& ink, std::ptrdiff_t at, const Ink& letter);

// How much better the ink from this pixel on is explained by this letter than by blank paper.
float likeness(const Ink& ink, std::ptrdiff_t at, const Ink& letter);

// The programs of the typefaces that letters and statements are usually written in, as far as this
// computer has them or ones like them.
const std::vector<Bytes>& usual_typefaces();

// Letters as a font has them, a little blurred.
class DrawnLetters {
  public:
    // `size` is in pixels to the em.
    DrawnLetters(ByteView typeface, double size, InkRows rows);

    // In pixels: where the ink of each letter of a word begins, and where that of the last one
    // ends.
    std::vector<double> places_of(const std::u32string& letters) const;

    const Ink& letter(char32_t letter);

  private:
    pdfobj::FontFace face_;
    double size_ = 0;
    InkRows rows_;
    std::map<char32_t, Ink> letters_;
};

}  // namespace orvan::ocr
