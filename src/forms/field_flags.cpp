/*
 * Reads a form field's type, flags and numeric limits, each as inherited from its parents, and
 * boils /FT and /Ff down to one kind.
 */
#include "field_flags.h"

namespace orvan::forms {

std::optional<std::int64_t> read_integer_attribute(const pdfobj::Glance& field, const char* key) {
    QPDFObjectHandle value = pdfobj::inherited_field_attribute(field, key);
    if (value.isInteger()) return value.getIntValue();
    const std::optional<double> number = pdfobj::number_of(value);
    // Comparing this way also turns away NaN, and the bounds keep the cast within 64 bits: 12.9
    // gives 12, 1e20 gives none.
    if (!number || !(*number > -1e15 && *number < 1e15)) return std::nullopt;
    return static_cast<std::int64_t>(*number);
}

std::optional<std::int64_t> read_field_flags(const pdfobj::Glance& field) {
    return read_integer_attribute(field, "/Ff");
}

FormFieldKind kind_of_field(const pdfobj::Glance& field) {
    QPDFObjectHandle type = pdfobj::inherited_field_attribute(field, "/FT");
    // Missing flags count as 0, so a bare /Btn is a checkbox and a bare /Ch a list box.
    const std::int64_t flags = read_field_flags(field).value_or(0);
    if (type.isNameAndEquals("/Tx")) return FormFieldKind::Text;
    if (type.isNameAndEquals("/Sig")) return FormFieldKind::Signature;
    if (type.isNameAndEquals("/Ch")) {
        return flags & flag::combo ? FormFieldKind::ComboBox : FormFieldKind::ListBox;
    }
    if (!type.isNameAndEquals("/Btn")) return FormFieldKind::Unknown;
    // Tested before the radio bit: a field with both is a push button.
    if (flags & flag::push_button) return FormFieldKind::PushButton;
    return flags & flag::radio ? FormFieldKind::RadioButton : FormFieldKind::Checkbox;
}

std::size_t read_length_limit(const pdfobj::Glance& field) {
    // A letter is at least so wide; more than this are no limit, and no comb.
    constexpr std::int64_t most_letters = 1000;
    // A limit of 12 gives 12, while 0, -3 and 1001 all give 0.
    const std::int64_t stated = read_integer_attribute(field, "/MaxLen").value_or(0);
    return stated > 0 && stated <= most_letters ? static_cast<std::size_t>(stated) : 0;
}

bool is_comb(std::int64_t flags) {
    return (flags & flag::comb) != 0 && (flags & (flag::multiline | flag::password)) == 0;
}

}  // namespace orvan::forms
