#include "page_objects.h"

#include <algorithm>

#include "base/unicode.h"

namespace orvan::pdf {

PageObject new_text_object(FPDF_DOCUMENT document, FPDF_FONT font, float font_size,
                           const std::string& text) {
    PageObject object(FPDFPageObj_CreateTextObj(document, font, font_size));
    if (!object) return nullptr;
    // PDFium refuses the empty text.
    const std::u16string units = utf16_from_utf8(text.empty() ? " " : repaired_utf8(text));
    const auto* words = reinterpret_cast<FPDF_WIDESTRING>(units.c_str());
    if (!FPDFText_SetText(object.get(), words)) return nullptr;
    return object;
}

FPDF_PAGEOBJECT insert_page_object(const Page& page, PageObject object) {
    FPDFPage_InsertObject(page.get(), object.get());
    return object.release();
}

FPDF_PAGEOBJECT new_text_object_at(FPDF_DOCUMENT document, const Page& page, FPDF_FONT font,
                                   float font_size, const std::string& text, Point origin) {
    PageObject object = new_text_object(document, font, font_size, text);
    if (!object) return nullptr;
    FPDFPageObj_Transform(object.get(), 1, 0, 0, 1, origin.x, origin.y);
    return insert_page_object(page, std::move(object));
}

PageObject page_object_at(const Page& page, std::size_t index) {
    if (index >= static_cast<std::size_t>(std::max(FPDFPage_CountObjects(page.get()), 0))) {
        return nullptr;
    }
    const FPDF_PAGEOBJECT object = FPDFPage_GetObject(page.get(), static_cast<int>(index));
    if (object == nullptr || !FPDFPage_RemoveObject(page.get(), object)) return nullptr;
    return PageObject(object);
}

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

bool regenerate_page_content(const Page& page) {
    return FPDFPage_GenerateContent(page.get()) != 0;
}

}  // namespace orvan::pdf
