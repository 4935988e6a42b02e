#include "page_content.h"

#include <algorithm>
#include <array>
#include <string>
#include <vector>

#include "base/unicode.h"
#include "pdfobj/structure/marked_content.h"

namespace orvan::pdf {

namespace {

// `top_index` is none for what lies inside a form.
void tally(FPDF_PAGEOBJECT object, std::optional<std::size_t> top_index, const TextPage& text,
           PageContentTally& found) {
    switch (FPDFPageObj_GetType(object)) {
        case FPDF_PAGEOBJ_TEXT:
            if (!has_text(object, text)) break;
            if (FPDFTextObj_GetTextRenderMode(object) == FPDF_TEXTRENDERMODE_INVISIBLE) {
                found.has_invisible_text = true;
            } else if (is_stamp(object)) {
                found.has_stamped_text = true;
            } else {
                found.has_visible_text = true;
            }
            break;
        case FPDF_PAGEOBJ_IMAGE:
            ++found.image_count;
            found.last_image = top_index;
            break;
        case FPDF_PAGEOBJ_FORM:
            if (!top_index) break;
            for (int i = 0; i < FPDFFormObj_CountObjects(object); ++i) {
                tally(FPDFFormObj_GetObject(object, static_cast<unsigned long>(i)), std::nullopt,
                      text, found);
            }
            break;
        default:
            break;
    }
}

}  // namespace

bool has_text(FPDF_PAGEOBJECT object, const TextPage& text) {
    const unsigned long size = FPDFTextObj_GetText(object, text.get(), nullptr, 0);  // in bytes
    std::vector<FPDF_WCHAR> units(size / sizeof(FPDF_WCHAR));
    if (units.empty()) return false;
    FPDFTextObj_GetText(object, text.get(), units.data(), size);
    return !is_all_white_space(
        repaired_utf8_from_utf16(std::u16string(units.begin(), units.end() - 1)));
}

std::string mark_name(FPDF_PAGEOBJECTMARK mark) {
    std::array<FPDF_WCHAR, 32> name{};
    unsigned long size = 0;  // in bytes
    FPDFPageObjMark_GetName(mark, name.data(), sizeof name, &size);
    const std::size_t length = std::min<std::size_t>(size / sizeof(FPDF_WCHAR), name.size());
    const std::string text(name.begin(), name.begin() + static_cast<std::ptrdiff_t>(length));
    return text.c_str();
}

bool has_mark(FPDF_PAGEOBJECT object, std::string_view tag) {
    for (int i = FPDFPageObj_CountMarks(object); i-- > 0;) {
        if (mark_name(FPDFPageObj_GetMark(object, static_cast<unsigned long>(i))) == tag.substr(1))
            return true;
    }
    return false;
}

bool is_stamp(FPDF_PAGEOBJECT object) {
    return has_mark(object, pdfobj::header_footer_mark) || has_mark(object, pdfobj::artifact_mark);
}

PageContentTally walk_page_objects(const Page& page) {
    const TextPage text(FPDFText_LoadPage(page.get()));
    PageContentTally found;
    for (int i = 0; i < FPDFPage_CountObjects(page.get()); ++i) {
        tally(FPDFPage_GetObject(page.get(), i), static_cast<std::size_t>(i), text, found);
    }
    return found;
}

PageContentClass classify_page_content(const PageContentTally& found) {
    if (found.has_visible_text || found.has_stamped_text) return PageContentClass::VisibleText;
    if (found.image_count == 0) return PageContentClass::Nothing;
    return found.has_invisible_text ? PageContentClass::ImagesWithInvisibleText
                                    : PageContentClass::Images;
}

}  // namespace orvan::pdf
