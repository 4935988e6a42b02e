#pragma once

#include "command.h"

namespace orvan::commands {

Answer apply_annotations(AppState&, const Arguments&);

}  // namespace orvan::commands
