/*
 * Turns curves into short lines and tells from these where a path meets boxes. The clipping of one
 * line against one box carries the edge tests, which widen the box by half the line's width
 * instead of outlining the line. Filling is tested by counting crossings, and only for boxes that
 * no edge runs through. A subpath needs a point before a curve is added or its bounds are taken.
 */
#include "path_ink.h"

#include <algorithm>
#include <cmath>

namespace orvan::redact {

namespace {

// Stops at the first edge for which `visit` returns true, so a visitor that has to see them all
// returns false throughout.
template <typename Visit>
bool any_edge(const Subpath& subpath, bool closes, const Visit& visit) {
    const std::vector<Point>& points = subpath.points;
    for (std::size_t i = 0; i + 1 < points.size(); ++i) {
        if (visit(points[i], points[i + 1])) return true;
    }
    return closes && points.size() > 1 && visit(points.back(), points.front());
}

Rect widened(const Rect& rect, double by) {
    return {rect.left - by, rect.bottom - by, rect.right + by, rect.top + by};
}

bool is_inside(const Path& path, bool even_odd, Point point) {
    int winding = 0, crossings = 0;
    for (const Subpath& subpath : path) {
        any_edge(subpath, true, [&](Point a, Point b) {
            // Follows a ray from the point to the right. An end level with the ray counts as below
            // it, so a corner there is not counted twice, and level edges drop out before they
            // would divide by 0.
            if ((a.y <= point.y) == (b.y <= point.y)) return false;
            const double x = a.x + (point.y - a.y) / (b.y - a.y) * (b.x - a.x);
            if (x <= point.x) return false;
            winding += a.y < b.y ? 1 : -1;
            ++crossings;
            return false;
        });
    }
    return even_odd ? crossings % 2 != 0 : winding != 0;
}

}  // namespace

void add_curve(Subpath& subpath, Point near_from, Point near_to, Point to) {
    std::vector<Point>& points = subpath.points;
    const std::size_t first = points.size() - 1;
    const Point from = points.back();
    const double length = std::hypot(near_from.x - from.x, near_from.y - from.y) +
                          std::hypot(near_to.x - near_from.x, near_to.y - near_from.y) +
                          std::hypot(to.x - near_to.x, to.y - near_to.y);
    // Two lines for each unit of length, within 8 to 64: a length of 10 gives 20. The limits come
    // before the cast because a huge or infinite double does not fit an int.
    const int steps =
        std::isfinite(length) ? static_cast<int>(std::clamp(2 * length, 8.0, 64.0)) : 8;
    for (int i = 1; i < steps; ++i) {
        const double t = static_cast<double>(i) / steps, s = 1 - t;
        const double weights[] = {s * s * s, 3 * s * s * t, 3 * s * t * t, t * t * t};
        points.push_back({weights[0] * from.x + weights[1] * near_from.x + weights[2] * near_to.x +
                              weights[3] * to.x,
                          weights[0] * from.y + weights[1] * near_from.y + weights[2] * near_to.y +
                              weights[3] * to.y});
    }
    points.push_back(to);
    // `last` is the index of the end point itself. The control points are kept so that cut_lines
    // can write an unhidden curve as a curve again.
    subpath.curves.push_back({first, points.size() - 1, near_from, near_to});
}

Rect bounds_of(const Subpath& subpath) {
    const auto [left, right] = std::ranges::minmax(subpath.points, {}, &Point::x);
    const auto [bottom, top] = std::ranges::minmax(subpath.points, {}, &Point::y);
    return {left.x, bottom.y, right.x, top.y};
}

// Narrows the range 0 to 1 by the box's sides on each axis. From (0, 5) to (10, 5), a box from 2
// to 4 across and 0 to 10 up leaves 0.2 to 0.4.
std::optional<std::pair<double, double>> part_within(Point a, Point b, const Rect& box) {
    constexpr double touching = 1e-6;
    double begin = 0, end = 1;
    const auto cut = [&](double from, double to, double low, double high) {
        const double length = to - from;
        if (std::abs(length) < touching) return from > low + touching && from < high - touching;
        const double first = (low - from) / length, second = (high - from) / length;
        begin = std::max(begin, std::min(first, second));
        end = std::min(end, std::max(first, second));
        return true;
    };
    if (!cut(a.x, b.x, box.left, box.right) || !cut(a.y, b.y, box.bottom, box.top)) return {};
    const double length = std::hypot(b.x - a.x, b.y - a.y);
    // A line of no length could not pass the test of length, yet inside the box it counts as a
    // whole, from 0 to 1.
    if (length == 0 ? begin > end : (end - begin) * length <= touching) return {};
    return std::pair(begin, end);
}

Rect ink_bounds(const Subpath& subpath, const Ink& ink) {
    return widened(bounds_of(subpath), ink.line_width / 2);
}

bool crosses(const Path& path, const Ink& ink, const Boxes& boxes) {
    return std::ranges::any_of(boxes, [&](const Rect& box) {
        const Rect wide = widened(box, ink.line_width / 2);
        return std::ranges::any_of(path, [&](const Subpath& subpath) {
            // Filling joins the last point to the first even where the path leaves them open, so
            // that edge counts as well.
            return any_edge(subpath, ink.fills || subpath.is_closed,
                            [&](Point a, Point b) { return part_within(a, b, wide).has_value(); });
        });
    });
}

bool paints_in(const Path& path, const Ink& ink, const Boxes& boxes) {
    if (crosses(path, ink, boxes)) return true;
    // Each box lies wholly inside or outside.
    return ink.fills && std::ranges::any_of(boxes, [&](const Rect& box) {
               return is_inside(path, ink.even_odd,
                                {(box.left + box.right) / 2, (box.bottom + box.top) / 2});
           });
}

}  // namespace orvan::redact
