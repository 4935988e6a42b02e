#pragma once

#include <span>
#include <string_view>
#include <vector>

#include "pdfobj/document.h"

namespace morvel {

// What a reader who comes from the trailer takes an object for. One that several ways lead to is
// all that any of them makes of it, and may change only as each of these may.
enum class Part : std::uint8_t {
    Catalog,
    Page,         // or a node of their tree
    Annotations,  // a list of them, or of form fields
    Annotation,
    Field,  // of a form, or the annotation that shows one
    Box,    // to tick, or another button
    Value,  // of a field
    Look,   // what a field shows
    Form,
    FormResources,
    FormFonts,  // one kind of these
    Tags,       // a list of them
    Tag,
    TagNumbers,  // where the tags of a page's parts are found
    Way,         // a bookmark, or what a click does
    Goal,        // of a way: [12 0 R /Fit], or another way
    Goals,       // a list of them, or names for them
    GoalNames,
    Story,  // runs through pages: of an article, a web site, or the program that made the document
    Signature,
    Content,  // of a page or a letter
    Letters,
    Resources,
    Fonts,
    Drawings,  // under names that say nothing
    Drawing,
    Style,
    Measures,  // boxes, places and colours
    Free,      // validation data, metadata: nothing that people see
    Other,     // leads to nothing but others, whatever its names are
};

// Whether an entry may become another one, beyond what its own part allows.
enum class May : std::uint8_t {
    Stay,
    Begin,  // where there was none, an empty one counts as signed
    Come,   // where there was none, whatever it is
    Change,
    Renumber,  // as long as pages and annotations keep their tags
    Lock,      // flags that keep people from changing a field
    TurnOff,
    GetFonts,  // that nothing uses yet
    GetLook,   // with the value that was entered
};

struct Step {
    Part holder;
    std::initializer_list<std::string_view> keys;  // none for all others
    Part part;
    May may = May::Stay;
    bool is_filling_in = false;  // who may not do that may not change it either
};

// What stands under the key in a dictionary that is taken for `holder`.
const Step& step_to(Part holder, std::string_view key);

Part part_of_item(Part list, std::size_t index);

// What the reader sees once the object is there.
Part seen_part(Part expected, QPDFObjectHandle object);

// A form field, or the annotation that shows one.
bool is_field(QPDFObjectHandle object);

// A tag that names nothing but new fields: it says nothing itself, and takes no part of a page.
bool is_tag_of_field(QPDFObjectHandle tag, int depth = 0);

// The text of a stream that draws; empty for pictures, fonts and the like.
struct DrawingText {
    std::string text;
    bool is_whole = true;  // else other readers may find more in it
};
DrawingText drawing_text(QPDFObjectHandle stream, Part part);

// All that the object refers to, down to the next references. How deep direct values nest is
// bounded by the parser.
struct Reference {
    orvan::pdfobj::ObjectId target;
    Part part;
};
void add_references(QPDFObjectHandle object, Part part, std::vector<Reference>& references);

}  // namespace morvel
