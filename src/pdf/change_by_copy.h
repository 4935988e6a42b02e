#pragma once

#include <functional>

#include "engine_document.h"

namespace orvan::pdf {

// A change that a copy of this process makes, so that whatever stands on the pages can do no harm
// here: see Engine::change.

// In the copy: does the work as a change, and answers what it made of the document, along with what
// `work` has answered.
Bytes make_change(EngineDocument& document, const std::function<Bytes(EngineDocument&)>& work);

// On the engine thread, inside a change: gives the document that state. The document has to be as
// it was when the copy began. Answers what `work` has answered. Throws AppError.
Bytes take_change(EngineDocument& document, const Bytes& made);

}  // namespace orvan::pdf
