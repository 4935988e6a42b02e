#include "past_page.h"

#include <algorithm>
#include <set>

#include "base/app_error.h"
#include "morvel/changes/field_value.h"
#include "pdfobj/appearances/form.h"
#include "pdfobj/content_stream.h"
#include "pdfobj/full_writer.h"
#include "pdfobj/page_tree.h"
#include "pdfobj/pictures/picture.h"
#include "pdfobj/stream_data.h"
#include "pdfobj/structure/page_order.h"

namespace orvan::pdf {

namespace {

// Over everything below it.
void make_solid(const pdfobj::Document& document, QPDFObjectHandle annotation) {
    for (const char* key : {"/AS", "/OC", "/F"})
        annotation.removeKey(key);
    pdfobj::set_appearance(annotation,
                           pdfobj::new_form_xobject(document, QPDFObjectHandle::newDictionary(),
                                                    "0.5 g 0 0 1 1 re f", 1, 1));
}

// PDFium leaves out what other viewers draw for some annotations without a look of their own. That
// takes all of their place here, in dots as small as a part of a letter, so that paint over any of
// it is noticed.
void show_what_others_draw(const pdfobj::Document& document, QPDFObjectHandle annotation) {
    static const std::set<std::string> kinds{"/Stamp",    "/Line",          "/Polygon",
                                             "/PolyLine", "/FreeText",      "/StrikeOut",
                                             "/Caret",    "/FileAttachment"};
    QPDFObjectHandle subtype = annotation.getKey("/Subtype");
    const auto place = pdfobj::read_rect(annotation.getKey("/Rect"));
    if (!subtype.isName() || !kinds.contains(subtype.getName()) || !place) return;
    if (annotation.hasKey("/AP")) return;
    constexpr double dot = 2, most_dots_a_side = 120;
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

// PDFium gives an empty list without a look an arrow, and a box that has none for its empty state a
// look of its own, which the next signer's choice would hide.
void leave_empty_field_blank(const pdfobj::Document& document, QPDFObjectHandle annotation) {
    const auto blank = [&] {
        return pdfobj::new_form_xobject(document, QPDFObjectHandle::newDictionary(), "", 1, 1);
    };
    QPDFObjectHandle looks = annotation.getKey("/AP").getKeyIfDict("/N");
    const bool is_off = annotation.getKey("/AS").isNameAndEquals("/Off");
    if (looks.isDictionary() && is_off && !looks.hasKey("/Off")) looks.replaceKey("/Off", blank());
    if (annotation.hasKey("/AP") || morvel::has_value(annotation)) return;
    if (!morvel::inherited_entry(annotation, "/FT").isNameAndEquals("/Ch")) return;
    pdfobj::set_appearance(annotation, blank());
}

bool is_whole_stencil(QPDFObjectHandle image) {
    const auto size = pdfobj::pixel_size(image.getDict().getDictAsMap());
    Bytes data;
    return size && pdfobj::append_decoded_data(data, image) &&
           data.size() >= (size->width + 7) / 8 * std::uint64_t{size->height};
}

// PDFium cannot read every picture that others can. Without its masks, one covers all of its place.
void make_picture_plain(QPDFObjectHandle image) {
    QPDFObjectHandle dictionary = image.getDict();
    QPDFObjectHandle stencil = dictionary.getKey("/ImageMask");
    const bool is_stencil = stencil.isBool() && stencil.getBoolValue();
    if (is_stencil && is_whole_stencil(image)) return;
    QPDFObjectHandle mask = dictionary.getKey("/SMask");
    image.replaceDict(QPDFObjectHandle::parse(
        std::string("<</Type/XObject/Subtype/Image/Width 1/Height 1") +
        (is_stencil ? "/ImageMask true>>" : "/ColorSpace/DeviceGray/BitsPerComponent 8>>")));
    if (mask.isStream()) image.getDict().replaceKey("/SMask", mask);
    image.replaceStreamData(std::string(1, is_stencil ? '\0' : '\x80'), QPDFObjectHandle::newNull(),
                            QPDFObjectHandle::newNull());
}

// Text that is cut off or painted like its ground is copied and read aloud all the same. So it is
// drawn once more, in black.
void make_text_seen(QPDFObjectHandle form) {
    static const std::set<std::string_view> text_operations{
        "q",  "Q",  "cm", "BT", "ET", "Tf", "Td", "TD", "Tm", "T*",
        "Tc", "Tw", "Tz", "TL", "Ts", "Tj", "TJ", "'",  "\""};
    Bytes data;
    if (!pdfobj::append_decoded_data(data, form)) return;
    const std::string_view content = as_text(data);
    std::string drawn = "q\n", text = "Q q 0 g\n";
    pdfobj::for_each_operation(content, [&](const pdfobj::Operation& operation) {
        const std::string written = std::string(operation.written_in(content)) + "\n";
        if (operation.name != "W" && operation.name != "W*") drawn += written;
        if (text_operations.contains(operation.name)) text += written;
        return true;
    });
    form.replaceStreamData(drawn + text + "Q", QPDFObjectHandle::newNull(),
                           QPDFObjectHandle::newNull());
}

// Copies, as what was signed may be drawn with the same ones.
QPDFObjectHandle show_all(QPDFObjectHandle look, int depth = 0) {
    constexpr int deepest = 12;
    if (depth > deepest) return look;
    if (look.isStream()) {
        look = look.copyStream();
        if (look.getDict().getKey("/Subtype").isNameAndEquals("/Image")) {
            make_picture_plain(look);
            return look;
        }
        make_text_seen(look);
        QPDFObjectHandle resources = look.getDict().getKey("/Resources");
        if (!resources.getKeyIfDict("/XObject").isDictionary()) return look;
        resources = resources.shallowCopy();
        resources.replaceKey("/XObject", show_all(resources.getKey("/XObject"), depth + 1));
        look.getDict().replaceKey("/Resources", resources);
    } else if (look.isDictionary()) {  // of pictures and forms, or of states
        look = look.shallowCopy();
        for (const auto& [key, value] : look.getDictAsMap())
            look.replaceKey(key, show_all(value, depth));
    }
    return look;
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

SharedBytes extract_past_page(const SharedBytes& pdf,
                              const std::optional<pdfobj::Password>& password, std::uint64_t length,
                              std::size_t page, const std::vector<morvel::LaterLook>& later) {
    const auto document =
        pdfobj::Document::open(pdf, {.password = password, .recover = false, .length = length});
    // Viewers show streams whose length is wrong, so they must be seen here as well.
    document.qpdf().setAttemptRecovery(true);
    const std::vector<QPDFObjectHandle> pages = pdfobj::free_pages(document);
    if (page >= pages.size()) throw AppError(AppError::InvalidPdf);
    QPDFObjectHandle sheet = pages[page];
    sheet.removeKey("/CropBox");  // some viewers show all of it
    QPDFObjectHandle annotations = sheet.getKey("/Annots");
    if (annotations.isArray()) {
        for (QPDFObjectHandle annotation : annotations.getArrayAsVector()) {
            if (!annotation.isDictionary()) continue;
            annotation.removeKey("/NM");  // our own marks are never drawn
            leave_empty_field_blank(document, annotation);
            show_what_others_draw(document, annotation);
            const auto look =
                std::ranges::find(later, pdfobj::id_of(annotation), &morvel::LaterLook::annotation);
            if (look == later.end()) continue;
            if (look->is_left_out) {
                annotation.replaceKey("/F", QPDFObjectHandle::newInteger(2));  // hidden
                continue;
            }
            if (look->is_certain) {
                annotation.replaceKey("/AP", show_all(annotation.getKey("/AP")));
            } else {
                make_solid(document, annotation);
            }
        }
    }
    // Or fields get another look than the one in the file.
    QPDFObjectHandle form = document.catalog().getKey("/AcroForm");
    if (form.isDictionary()) form.removeKey("/NeedAppearances");
    pdfobj::set_pages(document, {pages[page]});
    drop_the_rest(document, pages, page);
    return share(pdfobj::write_document(document));
}

}  // namespace orvan::pdf
