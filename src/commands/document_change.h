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

// Into an object that the caller has begun.
inline void write_meta_and_snapshot(JsonWriter& json, const DocumentChange& change) {
    json.members({{"meta", change.pages, write_document_meta}, {"undoSnapshot", change.snapshot}});
}

// An object of these two, with what else the command tells.
inline Answer change_answer(const DocumentChange& change,
                            std::initializer_list<JsonMember> more = {}) {
    JsonWriter json;
    write_meta_and_snapshot(json.begin_object(), change);
    return json_answer(json.members(more).end_object());
}

}  // namespace orvan::commands
