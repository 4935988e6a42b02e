/*
 * Builds a small file that shows the given annotations of one page and nothing else of it, with
 * notes on each of them. `mark_later_looks` opens the same bytes twice, as they are now and cut to
 * their signed length, and looks up each annotation in both by its object number. What it finds
 * goes into a `LaterPlace`, while bare copies of the looks go onto three new pages: the present
 * looks, the signed ones, and the present ones on black. The old pages are then emptied, and the
 * rest is written.
 */
#include "marked_page.h"

#include <algorithm>
#include <set>

#include "base/app_error.h"
#include "morvel/changes/annotation_changes.h"
#include "morvel/changes/field_value.h"
#include "morvel/changes/parts.h"
#include "pdfobj/appearances/shown.h"
#include "pdfobj/full_writer.h"
#include "pdfobj/object_comparison.h"
#include "pdfobj/page_tree.h"
#include "pdfobj/structure/annotation_places.h"
#include "pdfobj/structure/page_frame.h"
#include "pdfobj/structure/page_order.h"
#include "pdfobj/structure/widgets.h"
#include "pdfobj/text_string.h"

namespace orvan::pdf {

namespace {

// Fields and tags lead to all other pages, which would be written with this one each time.
void drop_the_rest(const pdfobj::Document& document, const std::vector<QPDFObjectHandle>& pages) {
    // Has to run after the new sheets are in the page tree, as that is what `/Pages` keeps. The
    // sheets are objects of their own, so they outlive the old pages, which become null here
    // wherever something still refers to them.
    QPDFObjectHandle catalog = document.catalog();
    for (const std::string& key : catalog.getKeys())
        if (key != "/Type" && key != "/Pages") catalog.removeKey(key);
    for (const QPDFObjectHandle& page : pages)
        document.qpdf().replaceObject(page.getObjGen(), QPDFObjectHandle::newNull());
}

std::optional<int> place_in_list(QPDFObjectHandle page, pdfobj::ObjectId annotation) {
    QPDFObjectHandle list = page.getKeyIfDict("/Annots");
    for (int i = 0; list.isArray() && i < list.getArrayNItems(); ++i)
        if (pdfobj::id_of(list.getArrayItem(i)) == annotation) return i;
    return std::nullopt;
}

// Viewers turn the page below some notes, which then lie elsewhere around their upper left corner.
Rect shown_place(QPDFObjectHandle annotation, const Rect& rect, QPDFObjectHandle page) {
    constexpr long long no_rotation = 0x10;
    QPDFObjectHandle flags = annotation.getKey("/F");
    const bool keeps_upright = annotation.getKey("/Subtype").isNameAndEquals("/Text") ||
                               (flags.isInteger() && (flags.getIntValue() & no_rotation));
    if (!keeps_upright || pdfobj::displayed_media_frame(page).quarter_turns == 0) return rect;
    // A square around the corner covers the note whichever way the page is turned. With left 100,
    // top 200, a width of 20 and a height of 10, it goes from 80 to 120 and from 180 to 220.
    const double side = std::max(rect.width(), rect.height());
    return {rect.left - side, rect.top - side, rect.left + side, rect.top + side};
}

// All options of a list of which people see several at once, without blanks.
std::string shown_options(QPDFObjectHandle field) {
    // The flag of a combo box, which shows its chosen option alone. Such fields give an empty
    // string, as do those that are no lists, while "New York" and "Rome" give "NewYorkRome".
    constexpr long long shows_one = 1 << 17;
    QPDFObjectHandle flags = pdfobj::inherited(field, "/Ff");
    const auto options = pdfobj::read_field_options(field);
    if (!pdfobj::inherited(field, "/FT").isNameAndEquals("/Ch") || !options ||
        (flags.isInteger() && (flags.getIntValue() & shows_one)))
        return {};
    std::string all;
    for (const pdfobj::FormFieldOption& option : *options)
        all += option.label;
    std::erase(all, ' ');
    return all;
}

morvel::LaterAddition addition_of(QPDFObjectHandle annotation) {
    using Kind = morvel::LaterAddition::Kind;
    if (!morvel::is_field(annotation)) return {};
    return {morvel::is_signature_field(annotation) ? Kind::Signature : Kind::Field,
            morvel::field_name(annotation)};
}

// As its present look shows it.
QPDFObjectHandle shown_alone(QPDFObjectHandle annotation, QPDFObjectHandle look) {
    // Leaves out `/Parent` and `/P`, through which the copy would lead back to the form and the
    // old page. The look is already the one for the present state, so no `/AS` is needed.
    QPDFObjectHandle copy = QPDFObjectHandle::parse("<</Type/Annot/AP<<>>>>");
    for (const char* key : {"/Subtype", "/Rect", "/F", "/C", "/QuadPoints"})
        copy.replaceKey(key, annotation.getKey(key));
    copy.getKey("/AP").replaceKey("/N", look);
    return copy;
}

// Room for small letters on a light ground. What viewers draw for any other field without a look
// says something itself: a line can strike words out, or be a minus.
bool is_place_to_write(QPDFObjectHandle field) {
    // The ground can have one, three or four numbers. Four are inks, where more is darker: a black
    // of 0.6 leaves 0.4 and is too dark, while a grey of 0.6 passes. A field without a ground
    // passes if it is large enough.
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

bool has_cells(QPDFObjectHandle field) {
    constexpr long long comb = 1 << 24;
    QPDFObjectHandle flags = pdfobj::inherited(field, "/Ff");
    return flags.isInteger() && (flags.getIntValue() & comb) != 0;
}

// As which it counts when it is filled in. This window draws no ground below signatures and fields
// without a name.
void note_former(LaterPlace& place, QPDFObjectHandle former) {
    // Fills in what only the signed state can tell. `others` must be set before, since `is_clear`
    // is narrowed here and not set anew: once false, it stays so.
    const bool is_box = pdfobj::inherited(former, "/FT").isNameAndEquals("/Btn");
    const bool has_look = !pdfobj::shown_look(former).isNull();
    place.is_silent = !has_look && (is_box || morvel::shows_nothing_without_look(former));
    place.has_unseen_ground =
        !has_look && (morvel::is_signature_field(former) || morvel::field_name(former).empty()) &&
        former.getKey("/MK").getKeyIfDict("/BG").isArray();
    place.options = shown_options(former);
    place.has_script = !pdfobj::inherited(former, "/AA").isNull();
    if (has_cells(former))
        place.cells = pdfobj::number_of(pdfobj::inherited(former, "/MaxLen")).value_or(1);
    place.others.is_clear &= has_look || is_place_to_write(former);
}

bool is_marker(QPDFObjectHandle annotation) {
    static const std::set<std::string> markers{"/Highlight", "/Underline", "/Squiggly",
                                               "/StrikeOut"};
    return markers.contains(annotation.getKey("/Subtype").unparseResolved());
}

// Boxes have the looks of all their states when they are signed.
bool is_signed_look(QPDFObjectHandle look, QPDFObjectHandle former) {
    // The first entry is `/N` itself, which is either one stream or a dictionary of states. A box
    // signed as off and now ticked thus still has a signed look, if its ticked one was in the file
    // then.
    std::vector<QPDFObjectHandle> looks{former.getKeyIfDict("/AP").getKeyIfDict("/N")};
    if (looks[0].isDictionary())
        for (const auto& [state, one] : looks[0].getDictAsMap())
            looks.push_back(one);
    return look.isStream() && std::ranges::any_of(looks, [&](QPDFObjectHandle one) {
               return one.isStream() && pdfobj::is_same_object(look, one);
           });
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
    const std::vector<QPDFObjectHandle> signed_pages = pdfobj::read_pages(signed_state, page + 1);
    // The page may not have existed at signing. An empty dictionary then stands for it, in which
    // `place_in_list` finds nothing.
    QPDFObjectHandle signed_page =
        page < signed_pages.size() ? signed_pages[page] : QPDFObjectHandle::newDictionary();
    const bool is_drawn_anew = pdfobj::lets_viewers_draw(document);
    // Handles to the same array share it, so `past` needs a copy of its own, or the former looks
    // would land among the present ones.
    QPDFObjectHandle present = QPDFObjectHandle::newArray(), past = present.shallowCopy();
    for (const morvel::LaterLook& look : looks) {
        QPDFObjectHandle annotation = document.object(look.annotation);
        const auto rect = pdfobj::read_rect(annotation.getKeyIfDict("/Rect"));
        if (!rect) continue;
        QPDFObjectHandle former = signed_state.object(look.annotation);
        QPDFObjectHandle shown = pdfobj::shown_look(annotation);
        present.appendItem(shown_alone(annotation, shown));
        // Places and `present` grow together, so both have the same order. Annotations without a
        // readable rectangle are in neither, and `places` can be shorter than `looks`.
        LaterPlace& place = marked.places.emplace_back();
        place.rect = shown_place(annotation, rect->normalised(), sheet);
        place.addition = addition_of(annotation);
        place.is_foreseen = look.is_foreseen;
        place.is_marker = is_marker(annotation);
        place.others = other_readers_of(annotation);
        place.addition.is_unclear = !place.others.show_alike;
        place.has_signed_look = is_signed_look(shown, former);
        if (place.has_signed_look) place.others = {};
        // Viewers may replace the look of such a field with one of their own, so the stored look
        // does not settle what people see.
        if (is_drawn_anew && morvel::is_field(annotation) && !morvel::shows_its_value(annotation)) {
            place.addition.is_unclear = true;
            place.others.rooms.push_back(place.rect);
        }
        if (place.rect != rect->normalised()) place.others.rooms.push_back(place.rect);
        if (!former.isDictionary()) continue;
        place.former = place_in_list(signed_page, look.annotation);
        // Must come before `got_words`, which asks for the options that are noted here.
        note_former(place, former);
        place.got_words =
            place.options.empty() && !pdfobj::inherited(former, "/FT").isNameAndEquals("/Btn") &&
            !pdfobj::pdf_object_text(pdfobj::inherited(annotation, "/V")).value_or("").empty();
        QPDFObjectHandle former_look = pdfobj::shown_look(former);
        if (former_look.isStream()) {
            // The former look gets the present rectangle and flags, so that it is painted where
            // the present one is. It belongs to the other document and has to be copied into this
            // one first.
            past.appendItem(
                shown_alone(annotation, document.qpdf().copyForeignObject(former_look)));
        }
    }
    const double unit = pdfobj::number_of(sheet.getKey("/UserUnit")).value_or(1);
    marked.unit = std::max(unit, 1.0);
    sheet.removeKey("/CropBox");  // some viewers show all of it
    sheet.removeKey("/Contents");
    std::vector<QPDFObjectHandle> sheets;
    // The order is that of `looks`, `former_looks` and `looks_on_black` in `MarkedPage`.
    for (QPDFObjectHandle alone : {present, past, present}) {
        sheets.push_back(document.qpdf().makeIndirectObject(sheet.shallowCopy()));
        sheets.back().replaceKey("/Annots", alone);
    }
    // The default fill colour is black, and the rectangle reaches from -99999 to 100000 both ways.
    // Looks that are lost on white paper, such as white ones, show up against it.
    sheets.back().replaceKey("/Contents",
                             document.qpdf().newStream("-99999 -99999 199999 199999 re f"));
    pdfobj::set_pages(document, sheets);
    drop_the_rest(document, pages);
    marked.file = share(pdfobj::write_document(document));
    return marked;
}

}  // namespace orvan::pdf
