#pragma once

#include "document_change.h"
#include "forms/field_records.h"

namespace orvan::commands {

// Throws ValueError.
forms::FormFieldPatch read_form_field_patch(const nlohmann::json& value);
forms::FormFieldKind read_form_field_kind(const nlohmann::json& value);

void write_form_field_listing(JsonWriter& json, const forms::FormFieldListing& listing);

// The member "affectedPages", into an object that the caller has begun.
void write_affected_pages(JsonWriter& json, const forms::AffectedPages& pages);

// One changing request on a form; `change(EngineDocument&)` answers the affected pages.
template <typename Change>
Answer change_form(AppState& state, pdf::RequestKind kind, const std::string& document_id,
                   Change change) {
    forms::AffectedPages pages;
    const DocumentChange done = change_document(
        state, kind, document_id, [&](pdf::EngineDocument& document) { pages = change(document); });
    return change_answer(done, {{"affectedPages", pages}});
}

}  // namespace orvan::commands
