/*
 * Writes what remains of a path as PDF operations when marks are cut out of it. `cut_path` takes
 * the painting operator apart and handles filling and lines separately: a filling made of
 * rectangles gets holes, and lines are broken off at the marks. Each uses its own `PathWriter`,
 * which leads the points back from the page and gathers the text. An empty string means that
 * nothing remains, no value that the filling can't be cut this way.
 */
#include "path_cut.h"

#include <algorithm>
#include <cmath>

#include "base/numbers.h"

namespace orvan::redact {

namespace {

constexpr double rounding = 1e-6;
constexpr std::size_t most_pieces = 10'000;  // of a table that is marked all over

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
    if (subpath.has_curves || points.size() != 4) return std::nullopt;
    for (std::size_t i = 0; i < 4; ++i) {
        const Point a = points[i], b = points[(i + 1) % 4], c = points[(i + 2) % 4];
        // Upright and level sides have to alternate, otherwise four points on one line would pass
        // as well.
        const bool turns = (std::abs(a.x - b.x) < rounding) != (std::abs(b.x - c.x) < rounding);
        if (!is_upright(a, b) || !turns) return std::nullopt;
    }
    return bounds_of(subpath);
}

// Twice the area, with a sign for the direction: positive when counterclockwise. The corners (0,
// 0), (2, 0), (2, 1), (0, 1) give 4, and the same ones backwards -4.
double winding(const Subpath& subpath) {
    const std::vector<Point> points = corners(subpath);
    double area = 0;
    for (std::size_t i = 0; i < points.size(); ++i) {
        const Point a = points[i], b = points[(i + 1) % points.size()];
        area += a.x * b.y - b.x * a.y;
    }
    return area;
}

std::vector<Rect> without(const std::vector<Rect>& rects, const Rect& mark) {
    std::vector<Rect> remaining;
    const auto add = [&](const Rect& rect) {
        if (!rect.empty()) remaining.push_back(rect);
    };
    for (const Rect& rect : rects) {
        const Rect shared = rect.intersected(mark);
        if (shared.empty()) {
            remaining.push_back(rect);
            continue;
        }
        // The strips below and above take the whole width, those at the sides only the height of
        // the mark, so no two overlap. A mark from 4 to 6 both ways in a square from 0 to 10
        // leaves areas of 40, 40, 8 and 8.
        add({rect.left, rect.bottom, rect.right, shared.bottom});
        add({rect.left, shared.top, rect.right, rect.top});
        add({rect.left, shared.bottom, shared.left, shared.top});
        add({shared.right, shared.bottom, rect.right, shared.top});
    }
    return remaining;
}

// What the marks cover of it, each part once.
std::vector<Rect> hidden_parts(const Rect& rect, const Boxes& marks) {
    std::vector<Rect> parts;
    for (const Rect& mark : marks) {
        const Rect hidden = rect.intersected(mark);
        if (hidden.empty()) continue;
        // Whatever earlier marks cover already is taken off. A place with two holes would get the
        // winding 1 - 2 = -1 and be filled again.
        std::vector<Rect> added{hidden};
        for (const Rect& part : parts)
            added = without(added, part);
        parts.insert(parts.end(), added.begin(), added.end());
        // The list is incomplete then; its size tells `cut_filling` to give up.
        if (parts.size() > most_pieces) break;
    }
    return parts;
}

class PathWriter {
  public:
    explicit PathWriter(const Matrix& to_user) : to_user_(to_user) {}

    void line(Point from, Point to) {
        // A line that begins where the last one ended goes on without a new "m", so that the
        // corner between them stays joined.
        if (!has_end_ || std::hypot(from.x - end_.x, from.y - end_.y) > rounding) {
            point(from, "m ");
        }
        point(to, "l\n");
        end_ = to;
        has_end_ = true;
    }
    // Counterclockwise on the page; `hole` has to run against it.
    void rectangle(const Rect& rect) {
        point({rect.left, rect.bottom}, "m ");
        point({rect.right, rect.bottom}, "l ");
        point({rect.right, rect.top}, "l ");
        point({rect.left, rect.top}, "l h\n");
    }
    // Drawn the other way round, it takes away from a rectangle. Pieces side by side in its place
    // would show their seams.
    void hole(const Rect& rect) {
        point({rect.left, rect.bottom}, "m ");
        point({rect.left, rect.top}, "l ");
        point({rect.right, rect.top}, "l ");
        point({rect.right, rect.bottom}, "l h\n");
    }
    // Nothing for a path that has gone.
    std::string finish(const char* painting) {
        // The next line has to begin with an "m" of its own, since painting ends the path.
        has_end_ = false;
        if (text_.empty()) return {};
        return std::exchange(text_, {}) + painting + "\n";
    }

