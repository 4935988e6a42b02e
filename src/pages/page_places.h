#pragma once

#include <string>

#include "pdf/engine.h"

namespace orvan::pages {

// Where each page lies in its own coordinates, for the window: what it shows is the visible box as
// displayed, but comments, fields and links are measured against the media box. A JSON array in
// page order of {"media": [left, bottom, right, top], "visible": [...], "rotation": degrees}.
// Throws AppError.
std::string page_places(pdf::Engine& engine, const std::string& document_id);

}  // namespace orvan::pages
