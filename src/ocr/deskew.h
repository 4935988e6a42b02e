#pragma once

#include "base/geometry.h"
#include "base/image.h"

namespace orvan::ocr {

// Scans that lie a little crooked. Angles are in degrees, positive where the lines of text fall
// towards the right.

// By how much the lines of a grey picture on white paper are off; 0 where there is too little to
// tell.
float measure_skew(const Image& grey);

// Less is not worth it, and more is no skew.
bool is_worth_straightening(float angle);

// From a picture of this size to the same one turned about its middle until its lines are level.
Matrix straightening(std::uint32_t width, std::uint32_t height, float angle);

// That picture: of the same size, with white in the corners.
Image straightened(const Image& image, float angle);

// A picture of this size in which everything is moved; `back` leads to where it was.
Image moved(const Image& image, const Matrix& back, std::uint32_t width, std::uint32_t height);

}  // namespace orvan::ocr
