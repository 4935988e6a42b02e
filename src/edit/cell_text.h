#pragma once

#include "edited_page.h"
#include "records.h"

namespace orvan::edit {

// For an edit of an empty cell: puts a block without letters there, that looks and stands like the
// one that the edit names, and makes the edit one of this block. Leaves other edits as they are.
// Throws AppError.
void begin_cell(const pdf::PdfiumDocument& document, std::size_t page, PageReading& reading,
                TextEdit& edit);

// What draws a text without any width there, on a page that paints the other one.
std::string text_in_cell(const pdfobj::PaintedText& like, const NewCell& cell);

}  // namespace orvan::edit
