#pragma once

#include <vector>

#include "base/image.h"
#include "typefaces.h"
#include "word.h"
#include "word_colours.h"

namespace orvan::ocr {

// A word that was read, and how it looks on the picture.
struct SeenWord {
    Word word;
    float darkness = 255;                // of its strokes
    const Typeface* typeface = nullptr;  // the one of the usual ones that is most like its own
    double size = 0;                     // pixels to the em
    bool is_proven = false;              // it says what stands on the picture
};

// Finds out in which typeface and size the words of a page are set: those that explain most of the
// ink. Words that were cut in two become one.
void find_typesetting(const Image& picture, std::vector<SeenWord>& words);

// Gives a word the size that its ink has, where that isn't the one of its like.
void fit_size(SeenWord& seen);

}  // namespace orvan::ocr
