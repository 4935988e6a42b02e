#pragma once

#include <optional>
#include <string>
#include <vector>

#include "app_state.h"
#include "base/json_writer.h"
#include "pdf/handlers/opening.h"

namespace orvan::commands {

struct OpenedDocument {
    std::string id;
    std::string path;
    std::vector<pdf::PageSize> page_sizes;
    std::optional<std::string> title;
    std::optional<std::string> author;
    bool encrypted = false;
};

// Reads the file at `path` and opens it under a new document id. A cancel_open with the same
// `op_id` stops it while the file is being read, also one that came first.
OpenedDocument open_document(AppState& state, const std::string& path, const std::string& op_id,
                             const std::optional<std::string>& password);

// Never waits and never fails, whether or not the id is open.
void close_document(AppState& state, const std::string& document_id);

// The path that the document was opened from, wherever it was saved since. Throws DocumentNotFound.
std::string document_path(AppState& state, const std::string& document_id);

// The whole file as it was opened or last saved, whatever has become of it on the disk.
SharedBytes opened_file(AppState& state, const std::string& document_id);

// For pages that are to go into a file without the protection of this one. Throws AppError
// where the owner forbids anything to whoever opens it without a password.
void require_unrestricted(const SharedBytes& file);

// For every command that writes a document's present state to a file, also with drawings: the next
// save replaces that file without a question. Not for signed files, whose signature would be lost.
void remember_file(AppState& state, const std::string& document_id, const std::string& path,
                   const SharedBytes& contents);

// Whether another program, or another command, has put something else there since. False for a file
// that the document has nothing to do with.
bool is_file_replaced(AppState& state, const std::string& document_id, const std::string& path);

// How answers describe a document. Keys stand in a fixed order and are always there.

void write_opened_document(JsonWriter& json, const OpenedDocument& document);

// {"pageSizes":[...]}, the "meta" of every command that changes a document.
void write_document_meta(JsonWriter& json, const std::vector<pdf::PageSize>& pages);

void write_page_size(JsonWriter& json, const pdf::PageSize& page);

// Of "end", "pages" and "parts" at most one, and "signatures".
std::vector<std::string_view> texts_of(const pdf::TakenLosses& losses);

std::optional<std::string_view> text_of(pdf::FileLoss loss);

}  // namespace orvan::commands
