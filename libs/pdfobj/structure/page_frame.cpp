/*
 * Converts rectangles between a page's own coordinates and fractions of its displayed frame, and
 * builds PDF operators and arrays from such values. Both directions go through from_fractions(),
 * so they can't drift apart: norm_rect_to_pdf() applies that matrix and pdf_rect_to_norm() undoes
 * it. Fractions count down from the upper left corner as displayed, points up from the lower left.
 */
#include "page_frame.h"

#include <algorithm>
#include <cmath>

#include "../page_tree.h"
#include "base/numbers.h"

namespace orvan::pdfobj {

namespace {

// A side counts as a point at least, so that the way back exists.
Matrix from_fractions(const PageFrame& frame) {
    // Fractions are scaled to points and y is flipped before the turn. For an unturned box from 0
    // 0 to 600 800, (0.1, 0.9) becomes (60, 80).
    return Matrix{std::max(frame.width(), 1.0),   0, 0,
                  -std::max(frame.height(), 1.0), 0, frame.height()}
        .then(frame.to_page());
}

}  // namespace

Matrix PageFrame::to_page() const {
    switch (quarter_turns) {
        case 1:
            // For a 600 by 800 box at the origin, displayed (0, 0) is the page's (600, 0), its
            // lower right corner.
            return {0, 1, -1, 0, box.right, box.bottom};
        case 2:
            return {-1, 0, 0, -1, box.right, box.top};
        case 3:
            return {0, -1, 1, 0, box.left, box.top};
        default:
            return {1, 0, 0, 1, box.left, box.bottom};
    }
}

PageFrame displayed_visible_frame(const Glance& page) {
    return {visible_box(page), quarter_turns(page)};
}

PageFrame displayed_media_frame(const Glance& page) {
    return {media_box(page), quarter_turns(page)};
}

PageFrame media_frame(const Glance& page) {
    return {media_box(page), 0};
}

NormRect pdf_rect_to_norm(const PageFrame& frame, const Rect& rect) {
    const Matrix m = from_fractions(frame);
    // Quarter turns only: each coordinate depends on one other.
    const auto to_frame = [&](double x, double y) -> Point {
        x -= m.e;
        y -= m.f;
        // After one or three quarter turns a and d are 0, and the page's y gives the fraction
        // across.
        return m.a != 0 ? Point{x / m.a, y / m.d} : Point{y / m.b, x / m.c};
    };
    const Point a = to_frame(rect.left, rect.bottom);
    const Point b = to_frame(rect.right, rect.top);
    return {static_cast<float>(std::min(a.x, b.x)), static_cast<float>(std::min(a.y, b.y)),
            static_cast<float>(std::abs(a.x - b.x)), static_cast<float>(std::abs(a.y - b.y))};
}

Rect norm_rect_to_pdf(const PageFrame& frame, const NormRect& rect) {
    const double x = rect.x, y = rect.y;
    return from_fractions(frame).bounds({x, y, x + rect.width, y + rect.height});
}

std::string upright_operation(const PageFrame& frame) {
    if (frame.quarter_turns == 0) return {};
    const Matrix m = frame.to_page();
    std::string text;
    // These are only 0, 1 or -1, so the cast to int loses nothing.
    for (const double part : {m.a, m.b, m.c, m.d})
        text += std::to_string(static_cast<int>(part)) + ' ';
    for (const double shift : {m.e, m.f}) {
        if (shift == 0) {
            text += "0 ";
            continue;
        }
        append_fixed(text, shift, 3);
        text += ' ';
    }
    return text + "cm ";
}

QPDFObjectHandle number_array(const std::vector<double>& numbers) {
    QPDFObjectHandle array = QPDFObjectHandle::newArray();
    for (const double number : numbers)
        array.appendItem(QPDFObjectHandle::newReal(pdf_real(number)));
    return array;
}

QPDFObjectHandle rect_array_object(const Rect& rect) {
    QPDFObjectHandle array = QPDFObjectHandle::newArray();
    for (const double side : {rect.left, rect.bottom, rect.right, rect.top})
        array.appendItem(QPDFObjectHandle::newReal(pdf_real(static_cast<float>(side))));
    return array;
}

}  // namespace orvan::pdfobj
