/*
 * Goes through the objects of a page and sorts their places into rules, frames and pictures, in
 * the page's coordinates. A path that is thin as a whole is a rule at once; any other is cut into
 * lines at each new start, and these are judged one by one. What a path yields is held back until
 * its last line has passed, so a curve or a slanted line anywhere in it leaves nothing of it. The
 * reader gathers over all objects, and its result is taken once at the end.
 */
#include "drawn_shapes.h"

#include <algorithm>
#include <cmath>
#include <optional>

#include "pdf/page_objects.h"

namespace orvan::pdf {

namespace {

// Beyond this a path is a drawing, and no table.
constexpr int most_segments = 2000;

bool is_rule(const Rect& place) {
    return std::max(place.width(), place.height()) >= shortest_rule &&
           std::min(place.width(), place.height()) <= thickest_rule;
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

    DrawnShapes take() { return std::move(shapes_); }

  private:
    // One infinite or undefined side makes the whole sum so, and a single test keeps such places
    // out.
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
        // A failed count is covered as well, since PDFium gives it as -1.
        if (count < 2 || count > most_segments || !matrix ||
            !FPDFPath_GetDrawMode(path, &fill, &is_stroked))
            return;
        const Matrix to_there = matrix->then(to_page);
        DrawnShapes parts;
        std::vector<Point> line;
        // Runs one step past the last segment: the missing one counts as a new start, so that the
        // last line is judged like those before it, and then the loop ends.
        for (int i = 0; i <= count; ++i) {
            constexpr int curve = 1, begin = 2;
            FPDF_PATHSEGMENT segment = i < count ? FPDFPath_GetPathSegment(path, i) : nullptr;
            const int type = segment ? FPDFPathSegment_GetType(segment) : begin;
            if (type == begin) {
                if (!add_line(line, is_stroked != 0, parts)) return;
                line.clear();
            }
            float x = 0, y = 0;
            if (!segment) break;
            if (type == curve || !FPDFPathSegment_GetPoint(segment, &x, &y)) return;
            line.push_back(to_there.apply({x, y}));
        }
        for (const Rect& rule : parts.rules)
            add(shapes_.rules, rule);
        for (const Rect& frame : parts.frames)
            add(shapes_.frames, frame);
    }

    // False for what is neither upright nor level: then the path draws something else.
    static bool add_line(const std::vector<Point>& line, bool is_stroked, DrawnShapes& parts) {
        constexpr double straight = 0.1;  // points
        for (std::size_t i = 1; i < line.size(); ++i) {
            if (std::abs(line[i].x - line[i - 1].x) > straight &&
                std::abs(line[i].y - line[i - 1].y) > straight)
                return false;
        }
        if (line.size() < 2) return true;
        const bool is_frame = line.size() == 4 || line.size() == 5;
        // The third point is the corner opposite the first: (10, 10) and (110, 40) give a box of
        // 100 by 30. The remainder keeps the index in range for a line of two points.
        const Rect around =
            Rect{line[0].x, line[0].y, line[2 % line.size()].x, line[2 % line.size()].y}
                .normalised();
        if (is_frame && is_rule(around)) {
            parts.rules.push_back(around);
        } else if (is_frame && is_stroked) {
            if (std::min(around.width(), around.height()) >= shortest_rule)
                parts.frames.push_back(around);
        } else if (is_stroked) {
            // Each step is judged by itself, so that a short one drops out and the long ones
            // beside it remain.
            for (std::size_t i = 1; i < line.size(); ++i) {
                const Rect rule =
                    Rect{line[i - 1].x, line[i - 1].y, line[i].x, line[i].y}.normalised();
                if (is_rule(rule)) parts.rules.push_back(rule);
            }
        }
        return true;
    }

    DrawnShapes shapes_;
};

}  // namespace

// A list that is left out of the loop would keep its places from before the turn.
DrawnShapes DrawnShapes::turned(const Matrix& turn) const {
    DrawnShapes shapes = *this;
    for (std::vector<Rect>* places : {&shapes.rules, &shapes.frames, &shapes.pictures}) {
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

}  // namespace orvan::pdf
