/*
 * Translates between JSON and the form types that commands work with. A patch or a field kind from
 * a request is read into a typed value, and a patch with an unknown tag ends in an exception.
 * Listings and affected pages go the other way, into a JsonWriter. Field kinds pass in both
 * directions through one list of names, whose positions stand for the enum values, so the list and
 * the enum have to be kept in step.
 */
#include "form_answers.h"

#include <nlohmann/json.hpp>

namespace orvan::commands {

using forms::FormFieldRow;

namespace {

// In the order of the kinds.
const std::initializer_list<std::string_view> kind_names{
    "text", "checkbox", "radioButton", "comboBox", "listBox", "pushButton", "signature", "unknown"};

void write_option(JsonWriter& json, const forms::FormFieldOption& option) {
    json.object({{"label", option.label}, {"export", option.export_value}});
}

void write_row(JsonWriter& json, const FormFieldRow& row) {
    // The kind is used as a position in kind_names, so value 3 is written as "comboBox". The list
    // has eight names, which means a kind must lie between 0 and 7. std::data is needed because an
    // initializer_list has no operator[].
    json.object({{"page", row.page},
                 {"annotIndex", row.annot_index},
                 {"fieldName", row.field_name},
                 {"kind", std::data(kind_names)[static_cast<std::size_t>(row.kind)]},
                 {"rect", row.rect, write_norm_rect},
                 {"value", row.value},
                 {"defaultValue", row.default_value},
                 {"checked", row.checked},
                 {"onState", row.on_state},
                 {"selected", row.selected},
                 {"options", row.options, write_option},
                 {"tooltip", row.tooltip},
                 {"maxLen", row.max_len},
                 {"fontName", row.font_name},
                 {"fontSizePt", row.font_size_pt},
                 {"alignment", row.alignment},
                 {"required", row.required},
                 {"readOnly", row.read_only},
                 {"multiline", row.multiline},
                 {"password", row.password},
                 {"comb", row.comb},
                 {"editableCombo", row.editable_combo},
                 {"multiSelect", row.multi_select},
                 {"tabIndex", row.tab_index},
                 {"resetButton", row.reset_button},
                 {"caption", row.caption},
                 {"textColor", row.text_color},
                 {"borderColor", row.border_color},
                 {"fillColor", row.fill_color},
                 {"displayValue", row.display_value},
                 {"calculated", row.calculated}});
}

}  // namespace

forms::FormFieldPatch read_form_field_patch(const nlohmann::json& value) {
    // Tested before the tag is looked up, so that a bare string or number is refused for its type.
    if (!value.is_object()) refuse_type(value, "internally tagged enum FormFieldPatch");
    const std::string& kind = read_text(required_member(value, "kind"));
    // Just the member that belongs to the tag is read; others in the object are ignored.
    if (kind == "text") return forms::TextValue{read_text(required_member(value, "value"))};
    if (kind == "checked") return forms::CheckedValue{read_flag(required_member(value, "checked"))};
    if (kind == "selection") {
        return forms::SelectedOptions{read_list(required_member(value, "indices"), read_u32)};
    }
    throw ValueError("unknown variant `" + kind +
                     "`, expected one of `text`, `checked`, `selection`");
}

forms::FormFieldKind read_form_field_kind(const nlohmann::json& value) {
    // The reverse of write_row: "checkbox" stands at position 1 and gives the kind with value 1.
    return static_cast<forms::FormFieldKind>(read_variant(value, kind_names, "enum FormFieldKind"));
}

void write_form_field_listing(JsonWriter& json, const forms::FormFieldListing& listing) {
    json.object({{"fields", listing.fields, write_row},
                 {"hasAcroform", listing.has_acroform},
                 {"isXfa", listing.is_xfa},
                 {"hasScripts", listing.has_scripts}});
}

void write_affected_pages(JsonWriter& json, const forms::AffectedPages& pages) {
    json.key("affectedPages").list(pages);
}

}  // namespace orvan::commands
