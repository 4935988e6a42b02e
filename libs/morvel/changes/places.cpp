#include "places.h"

#include <algorithm>

#include "field_value.h"
#include "pdfobj/page_tree.h"
#include "pdfobj/raw_object.h"
#include "pdfobj/stream_data.h"
#include "pdfobj/syntax.h"

namespace morvel {

using orvan::pdfobj::Document;
using orvan::pdfobj::id_of;
using orvan::pdfobj::inherited;
using orvan::pdfobj::ObjectId;

namespace {

bool is_one_of(std::string_view key, std::initializer_list<std::string_view> keys) {
    return std::ranges::find(keys, key) != keys.end();
}

bool is_link(std::string_view key) {
    return is_one_of(key, {"/Parent", "/P", "/Pg", "/Popup", "/IRT", "/Obj", "/T", "/AN", "/TA",
                           "/CO", "/Fields", "/Annots", "/Data"});
}

Place place_in_page(std::string_view key) {
    if (key == "/Kids") return Place::PageTree;
    if (key == "/Annots") return Place::Annotations;
    if (key == "/Parent") return Place::Link;
    if (key == "/Contents") return Place::PageContent;
    return is_one_of(key, {"/Resources", "/Group"}) ? Place::Drawing : Place::Fixed;
}

// A box shows a tick that was there when it was signed. Other fields get a new look with each
// value.
bool has_lasting_look(const QPDFObjectHandle& field, QPDFObjectHandle look) {
    return !look.isNull() && inherited(field, "/FT").isNameAndEquals("/Btn");
}

Place place_in_annotation(std::string_view key, const QPDFObjectHandle& annotation,
                          QPDFObjectHandle value) {
    if (key == "/Kids") return Place::Annotations;
    if (is_one_of(key, {"/Parent", "/Popup", "/IRT"})) return Place::AnnotationLink;
    if (key == "/P") return Place::Link;
    if (key == "/V" && value.isDictionary()) return Place::Fixed;  // a signature
    if (is_one_of(key, {"/V", "/AS", "/AP", "/RV", "/I"}) && is_field(annotation) &&
        !(key == "/AP" && has_lasting_look(annotation, value))) {
        return Place::FieldLook;
    }
    return is_one_of(key, {"/AP", "/DR"}) ? Place::Drawing : Place::Fixed;
}

std::uint64_t key_of(ObjectId id, Place place) {
    return std::uint64_t{id.number} << 32 | std::uint64_t{id.generation} << 8 |
           static_cast<std::uint8_t>(place);
}

// The standard allows none there, but some readers follow them all the same.
void add_references_in_content(QPDFObjectHandle stream, Place place,
                               std::vector<Reference>& references) {
    const std::string content = drawing_text(stream, place);
    for (std::size_t at = content.find('R'); at != content.npos; at = content.find('R', at + 1)) {
        std::size_t begin = at;
        if (begin == 0 || !orvan::pdfobj::is_white_space(content[begin - 1]) ||
            orvan::pdfobj::end_of_word(content, at) != at + 1) {
            continue;
        }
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
    switch (holder) {
        case Place::Catalog:
            if (key == "/Pages") return Place::PageTree;
            if (key == "/AcroForm") return Place::Form;
            if (key == "/StructTreeRoot") return Place::Tags;
            return is_one_of(key, {"/DSS", "/Extensions", "/Metadata", "/Version"}) ? Place::Free
                                                                                    : Place::Fixed;
        case Place::PageTree:
            return place_in_page(key);
        case Place::Annotation:
            return place_in_annotation(key, owner, value);
        case Place::Form:
            if (key == "/Fields") return Place::Annotations;
            if (key == "/DR") return Place::FormResources;
            return key == "/CO" ? Place::Link : Place::Fixed;
        case Place::FormResources:
            return is_one_of(key, {"/Font", "/Encoding", "/ProcSet"}) ? Place::FormFonts
                                                                      : Place::Drawing;
        case Place::FormFonts:
            return Place::Drawing;
        case Place::Tags:
            if (key == "/K") return Place::Tags;
            if (key == "/ParentTree") return Place::TagNumbers;
            return is_link(key) ? Place::Link : Place::Fixed;
        case Place::TagNumbers:
            if (key == "/Kids" || key == "/Nums") return Place::TagNumbers;
            [[fallthrough]];
        case Place::Fixed:
            return is_link(key) ? Place::Link : Place::Fixed;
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
    const bool is_destination =
        list == Place::Fixed && index == 0 && items.size() > 1 && names_view(items[1]);
    return is_destination ? Place::Destination : list;
}

bool is_field(QPDFObjectHandle object) {
    if (!object.isDictionary()) return false;
    QPDFObjectHandle subtype = object.getKey("/Subtype");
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
    return kids.isArray() ? std::ranges::all_of(kids.getArrayAsVector(), names_object)
                          : names_object(kids);
}

std::string drawing_text(QPDFObjectHandle stream, Place place) {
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
    const bool is_text =
        is_page || stream.getDict().hasKey("/BBox") || text.find('\0') == text.npos;
    return is_text ? std::string(text) : std::string();
}

void add_references(QPDFObjectHandle object, Place place, std::vector<Reference>& references) {
    const auto add = [&](const QPDFObjectHandle& value, Place own) {
        if (own == Place::Free || own == Place::Destination) return;
        if (!value.isIndirect()) return add_references(value, own, references);
        references.push_back({id_of(value), own});
    };
    if (object.isArray()) {
        const std::vector<QPDFObjectHandle> items = object.getArrayAsVector();
        for (std::size_t i = 0; i < items.size(); ++i)
            add(items[i], place_of_item(place, items, i));
        return;
    }
    if (object.isStream()) add_references_in_content(object, place, references);
    QPDFObjectHandle dictionary = object.isStream() ? object.getDict() : object;
    if (!dictionary.isDictionary()) return;
    for (const auto& [key, value] : dictionary.getDictAsMap())
        add(value, place_of_entry(place, key, dictionary, value));
}

const std::vector<Reference>* References::of(const Document& document, ObjectId id, Place place) {
    const auto known = known_.find(key_of(id, place));
    if (known != known_.end()) return &known->second;
    QPDFObjectHandle object = document.object(id);
    if (object.isNull()) return nullptr;
    std::vector<Reference>& references = known_[key_of(id, place)];
    add_references(object, place, references);
    return &references;
}

void References::forget(std::span<const std::uint32_t> changed) {
    std::erase_if(known_, [&](const auto& known) {
        return std::ranges::binary_search(changed, static_cast<std::uint32_t>(known.first >> 32));
    });
}

}  // namespace morvel
