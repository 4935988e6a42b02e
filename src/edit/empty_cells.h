#pragma once

#include <string>

#include "edited_page.h"
#include "pdf/engine.h"
#include "records.h"

namespace orvan::edit {

// The cells of a page's tables, between drawn lines, that nothing stands in. JSON:
//     [{"cell": its place, "like": id of the block that a text there should look like}]
// Throws AppError.
std::string empty_cells(pdf::Engine& engine, const std::string& document_id, std::size_t page);

// For an edit of such a cell: puts a block without letters there, that looks and stands like the
// one that the edit names, and makes the edit one of this block. Leaves other edits as they are.
// Throws AppError.
void begin_cell(const pdf::PdfiumDocument& document, std::size_t page, PageReading& reading,
                TextEdit& edit);

}  // namespace orvan::edit
