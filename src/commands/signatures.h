#pragma once

#include "command.h"

namespace orvan::commands {

Answer load_signature_summaries(AppState&, const Arguments&);
Answer list_signature_widgets(AppState&, const Arguments&);
Answer validate_signatures(AppState&, const Arguments&);
Answer validate_signature(AppState&, const Arguments&);

}  // namespace orvan::commands
