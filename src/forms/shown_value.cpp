/*
 * Works out what a text field or combo box shows for the value that is stored in it. The value,
 * flags, length limit and format are read first. A password then becomes dots, while other values
 * go through the format and, in a comb, are fitted into its cells. Raw values and sorted letters
 * are there for callers that compare a value with its drawing.
 */
#include "shown_value.h"

#include <algorithm>

#include "base/unicode.h"
#include "field_flags.h"
#include "field_text.h"
#include "pdfobj/text_string.h"
#include "value_format.h"

namespace orvan::forms {

namespace {

// Falls back to the value itself, as when a combo box holds a text that is not among its options.
std::string label_of(QPDFObjectHandle widget, const std::string& value) {
    for (const FormFieldOption& option :
         pdfobj::read_field_options(widget).value_or(std::vector<FormFieldOption>())) {
        if (option.export_value == value) return option.label;
    }
    return value;
}

// What has more letters than the comb has cells goes without the marks that its format adds.
void put_into_cells(ShownValue& shown, std::size_t cells, const std::string& value,
                    const std::optional<FieldBehaviour>& format) {
    const std::string kept = format ? kept_value(*format, shown.text, cells) : shown.text;
    // The first text that fits wins: with 9 cells, "123-45-6789" has 11 letters, so the value
    // "123456789" is taken. If none fits, the last one stays and gets as many cells as it has
    // letters.
    for (const std::string& text : {shown.text, value, kept}) {
        shown.text = text;
        shown.cells = std::max(drawable_text(text).size(), cells);
        if (shown.cells == cells) return;
    }
}

ShownValue formatted_value(QPDFObjectHandle widget, FormFieldKind kind, const std::string& value,
                           const std::optional<FieldBehaviour>& format) {
    const auto formatted = format ? format_field_value(*format, value) : std::nullopt;
    // A long postal code stays whole in a field that asks for a short one.
    const auto* special = format ? std::get_if<SpecialFormat>(&*format) : nullptr;
    // Only kind 0 can be turned down for being shorter than the value; the value is then shown as
    // it is, and not in red.
    const bool is_whole =
        formatted && (!special || special->kind != 0 || formatted->size() >= value.size());
    if (is_whole) return {.text = *formatted, .is_red = is_shown_in_red(*format, value)};
    return {.text = kind == FormFieldKind::ComboBox ? label_of(widget, value) : value};
}

bool states_length(const FieldBehaviour& format) {
    return std::holds_alternative<SpecialFormat>(format) ||
           std::holds_alternative<DateFormat>(format) || std::holds_alternative<TimeFormat>(format);
}

}  // namespace

std::string value_text(const pdfobj::Glance& field) {
    return pdfobj::pdf_object_text(pdfobj::inherited_field_attribute(field, "/V")).value_or("");
}

std::u32string letters_in(std::string_view text) {
    std::u32string letters = code_points(text);
    std::erase_if(letters, [](char32_t letter) {
        const bool is_break = letter == 0x2028 || letter == 0x2029;
        return letter == 0xA0 || letter <= ' ' || is_break || letter == 0xFEFF;
    });
    // Sorting takes the order out of the comparison: "ab c" and "cba" both give "abc".
    std::ranges::sort(letters);
    return letters;
}

ShownValue read_shown_value(QPDFObjectHandle widget, FormFieldKind kind) {
    const std::string value = value_text(widget);
    // Other kinds get no flags, so they are never taken for a password or a comb.
    const std::int64_t flags =
        kind == FormFieldKind::Text ? read_field_flags(widget).value_or(0) : 0;
    const std::size_t limit = kind == FormFieldKind::Text ? read_length_limit(widget) : 0;
    const std::size_t letters = code_points(value).size();
    const auto format = read_field_behaviours(pdfobj::field_of_widget(widget)).format;
    ShownValue shown;
    if (value.empty()) {
        if (is_comb(flags)) shown.cells = limit;
        return shown;
    }
    if (flags & flag::password) {
        for (std::size_t i = 0; i < letters; ++i)
            shown.text += "\u2022";
    } else {
        // This replaces the whole of shown, so limit and letters can be set only after it.
        shown = formatted_value(widget, kind, value, format);
        if (is_comb(flags) && limit > 0) put_into_cells(shown, limit, value, format);
    }
    const bool is_as_wanted =
        format && states_length(*format) && format_field_value(*format, value).has_value();
    shown.limit = is_as_wanted ? 0 : limit;
    shown.letters = letters;
    return shown;
}

}  // namespace orvan::forms
