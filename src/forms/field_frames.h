#pragma once

#include <string>

#include "pdf/engine.h"

namespace orvan::forms {

// How fields are turned, how wide their borders are and in what their text is set, for typing it
// exactly as it will stand there: a JSON list of {"page", "annotIndex", "quarterTurns", "border",
// "typeface", "isBold", "isItalic", "ascent", "descent"}. The last two are what the font states, in
// ems. Upright fields with a border of one point and the usual font are left out. Throws AppError.
std::string field_frames(pdf::Engine& engine, const std::string& document_id);

}  // namespace orvan::forms
