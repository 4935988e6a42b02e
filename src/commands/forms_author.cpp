#include <nlohmann/json.hpp>

#include "command.h"
#include "form_answers.h"
#include "forms/authoring/authoring.h"

namespace orvan::commands {

using pdf::EngineDocument;
using pdf::RequestKind;

namespace {

forms::FormFieldCreateOpts read_create_opts(const nlohmann::json& value) {
    return read_record(
        value, "struct FormFieldCreateOpts", {"radioGroup", "export"}, [](const Record& record) {
            return forms::FormFieldCreateOpts{.radio_group = record.optional_text("radioGroup"),
                                              .export_value = record.optional_text("export")};
        });
}

forms::FormFieldOption read_option(const nlohmann::json& value) {
    return read_record(
        value, "struct FormFieldOption", {"label", "export"}, [](const Record& record) {
            return forms::FormFieldOption{.label = read_text(record.required("label")),
                                          .export_value = read_text(record.required("export"))};
        });
}

forms::FormFieldPropsPatch read_form_field_props_patch(const nlohmann::json& value) {
    const auto read = [](const Record& record) {
        const auto flag = [&](const char* member) {
            return read_unless_null(record.optional(member), read_flag);
        };
        const auto numbers = [&](const char* member) {
            return read_unless_null(record.optional(member), [](const nlohmann::json& list) {
                return read_list(list, read_f32);
            });
        };
        return forms::FormFieldPropsPatch{
            .name = record.optional_text("name"),
            .tooltip = record.optional_text("tooltip"),
            .required = flag("required"),
            .read_only = flag("readOnly"),
            .multiline = flag("multiline"),
            .password = flag("password"),
            .comb = flag("comb"),
            .max_len = read_unless_null(record.optional("maxLen"),
                                        [](const nlohmann::json& length) {
                                            return static_cast<std::uint32_t>(
                                                read_unsigned(length, 0xFFFFFFFF, "u32"));
                                        }),
            .options = read_unless_null(
                record.optional("options"),
                [](const nlohmann::json& list) { return read_list(list, read_option); }),
            .default_value = record.optional_text("defaultValue"),
            .font_size_pt = read_unless_null(record.optional("fontSizePt"), read_f32),
            .alignment = read_unless_null(record.optional("alignment"), read_u8),
            .editable_combo = flag("editableCombo"),
            .multi_select = flag("multiSelect"),
            .export_value = record.optional_text("export"),
            .checked_by_default = flag("checkedByDefault"),
            .text_color = numbers("textColor"),
            .border_color = numbers("borderColor"),
            .fill_color = numbers("fillColor"),
            .caption = record.optional_text("caption")};
    };
    return read_record(value, "struct FormFieldPropsPatch",
                       {"name",          "tooltip",      "required",   "readOnly",
                        "multiline",     "password",     "comb",       "maxLen",
                        "options",       "defaultValue", "fontSizePt", "alignment",
                        "editableCombo", "multiSelect",  "export",     "checkedByDefault",
                        "textColor",     "borderColor",  "fillColor",  "caption"},
                       read);
}

forms::FormFieldMove read_form_field_move(const nlohmann::json& value) {
    return read_record(
        value, "struct FormFieldMove", {"page", "annotIndex", "rect"}, [](const Record& record) {
            return forms::FormFieldMove{.page = read_u16(record.required("page")),
                                        .annot_index = read_u64(record.required("annotIndex")),
                                        .rect = read_norm_rect(record.required("rect"))};
        });
}

forms::TabOrderMode read_tab_order_mode(const nlohmann::json& value) {
    if (!value.is_object()) refuse_type(value, "internally tagged enum TabOrderMode");
    const std::string& mode = read_text(required_member(value, "mode"));
    if (mode == "rows") return forms::ComputedTabOrder::Rows;
    if (mode == "columns") return forms::ComputedTabOrder::Columns;
    if (mode == "manual") return read_list(required_member(value, "widgetOrder"), read_u64);
    throw ValueError("unknown variant `" + mode + "`, expected one of `rows`, `columns`, `manual`");
}

// For the two that need to know nothing but the widget.
Answer change_field(AppState& state, RequestKind kind, const Arguments& arguments,
                    forms::AffectedPages (*change)(EngineDocument&, std::size_t, std::size_t)) {
    const std::string document_id = arguments.text("documentId");
    const std::uint16_t page = arguments.page_index("page");
    const std::uint64_t annot_index = arguments.unsigned_number("annotIndex");
    return change_form(state, kind, document_id, [&](EngineDocument& document) {
        return change(document, page, annot_index);
    });
}

}  // namespace

Answer create_form_field(AppState& state, const Arguments& arguments) {
    const std::string document_id = arguments.text("documentId");
    const std::uint16_t page = arguments.page_index("page");
    const NormRect rect = arguments.read("rect", read_norm_rect);
    const forms::FormFieldKind kind = arguments.read("kind", read_form_field_kind);
    const forms::FormFieldCreateOpts opts = arguments.read("opts", read_create_opts);
    return change_form(state, RequestKind::CreateFormField, document_id,
                       [&](EngineDocument& document) {
                           return forms::create_form_field(document, page, rect, kind, opts);
                       });
}

Answer update_form_field(AppState& state, const Arguments& arguments) {
    const std::string document_id = arguments.text("documentId");
    const std::uint16_t page = arguments.page_index("page");
    const std::uint64_t annot_index = arguments.unsigned_number("annotIndex");
    const auto props = arguments.read("props", read_form_field_props_patch);
    return change_form(state, RequestKind::UpdateFormField, document_id,
                       [&](EngineDocument& document) {
                           return forms::update_form_field(document, page, annot_index, props);
                       });
}

Answer move_form_field(AppState& state, const Arguments& arguments) {
    const std::string document_id = arguments.text("documentId");
    const forms::FormFieldMove move{.page = arguments.page_index("page"),
                                    .annot_index = arguments.unsigned_number("annotIndex"),
                                    .rect = arguments.read("rect", read_norm_rect)};
    return change_form(
        state, RequestKind::MoveFormField, document_id,
        [&](EngineDocument& document) { return forms::move_form_fields(document, {move}); });
}

Answer batch_move_form_fields(AppState& state, const Arguments& arguments) {
    const std::string document_id = arguments.text("documentId");
    const auto moves = arguments.list("moves", read_form_field_move);
    return change_form(
        state, RequestKind::BatchMoveFormFields, document_id,
        [&](EngineDocument& document) { return forms::move_form_fields(document, moves); });
}

Answer set_form_tab_order(AppState& state, const Arguments& arguments) {
    const std::string document_id = arguments.text("documentId");
    const std::uint16_t page = arguments.page_index("page");
    const forms::TabOrderMode mode = arguments.read("mode", read_tab_order_mode);
    return change_form(
        state, RequestKind::SetFormTabOrder, document_id,
        [&](EngineDocument& document) { return forms::set_form_tab_order(document, page, mode); });
}

Answer delete_form_field(AppState& state, const Arguments& arguments) {
    return change_field(state, RequestKind::DeleteFormField, arguments, forms::delete_form_field);
}

Answer duplicate_form_field(AppState& state, const Arguments& arguments) {
    return change_field(state, RequestKind::DuplicateFormField, arguments,
                        forms::duplicate_form_field);
}

}  // namespace orvan::commands
