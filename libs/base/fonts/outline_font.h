#pragma once

#include <vector>

#include "../bytes.h"
#include "glyph_outline.h"

namespace orvan::fonts {

// In thousandths of an em.
struct LetterOutline {
    char32_t character = 0;
    DrawnGlyph glyph{};
};

// An OpenType file with these letters, that any program can load. Lines of its text are one em
// high, four fifths of this above the baseline. Ascending by character.
Bytes make_font(const std::vector<LetterOutline>& letters);

}  // namespace orvan::fonts
