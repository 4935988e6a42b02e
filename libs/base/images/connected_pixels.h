#pragma once

#include <cstdint>
#include <vector>

namespace orvan::images {

struct Pixel {
    int x = 0, y = 0;
};

// The pixels of a picture that are not 0, in pieces that hang together, if only by corners. The
// piece that begins highest comes first.
std::vector<std::vector<Pixel>> connected_pixels(std::vector<std::uint8_t> ink, int width);

}  // namespace orvan::images
