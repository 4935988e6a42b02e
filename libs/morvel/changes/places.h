#pragma once

#include <span>
#include <string_view>
#include <vector>

#include "pdfobj/document.h"

namespace morvel {

// What a reader who comes from the trailer takes an object for. Which changes are allowed depends
// on it, and an object that stands in several places has to keep to the rules of each.
enum class Place : std::uint8_t {
    Free,  // validation data, metadata: nothing that people see
    Catalog,
    PageTree,     // with the pages
    Annotations,  // a list of them, or of form fields
    Annotation,   // or a form field
    Form,
    FormResources,
    FormFonts,  // one kind of these
    Tags,
    TagNumbers,  // where the tags of a page's parts are found
    // The rest stands in no place of its own, and several things can share it.
    FieldLook,  // what a form field shows and holds
    PageContent,
    Drawing,      // all else that draws a page
    Measures,     // boxes and colours
    Fixed,        // names, scripts, signatures...: the rest of the document
    Destination,  // of a link or bookmark: a page, which has its own place, or nothing
    Link,         // only names what has its place elsewhere, or else is fixed
};

// `owner` is the dictionary in which the entry stands, and `holder` its place.
Place place_of_entry(Place holder, std::string_view key, const QPDFObjectHandle& owner,
                     const QPDFObjectHandle& value);

// An annotation that has no number is as fixed as its page.
Place place_of_item(Place list, std::span<const QPDFObjectHandle> items, std::size_t index);

// A form field, or the annotation that shows one.
bool is_field(QPDFObjectHandle object);

// A tag that names nothing but a new field: it says nothing itself, and takes no part of a page.
bool is_tag_of_field(QPDFObjectHandle tag);

// The text of a stream that draws; empty for pictures, fonts and the like.
std::string drawing_text(QPDFObjectHandle stream, Place place);

// All that the object refers to, down to the next references. How deep direct values nest is
// bounded by the parser.
struct Reference {
    orvan::pdfobj::ObjectId target;
    Place place;
};
void add_references(QPDFObjectHandle object, Place place, std::vector<Reference>& references);

}  // namespace morvel
