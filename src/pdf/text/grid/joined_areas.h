#pragma once

#include <functional>
#include <vector>

#include "base/geometry.h"

namespace orvan::pdf {

// Makes one of those that belong together: the rectangle around them. None where there are
// thousands.
std::vector<Rect> joined_areas(const std::vector<Rect>& places,
                               const std::function<bool(const Rect&, const Rect&)>& are_one);
// Of those that stand no further apart than this.
std::vector<Rect> joined_areas(const std::vector<Rect>& places, double gap);

}  // namespace orvan::pdf
