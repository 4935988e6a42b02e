#pragma once

#include <string>

namespace orvan::pdfobj {

// Lets an appearance stand upright on a page that is shown rotated.
struct UprightDrawing {
    std::string cm_operator;  // to begin the content with; ends with a blank, or is empty
    float width = 0;          // of the box as the user sees it
    float height = 0;
};

// The box's size is that in the page's user space; `rotation` is the page's, in degrees.
UprightDrawing rotation_cm_operator(int rotation, float width, float height);

}  // namespace orvan::pdfobj
