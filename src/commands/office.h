#pragma once

#include "command.h"

namespace orvan::commands {

Answer office_engine_status(AppState&, const Arguments&);
Answer office_engine_manifest(AppState&, const Arguments&);
Answer office_engine_install(AppState&, const Arguments&);
Answer office_engine_remove(AppState&, const Arguments&);
Answer office_engine_cancel_install(AppState&, const Arguments&);
Answer convert_office_to_pdf(AppState&, const Arguments&);
Answer office_convert_cancel(AppState&, const Arguments&);

// The page that asked for them is gone, and nobody would take their results.
void cancel_conversions(AppState&);

}  // namespace orvan::commands
