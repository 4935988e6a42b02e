/*
 * Opens and closes documents and keeps what the program knows of them outside the engine.
 * open_document() reads the file, loads it into the engine and only then enters its path in
 * `state.docs` and its contents in `state.known_files`; close_document() takes all of it away
 * again. The known files are kept by document and path, and is_file_replaced() holds them against
 * the disk. The functions at the end turn documents, pages and losses into JSON or words.
 */
#include "documents.h"

#include <array>

#include "base/file.h"
#include "base/path_text.h"
#include "base/uuid.h"
#include "forms/drawn_fields.h"
#include "pdf/handlers/opening.h"

namespace orvan::commands {

namespace {

// Forgets the cancellation, if there was one, when the opening ends in whatever way.
class OpenOperation {
  public:
    // Registers nothing: an id stands in `open_cancels` only if somebody cancelled it, which is
    // why a cancellation that comes first works too.
    OpenOperation(AppState& state, const std::string& op_id) : state_(state), op_id_(op_id) {}
    ~OpenOperation() {
        // An id left behind would stop a later opening that uses it again. Erasing one that is not
        // there does nothing.
        state_.open_cancels.with([this](auto& cancelled) { cancelled.erase(op_id_); });
    }
    // The destructor of a copy would forget the cancellation while the opening still goes on.
    OpenOperation(const OpenOperation&) = delete;
    OpenOperation& operator=(const OpenOperation&) = delete;

    void stop_if_cancelled() const {
        const bool cancelled = state_.open_cancels.with(
            [this](const auto& operations) { return operations.contains(op_id_); });
        if (cancelled) throw AppError(AppError::Cancelled);
    }

  private:
    AppState& state_;
    // Only a reference, so the string has to outlive this object.
    const std::string& op_id_;
};

// A document can know several files, one for each path. Remembering the same path again replaces
// the older mark and contents.
void remember(AppState& state, const std::string& document_id, const std::string& path,
              const KnownFile& file) {
    state.known_files.with(
        [&](auto& documents) { documents[document_id].insert_or_assign(path, file); });
}

}  // namespace

OpenedDocument open_document(AppState& state, const std::string& path, const std::string& op_id,
                             const std::optional<std::string>& password) {
    const OpenOperation operation(state, op_id);
    // Taken before reading: a change meanwhile is noticed.
    KnownFile known{FileMark::of(path), {}};
    // The check is handed to read_file(), so that a cancellation can end a long read by throwing
    // out of it.
    const SharedBytes file = share(read_file(path, [&] { operation.stop_if_cancelled(); }));
    OpenedDocument document;
    known.contents = file;
    document.id = random_uuid();
    document.path = path;
    // The last look at the cancellation; one that arrives after this no longer stops the opening.
    operation.stop_if_cancelled();

    // Stands before the entries in `docs` and `known_files`: if loading throws, neither has heard
    // of the document.
    pdf::LoadedDocument loaded =
        pdf::engine_load_document(state.engine, document.id, file, password);
    // Finds the document by its id in the engine, so it has to come after loading.
    forms::draw_opened_fields(state.engine, document.id);
    state.docs.with([&](auto& docs) { docs.insert_or_assign(document.id, path); });
    remember(state, document.id, path, known);
    document.page_sizes = std::move(loaded.pages);
    document.title = std::move(loaded.info.title);
    document.author = std::move(loaded.info.author);
    document.encrypted = loaded.info.encrypted;
    return document;
}

void close_document(AppState& state, const std::string& document_id) {
    state.engine.close_document(document_id);
    // Erasing an unknown id does nothing, so a document may be closed twice.
    state.docs.with([&](auto& docs) { docs.erase(document_id); });
    state.known_files.with([&](auto& documents) { documents.erase(document_id); });
}

std::string document_path(AppState& state, const std::string& document_id) {
    return state.docs.with([&](const auto& docs) {
        const auto entry = docs.find(document_id);
        if (entry == docs.end()) throw AppError(AppError::DocumentNotFound);
        // Returned as a copy, so the caller holds nothing that points into the map once with() has
        // ended.
        return entry->second;
    });
}

SharedBytes opened_file(AppState& state, const std::string& document_id) {
    return state.engine.request(pdf::RequestKind::ReadDocument, document_id,
                                [](pdf::EngineDocument& document) { return document.file(); });
}

// Returning does not mean that the file can be opened. A file without encryption passes unread,
// and one that cannot be opened without a password passes as well, because the PdfError is
// dropped.
void require_unrestricted(const SharedBytes& file) {
    if (!pdfobj::is_encrypted(file)) return;
    try {
        const auto document = pdfobj::Document::open(file, {.leave_attachments_locked = true});
        // Gets past the handler below, which takes PdfError only.
        if (document.is_restricted()) throw AppError(AppError::ForbiddenByOwner);
    } catch (const pdfobj::PdfError&) {
        // Whoever takes its pages tells what is wrong with it.
    }
}

// The mark is taken from the disk at this moment, so the file has to be written before this is
// called, and `contents` has to be what was written.
void remember_file(AppState& state, const std::string& document_id, const std::string& path,
                   const SharedBytes& contents) {
    remember(state, document_id, path, {FileMark::of(path), contents});
}

bool is_file_replaced(AppState& state, const std::string& document_id, const std::string& path) {
    const auto known =
        state.known_files.with([&](const auto& documents) -> std::optional<KnownFile> {
            // Looked up with find(), as asking must not create an entry for the document.
            const auto files = documents.find(document_id);
            if (files == documents.end()) return std::nullopt;
            const auto file = files->second.find(path);
            if (file == files->second.end()) return std::nullopt;
            // Copied out, so that the comparison with the disk happens after with() has ended and
            // does not keep other commands from the map.
            return file->second;
        });
    // A path that the document does not know counts as not replaced, without a look at the disk.
    return known && is_replaced(*known, path);
}

// The page count is taken from the list of sizes, so the two cannot disagree.
void write_opened_document(JsonWriter& json, const OpenedDocument& document) {
    json.object({{"id", document.id},
                 {"path", text_of_path(document.path)},
                 {"pageCount", document.page_sizes.size()},
                 {"pageSizes", document.page_sizes, write_page_size},
                 {"title", document.title},
                 {"author", document.author},
                 {"encrypted", document.encrypted},
                 // Nobody looks for signatures before somebody asks for them.
                 {"signatureCount", 0},
                 {"signatureInspectionComplete", false},
                 {"signatures", std::vector<int>()}});
}

void write_document_meta(JsonWriter& json, const std::vector<pdf::PageSize>& pages) {
    json.object({{"pageSizes", pages, write_page_size}});
}

void write_page_size(JsonWriter& json, const pdf::PageSize& page) {
    json.object({{"width", page.width}, {"height", page.height}});
}

// The views point to string literals and stay valid after `losses` is gone.
std::vector<std::string_view> texts_of(const pdf::TakenLosses& losses) {
    std::vector<std::string_view> texts;
    if (const auto missing = text_of(losses.missing)) texts.push_back(*missing);
    if (losses.signatures) texts.emplace_back("signatures");
    return texts;
}

std::optional<std::string_view> text_of(pdf::FileLoss loss) {
    // Indexed by the number of the FileLoss: 1 gives "end", 2 "pages", 3 "parts", and 0 stands for
    // nothing missing. A new value needs its text here, or at() throws.
    constexpr std::array<std::optional<std::string_view>, 4> names{{{}, "end", "pages", "parts"}};
    return names.at(static_cast<std::size_t>(loss));
}

}  // namespace orvan::commands
