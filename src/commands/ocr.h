/*
 * Declares handlers for text recognition requests, which all take the AppState and the request's
 * Arguments and return an Answer, so that callers can treat them alike.
 */
#pragma once

#include "command.h"

namespace orvan::commands {

Answer run_ocr(AppState&, const Arguments&);
Answer run_ocr_batch(AppState&, const Arguments&);
Answer cancel_ocr(AppState&, const Arguments&);
Answer list_ocr_languages(AppState&, const Arguments&);
Answer import_ocr_language(AppState&, const Arguments&);
Answer ocr_engine_available(AppState&, const Arguments&);
Answer apply_ocr_corrections(AppState&, const Arguments&);
Answer ocr_page_class(AppState&, const Arguments&);

}  // namespace orvan::commands
