#pragma once

#include "edited_page.h"
#include "pdf/engine_document.h"
#include "records.h"

namespace orvan::edit {

// Edits of one page, in the order in which they are made. Ids are those before the first.
struct PageEdits {
    std::size_t page = 0;
    PageReading reading;
    std::vector<TextEdit> edits;
};

// Makes all edits and writes the document once. Engine thread only, inside a changing request.
// Answers what each has come to, page by page. Throws AppError.
std::vector<TextEditResult> apply_text_edits(pdf::EngineDocument& document,
                                             std::vector<PageEdits> pages);

// The handler behind ApplyTextEdit.
TextEditResult apply_text_edit(pdf::EngineDocument& document, std::size_t page,
                               const TextEdit& edit);

}  // namespace orvan::edit
