#pragma once

#include "command.h"

namespace orvan::commands {

Answer protect_document(AppState& state, const Arguments& arguments);
Answer unlock_document(AppState& state, const Arguments& arguments);

}  // namespace orvan::commands
