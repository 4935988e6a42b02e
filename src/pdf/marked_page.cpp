#include "marked_page.h"

#include <unicode/regex.h>

#include <algorithm>
#include <set>

#include "base/app_error.h"
#include "base/unicode.h"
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
#include "pixels.h"
#include "seen_page.h"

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
Rect shown_place(QPDFObjectHandle annotation, const Rect& rect, QPDFObjectHandle page) {
    constexpr long long no_rotation = 0x10;
    QPDFObjectHandle flags = annotation.getKey("/F");
    const bool keeps_upright = annotation.getKey("/Subtype").isNameAndEquals("/Text") ||
                               (flags.isInteger() && (flags.getIntValue() & no_rotation));
    if (!keeps_upright || pdfobj::displayed_media_frame(page).quarter_turns == 0) return rect;
    const double side = std::max(rect.width(), rect.height());
    return {rect.left - side, rect.top - side, rect.left + side, rect.top + side};
}

// What forms write where somebody is to sign, and who: "Potpis kupca", "Buyer's signature". Longer
// texts and "before signature" could belong to the words around them.
bool only_ask_to_sign(const std::string& text) {
    constexpr auto asking =
        u"[^\\p{L}\\p{N}]*(?:(?:please|click here to|click to|date and|datum i|your|authori[sz]ed|"
        u"(?:buyer|client|customer|employee|employer|landlord|seller|tenant)(?:['’]s)?) )?"
        u"(?:sign|signature|potpis|потпис|podpis|подпись|unterschrift|unterschreiben|signer|firmar|"
        u"firma(?! (?!a?qui)))(?: of)?(?: the)?(?: \\p{L}+){0,2}[^\\p{L}\\p{N}]*";
    UErrorCode error = U_ZERO_ERROR;
    const icu::UnicodeString words = icu::UnicodeString::fromUTF8(text);
    return icu::RegexMatcher(asking, words, UREGEX_CASE_INSENSITIVE, error).matches(error) != 0;
}

// What stands apart could belong to the text around it.
bool is_one_phrase(std::span<const morvel::PrintedLine> lines) {
    const auto are_apart = [](const morvel::PrintedLetter& one, const morvel::PrintedLetter& next) {
        const int size = std::max(one.box.height(), next.box.height());
        const morvel::PixelBox near = widened(one.box, size).intersected(next.box);
        return near.width() <= 0 || near.height() <= 0;
    };
    return lines.size() == 1 && std::ranges::adjacent_find(lines[0], are_apart) == lines[0].end();
}

// All options of a list of which people see several at once, without blanks.
std::string shown_options(QPDFObjectHandle field) {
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
    QPDFObjectHandle copy = QPDFObjectHandle::parse("<</Type/Annot/AP<<>>>>");
    for (const char* key : {"/Subtype", "/Rect", "/F", "/C", "/QuadPoints"})
        copy.replaceKey(key, annotation.getKey(key));
    copy.getKey("/AP").replaceKey("/N", look);
    return copy;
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
    return {.is_silent = !has_look && (is_box || morvel::shows_nothing_without_look(former)),
            .has_unseen_ground = !has_look &&
                                 (is_signature || morvel::field_name(former).empty()) &&
                                 former.getKey("/MK").getKeyIfDict("/BG").isArray()};
}

// Boxes have the looks of all their states when they are signed.
bool is_signed_look(QPDFObjectHandle look, QPDFObjectHandle former) {
    std::vector<QPDFObjectHandle> looks{former.getKeyIfDict("/AP").getKeyIfDict("/N")};
    if (looks[0].isDictionary())
        for (const auto& [state, one] : looks[0].getDictAsMap())
            looks.push_back(one);
    return look.isStream() && std::ranges::any_of(looks, [&](QPDFObjectHandle one) {
               return one.isStream() && pdfobj::is_same_object(look, one);
           });
}

// Only a frame and a ground, apart from its words.
bool draws_nothing_else(const Image& drawings, const morvel::PixelBox& field, double scale) {
    const int edge = static_cast<int>(std::lround(3 * scale));  // with its frame
    const morvel::PixelBox inside = widened(field, -edge).intersected(area_of(drawings));
    return inside.width() > 0 && inside.height() > 0 && is_blank(drawings, inside);
}

