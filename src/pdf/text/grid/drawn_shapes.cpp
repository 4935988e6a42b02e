/*
 * Sorts what a page draws into rules, frames, pictures, filled areas and free drawings, and joins
 * pieces that belong together. Each path is cut into figures at its new starts; one slanted or
 * freely curved figure turns the whole path into a single drawing. Filled areas wait under their
 * colour until the reader is asked for its result, since those of one colour are joined to
 * grounds. The same joining mends rules drawn in pieces and gathers drawings into figures, each
 * time with another test of what belongs together.
 */
#include "drawn_shapes.h"

#include <algorithm>
#include <cmath>
#include <iterator>
#include <map>
#include <optional>
#include <tuple>

#include "pdf/page_objects.h"
#include "pdf/text/letters/text_style.h"
#include "pdf/text/page_model.h"

namespace orvan::pdf {

namespace {

// Beyond this a path is a drawing, and no table.
constexpr int most_segments = 2000;

bool is_rule(const Rect& place) {
    return std::max(place.width(), place.height()) >= shortest_rule &&
           std::min(place.width(), place.height()) <= thickest_rule;
}

// Whether two areas that touch make a larger one.
bool are_one_ground(const Rect& a, const Rect& b) {
    // A negative width or height here measures a gap, so areas up to the thickness of a rule apart
    // still count as touching.
    const Rect shared = a.intersected(b);
    const Rect both = united(a, b);
    constexpr double slack = 2 * thickest_rule;
    // The two must line up where they meet. Areas of 100 by 20, one on top of the other, make 100
    // by 40, no wider than either, and are one. If the upper is only 60 wide, the whole is 40
    // wider than that and 20 higher than each, and they stay apart unless the slack covers it.
    return std::min(shared.width(), shared.height()) >= -thickest_rule &&
           (both.width() <= std::min(a.width(), b.width()) + slack ||
            both.height() <= std::min(a.height(), b.height()) + slack);
}

class ShapeReader {
  public:
    void read(FPDF_PAGEOBJECT object, const Matrix& to_page) {
        const int type = FPDFPageObj_GetType(object);
        if (type == FPDF_PAGEOBJ_PATH) return read_path(object, to_page);
        if (type != FPDF_PAGEOBJ_IMAGE) return;
        if (const auto place = page_object_quad_bounds(object))
            add(is_rule(*place) ? shapes_.rules : shapes_.pictures, to_page.bounds(*place));
    }

    // To be called once, after the last object: grounds can be joined only when all areas of a
    // colour are known, and the shapes are moved out.
    DrawnShapes take() {
        for (const auto& [color, areas] : areas_) {
            std::ranges::copy(areas, std::back_inserter(shapes_.areas));
            std::ranges::copy(joined_areas(areas, are_one_ground),
                              std::back_inserter(shapes_.grounds));
        }
        return std::move(shapes_);
    }

  private:
    static void add(std::vector<Rect>& places, const Rect& place) {
        if (std::isfinite(place.left + place.bottom + place.right + place.top))
            places.push_back(place);
    }

