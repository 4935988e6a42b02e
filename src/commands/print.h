/*
 * Declares the print commands; a copy opened by prepare_print_document lasts until
 * cleanup_print_document gets its id, while print_document releases its own.
 */
#pragma once

#include "command.h"

namespace orvan::commands {

Answer prepare_print_document(AppState&, const Arguments&);
Answer cleanup_print_document(AppState&, const Arguments&);
Answer list_printers(AppState&, const Arguments&);
Answer open_printer_properties(AppState&, const Arguments&);
Answer print_document(AppState&, const Arguments&);
Answer validate_captured_pdf(AppState&, const Arguments&);
Answer finalize_print_capture(AppState&, const Arguments&);
Answer discard_print_capture(AppState&, const Arguments&);

}  // namespace orvan::commands
