/*
 * Carries out the requests that create, alter, move, order, duplicate and delete form fields. A
 * command reads its arguments into typed values and then gives change_form a lambda that passes
 * them to the matching forms function; change_form runs it on the document and answers the
 * affected pages. Deleting and duplicating need no more than the page and the widget, so they
 * share change_field. The lambdas capture by reference, and the arguments are read in full before
 * change_form is called, so a malformed one ends the request with the document untouched.
 */
#include <nlohmann/json.hpp>

#include "command.h"
#include "form_answers.h"
#include "forms/authoring/authoring.h"

namespace orvan::commands {

using pdf::EngineDocument;
using pdf::RequestKind;

namespace {

forms::FormFieldCreateOpts read_create_opts(const nlohmann::json& value) {
    using Options = forms::FormFieldCreateOpts;
    // The JSON name and the field may differ, and for "export" they must, because export is a C++
    // keyword.
    return read_members(value, "struct FormFieldCreateOpts",
                        Member{"radioGroup", &Options::radio_group, read_text},
                        Member{"export", &Options::export_value, read_text});
}

forms::FormFieldOption read_option(const nlohmann::json& value) {
    using Option = forms::FormFieldOption;
    return read_members(value, "struct FormFieldOption", Member{"label", &Option::label, read_text},
                        Member{"export", &Option::export_value, read_text});
}

forms::FormFieldPropsPatch read_form_field_props_patch(const nlohmann::json& value) {
    using Patch = forms::FormFieldPropsPatch;
    // The reader beside each name decides which JSON type is accepted. list_of builds a reader of
    // lists from one for a single element, so each entry of options goes through read_option.
    return read_members(
        value, "struct FormFieldPropsPatch", Member{"name", &Patch::name, read_text},
        Member{"tooltip", &Patch::tooltip, read_text},
        Member{"required", &Patch::required, read_flag},
        Member{"readOnly", &Patch::read_only, read_flag},
        Member{"multiline", &Patch::multiline, read_flag},
        Member{"password", &Patch::password, read_flag}, Member{"comb", &Patch::comb, read_flag},
        Member{"maxLen", &Patch::max_len, read_u32},
        Member{"options", &Patch::options, list_of(read_option)},
        Member{"defaultValue", &Patch::default_value, read_text},
        Member{"fontSizePt", &Patch::font_size_pt, read_f32},
        Member{"alignment", &Patch::alignment, read_u8},
        Member{"editableCombo", &Patch::editable_combo, read_flag},
        Member{"multiSelect", &Patch::multi_select, read_flag},
        Member{"export", &Patch::export_value, read_text},
        Member{"checkedByDefault", &Patch::checked_by_default, read_flag},
        Member{"textColor", &Patch::text_color, list_of(read_f32)},
        Member{"borderColor", &Patch::border_color, list_of(read_f32)},
        Member{"fillColor", &Patch::fill_color, list_of(read_f32)},
        Member{"caption", &Patch::caption, read_text});
}

forms::FormFieldMove read_form_field_move(const nlohmann::json& value) {
    using Move = forms::FormFieldMove;
    return read_members(value, "struct FormFieldMove", Member{"page", &Move::page, read_u16},
                        Member{"annotIndex", &Move::annot_index, read_u64},
                        Member{"rect", &Move::rect, read_norm_rect});
}

forms::TabOrderMode read_tab_order_mode(const nlohmann::json& value) {
    if (!value.is_object()) refuse_type(value, "internally tagged enum TabOrderMode");
    // The two computed orders give an enum value and "manual" gives a list of widget indices, so
    // the type of the result tells them apart. With "rows" or "columns" a widgetOrder is ignored.
    const std::string& mode = read_text(required_member(value, "mode"));
    if (mode == "rows") return forms::ComputedTabOrder::Rows;
    if (mode == "columns") return forms::ComputedTabOrder::Columns;
    if (mode == "manual") return read_list(required_member(value, "widgetOrder"), read_u64);
    throw ValueError("unknown variant `" + mode + "`, expected one of `rows`, `columns`, `manual`");
}

// For the two that need to know nothing but the widget.
Answer change_field(AppState& state, RequestKind kind, const Arguments& arguments,
                    forms::AffectedPages (*change)(EngineDocument&, std::size_t, std::size_t)) {
    // The pointer type of `change` is exact: a function with one more parameter, even one with a
    // default, no longer fits. Page and index are converted to std::size_t in the call.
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
    // The name is matched against the known kinds here, so an unknown one fails before a field is
    // made.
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
    // The initialisers have to follow the order in which FormFieldMove declares its members, and
    // they are evaluated in that order, so a bad page is reported before a bad rect.
    const forms::FormFieldMove move{.page = arguments.page_index("page"),
                                    .annot_index = arguments.unsigned_number("annotIndex"),
                                    .rect = arguments.read("rect", read_norm_rect)};
    // The braces make a list of one, so that a single move runs through the same function as a
    // batch.
    return change_form(
        state, RequestKind::MoveFormField, document_id,
        [&](EngineDocument& document) { return forms::move_form_fields(document, {move}); });
}

Answer batch_move_form_fields(AppState& state, const Arguments& arguments) {
    const std::string document_id = arguments.text("documentId");
    // Each element goes through the reader before the change begins, so one malformed move stops
    // the whole batch and no field is moved.
    const auto moves = arguments.list("moves", read_form_field_move);
    // The commands here each pass a RequestKind of their own, so a batch stays distinct from a
    // single move although both call forms::move_form_fields.
    return change_form(
        state, RequestKind::BatchMoveFormFields, document_id,
        [&](EngineDocument& document) { return forms::move_form_fields(document, moves); });
}

Answer set_form_tab_order(AppState& state, const Arguments& arguments) {
    const std::string document_id = arguments.text("documentId");
    const std::uint16_t page = arguments.page_index("page");
    // A manual order carries its widget indices within the mode, so no further argument is read.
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
