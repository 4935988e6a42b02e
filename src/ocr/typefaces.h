#pragma once

#include <string>
#include <vector>

#include "base/bytes.h"
#include "pdfobj/carried_font.h"

namespace orvan::ocr {

struct Typeface {
    std::string name;  // as documents call it
    Bytes program;
    int family = 0;  // the same for its bold and slanted ones
};

// Those that letters and statements are usually written in, as far as this computer has them or
// ones like them.
const std::vector<Typeface>& usual_typefaces();

// For words written anew; without a name, for such as nobody sees.
pdfobj::CarriedFont word_font(const std::string& typeface);

}  // namespace orvan::ocr
