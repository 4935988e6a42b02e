#pragma once

#include <optional>
#include <string_view>
#include <vector>

#include "base/boxes.h"

namespace orvan::redact {

// A part of a path, from where it is moved to until the next one begins.
struct Subpath {
    struct Curve {
        std::size_t first, last;  // of the points
        Point near_first, near_last;
    };
    std::vector<Point> points;  // on the page; curves as short lines
    std::vector<Curve> curves;  // in order
    bool is_closed = false;
    bool goes_on = false;   // from where the last one was closed, without being moved there
    std::string_view text;  // as written
};
using Path = std::vector<Subpath>;

// Lets the part go on from its last point.
void add_curve(Subpath& subpath, Point near_from, Point near_to, Point to);

Rect bounds_of(const Subpath& subpath);

// The part of a line that lies inside a box, from 0 at `a` to 1 at `b`. None when it passes by or
// only touches an edge.
std::optional<std::pair<double, double>> part_within(Point a, Point b, const Rect& box);

// How a path is painted.
struct Ink {
    bool fills = false;
    bool even_odd = false;
    double line_width = 0;  // on the page; 0 when no line is drawn
};

Rect ink_bounds(const Subpath& subpath, const Ink& ink);

// Whether the path's edge or line runs through a box.
bool crosses(const Path& path, const Ink& ink, const Boxes& boxes);
// Whether any of its colour lies in a box.
bool paints_in(const Path& path, const Ink& ink, const Boxes& boxes);

}  // namespace orvan::redact
