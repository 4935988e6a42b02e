#include "drawn_shapes.h"

#include <algorithm>
#include <optional>

#include "pdf/page_objects.h"

namespace orvan::pdf {

namespace {

std::optional<Rect> read_frame(FPDF_PAGEOBJECT path) {
    int fill = 0;
    FPDF_BOOL is_stroked = 0;
    const int count = FPDFPath_CountSegments(path);
    if (count < 4 || count > 5 || !FPDFPath_GetDrawMode(path, &fill, &is_stroked) || !is_stroked)
        return std::nullopt;
    const std::optional<Matrix> matrix = page_object_matrix(path);
    if (!matrix || matrix->b != 0 || matrix->c != 0) return std::nullopt;
    constexpr int curve = 1;
    std::vector<Point> corners;
    for (int i = 0; i < count; ++i) {
        FPDF_PATHSEGMENT segment = FPDFPath_GetPathSegment(path, i);
        float x = 0, y = 0;
        if (FPDFPathSegment_GetType(segment) == curve || !FPDFPathSegment_GetPoint(segment, &x, &y))
            return std::nullopt;
        corners.push_back({x, y});
        if (i == 0) continue;
        const Point& last = corners[corners.size() - 2];
        if (last.x != x && last.y != y) return std::nullopt;
    }
    const Point a = matrix->apply(corners[0]);
    const Point b = matrix->apply(corners[2]);
    return Rect{a.x, a.y, b.x, b.y}.normalised();
}

}  // namespace

DrawnShapes DrawnShapes::turned(const Matrix& turn) const {
    DrawnShapes shapes = *this;
    for (std::vector<Rect>* places : {&shapes.rules, &shapes.frames, &shapes.pictures}) {
        for (Rect& place : *places)
            place = turn.bounds(place);
    }
    return shapes;
}

DrawnShapes read_drawn_shapes(const Page& page) {
    DrawnShapes shapes;
    const int count = FPDFPage_CountObjects(page.get());
    for (int i = 0; i < count; ++i) {
        FPDF_PAGEOBJECT object = FPDFPage_GetObject(page.get(), i);
        const int type = FPDFPageObj_GetType(object);
        if (type != FPDF_PAGEOBJ_PATH && type != FPDF_PAGEOBJ_IMAGE) continue;
        const std::optional<Rect> bounds = page_object_quad_bounds(object);
        if (!bounds) continue;
        const double length = std::max(bounds->width(), bounds->height());
        const double thickness = std::min(bounds->width(), bounds->height());
        if (length >= shortest_rule && thickness <= thickest_rule) {
            shapes.rules.push_back(*bounds);
        } else if (type == FPDF_PAGEOBJ_IMAGE) {
            shapes.pictures.push_back(*bounds);
        } else if (const auto frame = read_frame(object)) {
            if (std::min(frame->width(), frame->height()) >= shortest_rule)
                shapes.frames.push_back(*frame);
        }
    }
    return shapes;
}

}  // namespace orvan::pdf
