#pragma once

#include <string>
#include <vector>

#include "pdfobj/carried_font.h"

namespace orvan::sign {

// The faces that visible signatures are written in.
struct CardFonts {
    CardFonts();
    pdfobj::CarriedFont& face(bool is_bold) { return is_bold ? bold : regular; }
    const pdfobj::CarriedFont& face(bool is_bold) const { return is_bold ? bold : regular; }

    pdfobj::CarriedFont regular;
    pdfobj::CarriedFont bold;
};

// A paragraph, or one of its lines.
struct TextItem {
    std::string text;
    bool bold = false;
    float gray = 0;  // 0 is black
};

struct FontSizes {
    float largest;
    float smallest;  // taken whether the text fits or not
    float step;
    float line_height;  // as a multiple of the size
};

struct WrappedText {
    std::vector<TextItem> lines;
    float size;
    bool fits;  // otherwise it runs over the edge of its box
};

// The text in the largest size at which it fits into the box.
WrappedText fit_text(const CardFonts& fonts, const std::vector<TextItem>& items, float width,
                     float height, const FontSizes& sizes);

}  // namespace orvan::sign
