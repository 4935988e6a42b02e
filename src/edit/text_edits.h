#pragma once

#include "edited_page.h"
#include "held_drawings.h"
#include "pdf/engine_document.h"
#include "records.h"

namespace orvan::edit {

inline constexpr const char* marked_words =
    "Words here are marked to be blacked out, and this change would alter them or leave their mark "
    "behind, so it was not made. Black them out first, or delete the mark.";

// Edits of one page, in the order in which they are made. Ids are those before the first.
struct PageEdits {
    std::size_t page = 0;
    PageReading reading;
    std::vector<TextEdit> edits;
};

// What has become of an edit.
struct EditOutcome {
    TextEditResult result{};
    std::string refusal{};  // why it was not made; empty when it was

    bool is_refused() const { return !refusal.empty(); }
};

// Makes all edits that can be made without harm, and writes the document once. The new text is read
// back before: whatever loses a letter is left out. Engine thread only, inside a changing request.
// Answers what each edit has come to, page by page, and gives the drawings their new places. Throws
// AppError.
std::vector<std::vector<EditOutcome>> apply_text_edits(pdf::EngineDocument& document,
                                                       std::vector<PageEdits> pages,
                                                       std::vector<HeldDrawing>& drawings);

// One edit alone. Throws AppError when it cannot be made.
TextEditResult apply_only_edit(pdf::EngineDocument& document, PageEdits page,
                               std::vector<HeldDrawing>& drawings);

// The handler behind ApplyTextEdit.
TextEditResult apply_text_edit(pdf::EngineDocument& document, std::size_t page,
                               const TextEdit& edit, std::vector<HeldDrawing>& drawings);

}  // namespace orvan::edit
