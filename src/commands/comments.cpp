#include <nlohmann/json.hpp>

#include "annotate/comment_changes.h"
#include "command.h"
#include "document_change.h"

namespace orvan::commands {

using annotate::CommentItem;
using annotate::CommentMutation;
using annotate::CommentThread;
using pdf::RequestKind;

namespace {

const char* kind_name(annotate::CommentKind kind) {
    switch (kind) {
        case annotate::CommentKind::Note:
            return "note";
        case annotate::CommentKind::Highlight:
            return "highlight";
        case annotate::CommentKind::Markup:
            break;
    }
    return "markup";
}

enum class Reader { Anybody, Window };

void write_item(JsonWriter& json, const CommentItem& item, Reader reader) {
    json.begin_object();
    json.key("id").value(item.id);
    json.key("page").value(item.page);
    json.key("annotIndex").value(item.annot_index);
    json.key("kind").value(kind_name(item.kind));
    write_norm_rect(json.key("rect"), item.rect);
    json.key("quads").list(item.quads, write_norm_rect);
    json.key("contents").value(item.contents);
    json.key("author").value(item.author);
    json.key("created").value(item.created);
    json.key("modified").value(item.modified);
    json.key("hasAppearance").value(item.has_appearance);
    json.key("color");
    if (item.color) {
        json.list(*item.color);
    } else {
        json.null();
    }
    if (reader == Reader::Window) {
        json.key("isSolid").value(item.is_solid);
        json.key("strokes").list(item.strokes,
                                 [](JsonWriter& out, const auto& points) { out.list(points); });
    }
    json.end_object();
}

void write_summary(JsonWriter& json, const std::vector<CommentThread>& threads,
                   Reader reader = Reader::Anybody) {
    json.begin_object().key("threads").begin_array();
    for (const CommentThread& thread : threads) {
        json.begin_object();
        write_item(json.key("root"), thread.root, reader);
        json.key("replies").begin_array();
        for (const CommentItem& reply : thread.replies)
            write_item(json, reply, reader);
        json.end_array();
        json.key("resolved").value(thread.resolved);
        json.end_object();
    }
    json.end_array().end_object();
}

CommentMutation read_mutation(const nlohmann::json& value) {
    if (!value.is_object()) refuse_type(value, "internally tagged enum CommentMutation");
    const auto member = [&](const char* key) -> const nlohmann::json& {
        return required_member(value, key);
    };
    const std::string& kind = read_text(member("kind"));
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
    throw ValueError("unknown variant `" + kind +
                     "`, expected one of `addNote`, `addHighlight`, `reply`, `edit`, `setStatus`, "
                     "`delete`, `move`");
}

}  // namespace

Answer list_comments(AppState& state, const Arguments& arguments) {
    const std::string document_id = arguments.text("documentId");
    return written_answer(
        write_summary,
        state.engine.request(RequestKind::ListComments, document_id, annotate::list_comments),
        Reader::Anybody);
}

// What of the comments and drawings in a document can be selected. Answers as list_comments does.
Answer list_markup(AppState& state, const Arguments& arguments) {
    const std::vector<CommentThread> threads = state.engine.request(
        RequestKind::ListComments, arguments.text("documentId"),
        [](pdf::EngineDocument& document) { return annotate::list_markup(document); });
    return written_answer(write_summary, threads, Reader::Window);
}

// The same as somebody has signed it: what is new or changed since bears any name that others like.
Answer list_signed_markup(AppState& state, const Arguments& arguments) {
    const std::uint64_t length = arguments.unsigned_number("signedLength");
    const std::vector<CommentThread> threads =
        state.engine.request(RequestKind::ListComments, arguments.text("documentId"),
                             [&](const pdf::EngineDocument& document) {
                                 return annotate::list_signed_markup(document, length);
                             });
    return written_answer(write_summary, threads, Reader::Window);
}

Answer mutate_comments(AppState& state, const Arguments& arguments) {
    const std::string document_id = arguments.text("documentId");
    const CommentMutation mutation = arguments.read("op", read_mutation);
    std::vector<CommentThread> threads;
    const DocumentChange change = change_document(
        state, RequestKind::MutateComments, document_id, [&](pdf::EngineDocument& document) {
            threads = annotate::mutate_comments(document, mutation);
        });
    JsonWriter json;
    json.begin_object();
    write_meta_and_snapshot(json, change);
    const std::uint16_t page = std::visit([](const auto& op) { return op.page; }, mutation);
    json.key("affectedPages").begin_array().value(page).end_array();
    write_summary(json.key("summary"), threads);
    return json_answer(json.end_object());
}

}  // namespace orvan::commands