  private:
    void point(Point on_page, const char* operation) {
        const Point p = to_user_.apply(on_page);
        // Five decimals are kept; adding 0.0 turns a negative zero into a plain one.
        for (const double number : {p.x, p.y})
            text_ += pdf_real(std::round(number * 1e5) / 1e5 + 0.0) + " ";
        text_ += operation;
    }

    // Not a copy: the matrix has to outlive the writer.
    const Matrix& to_user_;
    std::string text_;
    Point end_;
    bool has_end_ = false;
};

// What lies outside of all marks, in order from `a` to `b`.
void write_line(PathWriter& writer, Point a, Point b, const Boxes& marks) {
    std::vector<std::pair<double, double>> hidden;  // as parts of the line's length
    for (const Rect& mark : marks) {
        if (const auto part = part_within(a, b, mark)) hidden.push_back(*part);
    }
    std::sort(hidden.begin(), hidden.end());
    // An empty part at the very end makes the loop write what follows the last mark.
    hidden.emplace_back(1, 1);
    double seen = 0;
    const auto at = [&](double part) {
        return Point{a.x + (b.x - a.x) * part, a.y + (b.y - a.y) * part};
    };
    for (const auto& [begin, end] : hidden) {
        // With 0.2 to 0.5 and 0.4 to 0.6 hidden, this writes 0 to 0.2 and 0.6 to 1. The ends are
        // taken as `a` and `b` themselves, not calculated, so that they meet the neighbouring
        // lines exactly.
        if (begin > seen) writer.line(seen == 0 ? a : at(seen), begin >= 1 ? b : at(begin));
        seen = std::max(seen, end);
    }
}

std::optional<std::string> cut_filling(const Path& path, bool even_odd, const Matrix& to_user,
                                       const Boxes& marks) {
    std::vector<Rect> rects;
    double first_winding = 0;
    for (const Subpath& subpath : path) {
        const std::optional<Rect> rect = rectangle_of(subpath);
        const double turn = winding(subpath);
        // Rectangles in opposite directions could take away from each other, which is lost when
        // all are written the same way round. One without area has no direction and is let
        // through.
        if (!rect || (turn != 0 && turn * first_winding < 0)) return std::nullopt;
        if (first_winding == 0) first_winding = turn;
        rects.push_back(*rect);
    }
    if (even_odd && rects.size() > 1) return std::nullopt;  // one may be a hole in another
    PathWriter writer(to_user);
    for (const Rect& rect : rects) {
        const std::vector<Rect> holes = hidden_parts(rect, marks);
        if (holes.size() > most_pieces) return std::nullopt;
        // A single piece as large as the rectangle means that one mark hides it all, so nothing is
        // written.
        if (holes == std::vector{rect}) continue;
        writer.rectangle(rect);
        for (const Rect& hole : holes)
            writer.hole(hole);
    }
    // Needs the nonzero rule: a hole adds -1 to the 1 of its rectangle. This also holds where
    // rectangles overlap, as each brings its own holes.
    return writer.finish("f");
}

std::string cut_lines(const Path& path, bool closes, const Matrix& to_user, const Boxes& marks) {
    PathWriter writer(to_user);
    for (const Subpath& subpath : path) {
        std::vector<Point> points = subpath.points;
        // "s" and "b" close only the last subpath; earlier ones are closed only if they say so
        // themselves.
        const bool is_closed = subpath.is_closed || (closes && &subpath == &path.back());
        if (is_closed && !crosses({subpath}, {.fills = true}, marks)) {
            if (const auto rect = rectangle_of(subpath)) {
                writer.rectangle(*rect);  // with all its corners
                continue;
            }
        }
        // The closing side has to be written as a line like the others, because marks may break
        // it.
        if (is_closed) points.push_back(points.front());
        for (std::size_t i = 0; i + 1 < points.size(); ++i)
            write_line(writer, points[i], points[i + 1], marks);
    }
    return writer.finish("S");
}

}  // namespace

std::optional<std::string> cut_path(const Path& path, std::string_view painting,
                                    const Matrix& to_user, const Boxes& marks) {
    const bool even_odd = painting.ends_with('*');
    // The operator must not be empty. A small "s" or "b" closes the path, and "b" and "B" both
    // fill and stroke.
    const char kind = painting.front();
    const bool closes = kind == 's' || kind == 'b';
    const bool fills = kind != 's' && kind != 'S';
    const bool strokes = kind != 'f' && kind != 'F';
    std::string remaining;
    if (fills) {
        const auto filling = cut_filling(path, even_odd, to_user, marks);
        if (!filling) return std::nullopt;
        remaining += *filling;
    }
    if (strokes) {
        // After the filling, so that the lines are painted over it as a single operator would do.
        remaining += cut_lines(path, closes, to_user, marks);
    }
    return remaining;
}

}  // namespace orvan::redact
