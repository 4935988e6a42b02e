#include "form_answers.h"

#include <nlohmann/json.hpp>

namespace orvan::commands {

using forms::FormFieldRow;

namespace {

// In the order of the kinds.
const std::initializer_list<std::string_view> kind_names{
    "text", "checkbox", "radioButton", "comboBox", "listBox", "pushButton", "signature", "unknown"};

template <typename List, typename Write>
void write_optional_list(JsonWriter& json, const std::optional<List>& list, Write write) {
    if (!list) {
        json.null();
        return;
    }
    json.begin_array();
    for (const auto& item : *list)
        write(item);
    json.end_array();
}

void write_colour(JsonWriter& json, const std::optional<forms::DrawnColor>& colour) {
    write_optional_list(json, colour, [&](float part) { json.value(part); });
}

void write_option(JsonWriter& json, const forms::FormFieldOption& option) {
    json.begin_object();
    json.key("label").value(option.label);
    json.key("export").value(option.export_value);
    json.end_object();
}

void write_row(JsonWriter& json, const FormFieldRow& row) {
    json.begin_object();
    json.key("page").value(row.page);
    json.key("annotIndex").value(row.annot_index);
    json.key("fieldName").value(row.field_name);
    json.key("kind").value(std::data(kind_names)[static_cast<std::size_t>(row.kind)]);
    write_norm_rect(json.key("rect"), row.rect);
    json.key("value").value(row.value);
    json.key("defaultValue").value(row.default_value);
    json.key("checked").value(row.checked);
    json.key("onState").value(row.on_state);
    write_optional_list(json.key("selected"), row.selected,
                        [&](std::uint32_t index) { json.value(index); });
    write_optional_list(json.key("options"), row.options,
                        [&](const auto& option) { write_option(json, option); });
    json.key("tooltip").value(row.tooltip);
    json.key("maxLen").value(row.max_len);
    json.key("fontName").value(row.font_name);
    json.key("fontSizePt").value(row.font_size_pt);
    json.key("alignment").value(row.alignment);
    json.key("required").value(row.required);
    json.key("readOnly").value(row.read_only);
    json.key("multiline").value(row.multiline);
    json.key("password").value(row.password);
    json.key("comb").value(row.comb);
    json.key("editableCombo").value(row.editable_combo);
    json.key("multiSelect").value(row.multi_select);
    json.key("tabIndex").value(row.tab_index);
    json.key("resetButton").value(row.reset_button);
    json.key("caption").value(row.caption);
    write_colour(json.key("textColor"), row.text_color);
    write_colour(json.key("borderColor"), row.border_color);
    write_colour(json.key("fillColor"), row.fill_color);
    json.key("displayValue").value(row.display_value);
    json.key("calculated").value(row.calculated);
    json.end_object();
}

}  // namespace

forms::FormFieldPatch read_form_field_patch(const nlohmann::json& value) {
    if (!value.is_object()) refuse_type(value, "internally tagged enum FormFieldPatch");
    const std::string& kind = read_text(required_member(value, "kind"));
    if (kind == "text") return forms::TextValue{read_text(required_member(value, "value"))};
    if (kind == "checked") return forms::CheckedValue{read_flag(required_member(value, "checked"))};
    if (kind == "selection") {
        return forms::SelectedOptions{read_list(required_member(value, "indices"), read_u32)};
    }
    throw ValueError("unknown variant `" + kind +
                     "`, expected one of `text`, `checked`, `selection`");
}

forms::FormFieldKind read_form_field_kind(const nlohmann::json& value) {
    return static_cast<forms::FormFieldKind>(read_variant(value, kind_names, "enum FormFieldKind"));
}

void write_form_field_listing(JsonWriter& json, const forms::FormFieldListing& listing) {
    json.begin_object().key("fields").list(listing.fields, write_row);
    json.key("hasAcroform").value(listing.has_acroform);
    json.key("isXfa").value(listing.is_xfa);
    json.key("hasScripts").value(listing.has_scripts);
    json.end_object();
}

void write_affected_pages(JsonWriter& json, const forms::AffectedPages& pages) {
    json.key("affectedPages").list(pages);
}

Answer form_change_answer(const DocumentChange& change, const forms::AffectedPages& pages) {
    JsonWriter json;
    json.begin_object();
    write_meta_and_snapshot(json, change);
    write_affected_pages(json, pages);
    return json_answer(json.end_object());
}

}  // namespace orvan::commands
