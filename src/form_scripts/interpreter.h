#pragma once

#include <optional>
#include <string>
#include <string_view>

namespace orvan::form_scripts {

// Runs a script in an interpreter of its own and answers the text of its last expression; none when
// it fails or reaches a limit. The script sees nothing but the language itself and the clock.
//
// Handles signals and is not for several threads at once: only for a copy of the process.
std::optional<std::string> evaluate(std::string_view script);

}  // namespace orvan::form_scripts
