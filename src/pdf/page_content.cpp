/*
 * Sorts what a page paints into pictures and visible, stamped or invisible text, and derives the
 * class of the page from that. The letters are read first, to learn which text objects hold more
 * than white space; the walk through the objects then looks them up there. The marks around a text
 * decide whether it counts as a stamp. A tally is complete as soon as it is constructed.
 */
#include "page_content.h"

#include <unicode/uchar.h>

#include <algorithm>
#include <array>
#include <cmath>
#include <string>
#include <unordered_set>

#include "page_objects.h"
#include "pdfobj/structure/marked_content.h"

namespace orvan::pdf {

namespace {

class Tally {
  public:
    explicit Tally(const Page& page) {
        // One walk through the letters: whoever asks for the text of an object reads all of them.
        const TextPage text(FPDFText_LoadPage(page.get()));
        for (int i = FPDFText_CountChars(text.get()); i-- > 0;) {
            const char32_t letter = FPDFText_GetUnicode(text.get(), i);
            if (letter != 0 && !u_isUWhiteSpace(static_cast<UChar32>(letter)))
                written_.insert(FPDFText_GetTextObject(text.get(), i));
        }
        found_.page_area = double{FPDF_GetPageWidthF(page.get())} * FPDF_GetPageHeightF(page.get());
        for (int i = 0; i < FPDFPage_CountObjects(page.get()); ++i)
            add(FPDFPage_GetObject(page.get(), i), static_cast<std::size_t>(i), 1);
    }

    const PageContentTally& found() const { return found_; }

  private:
    // `top_index` is none for what lies inside a form, which is drawn `scale` times as large.
    void add(FPDF_PAGEOBJECT object, std::optional<std::size_t> top_index, double scale) {
        const int type = FPDFPageObj_GetType(object);
        // Only a form of the page itself is opened. What lies in it gets no `top_index`, so a form
        // in there fails this test and is dropped below, being neither an image nor written text.
        if (type == FPDF_PAGEOBJ_FORM && top_index) {
            FS_MATRIX m{};
            FPDFPageObj_GetMatrix(object, &m);
            // The determinant is the factor by which the matrix changes areas: in a form enlarged
            // 2 by 3 times, 10 square units count as 60.
            const double size = std::abs(double{m.a} * m.d - double{m.b} * m.c);
            for (int i = 0; i < FPDFFormObj_CountObjects(object); ++i)
                add(FPDFFormObj_GetObject(object, static_cast<unsigned long>(i)), {}, size);
            return;
        }
        const bool is_image = type == FPDF_PAGEOBJ_IMAGE;
        if (!is_image && !written_.contains(object)) return;
        const double area = page_object_quad_bounds(object).value_or(Rect()).area() * scale;
        if (is_image) {
            ++found_.image_count;
            // The last one painted wins, so an image inside a form sets this back to none, even
            // after one of the page's own.
            found_.last_image = top_index;
            found_.picture_area += area;
        } else if (FPDFTextObj_GetTextRenderMode(object) == FPDF_TEXTRENDERMODE_INVISIBLE) {
            found_.has_invisible_text = true;
        } else {
            (is_stamp(object) ? found_.has_stamped_text : found_.has_visible_text) = true;
            found_.written_area += area;
        }
    }

    std::unordered_set<FPDF_PAGEOBJECT> written_;  // with more than white space
    PageContentTally found_;
};

}  // namespace

std::string mark_name(FPDF_PAGEOBJECTMARK mark) {
    std::array<FPDF_WCHAR, 32> name{};
    unsigned long size = 0;  // in bytes
    FPDFPageObjMark_GetName(mark, name.data(), sizeof name, &size);
    // The size includes the closing zero: "Artifact" takes 18 bytes, thus 9 units, and c_str()
    // cuts the zero off. A name too long for the array leaves it zeroed, which gives an empty
    // string.
    const std::size_t length = std::min<std::size_t>(size / sizeof(FPDF_WCHAR), name.size());
    const std::string text(name.begin(), name.begin() + static_cast<std::ptrdiff_t>(length));
    return text.c_str();
}

bool has_mark(FPDF_PAGEOBJECT object, std::string_view tag) {
    for (int i = FPDFPageObj_CountMarks(object); i-- > 0;) {
        // PDFium names the tag without its slash. `tag` must not be empty, or substr() throws.
        if (mark_name(FPDFPageObj_GetMark(object, static_cast<unsigned long>(i))) == tag.substr(1))
            return true;
    }
    return false;
}

bool is_stamp(FPDF_PAGEOBJECT object) {
    return has_mark(object, pdfobj::header_footer_mark) || has_mark(object, pdfobj::artifact_mark);
}

PageContentTally walk_page_objects(const Page& page) {
    return Tally(page).found();
}

PageContentClass classify_page_content(const PageContentTally& found) {
    // Stamps count as visible text here, while is_scan() puts up with a small written area: a
    // scanned page with a stamped number can be both.
    if (found.has_visible_text || found.has_stamped_text) return PageContentClass::VisibleText;
    if (found.image_count == 0) return PageContentClass::Nothing;
    return found.has_invisible_text ? PageContentClass::ImagesWithInvisibleText
                                    : PageContentClass::Images;
}

}  // namespace orvan::pdf
