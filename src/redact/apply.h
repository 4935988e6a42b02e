#pragma once

#include "marks.h"

namespace orvan::redact {

// Blacks out the areas and all marks of the document, and destroys what is under them. Inside a
// changing request. Throws AppError, also when the result, read again, still holds some of it.
void apply_redactions(pdf::EngineDocument& document, std::vector<Area> areas);

}  // namespace orvan::redact
