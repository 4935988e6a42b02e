/*
 * Handles documents as files: opening, closing and saving them, and answering questions about
 * their state or about files on the disk. Commands with a document id work with what the state
 * holds for it, while set_pdf_info and file_sizes go by paths alone and leave the state unused.
 * Saving ends with remember_file, so that the written file counts as known under its path.
 * save_document, when asked to, and document_properties use is_file_replaced to notice that
 * something else stands there now.
 */
#include <filesystem>

#include "annotate/annotated_copy.h"
#include "base/file.h"
#include "document_requests.h"
#include "documents.h"
#include "pdf/handlers/saving.h"

namespace orvan::commands {

namespace {

pdf::PdfInfoUpdate read_info_update(const nlohmann::json& value) {
    return read_record(value, "struct PdfInfoUpdate", {"title", "author", "subject", "keywords"},
                       [](const Record& info) -> pdf::PdfInfoUpdate {
                           // The braces fill PdfInfoUpdate by position, so its members must stay
                           // in the order title, author, subject, keywords.
                           return {info.optional_text("title"), info.optional_text("author"),
                                   info.optional_text("subject"), info.optional_text("keywords")};
                       });
}

}  // namespace

Answer open_pdf(AppState& state, const Arguments& arguments) {
    const std::string path = arguments.path("path");
    const std::optional<std::string> password = arguments.optional_text("password");
    const std::string op_id = arguments.text("opId");
    return written_answer(write_opened_document, open_document(state, path, op_id, password));
}

Answer cancel_open(AppState& state, const Arguments& arguments) {
    const std::string op_id = arguments.text("opId");
    // The id is recorded without a test whether such an opening is under way.
    state.open_cancels.with([&](auto& operations) { operations.insert(op_id); });
    return null_answer();
}

Answer close_pdf(AppState& state, const Arguments& arguments) {
    close_document(state, arguments.text("documentId"));
    return null_answer();
}

Answer save_document(AppState& state, const Arguments& arguments) {
    const std::string document_id = arguments.text("documentId");
    const std::string path = arguments.path("outputPath");
    const auto info = arguments.read_optional("meta", read_info_update);
    const bool keep_others_work = arguments.optional_flag("onlyIfUnchanged");
    // This comes before anything is written, so a file that others put there is kept and the
    // document stays unsaved.
    if (keep_others_work && is_file_replaced(state, document_id, path)) {
        throw AppError(AppError::ChangedOnDisk);
    }
    // Other commands find the window's drawings in a copy of the document. Here they come along, as
    // they go into the file alone, while the document itself counts as saved. When that fails the
    // file has all the rest, and the answer tells why.
    const auto drawings = arguments.optional_list("drawings", annotate::read_annotation_input);
    std::string problem;
    const auto draw = [&](SharedBytes saved) {
        try {
            // `saved` is not moved into the call, because the catch still has to return it when
            // drawing fails.
            return annotate::with_drawings(state.engine, document_id, saved, drawings);
        } catch (const std::exception& error) {
            problem = error.what();
            return saved;
        }
    };
    // Without drawings the function is empty, so there is nothing for save_document_to to call.
    // The lambda is wrapped explicitly because nullptr and a lambda have no common type for the
    // conditional.
    const std::function<SharedBytes(SharedBytes)> complete =
        drawings.empty() ? nullptr : std::function<SharedBytes(SharedBytes)>(draw);
    const SharedBytes file = pdf::save_document_to(
        state.engine, document_id, info.value_or(pdf::PdfInfoUpdate{}), path, complete);
    // Done after the write, so that the record fits the new file. Otherwise a later test could
    // take this save for the work of others.
    remember_file(state, document_id, path, file);
    if (problem.empty()) return null_answer();
    return value_answer(problem);
}

Answer is_file_replaced(AppState& state, const Arguments& arguments) {
    return value_answer(
        is_file_replaced(state, arguments.text("documentId"), arguments.path("path")));
}

Answer set_pdf_info(AppState&, const Arguments& arguments) {
    const std::string path = arguments.path("path");
    const pdf::PdfInfoUpdate info = arguments.read("meta", read_info_update);
    // The file is read in full before write_file is called, so one path can be both source and
    // target.
    write_file(path, *pdf::apply_info_update(share(read_file(path)), info));
    return null_answer();
}

// An open document keeps its properties when others put another file in its place, or take it away.
Answer document_properties(AppState& state, const Arguments& arguments) {
    const std::string path = arguments.path("path");
    const auto document_id = arguments.optional_text("documentId");
    // The test for existence is needed besides the first, because is_replaced gives false when
    // nothing stands at the path. Without a document id neither test is made and the file at the
    // path is read.
    const bool is_other_file = document_id && (is_file_replaced(state, *document_id, path) ||
                                               !std::filesystem::exists(path));
    const SharedBytes file =
        is_other_file ? opened_file(state, *document_id) : share(read_file(path));
    pdf::DocumentProperties properties = pdf::read_document_properties(file);
    if (document_id && pdfobj::is_encrypted(file)) {
        // It was opened with its password, and has been in the clear since then.
        const std::string version = properties.version;
        properties = pdf::read_document_properties(
            pdf::engine_snapshot_document(state.engine, *document_id));
        // The snapshot supplies the texts and dates, but the version stays that of the file, as
        // does the size below, which is taken from `file`.
        properties.version = version;
    }
    return object_answer({{"title", properties.title},
                          {"author", properties.author},
                          {"subject", properties.subject},
                          {"keywords", properties.keywords},
                          {"creator", properties.creator},
                          {"producer", properties.producer},
                          {"creationDate", properties.creation_date},
                          {"modDate", properties.modification_date},
                          {"version", properties.version},
                          {"sizeBytes", file->size()}});
}

Answer is_document_dirty(AppState& state, const Arguments& arguments) {
    return value_answer(ask_document(state, pdf::RequestKind::ReadDocument, arguments,
                                     &pdf::EngineDocument::has_unsaved_work));
}

Answer snapshot_document(AppState& state, const Arguments& arguments) {
    return value_answer(pdf::engine_snapshot_document(state.engine, arguments.text("documentId")));
}

Answer restore_document_from_bytes(AppState& state, const Arguments& arguments) {
    const std::string document_id = arguments.text("documentId");
    SharedBytes bytes = arguments.bytes("bytes");
    return written_answer(write_document_meta, pdf::engine_restore_document(
                                                   state.engine, document_id, std::move(bytes)));
}

Answer file_sizes(AppState&, const Arguments& arguments) {
    return list_answer(arguments.paths("paths"), [](JsonWriter& json, const std::string& path) {
        // With an error_code the calls report failure instead of throwing, so one bad path does
        // not spoil the list. An empty file gives 0, while a directory or a missing path gives
        // null, as does a file that vanishes between the two calls.
        std::error_code error;
        const bool is_file = std::filesystem::is_regular_file(path, error);
        const std::uintmax_t size = is_file ? std::filesystem::file_size(path, error) : 0;
        is_file && !error ? json.value(size) : json.null();
    });
}

Answer is_document_signed(AppState& state, const Arguments& arguments) {
    return value_answer(ask_document(state, pdf::RequestKind::ReadDocument, arguments,
                                     &pdf::EngineDocument::has_signatures));
}

// Of the file as it was opened or last saved.
Answer missing_part(AppState& state, const Arguments& arguments) {
    return value_answer(text_of(ask_document(state, pdf::RequestKind::ReadDocument, arguments,
                                             &pdf::EngineDocument::file_loss)));
}

}  // namespace orvan::commands
