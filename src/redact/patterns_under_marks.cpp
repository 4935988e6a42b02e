/*
 * Tells which shadings can hold a picture, and where the cell of a tiling pattern lies below
 * marks. marks_in_pattern takes painted areas and marks back through the inverse of the pattern's
 * matrix, counts the copies of the cell they meet, and returns the marks moved onto the copy that
 * stays in place. The copies share one cell, so it returns none where more of them are seen than
 * hidden.
 */
#include "patterns_under_marks.h"

#include <cmath>

#include "pdfobj/page_painting.h"
#include "pdfobj/page_tree.h"
#include "pdfobj/structure/dictionary_parts.h"

namespace orvan::redact {

namespace {

constexpr Rect everywhere{-1e6, -1e6, 1e6, 1e6};

// A row or column of copies, counted from the one that is not moved.
struct Copies {
    double first = 0, last = -1;
    double count() const { return std::max(0.0, last - first + 1); }
};

Copies copies_over(double begin, double end, double low, double high, double step) {
    // Leaves out copies that only touch the edge: over 0 to 20, a cell from 0 to 10 with a step of
    // 10 gives the copies 0 to 1, not -1 to 2.
    constexpr double touching = 1e-3;
    return {std::ceil((low - end) / step + touching), std::floor((high - begin) / step - touching)};
}

double step_of(QPDFObjectHandle pattern, const char* key, double size) {
    const double step = std::abs(pdfobj::number_of(pattern.getKey(key)).value_or(0));
    // copies_over divides by the step, so it can't be zero; the caller has turned down empty cells
    // before.
    return step > 0 ? step : size;
}

}  // namespace

std::optional<Rect> picture_in(QPDFObjectHandle shading) {
    if (shading.isStream()) {
        QPDFObjectHandle decode = shading.getDict().getKey("/Decode");
        if (!decode.isArray() || decode.getArrayNItems() < 4) return everywhere;
        double sides[4];
        for (int i = 0; i < 4; ++i)
            sides[i] = pdfobj::number_of(decode.getArrayItem(i)).value_or(0);
        // /Decode lists both ends of x first, then both of y.
        return Rect{sides[0], sides[2], sides[1], sides[3]}.normalised();
    }
    if (!shading.isDictionary()) return std::nullopt;
    // A function of two places can be a list of samples.
    const bool is_list =
        pdfobj::number_of(shading.getKey("/ShadingType")) == 1 &&
        shading.getKey("/Function").isStream() &&
        pdfobj::number_of(shading.getKey("/Function").getDict().getKey("/FunctionType")) == 0;
    return is_list ? std::optional(everywhere) : std::nullopt;
}

Boxes marks_in_pattern(QPDFObjectHandle pattern, const Matrix& matrix, const Boxes& painted,
                       const Boxes& marks) {
    const std::optional<Rect> box = pdfobj::read_rect(pattern.getKey("/BBox"));
    const std::optional<Matrix> to_pattern = pdfobj::inverse_of(matrix);
    if (!box || !to_pattern) return {};
    const Rect cell = box->normalised();
    if (cell.empty()) return {};
    const double x_step = step_of(pattern, "/XStep", cell.width());
    const double y_step = step_of(pattern, "/YStep", cell.height());
    Boxes met;
    double seen = 0, hidden = 0;
    constexpr double most = 1000;  // more are a texture
    for (const Rect& area : painted) {
        const Rect part = to_pattern->bounds(area);
        seen += copies_over(cell.left, cell.right, part.left, part.right, x_step).count() *
                copies_over(cell.bottom, cell.top, part.bottom, part.top, y_step).count();
        for (const Rect& mark : marks) {
            const Rect shared = mark.intersected(area);
            if (shared.empty()) continue;
            const Rect under = to_pattern->bounds(shared);
            const Copies across =
                copies_over(cell.left, cell.right, under.left, under.right, x_step);
            const Copies up = copies_over(cell.bottom, cell.top, under.bottom, under.top, y_step);
            hidden += across.count() * up.count();
            // Put this way round it stops at a NaN too, and it bounds the loops below.
            if (!(hidden < most)) return {};
            for (double i = across.first; i <= across.last; ++i) {
                for (double j = up.first; j <= up.last; ++j) {
                    // Only the way from copy to copy counts, so the shift of the matrix is left
                    // out: with a = 2, b = c = 0 and a step of 10, copy 3 lies 60 to the right.
                    const double x = i * x_step * matrix.a + j * y_step * matrix.c;
                    const double y = i * x_step * matrix.b + j * y_step * matrix.d;
                    met.push_back({mark.left - x, mark.bottom - y, mark.right - x, mark.top - y});
                }
            }
        }
    }
    return seen > hidden ? Boxes() : met;
}

}  // namespace orvan::redact
