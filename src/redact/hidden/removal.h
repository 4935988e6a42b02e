#pragma once

#include <optional>
#include <vector>

#include "finding.h"
#include "pdf/engine.h"

namespace orvan::redact {

// The report, made beside the engine. Throws AppError.
std::vector<HiddenDataFinding> find_hidden_data(pdf::Engine& engine,
                                                const std::string& document_id);

// None: every category of which the report has something that can be removed.
using ChosenCategories = std::optional<std::vector<HiddenDataCategory>>;

// Removes what the document has of these categories, wherever it stands. Inside a changing request.
// False when there is nothing to do. Throws AppError when something of it can't be removed.
bool remove_hidden_data(pdf::EngineDocument& document, const ChosenCategories& chosen);

}  // namespace orvan::redact
