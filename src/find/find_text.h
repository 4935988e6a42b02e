#pragma once

#include "find_match.h"
#include "pdf/engine.h"
#include "pdf/text/search/matching.h"

namespace orvan::find {

// By block and place in the block.
std::vector<FindMatch> find_on_page(std::size_t page, const pdf::PageTextLayout& text,
                                    const pdf::TextQuery& query);

// Everywhere in the document: by page, block and place in the block. Throws AppError.
std::vector<FindMatch> find_text(pdf::Engine& engine, const std::string& document_id,
                                 const pdf::TextQuery& query);

}  // namespace orvan::find
