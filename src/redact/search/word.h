#pragma once

#include <optional>
#include <string>

#include "pdf/engine.h"

namespace orvan::redact {

// The place of the word at a point of the visible page as displayed, in fractions of it; none when
// there is none. Throws AppError.
std::optional<NormRect> word_at(pdf::Engine& engine, const std::string& document_id,
                                std::size_t page, float x, float y);

}  // namespace orvan::redact
