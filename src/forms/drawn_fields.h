#pragma once

#include "pdf/engine.h"
#include "pdfobj/document.h"

namespace orvan::forms {

// Gives looks to all fields of a file that don't show their values: see stale_widgets(). From then
// on all viewers show the same. The same bytes where there is nothing to do.
SharedBytes with_drawn_fields(const SharedBytes& file);

// The same for a document that was just opened, before anybody sees it. Its file stays as it is
// until people change something, and that of a signed one whatever they do.
void draw_opened_fields(pdf::Engine& engine, const std::string& document_id);

}  // namespace orvan::forms
