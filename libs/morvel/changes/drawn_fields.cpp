#include "drawn_fields.h"

#include <algorithm>

#include "field_value.h"
#include "parts.h"
#include "pdfobj/content_stream.h"
#include "pdfobj/operand.h"
#include "pdfobj/page_tree.h"

namespace morvel {

using orvan::pdfobj::Document;
using orvan::pdfobj::inherited;

namespace {

// The fonts that this text takes from the form, as "/Helv" in "/Helv 12 Tf 0 g". Only new ones may
// come, so one that was there is still the same.
std::string fonts_from_form(std::string_view content, QPDFObjectHandle own_fonts,
                            QPDFObjectHandle form) {
    QPDFObjectHandle fonts = form.getKeyIfDict("/DR").getKeyIfDict("/Font");
    std::string found;
    orvan::pdfobj::for_each_operation(content, [&](const orvan::pdfobj::Operation& operation) {
        if (operation.name != "Tf" || operation.operands.empty()) return true;
        const std::string name = orvan::pdfobj::name_operand(operation.operands.front());
        const bool is_own = !own_fonts.getKeyIfDict(name).isNull();
        if (!is_own && !fonts.getKeyIfDict(name).isNull()) found += name;
        return true;
    });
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

}  // namespace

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
