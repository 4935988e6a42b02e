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
    std::size_t height = 0;
    std::vector<float> values;

    std::size_t width() const { return height == 0 ? 0 : values.size() / height; }
};

// The rows of a line of text, in pixels.
struct InkRows {
    int above = 0;  // the baseline
    int below = 0;
    std::size_t height() const { return static_cast<std::size_t>(above + below); }
};

constexpr int ink_margin = 3;  // before and behind a word, in pixels

// What stands on a picture where a word was read. `shift` moves the baseline down.
Ink ink_of_word(const Image& picture, const Word& word, const WordColours& colours, InkRows rows,
                int shift);

// How much better the ink from column `x` on is explained by this letter than by blank paper.
float likeness(const Ink& ink, std::size_t x, const Ink& letter);

// The programs of the typefaces that letters and statements are usually written in, as far as this
// computer has them or ones like them.
const std::vector<Bytes>& usual_typefaces();

// Letters as a font has them.
class DrawnLetters {
  public:
    // `size` is in pixels to the em, `blur` is how often neighbouring pixels were mixed.
    DrawnLetters(ByteView typeface, double size, int blur, InkRows rows);

    // In pixels: where the ink of each letter of a word begins, and where that of the last one
    // ends.
    std::vector<double> places_of(const std::u32string& letters) const;

    const Ink& letter(char32_t letter);

  private:
    pdfobj::FontFace face_;
    double size_ = 0;
    int blur_ = 0;
    InkRows rows_;
    std::map<char32_t, Ink> letters_;
};

}  // namespace orvan::ocr
