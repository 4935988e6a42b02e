#pragma once

#include "pdf/engine.h"
#include "redact/marks/marks.h"

namespace orvan::redact {

// Blacks out the areas and all marks of the document, and destroys what is under them. Inside a
// changing request. Answers the title and the like where they still hold some of the words, as
// these also stand elsewhere on the pages. Throws AppError, also when the result, read again, still
// holds what was under them.
std::vector<std::string> apply_redactions(pdf::EngineDocument& document, std::vector<Area> areas);

// Pages with a picture under a mark for which all is refused: the refusal does not name them.
std::vector<std::size_t> find_refusing_pages(pdf::EngineDocument& document);

}  // namespace orvan::redact
