#pragma once

#include "pdf/engine.h"

namespace orvan::sign {

// The open document as the file that gets signed: the same bytes for as long as nothing changes, so
// that a preflight can speak of them. Throws AppError.
SharedBytes document_to_sign(pdf::Engine& engine, const std::string& document_id);

}  // namespace orvan::sign
