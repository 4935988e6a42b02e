/*
 * Tells what each object of a PDF file is taken for, judged by the way that leads to it.
 * add_references() has seen_part() narrow the expected part by the object itself, then asks
 * step_to() about each dictionary entry and part_of_item() about each list item. Direct values are
 * followed at once, while references are noted with their part, so that a walk can go on from
 * there. The table also says how an entry may change, which is only handed out here, not enforced.
 * No state is kept between calls.
 */
#include "parts.h"

#include <algorithm>
#include <set>

#include "pdfobj/page_tree.h"
#include "pdfobj/raw_object.h"
#include "pdfobj/reference_scan.h"
#include "pdfobj/stream_data.h"
#include "pdfobj/structure/dictionary_parts.h"

namespace morvel {

using orvan::pdfobj::id_of;

namespace {

// step_to() takes the first row that fits, so a row without keys, which catches all the rest, has
// to stand below the other rows of its holder: under Resources /Font leads to Fonts, any other key
// to Drawings. Field and Box have no such row; it would cut them off from the rows of Annotation.
const Step steps[] = {
    {Part::Catalog, {"/Pages"}, Part::Page},
    {Part::Catalog, {"/AcroForm"}, Part::Form, May::Begin},
    {Part::Catalog, {"/StructTreeRoot"}, Part::Tag, May::Begin},
    {Part::Catalog, {"/DSS", "/Extensions", "/Metadata", "/Version"}, Part::Free, May::Change},
    {Part::Catalog, {"/Outlines"}, Part::Way},
    {Part::Catalog, {"/OpenAction"}, Part::Goal},
    {Part::Catalog, {"/AA", "/Dests"}, Part::Goals},
    {Part::Catalog, {"/Names"}, Part::GoalNames},
    {Part::Catalog, {"/Threads", "/PieceInfo"}, Part::Story},
    {Part::Catalog, {"/Perms"}, Part::Signature},

    {Part::Page, {"/Kids", "/Parent"}, Part::Page},
    {Part::Page, {"/Annots"}, Part::Annotations},
    {Part::Page, {"/Contents"}, Part::Content},
    {Part::Page, {"/Resources"}, Part::Resources},
    {Part::Page, {"/MediaBox", "/CropBox", "/BleedBox", "/TrimBox", "/ArtBox"}, Part::Measures},
    {Part::Page, {"/PZ"}, Part::Measures},
    {Part::Page, {"/StructParents"}, Part::Other, May::Renumber},
    {Part::Page, {"/Tabs"}, Part::Other, May::Come},
    {Part::Page, {"/AA"}, Part::Goals},
    {Part::Page, {"/B", "/PieceInfo"}, Part::Story},

    {Part::Annotation, {"/Kids"}, Part::Annotations},
    {Part::Annotation, {"/Parent", "/Popup", "/IRT"}, Part::Annotation},
    {Part::Annotation, {"/P"}, Part::Page},
    {Part::Annotation, {"/A", "/PA"}, Part::Way},
    {Part::Annotation, {"/Dest"}, Part::Goal},
    {Part::Annotation, {"/AA"}, Part::Goals},
    {Part::Annotation, {"/AP"}, Part::Drawings},
    {Part::Annotation, {"/DR"}, Part::Resources},
    {Part::Annotation, {"/Rect", "/Border", "/C", "/QuadPoints"}, Part::Measures},
    {Part::Annotation, {"/MK"}, Part::Style},
    {Part::Annotation, {"/StructParent"}, Part::Other, May::Renumber},
    {Part::Style, {"/BC", "/BG"}, Part::Measures},

    {Part::Field, {"/V"}, Part::Value},
    {Part::Field, {"/AS", "/AP", "/RV", "/I"}, Part::Look},
    {Part::Field, {"/M"}, Part::Other, May::Change, true},
    {Part::Field, {"/MK"}, Part::Style, May::Begin},
    {Part::Field, {"/F", "/Ff"}, Part::Other, May::Lock, true},
    {Part::Box, {"/AP"}, Part::Drawings, May::GetLook},  // a tick was there when it was signed

    {Part::Form, {"/Fields"}, Part::Annotations},
    {Part::Form, {"/SigFlags"}, Part::Other, May::Change},
    {Part::Form, {"/DR"}, Part::FormResources, May::Come},
    {Part::Form, {"/CO"}, Part::Annotation, May::Change, true},
    // How fields look that are filled in already is seen to by are_values_drawn_otherwise().
    {Part::Form, {"/DA", "/Q"}, Part::Other, May::Come, true},
    // Fields that say other than they show would then show it.
    {Part::Form, {"/NeedAppearances"}, Part::Other, May::TurnOff, true},
    {Part::FormResources, {"/Font", "/Encoding", "/ProcSet"}, Part::FormFonts, May::Come},
    {Part::FormResources, {}, Part::Drawings},
    {Part::FormFonts, {}, Part::Drawing, May::Come},

    {Part::Tag, {"/K"}, Part::Tags},
    {Part::Tag, {"/P", "/Ref", "/IDTree", "/Kids", "/Names"}, Part::Tag},
    {Part::Tag, {"/Pg"}, Part::Page},
    {Part::Tag, {"/Obj"}, Part::Annotation},
    {Part::Tag, {"/ParentTree"}, Part::TagNumbers},
    {Part::Tag, {"/ParentTreeNextKey"}, Part::Other, May::Change},
    {Part::Tag, {"/RoleMap"}, Part::Other, May::Begin},
    {Part::TagNumbers, {"/Kids"}, Part::TagNumbers, May::Renumber},
    {Part::TagNumbers, {"/Nums", "/Limits"}, Part::Tag, May::Renumber},

    {Part::Way, {"/First", "/Last", "/Next", "/Prev", "/Parent", "/A"}, Part::Way},
    {Part::Way, {"/D", "/Dest"}, Part::Goal},
    {Part::Way, {"/T", "/AN", "/TA", "/Fields"}, Part::Annotation},
    {Part::Way, {"/SE", "/SD"}, Part::Tag},
    {Part::Goals, {}, Part::Goal},
    {Part::GoalNames, {"/Dests", "/Kids"}, Part::GoalNames},
    {Part::GoalNames, {"/Names"}, Part::Goals},
    {Part::GoalNames, {"/IDS", "/URLS"}, Part::Story},
    {Part::GoalNames, {"/IDTree"}, Part::Tag},
    {Part::Story, {"/P", "/O"}, Part::Page},
    {Part::Story, {}, Part::Story},

    {Part::Signature, {"/DocMDP", "/UR", "/UR3", "/Reference"}, Part::Signature},
    {Part::Signature, {"/Data"}, Part::Catalog},

    {Part::Resources, {"/Font"}, Part::Fonts},
    {Part::Resources, {}, Part::Drawings},
    {Part::Fonts, {}, Part::Drawing, May::GetFonts},
    {Part::Drawings, {}, Part::Drawing},
    {Part::Drawing, {"/Resources"}, Part::Resources},
    {Part::Drawing, {"/CharProcs"}, Part::Letters},
    {Part::Letters, {}, Part::Content},
    {Part::Drawing, {}, Part::Drawing},
    {Part::Content, {}, Part::Drawing},
    {Part::Look, {}, Part::Look},
};

// What holds for the second holds for the first, too.
std::optional<Part> kind_of(Part part) {
    // Leads from the special to the general: /AP has rows of its own for Box and for Field, but
    // /Rect of either is found only among those of Annotation.
    if (part == Part::Box) return Part::Field;
    if (part == Part::Field) return Part::Annotation;
    return std::nullopt;
}

// The standard allows none there, but some readers follow them all the same.
void add_references_in_content(QPDFObjectHandle stream, Part part,
                               std::vector<Reference>& references) {
    const std::string content = drawing_text(stream, part).text;
    orvan::pdfobj::find_references(content, 0, content.size(), [&](const auto& reference) {
        // The match has to end its word. In the colour operator of 1 0 0 RG the R only begins one,
        // so 0 0 R is no reference there.
        if (orvan::pdfobj::end_of_word(content, reference.last) != reference.last + 1) return;
        references.push_back(
            {{static_cast<std::uint32_t>(reference.number), reference.generation}, Part::Drawing});
    });
}

}  // namespace

const Step& step_to(Part holder, std::string_view key) {
    static const Step to_others{Part::Other, {}, Part::Other};
    for (std::optional<Part> part = holder; part; part = kind_of(*part)) {
        for (const Step& step : steps) {
            const bool fits =
                step.keys.size() == 0 || std::ranges::find(step.keys, key) != step.keys.end();
            if (step.holder == *part && fits) return step;
        }
    }
    // The default for keys without a row, such as /Type of a page. Other has no rows itself, so
    // all below it stays Other, and may only Stay.
    return to_others;
}

Part part_of_item(Part list, std::size_t index) {
    // In [12 0 R /Fit] item 0 is the page, and the rest says how to show it.
    if (list == Part::Goal) return index == 0 ? Part::Page : Part::Measures;
    if (list == Part::Annotations) return Part::Annotation;
    if (list == Part::Tags) return Part::Tag;
    return list == Part::Goals ? Part::Goal : list;
}

Part seen_part(Part expected, QPDFObjectHandle object) {
    if (expected == Part::Annotation && is_field(object)) {
        // A widget may leave /FT to the field above it, so its own entries are not enough.
        return orvan::pdfobj::inherited(object, "/FT").isNameAndEquals("/Btn") ? Part::Box
                                                                               : Part::Field;
    }
    // The value of a signature field is a dictionary; text, names and streams are what a field
    // shows.
    if (expected == Part::Value) return object.isDictionary() ? Part::Signature : Part::Look;
    // A dictionary in place of a list is its single item, so a lone one under /K is a Tag. Goals
    // stays as it is, since there a dictionary maps names to goals. Streams do not count as
    // dictionaries and keep the expected part.
    if (!object.isDictionary() || expected == Part::Goals) return expected;
    return expected == Part::Goal ? Part::Way : part_of_item(expected, 0);
}

bool is_field(QPDFObjectHandle object) {
    if (!object.isDictionary()) return false;
    QPDFObjectHandle subtype = object.getKey("/Subtype");
    // A subtype settles it alone: comments have a /T as well, for their title. Only without one do
    // the entries of the field tree count, and /T needs /Kids beside it.
    if (subtype.isName()) return subtype.getName() == "/Widget";
    return object.hasKey("/FT") || (object.hasKey("/T") && object.hasKey("/Kids"));
}

bool is_tag_of_field(QPDFObjectHandle tag, int depth) {
    constexpr int largest_depth = 20;
    // Any other key, such as /Alt, /ActualText or /MCID, makes the tag say something or take a
    // part of the page. Both sets are sorted alike, as includes() requires.
    static const std::set<std::string> known{"/Type", "/Obj", "/Pg", "/S", "/P",
                                             "/K",    "/ID",  "/T",  "/A", "/Lang"};
    // The limit on depth also ends the search when /K leads round in a circle.
    if (!tag.isDictionary() || depth > largest_depth ||
        !std::ranges::includes(known, tag.getKeys()))
        return false;
    if (tag.getKey("/Type").isNameAndEquals("/OBJR")) return is_field(tag.getKey("/Obj"));
    const std::vector<QPDFObjectHandle> kids = orvan::pdfobj::values_under(tag, "/K");
    // all_of() holds for an empty list, so a tag without kids has to be refused apart. Numbers
    // among the kids stand for marked content of the page, and fail as they are no dictionaries.
    return !kids.empty() && std::ranges::all_of(kids, [&](const QPDFObjectHandle& kid) {
        return is_tag_of_field(kid, depth + 1);
    });
}

DrawingText drawing_text(QPDFObjectHandle stream, Part part) {
    static const std::set<Part> drawn{Part::Drawing, Part::Look, Part::Resources, Part::Content};
    if (!stream.isStream() || !drawn.contains(part)) return {};
    // Pictures and fonts have neither a frame nor resources. What a drawing calls itself says
    // nothing to readers.
    QPDFObjectHandle entries = stream.getDict();
    // A stream with a frame or resources is read as a drawing even if it calls itself an /Image.
    const bool is_sure =
        part == Part::Content || entries.hasKey("/BBox") || entries.hasKey("/Resources");
    if (!is_sure && entries.getKey("/Subtype").isNameAndEquals("/Image")) return {};
    orvan::Bytes data;
    const bool is_whole = orvan::pdfobj::append_decoded_data(data, stream);
    const std::string_view text = orvan::as_text(data);
    // A zero byte shows binary data, but only where nothing else shows that the stream draws.
    if (!is_sure && text.find('\0') != text.npos) return {};
    // Data that could not be decoded in full is reported only for certain drawings; a font in
    // doubt counts as whole.
    return {std::string(text), is_whole || !is_sure};
}

void add_references(QPDFObjectHandle object, Part expected, std::vector<Reference>& references) {
    const Part part = seen_part(expected, object);
    const auto add = [&](const QPDFObjectHandle& value, Part own) {
        if (own == Part::Free) return;
        if (!value.isIndirect()) return add_references(value, own, references);
        // Noted under the expected part, since the target is not looked into here. seen_part()
        // narrows it when the target itself is passed in.
        references.push_back({id_of(value), own});
    };
    if (object.isArray()) {
        for (std::size_t i = 0; const QPDFObjectHandle& item : object.getArrayAsVector())
            add(item, part_of_item(part, i++));
        return;
    }
    if (object.isStream()) add_references_in_content(object, part, references);
    QPDFObjectHandle dictionary = object.isStream() ? object.getDict() : object;
    if (!dictionary.isDictionary()) return;
    // Under /AP of a field, Look leads through the dictionaries of states down to the stream that
    // draws. From there the rows of Drawing have to apply, so that /Resources leads to Resources;
    // the one row of Look would make it Look again.
    const Part holder = object.isStream() && part == Part::Look ? Part::Drawing : part;
    for (const auto& [key, value] : dictionary.getDictAsMap())
        add(value, step_to(holder, key).part);
}

}  // namespace morvel
