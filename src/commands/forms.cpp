/*
 * Turns requests about form fields into calls on the forms functions, and their results into JSON
 * answers. Setting a value, resetting and the authoring commands go through change_form, which has
 * the keyed arguments read, runs the change through change_document and answers the affected
 * pages. Committing a value and switching scripts call the engine with the document id instead and
 * get a fuller result, which edit_answer writes. Listing and typed_field have answers of their
 * own. The readers and writers in the unnamed namespace fix the JSON names, and kind_names ties
 * the names of field kinds to the enum values by position.
 */
#include <nlohmann/json.hpp>

#include "document_requests.h"
#include "forms/authoring/authoring.h"
#include "forms/commit.h"
#include "forms/form_edit.h"
#include "forms/typed_field.h"

namespace orvan::commands {

using forms::FormFieldRow;
using pdf::RequestKind;

namespace {

// In the order of the kinds.
const std::initializer_list<std::string_view> kind_names{
    "text", "checkbox", "radioButton", "comboBox", "listBox", "pushButton", "signature", "unknown"};

void write_option(JsonWriter& json, const forms::FormFieldOption& option) {
    json.object({{"label", option.label}, {"export", option.export_value}});
}

void write_list_rows(JsonWriter& json, const forms::ListRows& rows) {
    json.object({{"first", rows.first},
                 {"height", rows.height},
                 {"top", rows.top},
                 {"quarterTurns", rows.quarter_turns}});
}

void write_row(JsonWriter& json, const FormFieldRow& row) {
    // The kind serves as a position in kind_names: value 4 is written as "listBox". A kind added
    // to the enum needs its name at the same place in the list, or the lookup gives a wrong name
    // or runs past the end.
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
                 {"rows", row.rows, write_list_rows},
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

forms::FormFieldPatch read_form_field_patch(const nlohmann::json& value) {
    if (!value.is_object()) refuse_type(value, "internally tagged enum FormFieldPatch");
    const std::string& kind = read_text(required_member(value, "kind"));
    if (kind == "text") return forms::TextValue{read_text(required_member(value, "value"))};
    if (kind == "checked") return forms::CheckedValue{read_flag(required_member(value, "checked"))};
    if (kind == "selection") {
        // `first` may be left out and then counts as 0. The test with contains is needed because
        // operator[] on a const json must not be given a missing key. So
        // {"kind":"selection","indices":[2]} gives index 2 with a first of 0.
        return forms::SelectedOptions{read_list(required_member(value, "indices"), read_u32),
                                      value.contains("first") ? read_u32(value["first"]) : 0};
    }
    throw ValueError("unknown variant `" + kind +
                     "`, expected one of `text`, `checked`, `selection`");
}

forms::FormFieldKind read_form_field_kind(const nlohmann::json& value) {
    return static_cast<forms::FormFieldKind>(read_variant(value, kind_names, "enum FormFieldKind"));
}

void write_form_field_listing(JsonWriter& json, const forms::FormFieldListing& listing) {
    json.object({{"fields", listing.fields, write_row},
                 {"hasAcroform", listing.has_acroform},
                 {"isXfa", listing.is_xfa},
                 {"hasScripts", listing.has_scripts},
                 {"isLeftOpen", listing.is_left_open}});
}

forms::FormFieldCreateOpts read_create_opts(const nlohmann::json& value) {
    using Options = forms::FormFieldCreateOpts;
    // Each Member ties a JSON name to a field and its reader, so the two names may differ. For
    // "export" they must, since export is a C++ keyword and cannot name a field.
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
    // The reader beside each name fixes the JSON type that is accepted. list_of makes a reader of
    // lists from a reader of one element, so options are read one by one with read_option and
    // colours as lists of numbers.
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
    const std::string& mode = read_text(required_member(value, "mode"));
    // The result holds either a computed order or an explicit list of widgets. widgetOrder is
    // looked up for "manual" alone and ignored with the other modes:
    // {"mode":"manual","widgetOrder":[4,2,7]} gives the list 4, 2, 7.
    if (mode == "rows") return forms::ComputedTabOrder::Rows;
    if (mode == "columns") return forms::ComputedTabOrder::Columns;
    if (mode == "manual") return read_list(required_member(value, "widgetOrder"), read_u64);
    throw ValueError("unknown variant `" + mode + "`, expected one of `rows`, `columns`, `manual`");
}

void write_message(JsonWriter& json, const forms::FieldMessage& message) {
    json.object({{"fieldName", message.field_name}, {"message", message.message}});
}

Answer edit_answer(const forms::FormEditResult& result) {
    // The binding goes by position, so `values` must have exactly these four members in this
    // order. Adding one there stops this line from compiling, and reordering them changes what
    // each JSON name below stands for.
    const auto& [pages, refusal, not_calculated, shortcomings] = result.values;
    return change_answer(result.document, {{"affectedPages", pages},
                                           {"summary", result.summary, write_form_field_listing},
                                           {"validationError", refusal, write_message},
                                           {"notCalculated", not_calculated},
                                           {"shortcomings", shortcomings, write_message}});
}

// `change` answers the pages that look different.
template <typename Change, typename... Reads>
Answer change_form(AppState& state, RequestKind kind, const Arguments& arguments,
                   const Change& change, const Key<Reads>&... keys) {
    // change_document returns what became of the document and not what `change` answered, so the
    // pages come out through the reference capture. They are read after it has returned, when the
    // work has been done.
    forms::AffectedPages pages;
    // The values are the document and then one value for each key, in the order of the keys. That
    // order must therefore match the parameters of `change`: page_key, widget_key and a patch lead
    // to change(document, page, index, patch).
    const auto work = [&](auto&... values) { pages = change(values...); };
    const DocumentChange done = change_document(state, kind, arguments, work, keys...);
    return change_answer(done, {{"affectedPages", pages}});
}

// By which a field is told from others.
const Key page_key{"page", read_u16};
const Key widget_key{"annotIndex", read_u64};

}  // namespace

Answer list_form_fields(AppState& state, const Arguments& arguments) {
    return written_answer(
        write_form_field_listing,
        ask_document(state, RequestKind::ListFormFields, arguments, forms::list_form_fields));
}

Answer set_form_field_value(AppState& state, const Arguments& arguments) {
    // Filling in runs as FillForm here and in the reset, while the authoring commands below run as
    // MakeForm.
    return change_form(state, RequestKind::FillForm, arguments, forms::set_form_field_value,
                       page_key, widget_key, Key{"patch", read_form_field_patch});
}

Answer commit_and_recompute(AppState& state, const Arguments& arguments) {
    // The arguments are read before the engine is called, so a malformed one ends the request with
    // the document unchanged.
    const std::string document_id = arguments.text("documentId");
    const std::uint16_t page = arguments.page_index("page");
    const std::uint64_t annot_index = arguments.unsigned_number("annotIndex");
    const forms::FormFieldPatch patch = arguments.read("patch", read_form_field_patch);
    const bool must_suit_format = arguments.optional_flag("mustSuitFormat");
    // Without the flag the value is checked for its range alone; mustSuitFormat adds the format.
    const auto check =
        must_suit_format ? forms::ValueCheck::FormatAndRange : forms::ValueCheck::Range;
    // This bypasses change_form because the result brings its own account of the document,
    // together with the refusal, the fields not calculated and a new summary.
    return edit_answer(
        forms::commit_and_recompute(state.engine, document_id, page, annot_index, patch, check));
}

Answer set_form_scripts_enabled(AppState& state, const Arguments& arguments) {
    const std::string document_id = arguments.text("documentId");
    const bool enabled = arguments.flag("enabled");
    return edit_answer(forms::set_form_scripts_enabled(state.engine, document_id, enabled));
}

Answer reset_form_fields(AppState& state, const Arguments& arguments) {
    std::optional<forms::ResetButton> button;
    // A page makes annotIndex a required argument, since the two together name the button. Without
    // a page annotIndex is not looked at, and reset_form gets an empty optional.
    if (const auto page = arguments.read_optional("page", read_u16))
        button = {*page, arguments.unsigned_number("annotIndex")};
    // The button has been read already, so no keys are passed and change_form calls this with the
    // document alone. Capturing by reference is enough, as the change is over before change_form
    // returns.
    const auto reset = [&](pdf::EngineDocument& document) {
        return forms::reset_form(document, button);
    };
    return change_form(state, RequestKind::FillForm, arguments, reset);
}

Answer typed_field(AppState& state, const Arguments& arguments) {
    const std::string document_id = arguments.text("documentId");
    forms::TypedValue typed;
    typed.page = arguments.page_index("page");
    typed.annot_index = arguments.unsigned_number("annotIndex");
    typed.scale = arguments.real("scale");
    const forms::FormFieldPatch patch = arguments.read("patch", read_form_field_patch);
    // A patch holds one alternative, so at most one of these two tests succeeds. A "checked" patch
    // matches neither and leaves words and chosen at their initial values.
    if (const auto* words = std::get_if<forms::TextValue>(&patch)) typed.words = words->text;
    if (const auto* chosen = std::get_if<forms::SelectedOptions>(&patch)) typed.chosen = *chosen;
    return JsonText{forms::typed_field(state.engine, document_id, typed), {}};
}

Answer create_form_field(AppState& state, const Arguments& arguments) {
    return change_form(state, RequestKind::MakeForm, arguments, forms::create_form_field, page_key,
                       Key{"rect", read_norm_rect}, Key{"kind", read_form_field_kind},
                       Key{"opts", read_create_opts});
}

Answer update_form_field(AppState& state, const Arguments& arguments) {
    return change_form(state, RequestKind::MakeForm, arguments, forms::update_form_field, page_key,
                       widget_key, Key{"props", read_form_field_props_patch});
}

Answer move_form_field(AppState& state, const Arguments& arguments) {
    // C++ wants designated initialisers in the order of declaration, so FormFieldMove has to keep
    // page, annot_index and rect in this order. They are evaluated in it too, so a bad page is
    // reported before a bad rect.
    const forms::FormFieldMove move{.page = arguments.page_index("page"),
                                    .annot_index = arguments.unsigned_number("annotIndex"),
                                    .rect = arguments.read("rect", read_norm_rect)};
    // A single move is passed as a list of one and so shares its code with the batch.
    return change_form(state, RequestKind::MakeForm, arguments,
                       [&](auto& document) { return forms::move_form_fields(document, {move}); });
}

Answer batch_move_form_fields(AppState& state, const Arguments& arguments) {
    // The moves go into one call and so make one change of the document, with one answer for the
    // pages of them all.
    return change_form(state, RequestKind::MakeForm, arguments, forms::move_form_fields,
                       Key{"moves", list_of(read_form_field_move)});
}

Answer set_form_tab_order(AppState& state, const Arguments& arguments) {
    // No widget key is needed: the order is set for a page, and a manual one brings its widgets
    // within the mode.
    return change_form(state, RequestKind::MakeForm, arguments, forms::set_form_tab_order, page_key,
                       Key{"mode", read_tab_order_mode});
}

Answer delete_form_field(AppState& state, const Arguments& arguments) {
    return change_form(state, RequestKind::MakeForm, arguments, forms::delete_form_field, page_key,
                       widget_key);
}

Answer duplicate_form_field(AppState& state, const Arguments& arguments) {
    return change_form(state, RequestKind::MakeForm, arguments, forms::duplicate_form_field,
                       page_key, widget_key);
}

}  // namespace orvan::commands
