#pragma once

#include <string>

#include "visible_appearance.h"

namespace morvel {

struct Area {
    float x = 0, y = 0, width = 0, height = 0;
};

// Writes the lines into the area's middle, or from its top when they do not fit, and adds their
// fonts as "F1" and "F2".
void draw_text_block(const AppearanceText& text, const Area& area, Appearance& appearance,
                     std::string& content);

}  // namespace morvel
