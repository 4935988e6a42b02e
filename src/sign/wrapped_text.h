#pragma once

#include <string>
#include <vector>

#include "base/bytes.h"

namespace orvan::sign {

// The regular or bold face of visible signatures.
ByteView font_file(bool bold);

// A paragraph, or one of its lines.
struct TextItem {
    std::string text;
    bool bold = false;
    float gray = 0;  // 0 is black
};

// Words are never split: one that is too long stands alone on a line and overflows it.
std::vector<TextItem> wrap_detail_items(const std::vector<TextItem>& items, float size,
                                        float width);

struct FontSizes {
    float largest;
    float smallest;  // taken whether the text fits or not
    float step;
    float line_height;  // as a multiple of the size
};

struct WrappedText {
    std::vector<TextItem> lines;
    float size;
};

// The text in the largest size at which it fits into the box.
WrappedText fit_text(const std::vector<TextItem>& items, float width, float height,
                     const FontSizes& sizes);

}  // namespace orvan::sign
