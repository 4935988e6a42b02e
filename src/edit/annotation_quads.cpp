/*
 * Converts between an annotation's /QuadPoints, eight numbers for each quadrilateral, and upright
 * rectangles.
 */
#include "annotation_quads.h"

#include <algorithm>
#include <array>

#include "base/numbers.h"
#include "pdf/text/paragraphs.h"
#include "pdfobj/structure/page_frame.h"

namespace orvan::edit {

std::vector<Rect> quads_of(QPDFObjectHandle annotation) {
    QPDFObjectHandle points = annotation.getKey("/QuadPoints");
    std::vector<Rect> quads;
    if (!points.isArray()) return quads;
    // An incomplete group at the end is left out: 17 numbers give two rectangles.
    for (int i = 0; i + 7 < points.getArrayNItems(); i += 8) {
        std::array<double, 8> numbers{};
        for (int k = 0; k < 8; ++k) {
            const std::optional<double> number = pdfobj::number_of(points.getArrayItem(i + k));
            // One entry that is not a number discards the whole list, not just its own
            // quadrilateral.
            if (!number) return {};
            numbers[static_cast<std::size_t>(k)] = *number;
        }
        // Smallest and largest are taken, so the corners may come in any order.
        const auto [left, right] = std::minmax({numbers[0], numbers[2], numbers[4], numbers[6]});
        const auto [bottom, top] = std::minmax({numbers[1], numbers[3], numbers[5], numbers[7]});
        quads.push_back({left, bottom, right, top});
    }
    return quads;
}

void set_area(QPDFObjectHandle annotation, const std::vector<Rect>& quads, bool with_quads) {
    // There has to be at least one rectangle: at() throws on an empty list.
    Rect around = quads.at(0);
    QPDFObjectHandle points = QPDFObjectHandle::newArray();
    for (const Rect& quad : quads) {
        around = pdf::united(around, quad);
        // The corners go out as upper left, upper right, lower left, lower right.
        for (const double number : {quad.left, quad.top, quad.right, quad.top, quad.left,
                                    quad.bottom, quad.right, quad.bottom})
            points.appendItem(QPDFObjectHandle::newReal(pdf_real(number)));
    }
    annotation.replaceKey("/Rect", pdfobj::rect_array_object(around));
    if (with_quads) annotation.replaceKey("/QuadPoints", points);
}

}  // namespace orvan::edit
