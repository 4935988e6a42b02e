#pragma once

#include <cstdint>
#include <string_view>

#include "base/page_values.h"

namespace orvan::portal_signing {

// What a document is signed for: in general, or for one of the government's portals.
enum class SigningProfile : std::uint8_t { Standard, Ceop, Apr, Euprava };

// The business register's question: may others sign after this signature?
enum class AprLockMode : std::uint8_t { NotApplicable, Final, Intermediate };

std::string_view text_of(SigningProfile profile);  // "standard"

// Throw ValueError.
SigningProfile read_signing_profile(const nlohmann::json& value);
AprLockMode read_apr_lock_mode(const nlohmann::json& value);

// The box of a visible signature, as fractions of the visible page as it is shown.
struct SignatureRect {
    std::uint64_t page = 0;  // from 0
    NormRect area;
    bool operator==(const SignatureRect&) const = default;
};

// Throws ValueError.
SignatureRect read_signature_rect(const nlohmann::json& value);
void write_signature_rect(JsonWriter& json, const SignatureRect& rect);

}  // namespace orvan::portal_signing
