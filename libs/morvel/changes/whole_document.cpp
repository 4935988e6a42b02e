#include "whole_document.h"

#include <algorithm>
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

// What a text takes from the form. Only new ones may come, so one that was there is still the same.
std::string fonts_from_form(std::string_view content, QPDFObjectHandle own_fonts,
                            QPDFObjectHandle form) {
    QPDFObjectHandle fonts = form.getKeyIfDict("/DR").getKeyIfDict("/Font");
    std::string found;
    for (const std::string& name : names_in(content)) {
        const bool is_own = !own_fonts.getKeyIfDict(name).isNull();
        if (!is_own && !fonts.getKeyIfDict(name).isNull()) found += name;
    }
    return found;
}

// An appearance that lacks a font gets it from the form.
std::string fonts_of_look(QPDFObjectHandle look, QPDFObjectHandle form) {
    std::string fonts;
    if (look.isDictionary()) {
        for (auto [state, one] : look.getDictAsMap())
            if (one.isStream()) fonts += fonts_of_look(one, form);
    }
    if (look.isStream()) {
        fonts += fonts_from_form(drawing_text(look, Part::Look),
                                 look.getDict().getKey("/Resources").getKeyIfDict("/Font"), form);
    }
    return fonts;
}

// What viewers take from the form to draw the annotation.
std::string taken_from_form(QPDFObjectHandle annotation, QPDFObjectHandle form) {
    QPDFObjectHandle look = annotation.getKey("/AP").getKeyIfDict("/N");
    if (!look.isNull()) {
        // Where the form asks for it, this window draws values anew, too, which pictures show.
        QPDFObjectHandle draws_all = form.getKeyIfDict("/NeedAppearances");
        return fonts_of_look(look, form) + (has_caption(annotation) ? draws_all.unparse() : "");
    }
    if (is_field(annotation) && shows_nothing_without_look(annotation)) return {};
    QPDFObjectHandle style = inherited(annotation, "/DA");
    if (style.isNull()) style = form.getKeyIfDict("/DA");
    QPDFObjectHandle alignment = inherited(annotation, "/Q");
    if (alignment.isNull()) alignment = form.getKeyIfDict("/Q");
    const std::string text = style.isString() ? style.getStringValue() : "";
    return text + alignment.unparse() + fonts_from_form(text, QPDFObjectHandle::newNull(), form);
}

// What stands between the tags of this element, in whatever order and languages.
void add_texts(std::string_view xml, const std::string& element, std::set<std::string>& texts) {
    const std::size_t begin = xml.find("<" + element), end = xml.find("</" + element, begin);
    if (begin == xml.npos || end == xml.npos) return;
    for (std::size_t at = begin; at < end;) {
        const std::size_t text = std::min(xml.find('>', at), end - 1) + 1;
        at = std::min(xml.find('<', text), end);
        const std::string_view found = xml.substr(text, at - text);
        if (found.find_first_not_of(" \t\r\n") != found.npos) texts.emplace(found);
    }
}

std::set<std::string> stated_properties(const Document& document) {
    constexpr std::size_t largest_metadata = 1 << 24;
    std::set<std::string> texts;
    QPDFObjectHandle information = document.trailer().getKey("/Info");
    for (const char* key : {"/Title", "/Author", "/Subject", "/Keywords"}) {
        QPDFObjectHandle text = information.getKeyIfDict(key);
        if (text.isString()) texts.insert(orvan::pdfobj::decode_text(text.getStringValue()));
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
    return std::ranges::any_of(orvan::pdfobj::read_pages(before), [&](QPDFObjectHandle page) {
        QPDFObjectHandle annotations = page.getKey("/Annots");
        return annotations.isArray() &&
               std::ranges::any_of(
                   annotations.getArrayAsVector(), [&](QPDFObjectHandle annotation) {
                       return annotation.isDictionary() && taken_from_form(annotation, former) !=
                                                               taken_from_form(annotation, present);
                   });
    });
}

}  // namespace morvel
