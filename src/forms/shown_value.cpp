#include "shown_value.h"

#include "base/unicode.h"
#include "field_flags.h"
#include "option_list.h"
#include "pdfobj/text_string.h"
#include "value_format.h"

namespace orvan::forms {

namespace {

std::string label_of(QPDFObjectHandle widget, const std::string& value) {
    for (const FormFieldOption& option :
         pdfobj::read_field_options(widget).value_or(std::vector<FormFieldOption>())) {
        if (option.export_value == value) return option.label;
    }
    return value;
}

}  // namespace

ShownValue read_shown_value(QPDFObjectHandle widget, FormFieldKind kind) {
    const std::string value =
        pdfobj::pdf_object_text(pdfobj::inherited_field_attribute(widget, "/V")).value_or("");
    if (value.empty()) return {};
    if (kind == FormFieldKind::Text && (read_field_flags(widget).value_or(0) & flag::password)) {
        std::string dots;
        for (std::size_t i = code_points(value).size(); i > 0; --i)
            dots += "\u2022";
        return {.text = dots};
    }
    const auto format = read_field_behaviours(pdfobj::field_of_widget(widget)).format;
    const auto formatted = format ? format_field_value(*format, value) : std::nullopt;
    if (formatted) return {*formatted, *formatted != value, is_shown_in_red(*format, value)};
    // What a script of its own made of the value can only be kept.
    const bool has_own_format = format && std::holds_alternative<Unrecognised>(*format);
    return {kind == FormFieldKind::ComboBox ? label_of(widget, value) : value, has_own_format,
            false};
}

}  // namespace orvan::forms
