#include "path_cut.h"

#include <algorithm>
#include <array>
#include <cmath>
#include <optional>

#include "base/numbers.h"

namespace orvan::redact {

namespace {

constexpr double rounding = 1e-6;

bool is_upright(Point a, Point b) {
    return std::abs(a.x - b.x) < rounding || std::abs(a.y - b.y) < rounding;
}

// The outline of a closed or filled one comes back to its beginning.
std::vector<Point> corners(const Subpath& subpath) {
    std::vector<Point> points = subpath.points;
    if (points.size() > 1 && std::hypot(points.front().x - points.back().x,
                                        points.front().y - points.back().y) < rounding) {
        points.pop_back();
    }
    return points;
}

std::optional<Rect> rectangle_of(const Subpath& subpath) {
    const std::vector<Point> points = corners(subpath);
    if (!subpath.curves.empty() || points.size() != 4) return std::nullopt;
    for (std::size_t i = 0; i < 4; ++i) {
        const Point a = points[i], b = points[(i + 1) % 4], c = points[(i + 2) % 4];
        const bool turns = (std::abs(a.x - b.x) < rounding) != (std::abs(b.x - c.x) < rounding);
        if (!is_upright(a, b) || !turns) return std::nullopt;
    }
    return bounds_of(subpath);
}

class PathWriter {
  public:
    explicit PathWriter(const Matrix& to_user) : to_user_(to_user) {}

    void line(Point from, Point to) {
        go_on_from(from);
        point(to, "l\n");
        end_ = to;
    }
    void curve(Point from, Point near_from, Point near_to, Point to) {
        go_on_from(from);
        point(near_from, "");
        point(near_to, "");
        point(to, "c\n");
        end_ = to;
    }
    void outline(const std::vector<Point>& points) {
        for (const Point& place : points)
            point(place, &place == &points.front() ? "m " : "l ");
        if (points.empty()) return;
        text_ += "h\n";
        end_outline(points.front());
    }
    void as_written(const Subpath& subpath) {
        if (subpath.goes_on) point(subpath.points.front(), "m ");
        text_ += std::string(subpath.text) + (subpath.is_closed ? " h\n" : "\n");
        end_outline(subpath.points.front());
    }
    // Viewers draw a rectangle in another way when it stands alone.
    void keep_company() {
        if (outlines_ == 1) outline({end_, end_});
    }
    // Nothing for a path that has gone.
    std::string finish(std::string_view painting) {
        has_end_ = false;
        outlines_ = 0;
        if (text_.empty()) return {};
        return std::exchange(text_, {}) + std::string(painting) + "\n";
    }

  private:
    void end_outline(Point begin) {
        end_ = begin;
        has_end_ = false;
        ++outlines_;
    }
    void go_on_from(Point from) {
        if (!has_end_ || std::hypot(from.x - end_.x, from.y - end_.y) > rounding) {
            point(from, "m ");
        }
        has_end_ = true;
    }
    void point(Point on_page, const char* operation) {
        const Point p = to_user_.apply(on_page);
        for (const double number : {p.x, p.y})
            text_ += pdf_real(std::round(number * 1e5) / 1e5 + 0.0) + " ";
        text_ += operation;
    }

