/*
 * Serves redaction: it keeps the marks, searches for words, blacks out areas and removes hidden
 * data. The mark commands go through marks_answer and reply with a list of marks. The commands
 * that alter contents use the engine's change_apart and reply with change_answer, built from the
 * change it returns. The finding commands mostly hand the engine and a document id to a function
 * in redact and write out its findings.
 */
#include "document_requests.h"
#include "redact/apply.h"
#include "redact/hidden/removal.h"
#include "redact/marks/marks.h"
#include "redact/repeated_words.h"
#include "redact/search/search.h"
#include "redact/search/word.h"
#include "stamp_content/header_footers.h"

namespace orvan::commands {

using pdf::EngineDocument;
using pdf::RequestKind;
using redact::Marks;

namespace {

// `work` has to return marks, since its result is written as the list. It gets the document and
// then the values read under `keys`, in their order.
template <typename Work, typename... Reads>
Answer marks_answer(AppState& state, RequestKind kind, const Arguments& arguments, const Work& work,
                    const Key<Reads>&... keys) {
    return list_answer(ask_document(state, kind, arguments, work, keys...), redact::write_mark);
}

// Without a choice: everything that is found and can be removed.
Answer remove_hidden_data(AppState& state, const std::string& document_id,
                          const redact::ChosenCategories& chosen) {
    // Set inside the change and read after it. It tells the caller whether anything was removed,
    // since finding nothing is not an error.
    bool has_changed = false;
    DocumentChange change = state.engine.change_apart(
        RequestKind::ChangeContents, document_id,
        [&](EngineDocument& document) {
            // Given before the removal, while the document still is as the user left it.
            pdf::warn_unapplied_redaction_marks(document, document_id, "sanitize");
            has_changed = redact::remove_hidden_data(document, chosen);
        },
        has_changed);
    // A title and author that were given when saving are no part of the document until then. Who
    // undoes this gets them back as well.
    if (!change.info.empty()) {
        change.snapshot = pdf::apply_info_update(change.snapshot, change.info);
    }
    return change_answer(change, {{"changed", has_changed}});
}

}  // namespace

// Passes a single area as a list of one, so one mark and many take the same path through
// add_marks.
Answer add_redact_mark(AppState& state, const Arguments& arguments) {
    const redact::Area area{arguments.page_index("page"), arguments.read("rect", read_norm_rect)};
    return marks_answer(
        state, RequestKind::MarkForRedaction, arguments,
        [&](EngineDocument& document) -> Marks { return redact::add_marks(document, {area}); });
}

Answer add_redact_page_marks(AppState& state, const Arguments& arguments) {
    return marks_answer(state, RequestKind::MarkForRedaction, arguments, redact::add_page_marks,
                        Key{"pages", list_of(read_u16)});
}

Answer add_redact_marks(AppState& state, const Arguments& arguments) {
    return marks_answer(state, RequestKind::MarkForRedaction, arguments, redact::add_marks,
                        Key{"marks", redact::read_areas});
}

// Listing asks as ReadDocument, unlike the commands that add, delete or clear marks, because it
// changes nothing.
Answer list_redact_marks(AppState& state, const Arguments& arguments) {
    return marks_answer(
        state, RequestKind::ReadDocument, arguments,
        [](EngineDocument& document) -> Marks { return pdf::redaction_marks(document); });
}

Answer delete_redact_mark(AppState& state, const Arguments& arguments) {
    return marks_answer(state, RequestKind::MarkForRedaction, arguments, redact::delete_mark,
                        Key{"markId", read_text});
}

Answer clear_redact_marks(AppState& state, const Arguments& arguments) {
    // Read here and not through a key because it may be left out; clear_marks then gets an empty
    // optional.
    const auto page = arguments.read_optional("page", read_u16);
    return marks_answer(
        state, RequestKind::MarkForRedaction, arguments,
        [&](EngineDocument& document) { return redact::clear_marks(document, page); });
}

Answer apply_redactions(AppState& state, const Arguments& arguments) {
    const std::string document_id = arguments.text("documentId");
    // The areas come with the request, in the same form that add_redact_marks takes under "marks".
    const auto areas = arguments.read("redactions", redact::read_areas);
    std::vector<std::string> properties;
    const DocumentChange change = state.engine.change_apart(
        RequestKind::ChangeContents, document_id,
        [&](EngineDocument& document) {
            // The redaction runs as a callback inside forget_redacted_words, which can thus act
            // both before and after it. Calling the two one after the other would take that chance
            // away.
            stamp_content::forget_redacted_words(
                document, [&] { properties = redact::apply_redactions(document, areas); });
        },
        properties);
    // "changed" is fixed to true here, whereas remove_hidden_data reports what really happened.
    return change_answer(change, {{"changed", true}, {"properties", properties}});
}

Answer redact_word_at(AppState& state, const Arguments& arguments) {
    const std::string document_id = arguments.text("documentId");
    // Read as a 64-bit number and not as a page_index, and passed on at that width, so word_at has
    // to deal with large values.
    const std::uint64_t page = arguments.unsigned_number("page");
    const float x = arguments.real("x");
    const float y = arguments.real("y");
    return value_answer(redact::word_at(state.engine, document_id, page, x, y), write_norm_rect);
}

// Each row goes out as a list of two, the name first and the display name second, so the caller
// depends on their order.
Answer list_redact_patterns(AppState&, const Arguments&) {
    return list_answer(redact::pattern_catalogue(), [](JsonWriter& json, const auto& row) {
        json.list(std::array{row.name, row.display_name});
    });
}

Answer redact_search(AppState& state, const Arguments& arguments) {
    const std::string document_id = arguments.text("documentId");
    const auto spec = arguments.read("spec", redact::read_search_spec);
    // Drawings are no part of the document yet.
    const auto annotated_id = arguments.read_optional("annotatedId", read_text);
    // search gets two ids. Without "annotatedId" both are the document itself; with it, the second
    // names the document that has the drawings in it.
    return written_answer(
        redact::write_search_result,
        redact::search(state.engine, document_id, spec, annotated_id.value_or(document_id)));
}

Answer find_hidden_data(AppState& state, const Arguments& arguments) {
    return list_answer(redact::find_hidden_data(state.engine, arguments.text("documentId")),
                       redact::write_finding);
}

// Differs from sanitize_document only in the choice: here the caller names the categories, there
// none are given.
Answer remove_hidden(AppState& state, const Arguments& arguments) {
    const std::string document_id = arguments.text("documentId");
    return remove_hidden_data(state, document_id,
                              arguments.read("categories", redact::read_hidden_data_categories));
}

Answer sanitize_document(AppState& state, const Arguments& arguments) {
    return remove_hidden_data(state, arguments.text("documentId"), std::nullopt);
}

Answer redaction_obstacles(AppState& state, const Arguments& arguments) {
    const auto write = [](JsonWriter& json, const redact::Obstacle& obstacle) {
        // The last member tells the caller whether the obstacle can be removed.
        json.object({{"page", obstacle.page},
                     {"rect", obstacle.rect, write_norm_rect},
                     {"kind", obstacle.kind},
                     {"canGo", obstacle.can_go}});
    };
    return list_answer(redact::find_obstacles(state.engine, arguments.text("documentId")), write);
}

// The request names only the document, not single obstacles, so delete_obstacles has to find by
// itself what it deletes.
Answer delete_redaction_obstacles(AppState& state, const Arguments& arguments) {
    return change_answer(state.engine.change_apart(
        RequestKind::ChangeContents, arguments.text("documentId"), redact::delete_obstacles));
}

// The names of attached files that may hold words that nobody can search for.
Answer unsearched_attachments(AppState& state, const Arguments& arguments) {
    return list_answer(redact::unsearched_attachments(state.engine, arguments.text("documentId")));
}

// Where a picture under a mark is the reason that nothing can be blacked out.
Answer pages_refusing_redaction(AppState& state, const Arguments& arguments) {
    // Asked as a reading request: the answer lists pages and carries no changed document.
    return list_answer(
        state.engine.request_apart(RequestKind::ReadDocument, arguments.text("documentId"),
                                   redact::removal_failure, redact::find_refusing_pages));
}

}  // namespace orvan::commands
