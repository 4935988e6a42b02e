#pragma once

#include <optional>
#include <string>
#include <vector>

#include "../core/certificate.h"
#include "byte_range.h"

namespace morvel {

enum class Answer : std::uint8_t { No, Yes, NotDetermined };

struct CmsCheckResult {
    std::optional<Certificate> signer_certificate;
    std::vector<Certificate> certificates;  // all that came with the signature
    Bytes signature_value;
    std::vector<std::string> findings;
    std::optional<Bytes> timestamp_token;
    std::string signature_algorithm;                // dotted
    std::optional<UtcTime> signing_time_attribute;  // what the signer claims

    bool has_signed_attributes = false;
    bool signature_verified = false;
    bool message_digest_matches = false;
    bool message_digest_differs = false;  // neither: there is none, or it cannot be computed
    bool algorithm_protection_ok = true;

    // Whether the signature names the very certificate that came with it.
    Answer certificate_binding = Answer::NotDetermined;

    // Set when the signature rests on something that is not accepted any more (SHA-1) or not
    // known. Whether it is good then stays open.
    std::optional<std::string> unsupported_algorithm;
};

// Checks the CMS in a signature's /Contents against the bytes that it covers (none when they leave
// the file). An old kind `holds_digest`: it signs the SHA-1 value of these bytes, which it brings.
// Throws VerifyError when the CMS cannot be taken apart.
CmsCheckResult verify_cms_signature(ByteView contents, std::optional<SignedSpans> spans,
                                    bool holds_digest = false);

}  // namespace morvel
