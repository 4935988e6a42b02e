#pragma once

#include <string>
#include <vector>

#include "field_records.h"
#include "pdf/engine.h"

namespace orvan::forms {

// What the commands on a form ask for. All throw AppError.

// What a change of values has come to.
struct ValueChange {
    AffectedPages affected_pages;
    std::optional<FieldMessage> refusal;      // then nothing has changed
    std::vector<std::string> not_calculated;  // fields whose calculation has failed
    std::vector<FieldMessage> shortcomings;   // of the fields that were drawn anew
};

// With what the page needs to show the whole form anew.
struct FormEditResult {
    pdf::DocumentChange document;
    ValueChange values;
    FormFieldListing summary;
};

// What a typed value is held against. People are told of a wrong number or date while they can
// still mend it; programs may store any text.
enum class ValueCheck { Range, FormatAndRange };

// Stores a value that the user has typed or chosen, if the field takes it, and calculates what
// follows from it.
FormEditResult commit_and_recompute(pdf::Engine& engine, const std::string& document_id,
                                    std::size_t page, std::size_t annot_index,
                                    const FormFieldPatch& patch, ValueCheck check);

// Once scripts may run, all fields are calculated. They may even when that fails.
FormEditResult set_form_scripts_enabled(pdf::Engine& engine, const std::string& document_id,
                                        bool enabled);

// On the engine thread; the last two inside a changing request.

FormFieldListing list_form_fields(pdf::EngineDocument& document);

// Calculates nothing.
AffectedPages set_form_field_value(pdf::EngineDocument& document, std::size_t page,
                                   std::size_t annot_index, const FormFieldPatch& patch);

// Puts fields back to their default values: those that a button of the form is for, or all.
struct ResetButton {
    std::size_t page = 0;
    std::size_t annot_index = 0;
};
AffectedPages reset_form(pdf::EngineDocument& document, const std::optional<ResetButton>& button);

}  // namespace orvan::forms
