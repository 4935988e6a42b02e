#pragma once

#include <string>

#include "pdf/engine.h"

namespace orvan::forms {

// How far fields are turned and how wide their borders are, for typing exactly where the text will
// stand: a JSON list of {"page", "annotIndex", "quarterTurns", "border"}, without upright fields
// with a border of one point. Throws AppError.
std::string field_frames(pdf::Engine& engine, const std::string& document_id);

}  // namespace orvan::forms
