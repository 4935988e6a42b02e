#include "marked_page.h"

#include <algorithm>
#include <cctype>
#include <set>
#include <sstream>

#include "base/app_error.h"
#include "later_marks.h"
#include "morvel/changes/annotation_changes.h"
#include "morvel/changes/field_value.h"
#include "morvel/changes/parts.h"
#include "pdfobj/appearances/shown.h"
#include "pdfobj/content_stream.h"
#include "pdfobj/full_writer.h"
#include "pdfobj/object_comparison.h"
#include "pdfobj/page_tree.h"
#include "pdfobj/structure/annotation_places.h"
#include "pdfobj/structure/page_frame.h"
#include "pdfobj/structure/page_order.h"
#include "pdfobj/structure/widgets.h"
#include "pdfobj/syntax.h"
#include "pdfobj/text_string.h"

namespace orvan::pdf {

namespace {

// Fields and tags lead to all other pages, which would be written with this one each time.
void drop_the_rest(const pdfobj::Document& document, const std::vector<QPDFObjectHandle>& pages,
                   std::size_t page) {
    QPDFObjectHandle catalog = document.catalog();
    for (const std::string& key : catalog.getKeys())
        if (key != "/Type" && key != "/Pages") catalog.removeKey(key);
    for (std::size_t i = 0; i < pages.size(); ++i) {
        if (i == page) continue;
        document.qpdf().replaceObject(pages[i].getObjGen(), QPDFObjectHandle::newNull());
    }
}

std::optional<int> place_in_list(const pdfobj::Document& document, std::size_t page,
                                 pdfobj::ObjectId annotation) {
    const std::vector<QPDFObjectHandle> pages = pdfobj::read_pages(document, page + 1);
    if (page >= pages.size()) return std::nullopt;
    QPDFObjectHandle list = QPDFObjectHandle(pages[page]).getKey("/Annots");
    for (int i = 0; list.isArray() && i < list.getArrayNItems(); ++i)
        if (pdfobj::id_of(list.getArrayItem(i)) == annotation) return i;
    return std::nullopt;
}

// Fields and links say nothing without a look.
std::vector<Rect> notes_without_look(const pdfobj::Document& document, std::size_t page) {
    std::vector<Rect> notes;
    const std::vector<QPDFObjectHandle> pages = pdfobj::read_pages(document, page + 1);
    if (page >= pages.size()) return notes;
    for (const pdfobj::PlacedAnnotation& placed : pdfobj::placed_annotations(pages[page])) {
        QPDFObjectHandle note = placed.object;
        if (!morvel::is_unseen_annotation(note) && !morvel::is_field(note) &&
            !note.getKey("/Subtype").isNameAndEquals("/Link") && pdfobj::shown_look(note).isNull())
            notes.push_back(*pdfobj::room_without_appearance(note));
    }
    return notes;
}

// Viewers turn the page below some notes, which then lie elsewhere around their upper left corner.
Rect place_of(QPDFObjectHandle annotation, const Rect& rect, QPDFObjectHandle page) {
    constexpr long long no_rotation = 0x10;
    QPDFObjectHandle flags = annotation.getKey("/F");
    const bool keeps_upright = annotation.getKey("/Subtype").isNameAndEquals("/Text") ||
                               (flags.isInteger() && (flags.getIntValue() & no_rotation));
    if (!keeps_upright || pdfobj::displayed_media_frame(page).quarter_turns == 0) return rect;
    const double side = std::max(rect.width(), rect.height());
    return {rect.left - side, rect.top - side, rect.left + side, rect.top + side};
}

// One that every viewer has and shows alike.
bool is_plain_font(QPDFObjectHandle font) {
    static const std::set<std::string> names{
        "/Helvetica",  "/Helvetica-Bold", "/Helvetica-Oblique", "/Times-Roman",
        "/Times-Bold", "/Times-Italic",   "/Courier",           "/Courier-Bold"};
    QPDFObjectHandle encoding = font.getKeyIfDict("/Encoding");
    return font.isDictionary() && names.contains(font.getKey("/BaseFont").unparse()) &&
           !font.hasKey("/FontDescriptor") && !font.hasKey("/ToUnicode") &&
           (encoding.isNull() || encoding.isName());
}

// What programs write where somebody is to sign. Other words could belong to the text around them.
bool only_ask_to_sign(const std::string& text) {
    static const std::set<std::string> known{
        "sign",   "here",         "signature",      "please", "click",  "to",  "potpis", "ovde",
        "hier",   "unterschrift", "unterschreiben", "bitte",  "signer", "ici", "firma",  "aqui",
        "firmar", "qui",          "firmare"};
    std::istringstream rest(text);
    std::size_t count = 0;
    for (std::string word; rest >> word; ++count) {
        std::ranges::transform(word, word.begin(), [](unsigned char c) { return std::tolower(c); });
        if (!known.contains(word)) return false;
    }
    return count > 0;
}

// What a field says, when its look does nothing but write that.
std::string plain_words(QPDFObjectHandle field) {
    static const std::set<std::string> writing{"q",  "Q",  "BT", "ET", "Tf", "Td", "T*",
                                               "TL", "Tj", "rg", "g",  "k",  "RG", "BMC",
                                               "G",  "w",  "re", "W",  "n",  "EMC"};
    QPDFObjectHandle look = pdfobj::shown_look(field);
    QPDFObjectHandle fonts =
        look.isStream() ? look.getDict().getKey("/Resources").getKeyIfDict("/Font") : look;
    if (!fonts.isDictionary() || !std::ranges::all_of(fonts.getDictAsMap(), [](const auto& font) {
            return is_plain_font(font.second);
        }))
        return {};
    bool only_writes = true;
    pdfobj::for_each_operation(morvel::drawing_text(look, morvel::Part::Look),
                               [&](const pdfobj::Operation& operation) {
                                   only_writes = writing.contains(std::string(operation.name));
                                   return only_writes;
                               });
    return only_writes ? pdfobj::text_in_look(look) : "";
}

// All options of a list of which people see several at once, when its look says just these. Viewers
// write them where it has none.
std::string written_options(QPDFObjectHandle field) {
    constexpr long long shows_one = 1 << 17;
    QPDFObjectHandle flags = pdfobj::inherited(field, "/Ff");
    const auto options = pdfobj::read_field_options(field);
    if (!pdfobj::inherited(field, "/FT").isNameAndEquals("/Ch") || !options ||
        (flags.isInteger() && (flags.getIntValue() & shows_one)))
        return {};
    std::string all;
    for (const pdfobj::FormFieldOption& option : *options)
        all += (all.empty() ? "" : " ") + option.label;
    return pdfobj::shown_look(field).isNull() || plain_words(field) == all ? all : "";
}

morvel::MarkColour colour_of(const morvel::LaterLook& look, QPDFObjectHandle annotation) {
    if (!look.is_foreseen) return morvel::MarkColour::Unforeseen;
    const bool is_filling = annotation.getKey("/Subtype").isNameAndEquals("/Widget") &&
                            !morvel::is_signature_field(annotation);
    return is_filling ? morvel::MarkColour::Filling : morvel::MarkColour::Foreseen;
}

// Room for small letters on a light ground. What viewers draw for any other field without a look
// says something itself: a line can strike words out, or be a minus.
bool is_place_to_write(QPDFObjectHandle field) {
    constexpr double least_side = 4, palest_ground = 0.5;
    const auto rect = pdfobj::read_rect(field.getKey("/Rect"));
    QPDFObjectHandle ground = field.getKey("/MK").getKeyIfDict("/BG");
    const std::vector<QPDFObjectHandle> parts =
        ground.isArray() ? ground.getArrayAsVector() : std::vector<QPDFObjectHandle>();
    const bool are_inks = parts.size() == 4;
    return rect && std::min(std::abs(rect->width()), std::abs(rect->height())) >= least_side &&
           std::ranges::all_of(parts, [&](QPDFObjectHandle part) {
               const double light = pdfobj::number_of(part).value_or(0);
               return (are_inks ? 1 - light : light) >= palest_ground;
           });
}

// This window draws no ground below signatures and fields without a name.
morvel::FilledPlace filled_place(QPDFObjectHandle former) {
    const bool is_box = pdfobj::inherited(former, "/FT").isNameAndEquals("/Btn");
    const bool has_look = !pdfobj::shown_look(former).isNull();
    const bool is_signature = morvel::is_signature_field(former);
    return {.is_box = is_box,
            .is_silent = has_look ? is_signature && only_ask_to_sign(plain_words(former))
                                  : is_box || morvel::shows_nothing_without_look(former),
            .is_open = morvel::has_value(former),
            .has_unseen_ground = !has_look &&
                                 (is_signature || morvel::field_name(former).empty()) &&
                                 former.getKey("/MK").getKeyIfDict("/BG").isArray()};
}

// Boxes have the looks of all their states when they are signed.
void drop_signed_looks(QPDFObjectHandle annotation, QPDFObjectHandle former) {
    QPDFObjectHandle looks = annotation.getKeyIfDict("/AP");
    QPDFObjectHandle former_looks = former.getKeyIfDict("/AP");
    for (const std::string& key :
         looks.isDictionary() ? looks.getKeys() : std::set<std::string>()) {
        QPDFObjectHandle look = looks.getKey(key), signed_look = former_looks.getKeyIfDict(key);
        if (look.isStream() && pdfobj::is_same_object(look, signed_look))
            looks.replaceKey(key, QPDFObjectHandle::newDictionary());
        if (!look.isDictionary()) continue;
        for (const std::string& state : look.getKeys()) {
            if (pdfobj::is_same_object(look.getKey(state), signed_look.getKeyIfDict(state)))
                look.removeKey(state);
        }
    }
}

}  // namespace

MarkedPage mark_later_looks(const SharedBytes& pdf, const std::optional<pdfobj::Password>& password,
                            std::uint64_t signed_length, std::size_t page,
                            std::span<const morvel::LaterLook> looks) {
    const auto document = pdfobj::Document::open(pdf, {.password = password, .recover = false});
    const auto signed_state = pdfobj::Document::open(
        pdf, {.password = password, .recover = false, .length = signed_length});
    const std::vector<QPDFObjectHandle> pages = pdfobj::free_pages(document);
    if (page >= pages.size()) throw AppError(AppError::InvalidPdf);
    QPDFObjectHandle sheet = pages[page];
    MarkedPage marked;
    marked.notes = notes_without_look(signed_state, page);
    std::vector<LaterMark> marks;
    for (const morvel::LaterLook& look : looks) {
        QPDFObjectHandle annotation = document.object(look.annotation);
        const auto rect = pdfobj::read_rect(annotation.getKeyIfDict("/Rect"));
        if (!rect) continue;
        const Rect place = place_of(annotation, rect->normalised(), sheet);
        marks.push_back({annotation, colour_of(look, annotation)});
        if (place != rect->normalised()) marks.back().other_place = place;
        QPDFObjectHandle former = signed_state.object(look.annotation);
        drop_signed_looks(annotation, former);
        marked.places.push_back({place, marks.back().colour});
        if (!former.isDictionary()) continue;
        LaterPlace& later = marked.places.back();
        later.former = place_in_list(signed_state, page, look.annotation);
        later.filled = filled_place(former);
        later.filled.got_words =
            !later.filled.is_box &&
            !pdfobj::pdf_object_text(pdfobj::inherited(annotation, "/V")).value_or("").empty();
        marked.is_clear &= !pdfobj::shown_look(former).isNull() || is_place_to_write(former);
        if (written_options(former) == written_options(annotation))
            later.options = written_options(annotation);
    }
    marked.is_clear &= show_only_marks(document, sheet, marks);
    for (std::size_t i = 0; i < marks.size(); ++i)
        marked.places[i].words = std::move(marks[i].words);
    sheet.removeKey("/CropBox");  // some viewers show all of it
    pdfobj::set_pages(document, {sheet});
    drop_the_rest(document, pages, page);
    marked.file = share(pdfobj::write_document(document));
    const double unit = pdfobj::number_of(sheet.getKey("/UserUnit")).value_or(1);
    marked.unit = std::max(unit, 1.0);
    return marked;
}

}  // namespace orvan::pdf
