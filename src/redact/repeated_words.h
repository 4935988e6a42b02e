#pragma once

#include "pdf/engine.h"
#include "redact/reading/page_letters.h"

namespace orvan::redact {

// Titles, bookmarks, comments and the like often repeat what stands on the pages. Blacks out these
// words there, unless people still find them on a page or in a field: then nothing is given away.
// Throws AppError when a word stays in a place that can't be changed.
void remove_repeated_words(pdf::EngineDocument& document, const Words& words);

// The names of attached files that can't be searched for words, or not in full.
// Throws AppError.
std::vector<std::string> unsearched_attachments(pdf::Engine& engine,
                                                const std::string& document_id);

}  // namespace orvan::redact
