/*
 * Finds each address or file name in an environment variable or, when that isn't set, in a text
 * built in at compile time. A variable that is set but empty replaces the built-in text too, and
 * so switches the service off.
 */
#include "service_addresses.h"

#include <cstdlib>

namespace orvan::trust {

namespace {

std::optional<std::string> setting(const char* variable, const char* built_in) {
    const char* value = std::getenv(variable);
    std::string text = value != nullptr ? value : built_in;
    if (text.empty()) return std::nullopt;
    return text;
}

}  // namespace

std::optional<std::string> national_tsa_url() {
    return setting("ORVANPDF_TSA_URL", ORVANPDF_TSA_URL);
}

std::optional<std::string> trust_list_url() {
    return setting("ORVANPDF_TRUST_LIST_URL", ORVANPDF_TRUST_LIST_URL);
}

std::optional<std::string> trust_list_signer_file() {
    return setting("ORVANPDF_TRUST_LIST_SIGNER", ORVANPDF_TRUST_LIST_SIGNER);
}

}  // namespace orvan::trust
