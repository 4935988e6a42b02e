#pragma once

#include <vector>

#include "base/geometry.h"

namespace orvan::pdf {

// A character as PDFium finds it on a page.
struct DrawnCharacter {
    char32_t code = 0;
    Rect box;      // of what is drawn
    Rect advance;  // from where it begins to where the next one does, as high as the font
    Point origin;  // on the base line
    // Otherwise a clip cuts most of it off, as spreadsheets do where a cell has no room.
    bool is_seen = true;

    DrawnCharacter turned(const Matrix& turn) const {
        return {code, turn.bounds(box), turn.bounds(advance), turn.apply(origin), is_seen};
    }

    // Ligatures read as several letters, and so do those with an accent.
    bool is_of_glyph(const DrawnCharacter& other) const {
        return origin.x == other.origin.x && origin.y == other.origin.y;
    }
};

bool draws_nothing(const DrawnCharacter& character);

// Makes of what PDFium tells about one text object what people read. The page is turned so that the
// text runs from left to right.
void put_in_order(std::vector<DrawnCharacter>& characters);

}  // namespace orvan::pdf
