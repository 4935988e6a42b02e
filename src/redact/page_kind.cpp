#include "page_kind.h"

#include <algorithm>

#include "base/app_error.h"
#include "pdf/page_content.h"
#include "pdf/page_objects.h"

namespace orvan::redact {

namespace {

using namespace pdf;

// A stamp or a page number on a scan does not make it a text.
bool is_mostly_image(const Page& page) {
    constexpr double least_of_page = 0.6F;
    constexpr double most_of_image = 0.01F;
    const double page_area =
        double{FPDF_GetPageWidthF(page.get())} * FPDF_GetPageHeightF(page.get());
    const TextPage text(FPDFText_LoadPage(page.get()));
    double largest_image = 0, text_area = 0;
    for (int i = 0; i < FPDFPage_CountObjects(page.get()); ++i) {
        FPDF_PAGEOBJECT object = FPDFPage_GetObject(page.get(), i);
        const int type = FPDFPageObj_GetType(object);
        const std::optional<Rect> bounds = page_object_quad_bounds(object);
        if (!bounds) continue;
        const double area = (bounds->right - bounds->left) * (bounds->top - bounds->bottom);
        if (type == FPDF_PAGEOBJ_IMAGE || type == FPDF_PAGEOBJ_FORM) {
            largest_image = std::max(largest_image, area);
        } else if (type == FPDF_PAGEOBJ_TEXT && has_text(object, text) &&
                   FPDFTextObj_GetTextRenderMode(object) != FPDF_TEXTRENDERMODE_INVISIBLE) {
            text_area += area;
        }
    }
    return page_area > 0 && largest_image >= least_of_page * page_area &&
           text_area <= most_of_image * largest_image;
}

}  // namespace

const char* name_of(PageKind kind) {
    constexpr const char* names[] = {"searchable", "imageOnly", "invisibleOcrOnly", "empty"};
    return names[static_cast<std::size_t>(kind)];
}

PageKind page_kind(const PdfiumDocument& document, std::size_t index) {
    const Page page = document.load_page(index);
    if (!page) throw AppError("That page does not exist.");
    switch (classify_page_content(walk_page_objects(page))) {
        case PageContentClass::ImagesWithInvisibleText:
            return PageKind::InvisibleOcrOnly;
        case PageContentClass::Images:
            return PageKind::ImageOnly;
        case PageContentClass::Nothing:
            return PageKind::Empty;
        case PageContentClass::VisibleText:
            break;
    }
    return is_mostly_image(page) ? PageKind::ImageOnly : PageKind::Searchable;
}

}  // namespace orvan::redact
