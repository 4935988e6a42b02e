#pragma once

#include <optional>
#include <string>
#include <vector>

#include "base/bytes.h"
#include "pdf/engine.h"

namespace orvan::pdf {

struct LoadedDocument {
    std::vector<PageSize> pages;
    DocumentInfo info;
};

// Opens a file's bytes in the engine under the given id; a document that has the id already is
// closed. Throws PasswordRequired, InvalidPassword or InvalidPdf.
LoadedDocument engine_load_document(Engine& engine, const std::string& document_id,
                                    SharedBytes file, const std::optional<std::string>& password);

}  // namespace orvan::pdf
