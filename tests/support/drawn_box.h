/*
 * Renders a PDF to grey pixels with pdftoppm and finds the smallest box around its ink.
 */
#pragma once

#include <algorithm>
#include <cstdio>

#include "support/pdf_reading.h"

namespace orvan {

struct Box {
    int left, top, right, bottom;
};

// Around everything that is not white, as people see the page at 72 dots an inch.
inline Box drawn_box(const std::string& path) {
    const std::string picture =
        output_of("pdftoppm", {"-r", "72", "-cropbox", "-gray", "-aa", "no", path});
    int width = 0, height = 0, depth = 0, read = 0;
    EXPECT_EQ(std::sscanf(picture.c_str(), "P5 %d %d %d%n", &width, &height, &depth, &read), 3);
    // Starts inside out, so the first dark pixel sets all four sides; a blank page leaves it so.
    // Right and bottom lie one past the ink: a single dot at 3, 4 gives 3, 4, 5 wide of nothing,
    // that is {3, 4, 4, 5}.
    Box box{width, height, 0, 0};
    for (int i = 0; i < width * height; ++i) {
        // One whitespace byte parts the header from the pixels.
        const auto at = static_cast<std::size_t>(read + 1 + i);
        if (static_cast<unsigned char>(picture.at(at)) > 254) continue;
        box = {std::min(box.left, i % width), std::min(box.top, i / width),
               std::max(box.right, i % width + 1), std::max(box.bottom, i / width + 1)};
    }
    return box;
}

}  // namespace orvan
