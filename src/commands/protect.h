#pragma once

#include "command.h"

namespace orvan::commands {

Answer protect_document(AppState& state, const Arguments& arguments);
Answer unlock_document(AppState& state, const Arguments& arguments);
// Fails as `unlock_document` would, before anybody has to choose a name for the copy.
Answer check_unlocking(const std::string& path, const std::string& password);

}  // namespace orvan::commands
