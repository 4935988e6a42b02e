#pragma once

#include "command.h"

namespace orvan::commands {

Answer list_comments(AppState&, const Arguments&);
Answer mutate_comments(AppState&, const Arguments&);

}  // namespace orvan::commands
