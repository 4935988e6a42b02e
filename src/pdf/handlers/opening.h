#pragma once

#include <optional>
#include <string>
#include <vector>

#include "base/bytes.h"
#include "pdf/engine.h"
#include "pdf/signed_page.h"

namespace orvan::pdf {

// What does not come along with the pages that are taken out of a file.
struct TakenLosses {
    FileLoss missing = FileLoss::None;
    bool signatures = false;
};

struct LoadedDocument {
    std::vector<PageSize> pages;
    DocumentInfo info;
    TakenLosses losses;
};

// People may open a file without pages to put some in. Taking pages out of it would bring nothing.
enum class Purpose { Open, TakePages };

// Opens a file's bytes in the engine under the given id; a document that has the id already is
// closed. Throws PasswordRequired, InvalidPassword or InvalidPdf.
LoadedDocument engine_load_document(Engine& engine, const std::string& document_id,
                                    SharedBytes file, const std::optional<std::string>& password,
                                    Purpose purpose = Purpose::Open);

// The same without opening it, outside of the engine thread: what its pages are taken from.
struct TakenFile {
    SharedBytes readable;  // the file itself, or a repaired copy
    TakenLosses losses;
};
TakenFile take_pages_of(Engine& engine, const SharedBytes& file);

// What PDFium would read if this file were opened, as it was when it ended after `length` bytes.
// Throws like that.
ShownFile shown_file(Engine& engine, const SharedBytes& file,
                     const std::optional<pdfobj::Password>& password, std::uint64_t length);

}  // namespace orvan::pdf
