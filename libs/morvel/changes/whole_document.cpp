/*
 * Turns what a document states and shows beside its page contents into texts that can be compared
 * between two states. stated_properties does so for one document, from the information dictionary
 * and the parsed metadata. are_tags_kept and are_values_drawn_otherwise take both states: the
 * first matches tags by who holds them, the second describes each earlier annotation twice, with
 * the former form and with the present one, and looks for a difference. names_in serves the latter
 * by finding the fonts that a drawing or a style names.
 */
#include "whole_document.h"

#include <libxml/parser.h>

#include <algorithm>
#include <map>
#include <memory>

#include "base/unicode.h"
#include "field_value.h"
#include "pdfobj/operand.h"
#include "pdfobj/page_tree.h"
#include "pdfobj/stream_data.h"
#include "pdfobj/structure/dictionary_parts.h"
#include "pdfobj/structure/name_tree.h"
#include "pdfobj/structure/page_annotations.h"
#include "pdfobj/structure/widgets.h"
#include "pdfobj/syntax.h"
#include "pdfobj/text_string.h"

namespace morvel {

using orvan::pdfobj::Document;
using orvan::pdfobj::id_of;
using orvan::pdfobj::inherited;

namespace {

// By who has them: a page or an annotation, or else the number, which drawings within pages keep.
std::map<std::string, QPDFObjectHandle> read_tags(const Document& document) {
    // Every entry starts under its number, and pages and annotations then take theirs over. What
    // is left under a number was named by none of them.
    std::map<std::string, QPDFObjectHandle> tags;
    QPDFObjectHandle root = document.catalog().getKeyIfDict("/StructTreeRoot");
    for (auto& [number, object] : orvan::pdfobj::read_number_tree(root.getKeyIfDict("/ParentTree")))
        tags.emplace(std::to_string(number), object);
    const auto give = [&](QPDFObjectHandle holder, const char* key) {
        // extract() removes the entry, so a number can be given only once: page "5 0 R" with
        // number 3 takes over what was under "3". A holder without a number, or with one that is
        // already taken, gets null.
        const auto found = tags.extract(holder.getKeyIfDict(key).unparseResolved());
        tags[holder.unparse()] = found ? found.mapped() : QPDFObjectHandle::newNull();
    };
    for (QPDFObjectHandle page : orvan::pdfobj::read_pages(document)) {
        give(page, "/StructParents");
        for (const auto& [position, annotation] : orvan::pdfobj::page_annot_refs(page))
            give(annotation, "/StructParent");
    }
    return tags;
}

// As the objects that they are.
std::string text_of(QPDFObjectHandle tags) {
    return tags.isArray() ? tags.unparseResolved() : tags.unparse();
}

// What viewers take from the form and from the annotation's `own` resources to draw it. Fonts may
// come there, as long as no signed text names them.
std::string taken_from_form(QPDFObjectHandle annotation, QPDFObjectHandle form,
                            QPDFObjectHandle own, bool draws_all) {
    // Only good for comparison: the parts are strung together in a fixed order, so two results can
    // be compared if they were made with the same annotation and `draws_all`.
    std::string taken;
    const auto add_fonts = [&](const std::string& text, QPDFObjectHandle known) {
        for (const std::string& name : names_in(text)) {
            for (QPDFObjectHandle resources : {form.getKeyIfDict("/DR"), own}) {
                const bool has_font = !resources.getKeyIfDict("/Font").getKeyIfDict(name).isNull();
                // Only the name is noted. A font that newly appears under a name that the text
                // already uses makes the result longer and so different, unless the look's own
                // resources (`known`) have that name.
                if (has_font && known.getKeyIfDict(name).isNull()) taken += name;
            }
        }
    };
    QPDFObjectHandle look = annotation.getKey("/AP").getKeyIfDict("/N");
    // A dictionary holds one look for each state, such as on and off. It is no stream itself, so
    // the loop below passes over it.
    std::vector<QPDFObjectHandle> looks{look};
    if (look.isDictionary())
        for (const auto& [state, one] : look.getDictAsMap())
            looks.push_back(one);
    for (QPDFObjectHandle one : looks) {
        if (one.isStream())
            add_fonts(drawing_text(one, Part::Look).text,
                      one.getDict().getKey("/Resources").getKeyIfDict("/Font"));
    }
    // What viewers draw anew where the form asks for it, and nowhere else.
    if (is_field(annotation) && says_other_than_its_value(annotation))
        taken += form.getKeyIfDict("/NeedAppearances").unparse();
    // A look that is shown makes the default style irrelevant. Where viewers draw the fields anew,
    // a field's look does not count as shown, and the style matters again.
    const bool is_shown = !look.isNull() && !(draws_all && is_field(annotation));
    if (is_shown || (is_field(annotation) && shows_nothing_without_look(annotation))) return taken;
    for (const char* key : {"/DA", "/Q"}) {
        // The form's style is only a fallback, so a change to it counts just for annotations that
        // find none of their own.
        QPDFObjectHandle style = inherited(annotation, key);
        if (style.isNull()) style = form.getKeyIfDict(key);
        taken += style.unparse();
        if (style.isString()) add_fonts(style.getStringValue(), QPDFObjectHandle::newNull());
    }
    return taken;
}

// A string_view must not be made from a null pointer, which libxml2 uses for missing content.
std::string_view view(const xmlChar* text) {
    return text != nullptr ? reinterpret_cast<const char*>(text) : std::string_view();
}

// Where metadata repeat what people see, in whatever vocabulary; else empty.
std::string entry_for(const xmlChar* name) {
    // libxml2 gives names without their declared prefix, so dc:creator and pdf:Author both lead to
    // /Author. The date has a key of its own, apart from /CreationDate in the information
    // dictionary.
    static const std::map<std::string_view, std::string> entries{
        {"title", "/Title"},       {"Title", "/Title"},       {"creator", "/Author"},
        {"Author", "/Author"},     {"Subject", "/Subject"},   {"description", "/Subject"},
        {"Keywords", "/Keywords"}, {"CreateDate", "created"},
    };
    const auto found = entries.find(view(name));
    return found == entries.end() ? "" : found->second;
}

// The nodes beside this one, too. The parser limits how deep they lie.
void add_texts(const xmlNode* node, const std::string& entry, Properties& texts) {
    for (; node != nullptr; node = node->next) {
        const bool is_text = node->type == XML_TEXT_NODE || node->type == XML_CDATA_SECTION_NODE;
        if (is_text && !entry.empty() && !orvan::is_all_white_space(view(node->content)))
            texts.emplace(entry, view(node->content));
        if (node->type != XML_ELEMENT_NODE) continue;
        // XMP can state a property as an attribute, too. Its text goes by the attribute's own
        // name, whatever element it stands in.
        for (const xmlAttr* attribute = node->properties; attribute; attribute = attribute->next)
            add_texts(attribute->children, entry_for(attribute->name), texts);
        // The outermost known name wins: the text of a title lies deeper, in list elements, and
        // gets its entry from above.
        add_texts(node->children, entry.empty() ? entry_for(node->name) : entry, texts);
    }
}

void add_metadata(QPDFObjectHandle stream, Properties& texts) {
    constexpr std::size_t largest_metadata = 1 << 24;
    orvan::Bytes packet;
    if (!stream.isStream() ||
        !orvan::pdfobj::append_decoded_data(packet, stream, largest_metadata)) {
        return;
    }
    // Damaged XML still yields the nodes that could be read, and nothing is fetched from the
    // network. The size limit above also keeps the cast to int in range.
    const std::unique_ptr<xmlDoc, decltype(&xmlFreeDoc)> xml(
        xmlReadMemory(
            reinterpret_cast<const char*>(packet.data()), static_cast<int>(packet.size()), nullptr,
            nullptr, XML_PARSE_RECOVER | XML_PARSE_NONET | XML_PARSE_NOERROR | XML_PARSE_NOWARNING),
        xmlFreeDoc);
    if (!xml) return;
    // Names that are declared there can stand for any text.
    if (xml->intSubset != nullptr) texts.emplace("", orvan::as_text(packet));
    add_texts(xmlDocGetRootElement(xml.get()), "", texts);
}

}  // namespace

Properties stated_properties(const Document& document) {
    Properties texts;
    QPDFObjectHandle information = document.trailer().getKey("/Info");
    for (const char* key : {"/Title", "/Author", "/Subject", "/Keywords", "/CreationDate"}) {
        QPDFObjectHandle text = information.getKeyIfDict(key);
        if (text.isString()) texts.emplace(key, orvan::pdfobj::decode_text(text.getStringValue()));
    }
    add_metadata(document.catalog().getKey("/Metadata"), texts);
    return texts;
}

bool are_tags_kept(const Document& before, const Document& after) {
    const auto former = read_tags(before), present = read_tags(after);
    // New pages and annotations without tags have null in the map, which has to pass below.
    std::set<std::string> known{"null"};
    for (const auto& [holder, tags] : former) {
        const auto now = present.find(holder);
        // This also holds for entries still under a number: a drawing's number must lead to the
        // same tags as before, and no page or annotation may have taken it over.
        if (now == present.end() || text_of(now->second) != text_of(tags)) return false;
        known.insert(text_of(tags));
    }
    return std::ranges::all_of(present, [&](const auto& entry) {
        return known.contains(text_of(entry.second)) || is_tag_of_field(entry.second);
    });
}

std::set<std::string> names_in(std::string_view content) {
    std::set<std::string> names;
    for (std::size_t at = content.find('/'); at != content.npos; at = content.find('/', at + 1)) {
        std::size_t end = at + 1;  // to some readers any control character is a blank
        // Where char is signed, bytes above 127 would be negative without the cast and would end
        // the name too early.
        while (end < content.size() && !orvan::pdfobj::is_delimiter(content[end]) &&
               static_cast<unsigned char>(content[end]) > ' ')
            ++end;
        const std::string name(content.substr(at, end - at));
        names.insert(orvan::pdfobj::name_operand(name));
        // A zero byte ends names to some readers, and others do not decode it.
        const std::size_t zero = name.find("#00");
        // "/F1#00x" thus also gives "/F1#00x" as written and "/F1", beside what name_operand makes
        // of it.
        if (zero != name.npos) names.insert({name, name.substr(0, zero)});
    }
    return names;
}

bool are_values_drawn_otherwise(const Document& before, const Document& after) {
    QPDFObjectHandle former = before.catalog().getKey("/AcroForm");
    QPDFObjectHandle present = after.catalog().getKey("/AcroForm");
    // The later state decides for both sides. The results then differ by what the forms and
    // resources hold, and not because different parts were gathered.
    const bool draws_all = orvan::pdfobj::lets_viewers_draw(after);
    for (QPDFObjectHandle page : orvan::pdfobj::read_pages(before)) {
        for (QPDFObjectHandle annotation : orvan::pdfobj::values_under(page, "/Annots")) {
            if (!annotation.isDictionary()) continue;
            // A direct annotation has no id to look up in the later state, so it stands for itself
            // on both sides.
            QPDFObjectHandle now =
                annotation.isIndirect() ? after.object(id_of(annotation)) : annotation;
            // Both calls take the annotation as it was before; only the form and the /DR resources
            // come from different states.
            if (taken_from_form(annotation, former, inherited(annotation, "/DR"), draws_all) !=
                taken_from_form(annotation, present, inherited(now, "/DR"), draws_all))
                return true;
        }
    }
    return false;
}

}  // namespace morvel
