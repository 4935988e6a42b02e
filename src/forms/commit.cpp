#include "commit.h"

#include <functional>

#include "behaviours.h"
#include "calculate.h"
#include "field_listing.h"
#include "form_edit.h"
#include "pdf/object_edit.h"
#include "pdfobj/structure/form_fields.h"
#include "value_format.h"

namespace orvan::forms {

using pdf::RequestKind;

namespace {

constexpr const char* failure = "Could not serialize the document.";

struct OpenForm {
    pdfobj::Document objects;
    std::uint64_t version = 0;
    bool runs_scripts = false;
    bool is_xfa = false;
    FormEditResult result;
};

// Engine thread.
OpenForm open_form(pdf::EngineDocument& document) {
    OpenForm form{.objects = pdf::objects_to_edit(document, failure),
                  .version = document.version(),
                  .runs_scripts = document.runs_form_scripts(),
                  .is_xfa = is_full_xfa(document),
                  .result = {}};
    form.result.snapshot = document.snapshot();
    return form;
}

FormFieldListing list(const OpenForm& form) {
    FormFieldListing listing = list_fields(form.objects);
    listing.is_xfa = form.is_xfa;
    return listing;
}

FieldChanges recalculate(OpenForm& form, const FieldIndex& fields) {
    std::optional<form_scripts::CalculationScripts> scripts;
    if (form.runs_scripts) scripts.emplace(document_scripts(form.objects));
    Recalculation done =
        recalculate_form_fields(form.objects, fields, scripts ? &*scripts : nullptr);
    form.result.not_calculated = std::move(done.failed);
    return std::move(done.changes);
}

// Does nothing, and answers false, when the document has changed since the form was opened.
bool put_in_place(pdf::Engine& engine, const std::string& document_id, OpenForm& form,
                  const SharedBytes& bytes) {
    return engine.request(RequestKind::CommitAndRecompute, document_id,
                          [&](pdf::EngineDocument& document) {
                              if (document.version() != form.version) {
                                  document.leave_unchanged();
                                  return false;
                              }
                              document.replace(bytes);
                              form.result.page_sizes = pdf::collect_page_sizes(document.pdfium());
                              return true;
                          });
}

// For an answer that nothing was changed for.
std::vector<pdf::PageSize> present_sizes(pdf::Engine& engine, const std::string& document_id) {
    return engine.request(
        RequestKind::ReadDocument, document_id,
        [](pdf::EngineDocument& document) { return pdf::collect_page_sizes(document.pdfium()); });
}

std::optional<ValidationError> validate(const AddressedWidget& addressed,
                                        const FormFieldPatch& patch) {
    const auto* const text = std::get_if<TextValue>(&patch);
    if (!text) return std::nullopt;
    const FieldBehaviourSet behaviours = read_field_behaviours(addressed.field);
    const auto* const range =
        behaviours.validate ? std::get_if<RangeValidate>(&*behaviours.validate) : nullptr;
    if (!range) return std::nullopt;
    const auto message = range_violation_message(*range, behaviours.format, text->text);
    if (!message) return std::nullopt;
    return ValidationError{pdfobj::qualified_field_name(addressed.field).value_or(""), *message};
}

}  // namespace

FormEditResult commit_and_recompute(pdf::Engine& engine, const std::string& document_id,
                                    std::size_t page, std::size_t annot_index,
                                    const FormFieldPatch& patch) {
    for (;;) {
        OpenForm form = engine.request(RequestKind::CommitAndRecompute, document_id,
                                       [](pdf::EngineDocument& document) {
                                           document.leave_unchanged();
                                           refuse_full_xfa(document);
                                           return open_form(document);
                                       });
        FormEditResult& result = form.result;
        const SharedBytes bytes =
            pdf::edited_bytes(form.objects, failure, [&](const pdfobj::Document& objects) {
                pdfobj::state_parents(objects);
                const AddressedWidget addressed = widget_at(objects, page, annot_index);
                result.validation_error = validate(addressed, patch);
                if (result.validation_error) return;
                const FieldIndex fields(objects);
                FieldChanges changes = fill_form_field(fields, addressed.widget, patch);
                changes.add(recalculate(form, fields));
                AppearanceWriter(objects).finish(changes.widgets);
                result.affected_pages = changes.pages;
            });
        result.summary = list(form);
        if (result.validation_error) {
            result.page_sizes = present_sizes(engine, document_id);
            return std::move(result);
        }
        if (put_in_place(engine, document_id, form, bytes)) return std::move(result);
    }
}

FormEditResult set_form_scripts_enabled(pdf::Engine& engine, const std::string& document_id,
                                        bool enabled) {
    for (;;) {
        OpenForm form = engine.request(RequestKind::SetFormScriptsEnabled, document_id,
                                       [&](pdf::EngineDocument& document) {
                                           document.set_runs_form_scripts(enabled);
                                           return open_form(document);
                                       });
        FormEditResult& result = form.result;
        bool has_changed = false;
        SharedBytes bytes;
        if (enabled) {
            bytes = pdf::edited_bytes(form.objects, failure, [&](const pdfobj::Document& objects) {
                pdfobj::state_parents(objects);
                const FieldChanges changes = recalculate(form, FieldIndex(objects));
                has_changed = !changes.widgets.empty();
                if (!has_changed) return;
                AppearanceWriter(objects).finish(changes.widgets);
                result.affected_pages = changes.pages;
            });
        }
        result.summary = list(form);
        if (!has_changed) {
            result.page_sizes = present_sizes(engine, document_id);
            return std::move(result);
        }
        if (put_in_place(engine, document_id, form, bytes)) return std::move(result);
    }
}

FormFieldListing list_form_fields(pdf::EngineDocument& document) {
    const pdfobj::Document objects =
        pdf::read_objects(document, "Could not snapshot the document.");
    pdfobj::state_parents(objects);
    FormFieldListing listing = list_fields(objects);
    listing.is_xfa = is_full_xfa(document);
    return listing;
}

AffectedPages set_form_field_value(pdf::EngineDocument& document, std::size_t page,
                                   std::size_t annot_index, const FormFieldPatch& patch) {
    AffectedPages pages;
    edit_form(document, [&](const pdfobj::Document& objects) {
        const QPDFObjectHandle widget = widget_at(objects, page, annot_index).widget;
        FieldChanges changes = fill_form_field(FieldIndex(objects), widget, patch);
        pages = std::move(changes.pages);
        return std::move(changes.widgets);
    });
    return pages;
}

AffectedPages reset_form(pdf::EngineDocument& document) {
    AffectedPages pages;
    edit_form(document, [&](const pdfobj::Document& objects) {
        FieldChanges changes = reset_form_fields(FieldIndex(objects));
        pages = std::move(changes.pages);
        return std::move(changes.widgets);
    });
    return pages;
}

}  // namespace orvan::forms
