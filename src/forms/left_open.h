#pragma once

#include <set>
#include <string>

#include "pdf/engine_document.h"

namespace orvan::forms {

// The fields of a signed document that its signers left open to everybody, and in which nothing
// stood when it was opened: whoever changes an answer that others have seen breaks their
// signatures. Engine thread only.
const std::set<std::string>& fields_left_open(pdf::EngineDocument& document);

// What was filled in there is seen, though nobody has signed it. Engine thread only.
void show_filled_in(pdf::EngineDocument& document);

}  // namespace orvan::forms
