#include "drawn_fields.h"

#include <algorithm>

#include "field_value.h"
#include "pdfobj/content_stream.h"
#include "pdfobj/operand.h"
#include "pdfobj/page_tree.h"
#include "pdfobj/stream_data.h"
#include "places.h"
#include "same_scalar.h"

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
std::set<std::string> fonts_in(std::string_view content) {
    std::set<std::string> fonts;
    orvan::pdfobj::for_each_operation(content, [&](const orvan::pdfobj::Operation& operation) {
        if (operation.name == "Tf" && !operation.operands.empty()) {
            fonts.insert(orvan::pdfobj::name_operand(operation.operands.front()));
        }
        return true;
    });
    return fonts;
}

// Only new fonts may come, so one that was there is still the same.
bool finds_other_fonts(const std::set<std::string>& names, FormSettings before,
                       FormSettings after) {
    return std::ranges::any_of(names, [&](const std::string& name) {
        return before.fonts.getKeyIfDict(name).isNull() != after.fonts.getKeyIfDict(name).isNull();
    });
}

// An appearance that lacks a font gets it from the form.
bool is_look_drawn_otherwise(QPDFObjectHandle look, const FormSettings& before,
                             const FormSettings& after) {
    constexpr std::size_t largest_appearance = 1 << 20;
    if (look.isDictionary()) {
        return std::ranges::any_of(look.getKeys(), [&](const std::string& state) {
            QPDFObjectHandle one = look.getKey(state);
            return one.isStream() && is_look_drawn_otherwise(one, before, after);
        });
    }
    orvan::Bytes content;
    if (!look.isStream() ||
        !orvan::pdfobj::append_decoded_data(content, look, largest_appearance)) {
        return false;
    }
    std::set<std::string> fonts = fonts_in(orvan::as_text(content));
    QPDFObjectHandle own = look.getDict().getKey("/Resources").getKeyIfDict("/Font");
    std::erase_if(fonts, [&](const std::string& name) { return !own.getKeyIfDict(name).isNull(); });
    return finds_other_fonts(fonts, before, after);
}

bool is_drawn_otherwise(QPDFObjectHandle widget, FormSettings before, FormSettings after) {
    QPDFObjectHandle look = widget.getKey("/AP").getKeyIfDict("/N");
    if (is_look_drawn_otherwise(look, before, after)) return true;
    if (!is_field(widget)) {  // text that viewers set in a font of the form
        QPDFObjectHandle style = widget.getKey("/DA");
        return look.isNull() && style.isString() &&
               finds_other_fonts(fonts_in(style.getStringValue()), before, after);
    }
    QPDFObjectHandle type = inherited_entry(widget, "/FT");
    if (!type.isNameAndEquals("/Tx") && !type.isNameAndEquals("/Ch")) return false;
    if (!has_value(widget)) return false;
    const bool has_look = !look.isNull();
    if (before.needs_appearances && !after.needs_appearances && has_look) {
        return !shows_its_value(widget);
    }
    if (has_look && !before.needs_appearances) return false;
    QPDFObjectHandle style = inherited_entry(widget, "/DA");
    if (style.isNull() && !is_same_scalar(before.default_style, after.default_style)) return true;
    if (inherited_entry(widget, "/Q").isNull() &&
        !is_same_scalar(before.alignment, after.alignment))
        return true;
    if (style.isNull()) style = before.default_style;
    return style.isString() && finds_other_fonts(fonts_in(style.getStringValue()), before, after);
}

}  // namespace

bool are_values_drawn_otherwise(const Document& before, const Document& after) {
    const FormSettings old_settings = settings_of(before);
    const FormSettings new_settings = settings_of(after);
    const bool same = old_settings.needs_appearances == new_settings.needs_appearances &&
                      is_same_scalar(old_settings.default_style, new_settings.default_style) &&
                      is_same_scalar(old_settings.alignment, new_settings.alignment) &&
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
