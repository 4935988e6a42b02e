#include "page_objects.h"

#include <algorithm>

namespace orvan::pdf {

std::optional<Rect> page_object_quad_bounds(FPDF_PAGEOBJECT object) {
    const int type = FPDFPageObj_GetType(object);
    if (type == FPDF_PAGEOBJ_TEXT || type == FPDF_PAGEOBJ_IMAGE) {
        FS_QUADPOINTSF quad;
        if (!FPDFPageObj_GetRotatedBounds(object, &quad)) return std::nullopt;
        const auto [left, right] = std::minmax({quad.x1, quad.x2, quad.x3, quad.x4});
        const auto [bottom, top] = std::minmax({quad.y1, quad.y2, quad.y3, quad.y4});
        return Rect{left, bottom, right, top};
    }
    float left = 0, bottom = 0, right = 0, top = 0;
    if (!FPDFPageObj_GetBounds(object, &left, &bottom, &right, &top)) return std::nullopt;
    return Rect{left, bottom, right, top}.normalised();
}

std::optional<Matrix> page_object_matrix(FPDF_PAGEOBJECT object) {
    FS_MATRIX m;
    if (!FPDFPageObj_GetMatrix(object, &m)) return std::nullopt;
    return Matrix{m.a, m.b, m.c, m.d, m.e, m.f};
}

}  // namespace orvan::pdf
