#pragma once

#include <filesystem>
#include <functional>
#include <string>
#include <vector>

#include "base/bytes.h"
#include "pdf/engine.h"

namespace orvan::pdf {

// The document as a whole file, with the protection that it was opened with. The bytes of the last
// opening or saving when nothing has changed since, and they draw all that people see. `info` goes
// into this file and all later ones.
SharedBytes engine_save_document(Engine& engine, const std::string& document_id,
                                 const PdfInfoUpdate& info = {});

// The same, written to the disk: to the last byte as it was opened, when nothing has changed. Only
// when that has succeeded, and no change came in between, does the document count as saved.
// `complete` may add what is to stand in the file alone. Answers what was written.
SharedBytes save_document_to(Engine& engine, const std::string& document_id,
                             const PdfInfoUpdate& info, const std::filesystem::path& path,
                             const std::function<SharedBytes(SharedBytes file)>& complete = {});

// The document's present state for undo, in the clear.
SharedBytes engine_snapshot_document(Engine& engine, const std::string& document_id);

std::vector<PageSize> engine_restore_document(Engine& engine, const std::string& document_id,
                                              SharedBytes snapshot);

// Throws UnappliedRedactionMarks.
void engine_check_redaction_marks(Engine& engine, const std::string& document_id);

}  // namespace orvan::pdf
