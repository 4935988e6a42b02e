#include "drawn_fields.h"

#include <algorithm>

#include "field_value.h"
#include "object_equality.h"
#include "pdfobj/content_stream.h"
#include "pdfobj/operand.h"
#include "pdfobj/page_tree.h"

namespace morvel {

using orvan::pdfobj::Document;

namespace {

struct FormSettings {
    QPDFObjectHandle default_style, alignment, fonts;
    bool needs_appearances = false;
};

FormSettings settings_of(const Document& document) {
    QPDFObjectHandle form = document.catalog().getKeyIfDict("/AcroForm");
    QPDFObjectHandle flag = form.getKeyIfDict("/NeedAppearances");
    return {form.getKeyIfDict("/DA"), form.getKeyIfDict("/Q"),
            form.getKeyIfDict("/DR").getKeyIfDict("/Font"), flag.isBool() && flag.getBoolValue()};
}

std::set<std::string> keys_of(QPDFObjectHandle dictionary) {
    return dictionary.isDictionary() ? dictionary.getKeys() : std::set<std::string>();
}

// "/Helv" in "/Helv 12 Tf 0 g".
std::string font_in(QPDFObjectHandle style) {
    std::string font;
    if (!style.isString()) return font;
    const std::string text = style.getStringValue();
    orvan::pdfobj::for_each_operation(text, [&](const orvan::pdfobj::Operation& operation) {
        if (operation.name == "Tf" && !operation.operands.empty()) {
            font = orvan::pdfobj::name_operand(operation.operands.front());
        }
        return true;
    });
    return font;
}

bool is_drawn_otherwise(QPDFObjectHandle widget, FormSettings before, FormSettings after) {
    QPDFObjectHandle type = inherited_entry(widget, "/FT");
    if (!type.isNameAndEquals("/Tx") && !type.isNameAndEquals("/Ch")) return false;
    if (!has_value(widget)) return false;
    const bool has_look = !widget.getKey("/AP").getKeyIfDict("/N").isNull();
    if (before.needs_appearances && !after.needs_appearances && has_look) {
        return !shows_its_value(widget);
    }
    if (has_look && !before.needs_appearances) return false;
    QPDFObjectHandle style = inherited_entry(widget, "/DA");
    if (style.isNull() && !objects_equal(before.default_style, after.default_style)) return true;
    if (inherited_entry(widget, "/Q").isNull() && !objects_equal(before.alignment, after.alignment))
        return true;
    const std::string font = font_in(style.isNull() ? before.default_style : style);
    return before.fonts.getKeyIfDict(font).isNull() != after.fonts.getKeyIfDict(font).isNull();
}

}  // namespace

bool are_values_drawn_otherwise(const Document& before, const Document& after) {
    const FormSettings old_settings = settings_of(before);
    const FormSettings new_settings = settings_of(after);
    const bool same = old_settings.needs_appearances == new_settings.needs_appearances &&
                      objects_equal(old_settings.default_style, new_settings.default_style) &&
                      objects_equal(old_settings.alignment, new_settings.alignment) &&
                      keys_of(old_settings.fonts) == keys_of(new_settings.fonts);
    if (same) return false;
    return std::ranges::any_of(orvan::pdfobj::read_pages(before), [&](QPDFObjectHandle page) {
        QPDFObjectHandle annotations = page.getKey("/Annots");
        return annotations.isArray() &&
               std::ranges::any_of(annotations.getArrayAsVector(), [&](QPDFObjectHandle widget) {
                   return widget.isDictionary() &&
                          is_drawn_otherwise(widget, old_settings, new_settings);
               });
    });
}

}  // namespace morvel
