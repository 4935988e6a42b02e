#include "page_kind.h"

#include <unicode/uchar.h>

#include <algorithm>

#include "base/app_error.h"
#include "pdf/page_content.h"
#include "pdf/page_objects.h"
#include "pdf/text/letters/text_objects.h"

namespace orvan::redact {

namespace {

using namespace pdf;

// A stamp or a page number on a scan does not make it a text.
bool is_mostly_image(const Page& page) {
    constexpr double least_of_page = 0.6F;
    constexpr double most_of_image = 0.01F;
    const double page_area =
        double{FPDF_GetPageWidthF(page.get())} * FPDF_GetPageHeightF(page.get());
    const auto for_each_area = [&](const auto& visit) {
        for (int i = 0; i < FPDFPage_CountObjects(page.get()); ++i) {
            FPDF_PAGEOBJECT object = FPDFPage_GetObject(page.get(), i);
            const std::optional<Rect> bounds = page_object_quad_bounds(object);
            if (bounds) visit(object, FPDFPageObj_GetType(object), bounds->area());
        }
    };
    double largest_image = 0, text_area = 0;
    for_each_area([&](FPDF_PAGEOBJECT, int type, double area) {
        const bool is_image = type == FPDF_PAGEOBJ_IMAGE || type == FPDF_PAGEOBJ_FORM;
        if (is_image) largest_image = std::max(largest_image, area);
    });
    // Reading the text takes long, and most pages have no such image.
    if (page_area <= 0 || largest_image < least_of_page * page_area) return false;
    const TextPage text(FPDFText_LoadPage(page.get()));
    for_each_area([&](FPDF_PAGEOBJECT object, int type, double area) {
        if (type == FPDF_PAGEOBJ_TEXT && has_text(object, text) &&
            FPDFTextObj_GetTextRenderMode(object) != FPDF_TEXTRENDERMODE_INVISIBLE) {
            text_area += area;
        }
    });
    return text_area <= most_of_image * largest_image;
}

// Some fonts number their letters and do not say which is which, or give numbers that mean
// something in their own program only. A bullet or an arrow of that kind hides no word.
bool is_unreadable(const TextPage& text, int index) {
    constexpr unsigned line_end_hyphen = 2;
    const unsigned code = FPDFText_GetUnicode(text.get(), index);
    const bool is_private = code >= 0xE000 && code <= 0xF8FF;
    return is_private || (code < ' ' && code != line_end_hyphen) || code == 0xFFFD ||
           FPDFText_HasUnicodeMapError(text.get(), index) == 1;
}

// Whether some letters in a row can't be read, or one between others.
bool has_unreadable_words(const Page& page) {
    constexpr int shortest_word = 3;
    const TextPage text(FPDFText_LoadPage(page.get()));
    int in_a_row = 0;
    bool is_in_word = false;  // what was read last
    for (int i = 0; i < FPDFText_CountChars(text.get()); ++i) {
        const unsigned code = FPDFText_GetUnicode(text.get(), i);
        const bool is_blank = code == ' ' || code == '\r' || code == '\n' || code == '\t';
        if (is_blank) is_in_word = false;
        if (is_blank || FPDFText_IsGenerated(text.get(), i) != 0) continue;
        if (is_unreadable(text, i)) {
            if (++in_a_row == shortest_word) return true;
            continue;
        }
        const bool is_letter = u_isalpha(static_cast<UChar32>(code)) != 0;
        if (is_letter && is_in_word && in_a_row > 0) return true;
        is_in_word = is_letter;
        in_a_row = 0;
    }
    return false;
}

PageKind kind_of(const Page& page, const PageContentTally& found) {
    switch (classify_page_content(found)) {
        case PageContentClass::ImagesWithInvisibleText:
            return PageKind::InvisibleOcrOnly;
        case PageContentClass::Images:
            return PageKind::ImageOnly;
        case PageContentClass::Nothing:
            return PageKind::Empty;
        case PageContentClass::VisibleText:
            break;
    }
    if (is_mostly_image(page)) {
        return found.has_invisible_text ? PageKind::InvisibleOcrOnly : PageKind::ImageOnly;
    }
    return has_unreadable_words(page) ? PageKind::ImageOnly : PageKind::Searchable;
}

}  // namespace

const char* name_of(PageKind kind) {
    constexpr const char* names[] = {"searchable", "imageOnly", "invisibleOcrOnly", "empty"};
    return names[static_cast<std::size_t>(kind)];
}

PageNature page_nature(const PdfiumDocument& document, std::size_t index) {
    const Page page = document.load_page(index);
    if (!page) throw AppError("That page does not exist.");
    const PageContentTally found = walk_page_objects(page);
    return {kind_of(page, found), found.image_count > 0, has_said_texts(page)};
}

}  // namespace orvan::redact
