#pragma once

#include <cmath>
#include <vector>

#include "drawn_texts.h"

namespace orvan::pdf {

// Letters of a word stand no further apart, beyond the spacing of the whole word. In type sizes.
inline constexpr double widest_kern = 0.1;

// One that is drawn, in its text.
struct DrawnLetter {
    DrawnText* text = nullptr;
    std::size_t index = 0;

    DrawnCharacter& character() const { return text->characters[index]; }
    double size() const { return std::abs(text->object.size); }
};

// Puts a blank wherever people see one, and none where they don't. Pages place letters, and hardly
// tell words: some programs draw no blanks, some take their width back to place the next letters,
// and some space the letters of a word as far as others do words.
void find_word_gaps(std::vector<DrawnText>& texts);

}  // namespace orvan::pdf
