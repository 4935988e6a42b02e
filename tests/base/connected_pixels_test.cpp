/*
 * Splits a small picture into pieces of touching ink and paints each piece back under its own
 * letter, so grouping and order show together.
 */
#include "base/images/connected_pixels.h"

#include <gtest/gtest.h>

#include <string>
#include <vector>

namespace orvan::images {
namespace {

TEST(ConnectedPixels, HangTogetherByCornersAndNotAcrossTheEdge) {
    const std::string picture =
        "#..##"
        ".#..."
        "#...#"
        "#.#.#";
    std::vector<std::uint8_t> ink;
    for (const char c : picture)
        ink.push_back(c == '#');
    std::string seen(picture.size(), '.');
    char name = 'a';
    for (const auto& piece : connected_pixels(ink, 5)) {
        for (const auto& [x, y] : piece)
            seen[static_cast<std::size_t>(y * 5 + x)] = name;
        ++name;
    }
    // Pixels 14 and 15 follow each other in memory but lie on different rows, hence c and a.
    EXPECT_EQ(seen,
              "a..bb"
              ".a..."
              "a...c"
              "a.d.c");
}

}  // namespace
}  // namespace orvan::images
