#pragma once

#include <optional>
#include <string>

namespace orvan::trust {

// Services of the state, as far as this installation knows them (see CMakeLists.txt here).

std::optional<std::string> national_tsa_url();
std::optional<std::string> trust_list_url();
// The file with the certificates of those who may sign the list.
std::optional<std::string> trust_list_signer_file();

}  // namespace orvan::trust
