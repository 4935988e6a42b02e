#pragma once

#include <string>
#include <tuple>

#include "command.h"
#include "documents.h"

namespace orvan::commands {

// Commands for the document that "documentId" names. Most hand their other arguments on to a
// function of their domain, which takes them behind the EngineDocument:
//
//     ask_document(state, kind, arguments, links::list_links, Key{"page", read_u16})
template <typename Read>
struct Key {
    std::string_view name;
    Read read;
};

// `work` has to outlive what this answers.
template <typename Work, typename... Reads>
auto with_arguments(const Work& work, const Arguments& arguments, const Key<Reads>&... keys) {
    return [&work, values = std::tuple{arguments.read(keys.name, keys.read)...}](
               pdf::EngineDocument& document) {
        return std::apply(
            [&](const auto&... value) { return std::invoke(work, document, value...); }, values);
    };
}

template <typename Work, typename... Reads>
auto ask_document(AppState& state, pdf::RequestKind kind, const Arguments& arguments,
                  const Work& work, const Key<Reads>&... keys) {
    const std::string document_id = arguments.text("documentId");
    return state.engine.request(kind, document_id, with_arguments(work, arguments, keys...));
}

// What the page in the window gets back after a change, to show the document anew and to undo it.
using pdf::DocumentChange;

template <typename Change, typename... Reads>
DocumentChange change_document(AppState& state, pdf::RequestKind kind, const Arguments& arguments,
                               const Change& change, const Key<Reads>&... keys) {
    const auto work = [&](pdf::EngineDocument& document, const auto&... values) {
        SharedBytes before = document.snapshot();
        change(document, values...);
        return DocumentChange{document.page_sizes(), std::move(before)};
    };
    return ask_document(state, kind, arguments, work, keys...);
}

// For changes that look at what the pages draw, see Engine::change_soon().
template <typename Change, typename... Reads>
DocumentChange change_soon(AppState& state, pdf::RequestKind kind, const Arguments& arguments,
                           const Change& change, const Key<Reads>&... keys) {
    const std::string document_id = arguments.text("documentId");
    return state.engine.change_soon(kind, document_id, with_arguments(change, arguments, keys...));
}

// An object of "meta" and "undoSnapshot", with what else the command tells.
inline Answer change_answer(const DocumentChange& change,
                            std::initializer_list<JsonMember> more = {}) {
    JsonWriter json;
    json.begin_object().members(
        {{"meta", change.pages, write_document_meta}, {"undoSnapshot", change.snapshot}});
    return json_answer(json.members(more).end_object());
}

}  // namespace orvan::commands
