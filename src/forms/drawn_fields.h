#pragma once

#include "pdf/engine.h"
#include "pdfobj/document.h"

namespace orvan::forms {

// Gives looks to all fields of a document that don't show their values: see stale_widgets(). From
// then on all viewers show the same, and whoever prints, searches or exports pages finds it drawn.
// False where there is nothing to do.
bool draw_fields(const pdfobj::Document& document);

// The same for a file whose pages go into another document. The same bytes where there is nothing
// to do.
SharedBytes with_drawn_fields(const SharedBytes& file);

// The same for a document that was just opened, before anybody sees it. Its file stays as it is
// until people change something. A signed one is shown as it was signed.
void draw_opened_fields(pdf::Engine& engine, const std::string& document_id);

}  // namespace orvan::forms
