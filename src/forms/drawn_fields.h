#pragma once

#include "pdf/handlers/opening.h"
#include "pdfobj/document.h"

namespace orvan::forms {

// Gives looks to all fields of a file that don't show their values: see stale_widgets(). From then
// on all viewers show the same. The same bytes where there is nothing to do.
SharedBytes with_drawn_fields(const SharedBytes& file);

// The same for a document that was just opened, before anybody sees it. Its file stays as it is
// until people change something, and that of a signed one whatever they do.
void draw_opened_fields(pdf::Engine& engine, const std::string& document_id);

// Both: opens a file like pdf::engine_load_document(). Most have nothing to be drawn, which turns
// out while the engine reads them.
pdf::LoadedDocument open_drawn(pdf::Engine& engine, const std::string& document_id,
                               const SharedBytes& file, const std::optional<std::string>& password,
                               pdf::Purpose purpose = pdf::Purpose::Open);

}  // namespace orvan::forms
