/*
 * Lists the comments of a document as threads and applies one change to them. Requests go through
 * ask_document or change_document together with a function of annotate that does the work; the
 * threads that come back are written by templates that take the intended reader as a parameter. A
 * change is first read from JSON into one alternative of CommentMutation, so a malformed one is
 * refused before the document is asked for.
 */
#include <nlohmann/json.hpp>

#include "annotate/comment_changes.h"
#include "document_requests.h"

namespace orvan::commands {

using annotate::CommentItem;
using annotate::CommentMutation;
using annotate::CommentThread;
using pdf::RequestKind;

namespace {

const char* name_of(annotate::CommentKind kind) {
    // Indexed by the value of the kind, so 1 gives "highlight". The order must follow the
    // enumerators, and a new kind needs a name here, or the index runs past the end.
    constexpr const char* names[] = {"note", "highlight", "markup"};
    return names[static_cast<std::size_t>(kind)];
}

// Chosen at compile time and passed down from summary to thread to item; only Window gets isSolid
// and strokes.
enum class Reader { Anybody, Window };

template <Reader reader>
void write_item(JsonWriter& json, const CommentItem& item) {
    // Opened by hand instead of with object(), so that further members can follow before the end.
    json.begin_object().members({{"id", item.id},
                                 {"page", item.page},
                                 {"annotIndex", item.annot_index},
                                 {"kind", name_of(item.kind)},
                                 {"rect", item.rect, write_norm_rect},
                                 {"quads", item.quads, write_norm_rect},
                                 {"contents", item.contents},
                                 {"author", item.author},
                                 {"created", item.created},
                                 {"modified", item.modified},
                                 {"hasAppearance", item.has_appearance},
                                 {"color", item.color}});
    if (reader == Reader::Window)
        json.members({{"isSolid", item.is_solid}, {"strokes", item.strokes}});
    json.end_object();
}

template <Reader reader>
void write_thread(JsonWriter& json, const CommentThread& thread) {
    json.object({{"root", thread.root, write_item<reader>},
                 {"replies", thread.replies, write_item<reader>},
                 {"resolved", thread.resolved}});
}

template <Reader reader>
void write_summary(JsonWriter& json, const std::vector<CommentThread>& threads) {
    json.object({{"threads", threads, write_thread<reader>}});
}

// "kind" decides which members are read; others are ignored. {"kind": "delete", "page": 2,
// "annotIndex": 5} becomes DeleteComment{2, 5}.
CommentMutation read_mutation(const nlohmann::json& value) {
    if (!value.is_object()) refuse_type(value, "internally tagged enum CommentMutation");
    const auto member = [&](const char* key) -> const nlohmann::json& {
        return required_member(value, key);
    };
    const std::string& kind = read_text(member("kind"));
    // These helpers read a member only when called, so a kind asks only for what it needs.
    const auto page = [&] { return read_u16(member("page")); };
    const auto index = [&] { return read_u64(member("annotIndex")); };
    const auto number = [&](const char* key) { return read_f32(member(key)); };
    const auto text = [&](const char* key) { return read_text(member(key)); };
    // Braces read the members from left to right.
    if (kind == "addNote") {
        return annotate::AddNote{page(), number("x"), number("y"), text("text"), text("author")};
    }
    if (kind == "addHighlight") {
        return annotate::AddHighlight{page(), read_list(member("quads"), read_norm_rect),
                                      text("text"), text("author")};
    }
    if (kind == "reply") return annotate::Reply{page(), index(), text("text"), text("author")};
    if (kind == "edit") return annotate::EditComment{page(), index(), text("text")};
    if (kind == "setStatus") {
        return annotate::SetStatus{page(), index(), read_flag(member("resolved")), text("author")};
    }
    if (kind == "delete") return annotate::DeleteComment{page(), index()};
    if (kind == "move") return annotate::MoveComment{page(), index(), number("x"), number("y")};
    // A new kind needs a branch above and its name in this text.
    throw ValueError("unknown variant `" + kind +
                     "`, expected one of `addNote`, `addHighlight`, `reply`, `edit`, `setStatus`, "
                     "`delete`, `move`");
}

}  // namespace

Answer list_comments(AppState& state, const Arguments& arguments) {
    return written_answer(
        write_summary<Reader::Anybody>,
        ask_document(state, RequestKind::ReadDocument, arguments, annotate::list_comments));
}

// What of the comments and drawings in a document can be selected. Answers as list_comments does.
Answer list_markup(AppState& state, const Arguments& arguments) {
    const auto list = [](auto& document) { return annotate::list_markup(document); };
    return written_answer(write_summary<Reader::Window>,
                          ask_document(state, RequestKind::ReadDocument, arguments, list));
}

// The same as somebody has signed it: what is new or changed since bears any name that others like.
Answer list_signed_markup(AppState& state, const Arguments& arguments) {
    return written_answer(
        write_summary<Reader::Window>,
        ask_document(state, RequestKind::ReadDocument, arguments, annotate::list_signed_markup,
                     Key{"signedLength", read_u64}));
}

Answer mutate_comments(AppState& state, const Arguments& arguments) {
    const CommentMutation mutation = arguments.read("op", read_mutation);
    // Filled inside the change and written after it, so it is declared out here.
    std::vector<CommentThread> threads;
    const DocumentChange change = change_document(
        state, RequestKind::ChangeComments, arguments,
        [&](auto& document) { threads = annotate::mutate_comments(document, mutation); });
    // Compiles only because every alternative has a page; a new one must have it too. The answer
    // names just this page as affected.
    const std::uint16_t page = std::visit([](const auto& op) { return op.page; }, mutation);
    return change_answer(change, {{"affectedPages", std::vector{page}},
                                  {"summary", threads, write_summary<Reader::Anybody>}});
}

}  // namespace orvan::commands
