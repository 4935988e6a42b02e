#pragma once

#include "command.h"

namespace orvan::commands {

Answer load_certificate(AppState&, const Arguments&);
Answer unload_certificate(AppState&, const Arguments&);

}  // namespace orvan::commands
