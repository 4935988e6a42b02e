#include "past_page.h"

#include <algorithm>
#include <set>

#include "base/app_error.h"
#include "later_marks.h"
#include "pdfobj/appearances/form.h"
#include "pdfobj/full_writer.h"
#include "pdfobj/page_tree.h"
#include "pdfobj/structure/page_order.h"

namespace orvan::pdf {

namespace {

// PDFium leaves out what other viewers draw for some annotations without a look of their own. That
// takes all of their place here, in dots of the size of letters, so that they count as such.
void show_what_others_draw(const pdfobj::Document& document, QPDFObjectHandle annotation) {
    static const std::set<std::string> kinds{"/Stamp",    "/Line",          "/Polygon",
                                             "/PolyLine", "/FreeText",      "/StrikeOut",
                                             "/Caret",    "/FileAttachment"};
    QPDFObjectHandle subtype = annotation.getKey("/Subtype");
    const auto place = pdfobj::read_rect(annotation.getKey("/Rect"));
    if (!subtype.isName() || !kinds.contains(subtype.getName()) || !place) return;
    if (annotation.hasKey("/AP")) return;
    constexpr double dot = 4, most_dots_a_side = 120;
    const double width = std::abs(place->right - place->left);
    const double height = std::abs(place->top - place->bottom);
    const double step = std::max(2 * dot, std::max(width, height) / most_dots_a_side);
    std::string dots = "0 g\n";
    for (double y = 0; y < height; y += step) {
        for (double x = 0; x < width; x += step) {
            for (const double number : {x, y, step / 2, step / 2})
                dots += pdfobj::drawn_number(number);
            dots += "re\n";
        }
    }
    pdfobj::set_appearance(annotation,
                           pdfobj::new_form_xobject(document, QPDFObjectHandle::newDictionary(),
                                                    dots + "f", width, height));
}

// Fields and tags lead to all other pages, which would be written with this one each time.
void drop_the_rest(const pdfobj::Document& document, const std::vector<QPDFObjectHandle>& pages,
                   std::size_t page) {
    QPDFObjectHandle catalog = document.catalog();
    for (const std::string& key : catalog.getKeys()) {
        const bool is_drawn = key == "/AcroForm" || key == "/OCProperties";
        if (!is_drawn && key != "/Type" && key != "/Pages") catalog.removeKey(key);
    }
    for (std::size_t i = 0; i < pages.size(); ++i) {
        if (i == page) continue;
        document.qpdf().replaceObject(pages[i].getObjGen(), QPDFObjectHandle::newNull());
    }
}

}  // namespace

PastPage extract_past_page(const SharedBytes& pdf, const std::optional<pdfobj::Password>& password,
                           std::uint64_t length, std::size_t page,
                           std::span<const morvel::LaterLook> later, bool shows_marks) {
    const auto document =
        pdfobj::Document::open(pdf, {.password = password, .recover = false, .length = length});
    // Viewers show streams whose length is wrong, so they must be seen here as well.
    document.qpdf().setAttemptRecovery(true);
    const std::vector<QPDFObjectHandle> pages = pdfobj::free_pages(document);
    if (page >= pages.size()) throw AppError(AppError::InvalidPdf);
    QPDFObjectHandle sheet = pages[page];
    sheet.removeKey("/CropBox");  // some viewers show all of it
    if (shows_marks) show_only_marks(document, sheet, later);
    QPDFObjectHandle annotations = sheet.getKey("/Annots");
    if (annotations.isArray()) {
        for (QPDFObjectHandle annotation : annotations.getArrayAsVector()) {
            if (!annotation.isDictionary()) continue;
            annotation.removeKey("/NM");  // our own marks are never drawn
            show_what_others_draw(document, annotation);
            if (std::ranges::find(later, pdfobj::id_of(annotation),
                                  &morvel::LaterLook::annotation) != later.end()) {
                annotation.replaceKey("/F", QPDFObjectHandle::newInteger(2));  // hidden
            }
        }
    }
    // Or fields get another look than the one in the file.
    QPDFObjectHandle form = document.catalog().getKey("/AcroForm");
    if (form.isDictionary()) form.removeKey("/NeedAppearances");
    pdfobj::set_pages(document, {pages[page]});
    drop_the_rest(document, pages, page);
    const double unit = pdfobj::number_of(sheet.getKey("/UserUnit")).value_or(1);
    return {share(pdfobj::write_document(document)), unit > 0 ? unit : 1};
}

}  // namespace orvan::pdf
