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

// What stands on an RGB picture where a word was read, from two pixels before it to two behind it.
// `shift` moves the baseline down.
Ink ink_of_word(const Image& picture, const Word& word, const WordColours& colours, InkRows rows,
                int shift);

// How much better the ink from column `x` on is explained by this letter than by blank paper.
float likeness(const Ink& ink, std::size_t x, const Ink& letter);

// Without the blank columns around it.
Ink without_margins(const Ink& ink);

struct Face {
    bool has_serifs = false;
    bool is_bold = false;
};

// Letters as the program would write them.
class DrawnLetters {
  public:
    // `size` is in pixels to the em, `stretch` sideways.
    DrawnLetters(Face face, double size, double stretch, InkRows rows);

    const Ink& letter(char32_t letter);

  private:
    pdfobj::FontFace face_;
    InkRows rows_;
    std::map<char32_t, Ink> letters_;
};

}  // namespace orvan::ocr
