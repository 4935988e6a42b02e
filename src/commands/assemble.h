#pragma once

#include "command.h"

namespace orvan::commands {

Answer compress_document(AppState& state, const Arguments& arguments);

}  // namespace orvan::commands