    const Matrix& to_user_;
    std::string text_;
    Point end_;
    bool has_end_ = false;
    int outlines_ = 0;
};

// What lies outside of all marks, in order from `a` to `b`.
void write_line(PathWriter& writer, Point a, Point b, const Boxes& marks) {
    std::vector<std::pair<double, double>> hidden;  // as parts of the line's length
    for (const Rect& mark : marks) {
        if (const auto part = part_within(a, b, mark)) hidden.push_back(*part);
    }
    std::sort(hidden.begin(), hidden.end());
    hidden.emplace_back(1, 1);
    double seen = 0;
    const auto at = [&](double part) {
        return Point{a.x + (b.x - a.x) * part, a.y + (b.y - a.y) * part};
    };
    for (const auto& [begin, end] : hidden) {
        if (begin > seen) writer.line(seen == 0 ? a : at(seen), begin >= 1 ? b : at(begin));
        seen = std::max(seen, end);
    }
}

// A way along the sides of a box, from one point on them to another, without these.
std::vector<Point> along_sides(Point from, Point to, const Rect& box) {
    const std::array corners{Point{box.left, box.bottom}, Point{box.right, box.bottom},
                             Point{box.right, box.top}, Point{box.left, box.top}};
    // The side that a point is on, or nearest to: the first leads to the second corner.
    const auto side_of = [&](Point p) {
        const std::array distances{std::abs(p.y - box.bottom), std::abs(p.x - box.right),
                                   std::abs(p.y - box.top), std::abs(p.x - box.left)};
        return static_cast<std::size_t>(std::ranges::min_element(distances) - distances.begin());
    };
    std::vector<Point> way;
    const std::size_t end = side_of(to);
    for (std::size_t side = side_of(from); side != end; side = (side + 1) % 4)
        way.push_back(corners[(side + 1) % 4]);
    return way;
}

// A closed outline that leads around the mark where it led through it. Whichever way it takes, what
// is filled outside of the mark stays the same.
std::vector<Point> led_around(std::vector<Point> points, const Rect& mark) {
    const auto is_inside = [&](Point p) {
        return p.x > mark.left && p.x < mark.right && p.y > mark.bottom && p.y < mark.top;
    };
    const auto first = std::ranges::find_if_not(points, is_inside);
    if (first == points.end()) return {};
    std::rotate(points.begin(), first, points.end());
    std::vector<Point> around{points.front()};
    std::optional<Point> entry;  // while inside
    const auto leave = [&](Point exit) {
        const std::vector<Point> way = along_sides(*entry, exit, mark);
        around.insert(around.end(), way.begin(), way.end());
        around.push_back(exit);
        entry.reset();
    };
    for (std::size_t i = 0; i < points.size(); ++i) {
        const Point a = points[i], b = points[(i + 1) % points.size()];
        const auto part = part_within(a, b, mark);
        const auto at = [&](double t) {
            return Point{a.x + (b.x - a.x) * t, a.y + (b.y - a.y) * t};
        };
        if (part && !entry) {
            entry = at(part->first);
            around.push_back(*entry);
        }
        if (is_inside(b)) continue;
        if (entry) leave(part ? at(part->second) : a);
        around.push_back(b);
    }
    return around;
}

std::vector<Point> outline_of(const Rect& rect) {
    return {{rect.left, rect.bottom},
            {rect.right, rect.bottom},
            {rect.right, rect.top},
            {rect.left, rect.top}};
}

// Whether its colour is the same all over the mark, and to be seen beside it.
bool is_ground(const Rect& rect, const Rect& mark) {
    return lies_within(mark, {rect}) && !lies_within(rect, {mark});
}

// Without the sides that marks cover as a whole.
Rect seen_part(Rect rect, const Boxes& marks) {
    for (Rect before; before != rect && !rect.empty();) {
        before = rect;
        for (const Rect& mark : marks) {
            if (mark.bottom <= rect.bottom && mark.top >= rect.top) {
                if (mark.left <= rect.left) rect.left = std::max(rect.left, mark.right);
                if (mark.right >= rect.right) rect.right = std::min(rect.right, mark.left);
            }
            if (mark.left <= rect.left && mark.right >= rect.right) {
                if (mark.bottom <= rect.bottom) rect.bottom = std::max(rect.bottom, mark.top);
                if (mark.top >= rect.top) rect.top = std::min(rect.top, mark.bottom);
            }
        }
    }
    return rect;
}

// Viewers draw one that stands alone up to whole pixels, and make thin ones stronger. So it goes on
// standing alone, and clips keep it off the marks.
std::string cut_rectangle(const Rect& whole, const Matrix& to_user, const Boxes& marks) {
    const Rect rect = seen_part(whole, marks);
    if (rect.empty()) return {};
    constexpr double room = 10;
    const Rect around{rect.left - room, rect.bottom - room, rect.right + room, rect.top + room};
    PathWriter writer(to_user);
    std::string clips;
    for (const Rect& mark : marks) {
        if (!overlaps(rect, {mark}) || is_ground(rect, mark)) continue;
        writer.outline(outline_of(around));
        writer.outline(outline_of(mark));
        clips += writer.finish("W* n");
    }
    writer.outline(outline_of(rect));
    const std::string painting = writer.finish("f");
    return clips.empty() ? painting : "q\n" + clips + painting + "Q\n";
}

// What is filled under a mark does not matter, as long as it is the same outside: so each part of
// the path can be cut on its own.
std::string cut_filling(const Path& path, bool even_odd, const Matrix& to_user,
                        const Boxes& marks) {
    if (path.size() == 1) {
        if (const auto rect = rectangle_of(path[0])) return cut_rectangle(*rect, to_user, marks);
    }
    PathWriter writer(to_user);
    for (const Subpath& subpath : path) {
        if (!is_cut({subpath}, {.fills = true}, marks)) {
            writer.as_written(subpath);
            continue;
        }
        std::vector<Point> points = corners(subpath);
        for (const Rect& mark : marks)
            if (overlaps(bounds_of(subpath), {mark})) points = led_around(std::move(points), mark);
        writer.outline(points);
    }
    if (path.size() > 1) writer.keep_company();
    return writer.finish(even_odd ? "f*" : "f");
}

// Whether a mark lies on it.
bool is_hidden(const std::vector<Point>& points, const Subpath::Curve& curve, const Boxes& marks) {
    for (std::size_t i = curve.first; i < curve.last; ++i) {
        for (const Rect& mark : marks)
            if (part_within(points[i], points[i + 1], mark)) return true;
    }
    return false;
}

std::string cut_lines(const Path& path, double line_width, const Matrix& to_user,
                      const Boxes& marks) {
    PathWriter writer(to_user);
    for (const Subpath& subpath : path) {
        if (!crosses({subpath}, {.line_width = line_width}, marks)) {
            writer.as_written(subpath);
            continue;
        }
        std::vector<Point> points = subpath.points;
        if (subpath.is_closed) points.push_back(points.front());
        auto curve = subpath.curves.begin();
        for (std::size_t i = 0; i + 1 < points.size(); ++i) {
            // A curve that goes on under a mark would tell the way that it takes there.
            const bool begins_curve = curve != subpath.curves.end() && curve->first == i;
            if (begins_curve && !is_hidden(points, *curve, marks)) {
                writer.curve(points[i], curve->near_first, curve->near_last, points[curve->last]);
                i = curve->last - 1;
            } else {
                write_line(writer, points[i], points[i + 1], marks);
            }
            if (begins_curve) ++curve;
        }
    }
    return writer.finish("S");
}

}  // namespace

std::string cut_path(const Path& path, const Ink& ink, const Matrix& to_user, const Boxes& marks) {
    std::string remaining;
    if (ink.fills) remaining += cut_filling(path, ink.even_odd, to_user, marks);
    if (ink.line_width > 0) remaining += cut_lines(path, ink.line_width, to_user, marks);
    return remaining;
}

std::optional<std::string> parts_within(const Path& path, const Ink& ink, const Matrix& to_user,
                                        const Rect& box, std::string_view painting) {
    // Where two lines meet at a sharp angle they reach out by several times their width.
    const Ink widest{.line_width = 10 * ink.line_width};
    PathWriter writer(to_user);
    std::size_t remaining = 0;
    for (const Subpath& subpath : path) {
        if (!overlaps(ink_bounds(subpath, widest), {box})) continue;
        writer.as_written(subpath);
        ++remaining;
    }
    if (remaining == path.size()) return std::nullopt;
    if (ink.line_width == 0) writer.keep_company();
    return writer.finish(painting);
}

bool is_cut(const Path& path, const Ink& ink, const Boxes& marks) {
    // An even colour all over a mark tells nothing of what stood on it.
    return crosses(path, ink, marks) ||
           (ink.fills && std::ranges::any_of(path, [&](const Subpath& subpath) {
                const std::optional<Rect> rect = rectangle_of(subpath);
                return rect && std::ranges::any_of(marks, [&](const Rect& mark) {
                           return overlaps(*rect, {mark}) && !is_ground(*rect, mark);
                       });
            }));
}

}  // namespace orvan::redact
