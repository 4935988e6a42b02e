#pragma once

#include <cstdint>
#include <string_view>

#include "base/signature_rect.h"

namespace orvan::portal_signing {

// What a document is signed for: in general, or for one of the government's portals.
enum class SigningProfile : std::uint8_t { Standard, Ceop, Apr, Euprava };

// The business register's question: may others sign after this signature?
enum class AprLockMode : std::uint8_t { NotApplicable, Final, Intermediate };

std::string_view text_of(SigningProfile profile);  // "standard"

// Throw ValueError.
SigningProfile read_signing_profile(const nlohmann::json& value);
AprLockMode read_apr_lock_mode(const nlohmann::json& value);

}  // namespace orvan::portal_signing
