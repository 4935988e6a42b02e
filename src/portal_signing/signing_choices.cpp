/*
 * Translates the signing choices between their enums and the words used in JSON. The words stand
 * in the order of the enumerators, because values are cast to and from positions; both lists of
 * profiles must change together.
 */
#include "signing_choices.h"

#include "base/json_records.h"

namespace orvan::portal_signing {

std::string_view text_of(SigningProfile profile) {
    constexpr std::string_view texts[] = {"standard", "ceop", "apr", "euprava"};
    return texts[static_cast<std::size_t>(profile)];
}

SigningProfile read_signing_profile(const nlohmann::json& value) {
    return static_cast<SigningProfile>(
        read_variant(value, {"standard", "ceop", "apr", "euprava"}, "enum SigningProfile"));
}

AprLockMode read_apr_lock_mode(const nlohmann::json& value) {
    return static_cast<AprLockMode>(
        read_variant(value, {"notApplicable", "final", "intermediate"}, "enum AprLockMode"));
}

}  // namespace orvan::portal_signing
