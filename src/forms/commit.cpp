#include "commit.h"

#include <functional>

#include "base/unicode.h"
#include "behaviours.h"
#include "calculate.h"
#include "field_flags.h"
#include "form_edit.h"
#include "known_form.h"
#include "pdf/object_edit.h"
#include "pdfobj/structure/form_fields.h"
#include "value_format.h"

namespace orvan::forms {

using pdf::RequestKind;

namespace {

constexpr const char* failure = "Could not serialize the document.";

// Whether people let them run.
struct FormScripts {
    bool run = false;
};

struct OpenForm {
    std::optional<pdfobj::Amendment> amendment;
    std::optional<pdfobj::Document> whole;  // where the document can't be amended
    std::uint64_t version = 0;
    bool runs_scripts = false;
    bool is_xfa = false;
    KeptForm kept;
    std::shared_ptr<const KnownForm> fields;  // as they are now
    FormEditResult result;

    const pdfobj::Document& objects() const { return amendment ? amendment->objects() : *whole; }
    const pdfobj::Document& before() const { return amendment ? amendment->original() : *whole; }
};

// Engine thread.
OpenForm open_form(pdf::EngineDocument& document, bool may_amend) {
    OpenForm form{.amendment = may_amend ? pdf::begin_amendment(document, failure) : std::nullopt,
                  .whole = std::nullopt,
                  .version = document.version(),
                  .runs_scripts = document.choice<FormScripts>().run,
                  .is_xfa = is_full_xfa(document),
                  .kept = document.kept<KnownForm>(),
                  .fields = nullptr,
                  .result = {}};
    if (!form.amendment) form.whole = pdf::objects_to_edit(document, failure);
    form.result.snapshot = document.snapshot();
    return form;
}

// None when the document can't be amended after all.
std::optional<pdf::NewContents> edited_contents(
    OpenForm& form, const std::function<void(const pdfobj::Document&)>& edit) {
    if (form.amendment) return pdf::amended_contents(*form.amendment, failure, edit);
    return pdf::NewContents{pdf::edited_bytes(*form.whole, failure, edit)};
}

void read_fields(OpenForm& form) {
    form.fields = read_form(form.kept, fields_to_read(form.objects(), form.before(), form.kept),
                            Rows::Wanted);
}

// After edited_contents().
void read_changed_fields(OpenForm& form) {
    const KeptForm before =
        form.amendment ? KeptForm{form.fields, form.amendment->changed()} : KeptForm();
    form.fields = read_form(before, form.objects(), Rows::Wanted);
}

FormFieldListing list(const OpenForm& form) {
    FormFieldListing listing = list_fields(*form.fields, form.objects());
    listing.is_xfa = form.is_xfa;
    return listing;
}

// None as long as people have not let them run.
std::optional<form_scripts::CalculationScripts> scripts_of(const OpenForm& form) {
    if (!form.runs_scripts) return std::nullopt;
    return form_scripts::CalculationScripts(document_scripts(form.objects()));
}

FieldChanges recalculate(OpenForm& form, const FieldIndex& fields,
                         std::optional<form_scripts::CalculationScripts>& scripts) {
    Recalculation done =
        recalculate_form_fields(form.objects(), fields, scripts ? &*scripts : nullptr);
    form.result.not_calculated = std::move(done.failed);
    return std::move(done.changes);
}

void draw(OpenForm& form, const FieldChanges& changes) {
    AppearanceWriter writer(form.objects());
    writer.finish(changes.widgets);
    form.result.affected_pages = changes.pages;
    form.result.shortcomings = writer.shortcomings();
}

// Does nothing, and answers false, when the document has changed since the form was opened.
bool put_in_place(pdf::Engine& engine, const std::string& document_id, OpenForm& form,
                  const pdf::NewContents& contents) {
    return engine.request(RequestKind::CommitAndRecompute, document_id,
                          [&](pdf::EngineDocument& document) {
                              if (document.version() != form.version) {
                                  document.leave_unchanged();
                                  return false;
                              }
                              document.replace(contents);
                              if (contents.keeps_trees) {
                                  keep_form(document, form.objects(), form.fields);
                              }
                              form.result.page_sizes = document.page_sizes();
                              return true;
                          });
}

// For an answer that nothing was changed for.
std::vector<pdf::PageSize> present_sizes(pdf::Engine& engine, const std::string& document_id) {
    return engine.request(RequestKind::ReadDocument, document_id,
                          [](pdf::EngineDocument& document) { return document.page_sizes(); });
}

// Why the field's own script refuses the text; none when it takes it or can't tell. Nothing is ever
// too little or too much when a field is emptied.
std::optional<std::string> script_refusal(const AddressedWidget& addressed,
                                          const FieldIndex& fields,
                                          const FieldBehaviourSet& behaviours,
                                          const std::string& text,
                                          form_scripts::CalculationScripts& scripts) {
    if (text.empty()) return std::nullopt;
    const auto verdict =
        judged_by_script(fields, addressed.field, *behaviours.validation_script, text, scripts);
    if (!verdict || verdict->is_taken) return std::nullopt;
    if (!verdict->reason.empty()) return verdict->reason;
    const RangeValidate range{verdict->least.has_value(), verdict->most.has_value(),
                              verdict->least.value_or(0), verdict->most.value_or(0)};
    return range_violation_message(range, behaviours.format, text)
        .value_or("The form does not take this value here.");
}

std::optional<FieldMessage> validate(const AddressedWidget& addressed, const FieldIndex& fields,
                                     const FormFieldPatch& patch, ValueCheck check,
                                     std::optional<form_scripts::CalculationScripts>& scripts) {
    const auto* const text = std::get_if<TextValue>(&patch);
    if (!text) return std::nullopt;
    const FieldBehaviourSet behaviours = read_field_behaviours(addressed.field);
    const auto* const range =
        behaviours.validate ? std::get_if<RangeValidate>(&*behaviours.validate) : nullptr;
    std::optional<std::string> message;
    if (check == ValueCheck::FormatAndRange && behaviours.format)
        message = format_violation_message(*behaviours.format, text->text);
    if (!message && range) message = range_violation_message(*range, behaviours.format, text->text);
    if (!message && behaviours.validation_script && scripts)
        message = script_refusal(addressed, fields, behaviours, text->text, *scripts);
    if (!message) return std::nullopt;
    return FieldMessage{pdfobj::qualified_field_name(addressed.field).value_or(""), *message};
}

// "123-45-6789" has no room where the form counts on nine digits.
FormFieldPatch within_limit(const AddressedWidget& addressed, const FormFieldPatch& patch) {
    const auto* const value = std::get_if<TextValue>(&patch);
    const std::size_t limit = read_length_limit(addressed.widget);
    if (!value || limit == 0 || code_points(value->text).size() <= limit) return patch;
    const auto format = read_field_behaviours(addressed.field).format;
    return format ? TextValue{plain_value(*format, value->text)} : *value;
}

AffectedPages change_values(
    pdf::EngineDocument& document,
    const std::function<FieldChanges(const pdfobj::Document&, const FieldIndex&)>& change) {
    refuse_full_xfa(document);
    AffectedPages pages;
    pdf::amend_objects(
        document, failure, [&](const pdfobj::Document& objects, const pdfobj::Document& before) {
            const pdfobj::Document& read =
                fields_to_read(objects, before, document.kept<KnownForm>());
            const auto form = read_form(document.kept<KnownForm>(), read, Rows::IfKnown);
            if (&read == &before) keep_form(document, before, form);
            const FieldIndex fields(objects, *form);
            const FieldChanges changes = change(objects, fields);
            AppearanceWriter(objects).finish(changes.widgets);
            pages = changes.pages;
        });
    return pages;
}

}  // namespace

FormEditResult commit_and_recompute(pdf::Engine& engine, const std::string& document_id,
                                    std::size_t page, std::size_t annot_index,
                                    const FormFieldPatch& patch, ValueCheck check) {
    for (bool may_amend = true;;) {
        OpenForm form = engine.request(RequestKind::CommitAndRecompute, document_id,
                                       [&](pdf::EngineDocument& document) {
                                           document.leave_unchanged();
                                           refuse_full_xfa(document);
                                           return open_form(document, may_amend);
                                       });
        FormEditResult& result = form.result;
        const std::optional<pdf::NewContents> contents =
            edited_contents(form, [&](const pdfobj::Document& objects) {
                read_fields(form);
                const AddressedWidget addressed = widget_at(objects, page, annot_index);
                const FieldIndex fields(objects, *form.fields);
                auto scripts = scripts_of(form);
                result.validation_error = validate(addressed, fields, patch, check, scripts);
                if (result.validation_error) return;
                const bool is_typed = check == ValueCheck::FormatAndRange;
                FieldChanges changes = fill_form_field(
                    fields, addressed.widget, is_typed ? within_limit(addressed, patch) : patch);
                changes.add(recalculate(form, fields, scripts));
                draw(form, changes);
            });
        if (!contents) {
            may_amend = false;
            continue;
        }
        if (!result.validation_error) read_changed_fields(form);
        result.summary = list(form);
        if (result.validation_error) {
            result.page_sizes = present_sizes(engine, document_id);
            return std::move(result);
        }
        if (put_in_place(engine, document_id, form, *contents)) return std::move(result);
    }
}

FormEditResult set_form_scripts_enabled(pdf::Engine& engine, const std::string& document_id,
                                        bool enabled) {
    for (bool may_amend = true;;) {
        OpenForm form = engine.request(RequestKind::SetFormScriptsEnabled, document_id,
                                       [&](pdf::EngineDocument& document) {
                                           document.choice<FormScripts>().run = enabled;
                                           return open_form(document, may_amend);
                                       });
        FormEditResult& result = form.result;
        bool has_changed = false;
        std::optional<pdf::NewContents> contents;
        if (!enabled) read_fields(form);
        if (enabled) {
            contents = edited_contents(form, [&](const pdfobj::Document& objects) {
                read_fields(form);
                const FieldIndex fields(objects, *form.fields);
                auto scripts = scripts_of(form);
                const FieldChanges changes = recalculate(form, fields, scripts);
                has_changed = !changes.widgets.empty();
                if (has_changed) draw(form, changes);
            });
            if (!contents) {
                may_amend = false;
                continue;
            }
        }
        if (has_changed) read_changed_fields(form);
        result.summary = list(form);
        if (!has_changed) {
            result.page_sizes = present_sizes(engine, document_id);
            return std::move(result);
        }
        if (put_in_place(engine, document_id, form, *contents)) return std::move(result);
    }
}

FormFieldListing list_form_fields(pdf::EngineDocument& document) {
    const pdfobj::Document objects =
        pdf::read_objects(document, "Could not snapshot the document.");
    const bool states_parents =
        document.kept<KnownForm>().reading || pdfobj::states_parents(objects);
    if (!states_parents) pdfobj::state_parents(objects);
    const auto form = read_form(document.kept<KnownForm>(), objects, Rows::Wanted);
    if (states_parents) keep_form(document, objects, form);
    FormFieldListing listing = list_fields(*form, objects);
    listing.is_xfa = is_full_xfa(document);
    return listing;
}

AffectedPages set_form_field_value(pdf::EngineDocument& document, std::size_t page,
                                   std::size_t annot_index, const FormFieldPatch& patch) {
    return change_values(document, [&](const pdfobj::Document& objects, const FieldIndex& fields) {
        return fill_form_field(fields, widget_at(objects, page, annot_index).widget, patch);
    });
}

AffectedPages reset_form(pdf::EngineDocument& document) {
    return change_values(document, [](const pdfobj::Document&, const FieldIndex& fields) {
        return reset_form_fields(fields);
    });
}

}  // namespace orvan::forms
