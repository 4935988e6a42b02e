#pragma once

#include <string>

#include "app_state.h"
#include "command.h"
#include "document_answers.h"

namespace orvan::commands {

// What the page in the window gets back after a change, to show the document anew and to undo it.
using pdf::DocumentChange;

// One changing request; `change(EngineDocument&)` does the work.
template <typename Change>
DocumentChange change_document(AppState& state, pdf::RequestKind kind,
                               const std::string& document_id, Change change) {
    return state.engine.request(kind, document_id, [&](pdf::EngineDocument& document) {
        SharedBytes before = document.snapshot();
        change(document);
        return DocumentChange{document.page_sizes(), std::move(before)};
    });
}

// The members "meta" and "undoSnapshot", into an object that the caller has begun.
void write_meta_and_snapshot(JsonWriter& json, const DocumentChange& change);

// An object of these two alone.
Answer change_answer(const DocumentChange& change);

}  // namespace orvan::commands
