/*
 * Declares the commands that draw one page or export a document's text and pages.
 */
#pragma once

#include "command.h"

namespace orvan::commands {

Answer render_page(AppState& state, const Arguments& arguments);
Answer export_document_text(AppState& state, const Arguments& arguments);
Answer export_pages_to_image(AppState& state, const Arguments& arguments);

}  // namespace orvan::commands