// What an empty field said may go where it only asked to be signed, or was a sum of nothing. Every
// viewer draws the options of a list in its own way.
void find_silent_fields(MarkedPage& marked, const pdfobj::PageFrame& frame,
                        std::span<const std::string> options, const std::set<std::size_t>& sums) {
    const auto may_be_silent = [&](const LaterPlace& place) {
        const auto i = static_cast<std::size_t>(&place - marked.places.data());
        return place.former && !place.filled.is_silent &&
               (place.addition.kind == morvel::LaterAddition::Kind::Signature ||
                !options[i].empty() || sums.contains(i));
    };
    if (std::ranges::none_of(marked.places, may_be_silent)) return;
    const double scale = reading_scale(frame);
    PdfiumDocument document = PdfiumDocument::load(marked.file);
    const SeenPage former(document, MarkedPage::former_looks, scale),
        present(document, MarkedPage::looks, scale);
    const auto words_in = [](const SeenPage& page, const morvel::PixelBox& place) {
        std::string words = page.words_in(place);
        std::erase(words, ' ');
        return words;
    };
    for (std::size_t i = 0; i < marked.places.size(); ++i) {
        LaterPlace& place = marked.places[i];
        const morvel::PixelBox box = place_of(place.rect, frame, scale);
        if (!may_be_silent(place) || !draws_nothing_else(former.drawings, box, scale)) continue;
        const std::string words = words_in(former, box);
        if (!options[i].empty()) {
            place.filled.is_silent =
                words_in(present, box) == options[i] && options[i].find(words) != std::string::npos;
            continue;
        }
        std::string all;  // also what is not seen alone, but may be on the page
        const std::vector<morvel::PrintedLine> lines = lines_within(former.lines, box);
        for (const morvel::PrintedLine& line : lines) {
            for (const morvel::PrintedLetter& letter : line)
                append_utf8(all, letter.code);
        }
        const bool is_empty = place.addition.kind == morvel::LaterAddition::Kind::Signature
                                  ? only_asks_to_sign(former, box)
                                  : words.find_first_not_of("0.,%") == words.npos;
        place.filled.is_silent = words == all && is_empty;
    }
}

}  // namespace

bool only_asks_to_sign(const SeenPage& page, const morvel::PixelBox& place) {
    return is_one_phrase(lines_within(page.lines, place)) && only_ask_to_sign(page.words_in(place));
}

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
    std::vector<std::string> options;  // of each place
    std::set<std::size_t> sums;        // places in which a script of the form writes
    QPDFObjectHandle present = QPDFObjectHandle::newArray(), past = present.shallowCopy();
    for (const morvel::LaterLook& look : looks) {
        QPDFObjectHandle annotation = document.object(look.annotation);
        const auto rect = pdfobj::read_rect(annotation.getKeyIfDict("/Rect"));
        if (!rect) continue;
        const Rect place = shown_place(annotation, rect->normalised(), sheet);
        const auto colour =
            look.is_foreseen ? morvel::MarkColour::Foreseen : morvel::MarkColour::Unforeseen;
        QPDFObjectHandle shown = pdfobj::shown_look(annotation);
        OtherReaders others = other_readers_of(annotation);
        present.appendItem(shown_alone(annotation, shown));
        marked.places.push_back({place, addition_of(annotation), colour});
        marked.places.back().addition.is_unclear = !others.show_alike;
        QPDFObjectHandle former = signed_state.object(look.annotation);
        marked.places.back().has_signed_look = is_signed_look(shown, former);
        if (marked.places.back().has_signed_look) others = {};
        if (place != rect->normalised()) others.rooms.push_back(place);
        marked.is_clear &= others.is_clear;
        marks.push_back({colour, std::move(others)});
        options.push_back(shown_options(annotation));
        marked.places.back().is_list = !options.back().empty();
        if (!former.isDictionary()) continue;
        LaterPlace& later = marked.places.back();
        later.former = place_in_list(signed_state, page, look.annotation);
        later.filled = filled_place(former);
        later.filled.got_words =
            !pdfobj::inherited(former, "/FT").isNameAndEquals("/Btn") &&
            !pdfobj::pdf_object_text(pdfobj::inherited(annotation, "/V")).value_or("").empty();
        if (!pdfobj::inherited(former, "/AA").isNull()) sums.insert(marked.places.size() - 1);
        QPDFObjectHandle former_look = pdfobj::shown_look(former);
        marked.is_clear &= !former_look.isNull() || is_place_to_write(former);
        if (former_look.isStream()) {
            past.appendItem(
                shown_alone(annotation, document.qpdf().copyForeignObject(former_look)));
        }
        if (shown_options(former) != options.back()) options.back().clear();
    }
    show_only_marks(document, sheet, marks);
    sheet.removeKey("/CropBox");  // some viewers show all of it
    std::vector<QPDFObjectHandle> sheets{sheet};
    for (QPDFObjectHandle alone : {present, past, present}) {
        sheets.push_back(document.qpdf().makeIndirectObject(sheet.shallowCopy()));
        sheets.back().replaceKey("/Annots", alone);
        sheets.back().removeKey("/Contents");
    }
    sheets.back().replaceKey("/Contents",
                             document.qpdf().newStream("-99999 -99999 199999 199999 re f"));
    pdfobj::set_pages(document, sheets);
    drop_the_rest(document, pages, page);
    marked.file = share(pdfobj::write_document(document));
    const double unit = pdfobj::number_of(sheet.getKey("/UserUnit")).value_or(1);
    marked.unit = std::max(unit, 1.0);
    find_silent_fields(marked, pdfobj::displayed_media_frame(sheet), options, sums);
    return marked;
}

}  // namespace orvan::pdf
