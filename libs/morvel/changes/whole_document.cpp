#include "whole_document.h"

#include <algorithm>
#include <array>
#include <map>

#include "field_value.h"
#include "pdfobj/operand.h"
#include "pdfobj/page_tree.h"
#include "pdfobj/stream_data.h"
#include "pdfobj/structure/name_tree.h"
#include "pdfobj/structure/page_annotations.h"
#include "pdfobj/syntax.h"
#include "pdfobj/text_string.h"

namespace morvel {

using orvan::pdfobj::Document;
using orvan::pdfobj::id_of;
using orvan::pdfobj::inherited;

namespace {

// By who has them: a page or an annotation, or else the number, which drawings within pages keep.
std::map<std::string, QPDFObjectHandle> read_tags(const Document& document) {
    std::map<std::string, QPDFObjectHandle> tags;
    QPDFObjectHandle root = document.catalog().getKeyIfDict("/StructTreeRoot");
    for (auto& [number, object] : orvan::pdfobj::read_number_tree(root.getKeyIfDict("/ParentTree")))
        tags.emplace(std::to_string(number), object);
    const auto give = [&](QPDFObjectHandle holder, const char* key) {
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

// One state of a form, for an annotation that may have resources of its own.
struct Style {
    QPDFObjectHandle form;
    QPDFObjectHandle resources;
    bool draws_all = false;  // though fields have looks

    bool has_font(const std::string& name) {
        return std::ranges::any_of(
            std::array{form.getKeyIfDict("/DR"), resources}, [&](QPDFObjectHandle holder) {
                return !holder.getKeyIfDict("/Font").getKeyIfDict(name).isNull();
            });
    }
};

// What a text takes from there. Only new ones may come, so one that was there is still the same.
std::string fonts_from_form(std::string_view content, QPDFObjectHandle own_fonts, Style style) {
    std::string found;
    for (const std::string& name : names_in(content)) {
        const bool is_own = !own_fonts.getKeyIfDict(name).isNull();
        if (!is_own && style.has_font(name)) found += name;
    }
    return found;
}

// An appearance that lacks a font gets it from the form.
std::string fonts_of_look(QPDFObjectHandle look, Style style) {
    std::string fonts;
    if (look.isDictionary()) {
        for (auto [state, one] : look.getDictAsMap())
            if (one.isStream()) fonts += fonts_of_look(one, style);
    }
    if (look.isStream()) {
        fonts += fonts_from_form(drawing_text(look, Part::Look),
                                 look.getDict().getKey("/Resources").getKeyIfDict("/Font"), style);
    }
    return fonts;
}

// What viewers take from the form to draw the annotation.
std::string taken_from_form(QPDFObjectHandle annotation, Style style) {
    QPDFObjectHandle look = annotation.getKey("/AP").getKeyIfDict("/N");
    std::string taken;
    if (!look.isNull()) {
        // Where the form asks for it, this window draws values anew, too, which pictures show.
        QPDFObjectHandle draws_all = style.form.getKeyIfDict("/NeedAppearances");
        taken = fonts_of_look(look, style) + (has_caption(annotation) ? draws_all.unparse() : "");
        if (!style.draws_all || !is_field(annotation)) return taken;
    }
    if (is_field(annotation) && shows_nothing_without_look(annotation)) return taken;
    QPDFObjectHandle text_style = inherited(annotation, "/DA");
    if (text_style.isNull()) text_style = style.form.getKeyIfDict("/DA");
    QPDFObjectHandle alignment = inherited(annotation, "/Q");
    if (alignment.isNull()) alignment = style.form.getKeyIfDict("/Q");
    const std::string text = text_style.isString() ? text_style.getStringValue() : "";
    return taken + text + alignment.unparse() +
           fonts_from_form(text, QPDFObjectHandle::newNull(), style);
}

// What the document says of itself, under the name that the metadata have for it.
using Properties = std::set<std::pair<std::string, std::string>>;

// What stands between the tags of this element, in whatever order and languages.
void add_texts(std::string_view xml, const std::string& element, Properties& texts) {
    const std::size_t begin = xml.find("<" + element), end = xml.find("</" + element, begin);
    if (begin == xml.npos || end == xml.npos) return;
    for (std::size_t at = begin; at < end;) {
        const std::size_t text = std::min(xml.find('>', at), end - 1) + 1;
        at = std::min(xml.find('<', text), end);
        const std::string_view found = xml.substr(text, at - text);
        if (found.find_first_not_of(" \t\r\n") != found.npos) texts.emplace(element, found);
    }
}

Properties stated_properties(const Document& document) {
    constexpr std::size_t largest_metadata = 1 << 24;
    constexpr std::pair<const char*, const char*> names[] = {{"/Title", "dc:title"},
                                                             {"/Author", "dc:creator"},
                                                             {"/Subject", "dc:description"},
                                                             {"/Keywords", "pdf:Keywords"}};
    Properties texts;
    QPDFObjectHandle information = document.trailer().getKey("/Info");
    for (const auto& [key, element] : names) {
        QPDFObjectHandle text = information.getKeyIfDict(key);
        if (text.isString())
            texts.emplace(element, orvan::pdfobj::decode_text(text.getStringValue()));
    }
    orvan::Bytes metadata;
    QPDFObjectHandle stream = document.catalog().getKey("/Metadata");
    if (!stream.isStream() ||
        !orvan::pdfobj::append_decoded_data(metadata, stream, largest_metadata)) {
        return texts;
    }
    for (const char* element : {"dc:title", "dc:creator", "dc:description"})
        add_texts(orvan::as_text(metadata), element, texts);
    return texts;
}

}  // namespace

bool are_tags_kept(const Document& before, const Document& after) {
    const auto former = read_tags(before), present = read_tags(after);
    std::set<std::string> known{"null"};
    for (const auto& [holder, tags] : former) {
        const auto now = present.find(holder);
        if (now == present.end() || text_of(now->second) != text_of(tags)) return false;
        known.insert(text_of(tags));
    }
    return std::ranges::all_of(present, [&](const auto& entry) {
        return known.contains(text_of(entry.second)) || is_tag_of_field(entry.second);
    });
}

bool are_properties_kept(const Document& before, const Document& after) {
    return std::ranges::includes(stated_properties(before), stated_properties(after));
}

std::set<std::string> names_in(std::string_view content) {
    std::set<std::string> names;
    for (std::size_t at = content.find('/'); at != content.npos; at = content.find('/', at + 1)) {
        std::size_t end = at + 1;  // to some readers any control character is a blank
        while (end < content.size() && !orvan::pdfobj::is_delimiter(content[end]) &&
               static_cast<unsigned char>(content[end]) > ' ')
            ++end;
        names.insert(orvan::pdfobj::name_operand(content.substr(at, end - at)));
    }
    return names;
}

bool are_values_drawn_otherwise(const Document& before, const Document& after) {
    QPDFObjectHandle former = before.catalog().getKey("/AcroForm");
    QPDFObjectHandle present = after.catalog().getKey("/AcroForm");
    QPDFObjectHandle asks = present.getKeyIfDict("/NeedAppearances");
    const bool draws_all = asks.isBool() && asks.getBoolValue();
    return std::ranges::any_of(orvan::pdfobj::read_pages(before), [&](QPDFObjectHandle page) {
        QPDFObjectHandle annotations = page.getKey("/Annots");
        return annotations.isArray() &&
               std::ranges::any_of(
                   annotations.getArrayAsVector(), [&](QPDFObjectHandle annotation) {
                       if (!annotation.isDictionary()) return false;
                       QPDFObjectHandle now =
                           annotation.isIndirect() ? after.object(id_of(annotation)) : annotation;
                       Style old_style{former, inherited(annotation, "/DR"), draws_all};
                       Style new_style{present, inherited(now, "/DR"), draws_all};
                       return taken_from_form(annotation, old_style) !=
                              taken_from_form(annotation, new_style);
                   });
    });
}

}  // namespace morvel
