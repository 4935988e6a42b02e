#pragma once

#include "command.h"

namespace orvan::commands {

Answer extract_text_layout(AppState& state, const Arguments& arguments);
Answer find_text(AppState& state, const Arguments& arguments);

}  // namespace orvan::commands
