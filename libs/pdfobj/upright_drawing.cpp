/*
 * Gives the matrix that sets a box's content upright for a page rotated by quarter turns, and the
 * box's size as it is seen.
 */
#include "upright_drawing.h"

#include "base/numbers.h"

namespace orvan::pdfobj {

UprightDrawing rotation_cm_operator(int rotation, float width, float height) {
    const auto number = [](float value) {
        std::string text;
        append_fixed(text, value, 3);
        return text + ' ';
    };
    // Brings -90 to 270 and 450 to 90.
    switch ((rotation % 360 + 360) % 360) {
        case 90:
            return {"0 1 -1 0 " + number(width) + "0 cm ", height, width};
        case 180:
            return {"-1 0 0 -1 " + number(width) + number(height) + "cm ", width, height};
        case 270:
            return {"0 -1 1 0 0 " + number(height) + "cm ", height, width};
        default:
            return {"", width, height};
    }
}

}  // namespace orvan::pdfobj
