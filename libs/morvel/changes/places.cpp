/*
 * Sorts the objects of a PDF by the part they play and lists what an object refers to, together
 * with that part. add_references walks one object: it asks place_of_entry or place_of_item for the
 * place of each value, goes down into direct values, and records indirect ones without opening
 * them. The place passed in decides the places handed out, so the same dictionary can yield
 * different ones when it is reached another way. Nothing is kept between calls; the rules are a
 * constant table.
 */
#include "places.h"

#include <algorithm>

#include "field_value.h"
#include "pdfobj/page_tree.h"
#include "pdfobj/raw_object.h"
#include "pdfobj/stream_data.h"
#include "pdfobj/syntax.h"

namespace morvel {

using orvan::pdfobj::id_of;
using orvan::pdfobj::inherited;

namespace {

// A row applies when both the holder and the key match. The first match wins, so a second row for
// the same pair would have no effect.
struct Rule {
    Place holder;
    std::initializer_list<std::string_view> keys;
    Place place;
};

// What is not named here is as fixed as its holder, or draws as that does.
const Rule rules[] = {
    {Place::Catalog, {"/Pages"}, Place::PageTree},
    {Place::Catalog, {"/AcroForm"}, Place::Form},
    {Place::Catalog, {"/StructTreeRoot"}, Place::Tags},
    {Place::Catalog, {"/DSS", "/Extensions", "/Metadata", "/Version"}, Place::Free},

    {Place::PageTree, {"/Kids"}, Place::PageTree},
    {Place::PageTree, {"/Annots"}, Place::Annotations},
    {Place::PageTree, {"/Parent"}, Place::Link},
    {Place::PageTree, {"/Contents"}, Place::PageContent},
    {Place::PageTree, {"/Resources", "/Group"}, Place::Drawing},
    {Place::PageTree,
     {"/MediaBox", "/CropBox", "/BleedBox", "/TrimBox", "/ArtBox"},
     Place::Measures},

    {Place::Annotation, {"/Kids"}, Place::Annotations},
    {Place::Annotation, {"/Parent", "/Popup", "/IRT", "/P"}, Place::Link},
    {Place::Annotation, {"/AP", "/DR"}, Place::Drawing},
    {Place::Annotation, {"/Rect"}, Place::Measures},
    {Place::Fixed, {"/Rect", "/BC", "/BG"}, Place::Measures},

    {Place::Form, {"/Fields"}, Place::Annotations},
    {Place::Form, {"/DR"}, Place::FormResources},
    {Place::Form, {"/CO"}, Place::Link},
    {Place::FormResources, {"/Font", "/Encoding", "/ProcSet"}, Place::FormFonts},

    {Place::Tags, {"/K"}, Place::Tags},
    {Place::Tags, {"/ParentTree"}, Place::TagNumbers},
    {Place::TagNumbers, {"/Kids", "/Nums"}, Place::TagNumbers},
};

bool is_one_of(std::string_view key, std::initializer_list<std::string_view> keys) {
    return std::ranges::find(keys, key) != keys.end();
}

// Asked for tags, tag numbers and fixed objects once the table has no row. Without it, the /Pg of
// a tag would make that page Fixed as well as part of the page tree.
bool is_link(std::string_view key) {
    return is_one_of(key, {"/Parent", "/P", "/Pg", "/Popup", "/IRT", "/Obj", "/T", "/AN", "/TA",
                           "/CO", "/Fields", "/Annots", "/Data"});
}

// Fields get a new look with each value. But a box shows a tick that was there when it was signed.
bool is_look_of_field(std::string_view key, QPDFObjectHandle field, QPDFObjectHandle value) {
    // With an /FT of /Btn, its own or inherited, an /AP that is present falls through to the table
    // and becomes Drawing, while that of a text field becomes FieldLook.
    if (key == "/AP" && !value.isNull() && inherited(field, "/FT").isNameAndEquals("/Btn")) {
        return false;
    }
    return is_field(field) && is_one_of(key, {"/V", "/AS", "/AP", "/RV", "/I"});
}

// The standard allows none there, but some readers follow them all the same.
void add_references_in_content(QPDFObjectHandle stream, Place place,
                               std::vector<Reference>& references) {
    const std::string content = drawing_text(stream, place);
    for (std::size_t at = content.find('R'); at != content.npos; at = content.find('R', at + 1)) {
        std::size_t begin = at;
        // The R has to be a word by itself after white space: those in "/Rotate" and "0 0 0 RG"
        // are passed over.
        if (begin == 0 || !orvan::pdfobj::is_white_space(content[begin - 1]) ||
            orvan::pdfobj::end_of_word(content, at) != at + 1) {
            continue;
        }
        // Reading goes backwards and moves begin along: "12 0 R" gives the generation 0 first,
        // then the number 12. A generation above 65535 would be cut short by the cast, so it is
        // skipped.
        const auto generation = orvan::pdfobj::number_before(content, begin);
        const auto number =
            generation ? orvan::pdfobj::number_before(content, begin) : std::nullopt;
        if (!number || *generation > UINT16_MAX) continue;
        references.push_back({{*number, static_cast<std::uint16_t>(*generation)}, Place::Drawing});
    }
}

}  // namespace

Place place_of_entry(Place holder, std::string_view key, const QPDFObjectHandle& owner,
                     const QPDFObjectHandle& value) {
    // Comes before the table, which would turn the /AP of every field into Drawing. A text or name
    // as /V stays FieldLook.
    if (holder == Place::Annotation && is_look_of_field(key, owner, value)) {
        return QPDFObjectHandle(value).isDictionary() && key == "/V" ? Place::Fixed  // a signature
                                                                     : Place::FieldLook;
    }
    for (const Rule& rule : rules)
        if (rule.holder == holder && is_one_of(key, rule.keys)) return rule.place;
    // Under holders that give the document its structure, an unlisted key becomes Fixed instead of
    // inheriting: an unknown entry of the catalog is not the catalog.
    switch (holder) {
        case Place::Fixed:
        case Place::Tags:
        case Place::TagNumbers:
            return is_link(key) ? Place::Link : Place::Fixed;
        case Place::Catalog:
        case Place::PageTree:
        case Place::Annotation:
        case Place::Form:
            return Place::Fixed;
        case Place::FormResources:
        case Place::FormFonts:
            return Place::Drawing;
        // The rest, such as Drawing or Measures, hand their own place down, so a font below a
        // page's /Resources is Drawing too.
        default:
            return holder;
    }
}

Place place_of_item(Place list, std::span<const QPDFObjectHandle> items, std::size_t index) {
    if (list == Place::Annotations) {
        return items[index].isIndirect() ? Place::Annotation : Place::Fixed;
    }
    const auto names_view = [](QPDFObjectHandle item) {  // [12 0 R /Fit]
        return item.isName() && (item.getName() == "/XYZ" || item.getName().starts_with("/Fit"));
    };
    // In [12 0 R /Fit] the first item becomes Destination, which add_references drops, and /Fit
    // stays Fixed. An array of one item is never a destination.
    const bool is_destination =
        list == Place::Fixed && index == 0 && items.size() > 1 && names_view(items[1]);
    return is_destination ? Place::Destination : list;
}

bool is_field(QPDFObjectHandle object) {
    if (!object.isDictionary()) return false;
    QPDFObjectHandle subtype = object.getKey("/Subtype");
    // A /Subtype that is a name decides alone: a /Link with an /FT is no field. The test below it
    // is for fields without one, among them parents that have just a name and kids.
    if (subtype.isName()) return subtype.getName() == "/Widget";
    return object.hasKey("/FT") || (object.hasKey("/T") && object.hasKey("/Kids"));
}

bool is_tag_of_field(QPDFObjectHandle tag) {
    if (!tag.isDictionary()) return false;
    for (const char* text : {"/ActualText", "/Alt", "/E"})
        if (tag.hasKey(text)) return false;
    QPDFObjectHandle kids = tag.getKey("/K");
    const auto names_object = [](QPDFObjectHandle kid) {
        return kid.isDictionary() && kid.getKey("/Type").isNameAndEquals("/OBJR");
    };
    // /K holds one kid or an array of them. A number, which stands for marked content of a page,
    // is no /OBJR and gives false, as does a missing /K.
    return kids.isArray() ? std::ranges::all_of(kids.getArrayAsVector(), names_object)
                          : names_object(kids);
}

std::string drawing_text(QPDFObjectHandle stream, Place place) {
    // 256 MiB, as a small stream can unpack to a huge one.
    constexpr std::size_t largest_content = 1 << 28;
    // What a page's content calls itself says nothing to readers.
    const bool is_page = place == Place::PageContent;
    const bool draws = place == Place::Drawing || place == Place::FieldLook;
    if (!stream.isStream() ||
        (!is_page && (!draws || stream.getDict().getKey("/Subtype").isNameAndEquals("/Image")))) {
        return {};
    }
    orvan::Bytes data;
    orvan::pdfobj::append_decoded_data(data, stream, largest_content);  // or what is left of it
    const std::string_view text = orvan::as_text(data);
    // Page content and streams with a /BBox pass even with zero bytes in them. In others, such as
    // font programs, a zero byte is the sign of binary data.
    const bool is_text =
        is_page || stream.getDict().hasKey("/BBox") || text.find('\0') == text.npos;
    return is_text ? std::string(text) : std::string();
}

void add_references(QPDFObjectHandle object, Place place, std::vector<Reference>& references) {
    const auto add = [&](const QPDFObjectHandle& value, Place own) {
        // Ends the walk for these two, so nothing below them is recorded either.
        if (own == Place::Free || own == Place::Destination) return;
        // A direct value has no number to record, so its own references are listed instead.
        // Stopping at indirect ones keeps the walk finite where objects form a ring, as /Parent
        // and /Kids do.
        if (!value.isIndirect()) return add_references(value, own, references);
        references.push_back({id_of(value), own});
    };
    if (object.isArray()) {
        const std::vector<QPDFObjectHandle> items = object.getArrayAsVector();
        for (std::size_t i = 0; i < items.size(); ++i)
            add(items[i], place_of_item(place, items, i));
        return;
    }
    // A stream counts twice, with the same place: for references written in its content and for
    // the entries of its dictionary.
    if (object.isStream()) add_references_in_content(object, place, references);
    QPDFObjectHandle dictionary = object.isStream() ? object.getDict() : object;
    if (!dictionary.isDictionary()) return;
    for (const auto& [key, value] : dictionary.getDictAsMap())
        add(value, place_of_entry(place, key, dictionary, value));
}

}  // namespace morvel
