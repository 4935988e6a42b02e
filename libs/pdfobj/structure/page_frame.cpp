#include "page_frame.h"

#include <algorithm>
#include <cmath>

#include "../page_tree.h"

namespace orvan::pdfobj {

namespace {

// From the frame's fractions to the page's coordinates. A side counts as a point at least, so that
// the way back exists.
Matrix to_page(const PageFrame& frame) {
    const auto& [left, bottom, right, top] = frame.box;
    const double width = std::max(std::abs(right - left), 1.0);
    const double height = std::max(std::abs(top - bottom), 1.0);
    switch (frame.quarter_turns) {
        case 1:
            return {0, height, width, 0, left, bottom};
        case 2:
            return {-width, 0, 0, height, right, bottom};
        case 3:
            return {0, -height, -width, 0, right, top};
        default:
            return {width, 0, 0, -height, left, top};
    }
}

}  // namespace

PageFrame displayed_visible_frame(QPDFObjectHandle page) {
    return {visible_box(page), quarter_turns(page)};
}

PageFrame displayed_media_frame(QPDFObjectHandle page) {
    return {media_box(page), quarter_turns(page)};
}

PageFrame media_frame(QPDFObjectHandle page) {
    return {media_box(page), 0};
}

NormRect pdf_rect_to_norm(const PageFrame& frame, const Rect& rect) {
    const Matrix m = to_page(frame);
    // Quarter turns only: each coordinate depends on one other.
    const auto to_frame = [&](double x, double y) -> Point {
        x -= m.e;
        y -= m.f;
        return m.a != 0 ? Point{x / m.a, y / m.d} : Point{y / m.b, x / m.c};
    };
    const Point a = to_frame(rect.left, rect.bottom);
    const Point b = to_frame(rect.right, rect.top);
    return {static_cast<float>(std::min(a.x, b.x)), static_cast<float>(std::min(a.y, b.y)),
            static_cast<float>(std::abs(a.x - b.x)), static_cast<float>(std::abs(a.y - b.y))};
}

Rect norm_rect_to_pdf(const PageFrame& frame, const NormRect& rect) {
    const double x = rect.x, y = rect.y;
    return to_page(frame).bounds({x, y, x + rect.width, y + rect.height});
}

QPDFObjectHandle rect_array_object(const Rect& rect) {
    QPDFObjectHandle array = QPDFObjectHandle::newArray();
    for (const double side : {rect.left, rect.bottom, rect.right, rect.top})
        array.appendItem(QPDFObjectHandle::newReal(pdf_real(static_cast<float>(side))));
    return array;
}

}  // namespace orvan::pdfobj
