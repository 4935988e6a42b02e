/*
 * Carries out the commands on a form: committing a typed value, switching scripts on or off,
 * listing, setting and resetting fields. Each change of values is a function handed to
 * change_values, which applies it, draws the touched widgets anew and then replaces the document's
 * contents or leaves them alone. The two commands that take the engine go through change_and_list,
 * which picks where the work runs and lists the fields afterwards. Whether scripts may run is
 * remembered with the document and read at each change.
 */
#include "commit.h"

#include <functional>

#include "base/app_error.h"
#include "behaviours.h"
#include "calculate.h"
#include "field_flags.h"
#include "form_edit.h"
#include "known_form.h"
#include "left_open.h"
#include "pdf/object_edit.h"
#include "value_format.h"

namespace orvan::forms {

using pdf::RequestKind;

namespace {

constexpr const char* failure = "Could not serialize the document.";

// Whether people let them run.
struct FormScripts {
    // Off until set_form_scripts_enabled turns it on for the document.
    bool run = false;
};

// Why the field's own script refuses the text; none when it takes it or can't tell. Nothing is ever
// too little or too much when a field is emptied.
std::optional<std::string> script_refusal(const AddressedWidget& addressed,
                                          const FieldIndex& fields,
                                          const FieldBehaviourSet& behaviours,
                                          const std::string& text,
                                          form_scripts::CalculationScripts& scripts) {
    if (text.empty()) return std::nullopt;
    // The caller has made sure that there is a validation script.
    const auto verdict =
        judged_by_script(fields, addressed.field, *behaviours.validation_script, text, scripts);
    if (!verdict || verdict->is_taken) return std::nullopt;
    // The script's own words come first. Without them the bounds that it names are turned into a
    // range message, and a general sentence is the last resort.
    if (!verdict->reason.empty()) return verdict->reason;
    // A missing bound becomes 0, but its flag is off: with a least of 1 and no most, only the
    // minimum is checked.
    const RangeValidate range{verdict->least.has_value(), verdict->most.has_value(),
                              verdict->least.value_or(0), verdict->most.value_or(0)};
    return range_violation_message(range, behaviours.format, text)
        .value_or("The form does not take this value here.");
}

// What was typed becomes what the field keeps of it.
std::optional<FieldMessage> validate(const AddressedWidget& addressed, const FieldIndex& fields,
                                     FormFieldPatch& patch, ValueCheck check,
                                     form_scripts::CalculationScripts* scripts) {
    // Only text is checked; a patch of another kind passes as it is.
    auto* const value = std::get_if<TextValue>(&patch);
    if (!value) return std::nullopt;
    // A reference into the patch, so that the shortened or tidied text is what the caller stores.
    std::string& text = value->text;
    const FieldBehaviourSet behaviours = read_field_behaviours(addressed.field);
    const auto* const range =
        behaviours.validate ? std::get_if<RangeValidate>(&*behaviours.validate) : nullptr;
    std::optional<std::string> message;
    const bool is_typed = check == ValueCheck::FormatAndRange;
    const bool is_secret = read_field_flags(addressed.widget).value_or(0) & flag::password;
    if (is_typed && is_secret && !text.empty()) {
        message = "Anybody could read this password in the file. Leave the field empty.";
    } else if (is_typed && behaviours.format) {
        message = format_violation_message(*behaviours.format, text);
        // Comes before the range checks, which must judge the text that will be kept and not the
        // one typed.
        text = kept_value(*behaviours.format, text, read_length_limit(addressed.widget));
    }
    // The first complaint wins: range and script are asked only while there is no message yet.
    if (!message && range) message = range_violation_message(*range, behaviours.format, text);
    if (!message && behaviours.validation_script && scripts)
        message = script_refusal(addressed, fields, behaviours, text, *scripts);
    if (!message) return std::nullopt;
    return FieldMessage{pdfobj::qualified_field_name(addressed.field).value_or(""), *message};
}

// Changes values, and calculates what follows from them where `scripts` are handed on. May be
// called a second time, for the document as it was.
using Change = std::function<FieldChanges(const pdfobj::Document& objects, const FieldIndex& fields,
                                          form_scripts::CalculationScripts* scripts,
                                          std::optional<FieldMessage>& refusal)>;

// On the engine thread, or in a copy of the process.
ValueChange change_values(pdf::EngineDocument& document, const Change& change) {
    ValueChange done;
    bool is_changed = false;
    pdf::AmendedDocument amended = pdf::amended_document(
        document, failure, [&](const pdfobj::Document& objects, const pdfobj::Document& before) {
            const auto form = read_form(document.kept<KnownForm>(), before);
            keep_form(document, before, form);
            std::optional<form_scripts::CalculationScripts> scripts;
            // The runner is made for this attempt and lives no longer than it. Without permission
            // the change gets a null pointer, and script calculations are skipped.
            if (document.choice<FormScripts>().run) scripts.emplace(document_scripts(objects));
            // A second call must start afresh, or the refusal and messages of the first attempt
            // would remain.
            done = {};
            const FieldChanges changes = change(objects, FieldIndex(objects, *form),
                                                scripts ? &*scripts : nullptr, done.refusal);
            done.not_calculated = changes.not_calculated;
            is_changed = !changes.widgets.empty();
            // A refused value ends here as well, since it comes with no changes. The failed
            // calculations are already noted and still reach the caller.
            if (!is_changed) return;
            // Drawing waits until typed and calculated values are all stored, so that the widgets
            // show the final ones.
            AppearanceWriter writer(objects);
            writer.finish(changes.widgets);
            done.affected_pages = changes.pages;
            done.shortcomings = writer.shortcomings();
        });
    if (is_changed) {
        document.replace(std::move(amended.contents));
    } else {
        document.leave_unchanged();
    }
    return done;
}

void require_left_open(pdf::EngineDocument& document, std::size_t page, std::size_t annot_index) {
    const pdfobj::Document objects = pdf::read_objects(document, failure);
    const auto name = pdfobj::qualified_field_name(widget_at(objects, page, annot_index).field);
    // A field without a name can't be looked up among the open ones and is refused too.
    if (!name || !fields_left_open(document).contains(*name))
        throw AppError(AppError::SignedDocumentReadOnly);
}

// Scripts may take seconds: a copy of the process runs them, and the engine goes on serving other
// documents.
template <typename Work>
FormEditResult change_and_list(pdf::Engine& engine, const std::string& document_id,
                               const Work& work) {
    constexpr RequestKind kind = RequestKind::CommitAndRecompute;
    FormEditResult result;
    // The values are captured here and also handed to the engine below: what a copy of the process
    // writes to its memory does not appear in this one.
    const auto make = [&](pdf::EngineDocument& document) { result.values = work(document); };
    // Asked in a request of its own, because the answer decides how the change itself is run.
    const bool runs_scripts = engine.request(
        RequestKind::ReadDocument, document_id,
        [](pdf::EngineDocument& document) { return document.choice<FormScripts>().run; });
    result.document = runs_scripts ? engine.change_apart(kind, document_id, make, result.values)
                                   : engine.change_soon(kind, document_id, make, result.values);
    // Asked for after the change, so that the list shows the new values.
    result.summary = engine.request(RequestKind::ListFormFields, document_id, list_form_fields);
    return result;
}

}  // namespace

FormEditResult commit_and_recompute(pdf::Engine& engine, const std::string& document_id,
                                    std::size_t page, std::size_t annot_index,
                                    const FormFieldPatch& patch, ValueCheck check) {
    const auto fill = [&](const pdfobj::Document& objects, const FieldIndex& fields,
                          form_scripts::CalculationScripts* scripts,
                          std::optional<FieldMessage>& refusal) {
        const AddressedWidget addressed = widget_at(objects, page, annot_index);
        // Validation rewrites the text, and this function may run twice: each run needs the patch
        // as it was given.
        FormFieldPatch kept = patch;
        refusal = validate(addressed, fields, kept, check, scripts);
        if (refusal) return FieldChanges();
        FieldChanges changes = fill_form_field(fields, addressed.widget, kept);
        // The typed value is stored by now, so the sums count it.
        changes.add(recalculate_form_fields(objects, fields, scripts));
        return changes;
    };
    return change_and_list(engine, document_id, [&](pdf::EngineDocument& document) {
        refuse_full_xfa(document);
        // Checked before anything changes. In a signed document only the fields that were left
        // open may be filled.
        if (document.has_signatures()) require_left_open(document, page, annot_index);
        ValueChange change = change_values(document, fill);
        if (document.has_signatures()) show_filled_in(document);
        return change;
    });
}

FormEditResult set_form_scripts_enabled(pdf::Engine& engine, const std::string& document_id,
                                        bool enabled) {
    // The permission is set first and separately: change_and_list reads it to choose where to run,
    // and it stays when the calculation fails.
    engine.request(
        RequestKind::SetFormScriptsEnabled, document_id,
        [&](pdf::EngineDocument& document) { document.choice<FormScripts>().run = enabled; });
    const auto calculate = [&](const pdfobj::Document& objects, const FieldIndex& fields,
                               form_scripts::CalculationScripts* scripts, auto&&...) {
        // Switching scripts off takes back no results; the document is left unchanged.
        return enabled ? recalculate_form_fields(objects, fields, scripts) : FieldChanges();
    };
    return change_and_list(engine, document_id, [&](pdf::EngineDocument& document) {
        return change_values(document, calculate);
    });
}

FormFieldListing list_form_fields(pdf::EngineDocument& document) {
    const pdfobj::Document objects =
        pdf::read_objects(document, "Could not snapshot the document.");
    const auto form = read_form(document.kept<KnownForm>(), objects);
    keep_form(document, objects, form);
    FormFieldListing listing = list_fields(*form, objects);
    listing.is_xfa = is_full_xfa(document);
    if (!document.has_signatures()) return listing;
    const std::set<std::string>& open = fields_left_open(document);
    listing.is_left_open = !open.empty();
    for (FormFieldRow& row : listing.fields) {
        // Signature fields are exempt and keep their own flag.
        const bool is_closed =
            row.kind != FormFieldKind::Signature && !open.contains(row.field_name);
        // This can only close a row, not open one. Where no field is left open, the rows stay as
        // they are and is_left_open tells the caller.
        row.read_only |= listing.is_left_open && is_closed;
    }
    return listing;
}

AffectedPages set_form_field_value(pdf::EngineDocument& document, std::size_t page,
                                   std::size_t annot_index, const FormFieldPatch& patch) {
    refuse_full_xfa(document);
    // The script runner and the refusal are ignored: the text is stored without being checked.
    const auto fill = [&](const pdfobj::Document& objects, const FieldIndex& fields, auto&&...) {
        return fill_form_field(fields, widget_at(objects, page, annot_index).widget, patch);
    };
    return change_values(document, fill).affected_pages;
}

AffectedPages reset_form(pdf::EngineDocument& document, const std::optional<ResetButton>& button) {
    refuse_full_xfa(document);
    const auto reset = [&](const pdfobj::Document& objects, const FieldIndex& fields, auto&&...) {
        pdfobj::form_of(objects);  // or there is nothing to be reset
        // Null stands for no button, which resets the whole form.
        QPDFObjectHandle action = QPDFObjectHandle::newNull();
        if (button)
            action = widget_at(objects, button->page, button->annot_index).widget.getKey("/A");
        return reset_form_fields(fields, action);
    };
    return change_values(document, reset).affected_pages;
}

}  // namespace orvan::forms