    // A whole table may be drawn as one path, of lines one by one or of frames.
    void read_path(FPDF_PAGEOBJECT path, const Matrix& to_page) {
        const std::optional<Rect> bounds = page_object_quad_bounds(path);
        if (!bounds) return;
        if (is_rule(*bounds)) return add(shapes_.rules, to_page.bounds(*bounds));
        const int count = FPDFPath_CountSegments(path);
        int fill = 0;
        FPDF_BOOL is_stroked = 0;
        const std::optional<Matrix> matrix = page_object_matrix(path);
        if (count < 2 || count > most_segments || !matrix ||
            !FPDFPath_GetDrawMode(path, &fill, &is_stroked))
            return;
        const Matrix to_there = matrix->then(to_page);
        DrawnShapes parts;
        std::vector<Rect> areas;
        Figure figure;
        for (int i = 0; i <= count; ++i) {
            constexpr int curve = 1, begin = 2;
            FPDF_PATHSEGMENT segment = FPDFPath_GetPathSegment(path, i);
            const int type = segment ? FPDFPathSegment_GetType(segment) : begin;
            if (type == begin) {
                // A stroked box is a frame even when it is filled too, and then adds no area. On
                // failure the rules and frames found so far are dropped, and the bounds stand for
                // the whole path.
                if (!add_figure(figure, is_stroked ? parts.frames : areas, is_stroked, parts))
                    return add(shapes_.drawings, to_page.bounds(*bounds));
                figure = {};
            }
            float x = 0, y = 0;
            if (!segment) break;
            if (!FPDFPathSegment_GetPoint(segment, &x, &y)) return;
            figure.points.push_back(to_there.apply({x, y}));
            // PDFium gives a curve as three points, two of them control points, and all are kept.
            figure.has_curves |= type == curve;
        }
        // Some programs fill the whole page to paint a cell, and let only that be seen.
        if (fill != 0) add_grounds(path, areas, to_page.bounds(page_object_seen_part(path)));
        // A border may be what lies between two areas.
        for (std::size_t i = 1; i < areas.size(); ++i) {
            // Areas from (0, 0) to (100, 50) and from (1, 1) to (99, 49) give 98 by 48 here and
            // 100 by 50 below: a border of 1 on each side. Only neighbours in the path are
            // compared.
            const Rect inner = areas[i - 1].intersected(areas[i]);
            const Rect outer = united(areas[i - 1], areas[i]);
            if (outer.width() - inner.width() < 2 * thickest_rule &&
                outer.height() - inner.height() < 2 * thickest_rule)
                parts.frames.push_back(areas[i]);
        }
        for (const Rect& rule : parts.rules)
            add(shapes_.rules, rule);
        for (const Rect& frame : parts.frames)
            add(shapes_.frames, frame);
    }

    void add_grounds(FPDF_PAGEOBJECT path, const std::vector<Rect>& areas, const Rect& seen) {
        constexpr int paper = 250;  // from here on nobody sees it
        const std::optional<RgbaColor> color = read_fill_color(path);
        // The lowest channel decides: (252, 251, 250) passes for paper, while (255, 255, 200) is
        // kept.
        if (!color || color->a == 0 || std::min({color->r, color->g, color->b}) >= paper) return;
        std::vector<Rect>& own = areas_[{color->r, color->g, color->b}];
        for (const Rect& area : areas) {
            if (!area.intersected(seen).empty()) own.push_back(area.intersected(seen));
        }
    }

    struct Figure {
        std::vector<Point> points;
        bool has_curves = false;
    };

    // `boxes` takes the rectangles, also those with round corners. False for what is neither
    // upright nor level: then the path draws something else.
    static bool add_figure(const Figure& figure, std::vector<Rect>& boxes, bool is_stroked,
                           DrawnShapes& parts) {
        constexpr double straight = 0.1;  // points
        const std::vector<Point>& line = figure.points;
        // The first start in a path comes with an empty figure, which must not fail the path.
        if (line.size() < 2) return true;
        Rect around{line[0].x, line[0].y, line[0].x, line[0].y};
        for (const Point& point : line)
            around = united(around, {point.x, point.y, point.x, point.y});
        // What leads round a corner lies on the sides as well, or comes very near to them.
        const double round = 0.075 * std::min(around.width(), around.height());
        // In a box of 200 by 40 the limit is 3: a point 1 below the upper edge passes, one in the
        // middle does not.
        const auto is_on_side = [&](const Point& point) {
            return std::min({point.x - around.left, around.right - point.x, point.y - around.bottom,
                             around.top - point.y}) < round;
        };
        if (figure.has_curves && !std::ranges::all_of(line, is_on_side)) return false;
        // Figures with curves skip this, since the steps round a corner are slanted.
        for (std::size_t i = 1; i < line.size() && !figure.has_curves; ++i) {
            if (std::abs(line[i].x - line[i - 1].x) > straight &&
                std::abs(line[i].y - line[i - 1].y) > straight)
                return false;
        }
        const bool is_box = figure.has_curves || line.size() == 4 || line.size() == 5;
        if (is_box && is_rule(around)) {
            parts.rules.push_back(around);
        } else if (is_box) {
            // A box that is too small is left out, but does not make the path a drawing.
            if (std::min(around.width(), around.height()) >= shortest_rule) boxes.push_back(around);
        } else if (is_stroked) {
            for (std::size_t i = 1; i < line.size(); ++i) {
                const Rect rule =
                    Rect{line[i - 1].x, line[i - 1].y, line[i].x, line[i].y}.normalised();
                if (is_rule(rule)) parts.rules.push_back(rule);
            }
        }
        return true;
    }

