#pragma once

#include <optional>
#include <string>

#include "app_state.h"
#include "document_answers.h"

namespace orvan::commands {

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

}  // namespace orvan::commands
