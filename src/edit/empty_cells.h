#pragma once

#include <string>

#include "pdf/engine.h"

namespace orvan::edit {

// The cells of a page's tables, between drawn lines, that nothing stands in. JSON:
//     [{"cell": its place, "like": id of the block that a text there should look like}]
// Throws AppError.
std::string empty_cells(pdf::Engine& engine, const std::string& document_id, std::size_t page);

}  // namespace orvan::edit
