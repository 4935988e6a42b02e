#pragma once

#include <cstdint>
#include <functional>

#include "../document.h"
#include "base/geometry.h"

namespace orvan::pdfobj {

// A letter as the program draws it. Documents leave much of this open: fonts that they don't carry,
// widths that they don't state, encodings that they only name.
struct DrawnLetter {
    Rect ink;       // in ems, from where the letter is shown; nothing is seen when it is empty
    Point advance;  // in ems, to where the next letter is shown
};
using DrawnLetters = std::function<DrawnLetter(std::uint32_t code)>;

// Answers how the letters of a font are drawn.
using DrawnFont = std::function<DrawnLetters(QPDFObjectHandle font)>;

}  // namespace orvan::pdfobj
