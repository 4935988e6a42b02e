#pragma once

#include <optional>
#include <string>

namespace orvan::portal_signing {

// Services of the state, as far as this installation knows them (see CMakeLists.txt here).

std::optional<std::string> national_tsa_url();

}  // namespace orvan::portal_signing
