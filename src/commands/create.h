/*
 * Declares the handlers that make new PDFs or discard temporary ones. All have the signature that
 * the dispatcher's table of commands asks for, so those that need no state still take an AppState.
 */
#pragma once

#include "command.h"

namespace orvan::commands {

Answer create_blank_pdf(AppState&, const Arguments&);
Answer create_pdf_from_image(AppState&, const Arguments&);
Answer create_pdf_from_scan(AppState&, const Arguments&);
Answer clipboard_image_preview(AppState&, const Arguments&);
Answer clipboard_image_to_pdf(AppState&, const Arguments&);
Answer capture_web_page(AppState&, const Arguments&);
Answer cancel_web_capture(AppState&, const Arguments&);
Answer capture_screenshot(AppState&, const Arguments&);
Answer list_capture_windows(AppState&, const Arguments&);
Answer discard_temp_pdf(AppState&, const Arguments&);

}  // namespace orvan::commands