    DrawnShapes shapes_;
    std::map<std::tuple<int, int, int>, std::vector<Rect>> areas_;  // by their colour
};

}  // namespace

DrawnShapes DrawnShapes::turned(const Matrix& turn) const {
    DrawnShapes shapes = *this;
    for (std::vector<Rect>* places : {&shapes.rules, &shapes.frames, &shapes.pictures,
                                      &shapes.areas, &shapes.grounds, &shapes.drawings}) {
        for (Rect& place : *places)
            place = turn.bounds(place);
    }
    return shapes;
}

DrawnShapes read_drawn_shapes(const Page& page) {
    ShapeReader reader;
    const PageObjects all = read_page_objects(page);
    for (const DrawnObject& object : all.objects)
        reader.read(object.handle, all.to_page(object));
    return reader.take();
}

std::vector<Rect> joined_areas(const std::vector<Rect>& places,
                               const std::function<bool(const Rect&, const Rect&)>& are_one) {
    // Each place is compared with those joined so far, so the limit bounds the work too. Callers
    // then get an empty list, not the places unjoined.
    constexpr std::size_t most = 3000;  // beyond this the whole page is one drawing
    if (places.size() > most) return {};
    std::vector<Rect> joined;
    for (Rect place : places) {
        // It may join several that were told apart so far.
        for (std::size_t i = 0; i < joined.size();) {
            if (are_one(joined[i], place)) {
                place = united(place, joined[i]);
                joined.erase(joined.begin() + static_cast<std::ptrdiff_t>(i));
                // The box round two places that form an L also covers the corner between them,
                // where one already passed may lie, so the search starts anew. It ends, as each
                // join shortens the list.
                i = 0;
            } else {
                ++i;
            }
        }
        joined.push_back(place);
    }
    return joined;
}

std::vector<Rect> joined_areas(const std::vector<Rect>& places, double gap) {
    return joined_areas(places, [gap](const Rect& a, const Rect& b) {
        // With a gap of 20, a box that ends at 100 is joined to one beside it that begins at 115,
        // but not to one that begins at 120.
        const Rect shared = a.intersected(b);
        return shared.width() > -gap && shared.height() > -gap;
    });
}

std::vector<Rect> DrawnShapes::whole_rules() const {
    // Pieces from 10 to 60 and from 60 to 110 at one height become one rule. An upright rule that
    // is higher than the limit on thickness is joined to nothing.
    return joined_areas(rules, [](const Rect& a, const Rect& b) {
        return united(a, b).height() <= thickest_rule && a.left <= b.right && b.left <= a.right;
    });
}

std::vector<Rect> find_figures(const DrawnShapes& shapes) {
    constexpr double gap = 20;
    constexpr double least_side = 50;  // smaller ones are signs, logos and the like
    // Joined before the size is judged: two drawings of 30 by 60, side by side and 10 apart, make
    // 70 by 60 and stay, though each alone would be dropped.
    std::vector<Rect> figures = joined_areas(shapes.drawings, gap);
    std::erase_if(figures, [](const Rect& figure) {
        return std::min(figure.width(), figure.height()) < least_side;
    });
    return figures;
}

}  // namespace orvan::pdf
