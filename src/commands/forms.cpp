#include "command.h"
#include "form_answers.h"
#include "forms/commit.h"
#include "forms/fill.h"
#include "forms/form_edit.h"
#include "forms/typed_field.h"

namespace orvan::commands {

using pdf::RequestKind;

namespace {

void write_message(JsonWriter& json, const forms::FieldMessage& message) {
    json.begin_object();
    json.key("fieldName").value(message.field_name);
    json.key("message").value(message.message);
    json.end_object();
}

Answer edit_answer(const forms::FormEditResult& result) {
    JsonWriter json;
    json.begin_object();
    const auto& [pages, refusal, not_calculated, shortcomings] = result.values;
    write_meta_and_snapshot(json, result.document);
    write_affected_pages(json, pages);
    write_form_field_listing(json.key("summary"), result.summary);
    json.key("validationError");
    if (refusal) {
        write_message(json, *refusal);
    } else {
        json.null();
    }
    json.key("notCalculated").list(not_calculated);
    json.key("shortcomings").list(shortcomings, write_message).end_object();
    return json_answer(json);
}

}  // namespace

Answer list_form_fields(AppState& state, const Arguments& arguments) {
    const std::string document_id = arguments.text("documentId");
    return written_answer(
        write_form_field_listing,
        state.engine.request(RequestKind::ListFormFields, document_id, forms::list_form_fields));
}

Answer set_form_field_value(AppState& state, const Arguments& arguments) {
    const std::string document_id = arguments.text("documentId");
    const std::uint16_t page = arguments.page_index("page");
    const std::uint64_t annot_index = arguments.unsigned_number("annotIndex");
    const forms::FormFieldPatch patch = arguments.read("patch", read_form_field_patch);
    return change_form(state, RequestKind::SetFormFieldValue, document_id,
                       [&](pdf::EngineDocument& document) {
                           return forms::set_form_field_value(document, page, annot_index, patch);
                       });
}

Answer commit_and_recompute(AppState& state, const Arguments& arguments) {
    const std::string document_id = arguments.text("documentId");
    const std::uint16_t page = arguments.page_index("page");
    const std::uint64_t annot_index = arguments.unsigned_number("annotIndex");
    const forms::FormFieldPatch patch = arguments.read("patch", read_form_field_patch);
    const bool must_suit_format = arguments.optional_flag("mustSuitFormat");
    const auto check =
        must_suit_format ? forms::ValueCheck::FormatAndRange : forms::ValueCheck::Range;
    return edit_answer(
        forms::commit_and_recompute(state.engine, document_id, page, annot_index, patch, check));
}

Answer set_form_scripts_enabled(AppState& state, const Arguments& arguments) {
    const std::string document_id = arguments.text("documentId");
    const bool enabled = arguments.flag("enabled");
    return edit_answer(forms::set_form_scripts_enabled(state.engine, document_id, enabled));
}

Answer reset_form_fields(AppState& state, const Arguments& arguments) {
    return change_form(state, RequestKind::ResetFormFields, arguments.text("documentId"),
                       forms::reset_form);
}

Answer typed_field(AppState& state, const Arguments& arguments) {
    const std::string document_id = arguments.text("documentId");
    const forms::TypedWords typed{.page = arguments.page_index("page"),
                                  .annot_index = arguments.unsigned_number("annotIndex"),
                                  .words = arguments.text("words"),
                                  .scale = arguments.real("scale")};
    return JsonText{forms::typed_field(state.engine, document_id, typed), {}};
}

}  // namespace orvan::commands
