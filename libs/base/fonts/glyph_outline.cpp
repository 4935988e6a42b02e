/*
 * Collects letter shapes as contours of lines and quadratic curves, and turns a list of them into
 * the tables of a TrueType font. Cubic curves are split into quadratic ones as they arrive.
 * make_true_type() has draw() encode one glyph after the other, which also widens the shared
 * Limits. The tables that state maxima and the overall box are therefore made after that loop. The
 * result is still separate tables, which join_tables() can make a file of.
 */
#include "glyph_outline.h"

#include <algorithm>
#include <cmath>

#include "font_file.h"

namespace orvan::fonts {

void GlyphOutline::move_to(double x, double y) {
    contours_.push_back({{x, y}});
}

void GlyphOutline::line_to(double x, double y) {
    // A drawing that does not begin with a move starts at the origin, so there is a contour to add
    // to.
    if (contours_.empty()) move_to(0, 0);
    contours_.back().push_back({x, y});
}

void GlyphOutline::quadratic_to(double control_x, double control_y, double x, double y) {
    if (contours_.empty()) move_to(0, 0);
    contours_.back().push_back({control_x, control_y, true});
    contours_.back().push_back({x, y});
}

void GlyphOutline::cubic_to(double x1, double y1, double x2, double y2, double x3, double y3) {
    if (contours_.empty()) move_to(0, 0);
    // The last point is never a control, since each of these methods ends on a point of the curve.
    // It is copied because quadratic_to() below adds to the same contour and may move its points
    // in memory.
    const Point start = contours_.back().back();
    // How far one quadratic curve would be off; half as long a piece is off by an eighth of it.
    const double error =
        std::hypot(x3 - 3 * x2 + 3 * x1 - start.x, y3 - 3 * y2 + 3 * y1 - start.y) * std::sqrt(3) /
        36;
    // The error falls with the cube of the number of pieces, so the cube root finds how many keep
    // it within one unit: an error of 20 takes 3 pieces, which leaves 20 / 27. A curve that is
    // quadratic already takes one, and 16 is the limit however large the error.
    const int pieces = static_cast<int>(std::clamp(std::ceil(std::cbrt(error)), 1.0, 16.0));
    const auto at = [](double t, double a, double b, double c, double d) {
        const double s = 1 - t;
        return s * s * s * a + 3 * s * s * t * b + 3 * s * t * t * c + t * t * t * d;
    };
    const auto slope = [](double t, double a, double b, double c, double d) {
        const double s = 1 - t;
        return 3 * (s * s * (b - a) + 2 * s * t * (c - b) + t * t * (d - c));
    };
    const double step = 1.0 / pieces;
    for (int i = 0; i < pieces; ++i) {
        const double from = i * step;
        const double to = (i + 1) * step;
        // The tangents at both ends of a piece each suggest a control point, and this is the mean
        // of the two. With one piece and the values 0, 20, 20, 0 the slopes are 60 and -60, so the
        // control is 0 + 120 / 4 = 30.
        const auto control = [&](double a, double b, double c, double d) {
            return (at(from, a, b, c, d) + at(to, a, b, c, d)) / 2 +
                   (slope(from, a, b, c, d) - slope(to, a, b, c, d)) * step / 4;
        };
        quadratic_to(control(start.x, x1, x2, x3), control(start.y, y1, y2, y3),
                     at(to, start.x, x1, x2, x3), at(to, start.y, y1, y2, y3));
    }
}

// The limit keeps the distance between two points within 32000, which fits the signed 16 bits it
// is written in. Halves go away from zero: 2.5 becomes 3 and -2.5 becomes -3.
int whole_units(double value) {
    return static_cast<int>(std::lround(std::clamp(value, -16000.0, 16000.0)));
}

namespace {

struct Box {
    int left = 0, bottom = 0, right = 0, top = 0;
};

struct GridPoint {
    int x = 0, y = 0;
    bool is_control = false;
    bool operator==(const GridPoint&) const = default;
};

// Whole font units, without what the format needs no point for: the way back to the start, and
// points halfway between two controls.
std::vector<GridPoint> on_grid(const GlyphOutline::Contour& contour) {
    // Looks at the points before rounding. Between controls at 10 and 30, a point at 20 is
    // implied. The first and last points stay, having a neighbour on one side only.
    const auto is_implied = [&](std::size_t i) {
        if (i == 0 || i + 1 >= contour.size() || contour[i].is_control) return false;
        const GlyphOutline::Point& before = contour[i - 1];
        const GlyphOutline::Point& after = contour[i + 1];
        return before.is_control && after.is_control &&
               std::abs(before.x + after.x - 2 * contour[i].x) < 0.01 &&
               std::abs(before.y + after.y - 2 * contour[i].y) < 0.01;
    };
    std::vector<GridPoint> points;
    for (std::size_t i = 0; i < contour.size(); ++i) {
        const GridPoint next{whole_units(contour[i].x), whole_units(contour[i].y),
                             contour[i].is_control};
        if (!is_implied(i) && (points.empty() || next != points.back())) points.push_back(next);
    }
    // Contours close by themselves, so a last point equal to the first is not needed. One point is
    // left in any case.
    while (points.size() > 1 && points.back() == points.front())
        points.pop_back();
    return points;
}

// Maxima over the glyphs drawn so far. The box begins at zero, so it always takes in the origin.
struct Limits {
    std::size_t points = 0, contours = 0;
    Box box;
};

// One coordinate of all points, each as its distance from the one before.
template <typename Coordinate>
void append_distances(Bytes& out, std::vector<std::uint8_t>& flags,
                      const std::vector<GridPoint>& points, Coordinate coordinate, int short_flag,
                      int same_flag) {
    int last = 0;
    for (std::size_t i = 0; i < points.size(); ++i) {
        const int distance = coordinate(points[i]) - last;
        last = coordinate(points[i]);
        // `same_flag` has two meanings: alone it says that nothing changes and no byte follows,
        // with `short_flag` that the distance is positive. For x, with 2 and 16, a distance of 5
        // gives the flag 18 and the byte 5, -5 gives 2 and 5, 0 gives 16, and 300 gives neither
        // flag but two bytes.
        if (distance == 0) {
            flags[i] |= static_cast<std::uint8_t>(same_flag);
        } else if (std::abs(distance) < 256) {
            flags[i] |= static_cast<std::uint8_t>(short_flag | (distance > 0 ? same_flag : 0));
            out.push_back(static_cast<std::uint8_t>(std::abs(distance)));
        } else {
            append_u16(out, as_u16(distance));
        }
    }
}

Bytes draw(const GlyphOutline& outline, Limits& limits) {
    std::vector<GridPoint> points;
    Bytes ends;
    std::size_t contours = 0;
    for (const GlyphOutline::Contour& contour : outline.contours()) {
        const std::vector<GridPoint> part = on_grid(contour);
        if (part.size() < 2) continue;
        // Drops this contour and those after it, but leaves the ones already taken complete.
        if (points.size() + part.size() > 0x7FFF) break;
        points.insert(points.end(), part.begin(), part.end());
        // The number of the contour's last point within the whole glyph: contours of 4 and 3
        // points give 3 and 6.
        append_u16(ends, points.size() - 1);
        ++contours;
    }
    // A letter without a shape, such as a space, takes no bytes and leaves the limits alone.
    if (points.empty()) return {};
    // Controls count too, so the box can be larger than the curve itself.
    const auto [left, right] = std::ranges::minmax(points, {}, &GridPoint::x);
    const auto [bottom, top] = std::ranges::minmax(points, {}, &GridPoint::y);
    const Box box{left.x, bottom.y, right.x, top.y};
    limits.points = std::max(limits.points, points.size());
    limits.contours = std::max(limits.contours, contours);
    limits.box = {std::min(limits.box.left, box.left), std::min(limits.box.bottom, box.bottom),
                  std::max(limits.box.right, box.right), std::max(limits.box.top, box.top)};

    std::vector<std::uint8_t> flags;
    for (const GridPoint& point : points)
        flags.push_back(point.is_control ? 0 : 1);
    // Both calls add to the flags, which therefore go out only afterwards. The x distances must
    // come before the y distances.
    Bytes places;
    append_distances(
        places, flags, points, [](const GridPoint& p) { return p.x; }, 2, 16);
    append_distances(
        places, flags, points, [](const GridPoint& p) { return p.y; }, 4, 32);

    Bytes out;
    append_u16(out, contours);
    for (const int side : {box.left, box.bottom, box.right, box.top})
        append_u16(out, as_u16(side));
    append(out, ends);
    append_u16(out, 0);  // no instructions
    append(out, flags);
    append(out, places);
    pad(out, 4);
    return out;
}

Bytes make_head(const Metrics& metrics, const Box& box) {
    Bytes head;
    append_u32(head, 0x00010000);
    append_u32(head, 0x00010000);
    append_u32(head, 0);  // the sum over the file, which join_tables puts in
    append_u32(head, 0x5F0F3CF5);
    append_u16(head, 0);
    append_u16(head, metrics.units_per_em);
    head.resize(head.size() + 16);  // dates
    for (const int side : {box.left, box.bottom, box.right, box.top})
        append_u16(head, as_u16(side));
    append_u16(head, metrics.bold ? 1 : 0);
    append_u16(head, 6);  // the smallest size that can be read
    append_u16(head, 2);
    // Has to agree with make_true_type(), which writes "loca" with append_u32().
    append_u16(head, 1);  // 32-bit offsets
    append_u16(head, 0);
    return head;
}

Bytes make_line_metrics(const Metrics& metrics, int widest, std::size_t glyph_count) {
    Bytes hhea;
    append_u32(hhea, 0x00010000);
    append_u16(hhea, as_u16(metrics.ascender));
    append_u16(hhea, as_u16(metrics.descender));
    append_u16(hhea, 0);  // no gap between lines
    append_u16(hhea, as_u16(widest));
    // Resizing goes to a fixed place in the table and leaves the fields passed over at zero.
    hhea.resize(18);
    append_u16(hhea, 1);  // an upright caret
    hhea.resize(34);
    append_u16(hhea, glyph_count);
    return hhea;
}

Bytes make_limits(const Limits& limits, std::size_t glyph_count) {
    Bytes maxp;
    append_u32(maxp, 0x00010000);
    append_u16(maxp, glyph_count);
    append_u16(maxp, limits.points);
    append_u16(maxp, limits.contours);
    // The maxima for glyphs made of other glyphs stay zero, as draw() writes none.
    maxp.resize(14);
    append_u16(maxp, 1);  // no zone of points for instructions
    maxp.resize(24);
    append_u16(maxp, 2);  // room for the numbers of the program below
    maxp.resize(32);
    return maxp;
}

}  // namespace

// A glyph's number is its index in `glyphs`, and `char_map` has to go by the same numbers.
std::map<std::string_view, Bytes> make_true_type(const Metrics& metrics,
                                                 const std::vector<DrawnGlyph>& glyphs,
                                                 const std::vector<CharacterGlyph>& char_map) {
    Limits limits;
    std::map<std::string_view, Bytes> tables;
    int widest = 0;
    for (const DrawnGlyph& glyph : glyphs) {
        // The width is stored without a sign, so a negative one becomes 0.
        const int advance = std::max(whole_units(glyph.advance), 0);
        widest = std::max(widest, advance);
        const Bytes drawn = draw(glyph.outline, limits);
        // Must come before the outline is added, as it states where that begins. Outlines of 24, 0
        // and 32 bytes give 0, 24, 24 and, with the closing entry after the loop, 56; two equal
        // entries mark an empty glyph.
        append_u32(tables["loca"], tables["glyf"].size());
        append(tables["glyf"], drawn);
        append_u16(tables["hmtx"], as_u16(advance));
        append_u16(tables["hmtx"], Table(drawn).u16(2));  // where the outline begins
    }
    append_u32(tables["loca"], tables["glyf"].size());
    // Turns no outline's points, and has to be there: FreeType takes fonts without a program for
    // something to be improved, and bends small letters. (One of up to seven bytes counts as none.)
    tables["prep"] = {0xB8, 0x01, 0xFF, 0x85, 0xB0, 0x04, 0x8D, 0x18};
    tables["cmap"] = make_character_map(char_map);
    tables["head"] = make_head(metrics, limits.box);
    tables["hhea"] = make_line_metrics(metrics, widest, glyphs.size());
    tables["maxp"] = make_limits(limits, glyphs.size());
    return tables;
}

}  // namespace orvan::fonts
