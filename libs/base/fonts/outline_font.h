#pragma once

#include <vector>

#include "../bytes.h"
#include "../geometry.h"

namespace orvan::fonts {

// What a letter looks like, in ems from its origin; y grows upwards.
struct LetterOutline {
    struct Curve {
        Point control1, control2, end;  // a straight side has its controls on itself
    };
    struct Contour {
        Point start;
        std::vector<Curve> curves;
    };
    char32_t character = 0;
    double advance = 0;
    std::vector<Contour> contours;
};

// An OpenType file with these letters, that any program can load. Lines of its text are one em
// high, four fifths of this above the baseline. Ascending by character.
Bytes make_font(const std::vector<LetterOutline>& letters);

}  // namespace orvan::fonts
