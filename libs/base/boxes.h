#pragma once

#include <vector>

#include "geometry.h"

namespace orvan {

using Boxes = std::vector<Rect>;  // on the page

// More than touching: boxes that share an edge are apart.
bool overlaps(const Rect& rect, const Boxes& boxes);
bool lies_within(const Rect& rect, const Boxes& boxes);  // within a single one

// All that lies outside of a box, with some room around it.
Boxes margins_of(const Rect& box, double room_across = 0, double room_up = 0);

}  // namespace orvan
