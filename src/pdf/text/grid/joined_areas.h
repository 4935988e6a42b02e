#pragma once

#include <vector>

#include "base/geometry.h"

namespace orvan::pdf {

// Makes one of all that stand no further apart than this: the rectangles around them.
std::vector<Rect> joined_areas(const std::vector<Rect>& places, double gap);

}  // namespace orvan::pdf
