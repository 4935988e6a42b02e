#pragma once

#include <optional>
#include <string>
#include <vector>

#include "../core/certificate.h"
#include "byte_range.h"

namespace morvel {

struct TimestampCheckResult {
    std::vector<std::string> findings;
    std::optional<std::string> tsa_subject;
    std::optional<Certificate> tsa_certificate;
    std::optional<UtcTime> gen_time;
    bool signature_verified = false;  // the authority made exactly this statement
    bool imprint_verified = false;    // about exactly these bytes
    bool was_valid_then = false;      // the authority's certificate, at the time that it states
    bool chain_verified = false;      // and the authority is trusted

    // What keeps the signature or the imprint from being judged; see CmsCheckResult.
    std::optional<std::string> unsupported_algorithm;

    // Whether it proves something, if the authority can be trusted.
    bool holds() const { return signature_verified && imprint_verified && was_valid_then; }
    bool fully_verified() const { return holds() && chain_verified; }
};

// A signature time-stamp over `imprint_data`, the signature value. Throws VerifyError when the
// token cannot be taken apart.
TimestampCheckResult verify_timestamp_token(ByteView token, ByteView imprint_data,
                                            const std::vector<Certificate>& anchors, UtcTime time);

// The certificates that a token brings, its authority's first. None when that one is missing.
std::vector<Certificate> certificates_of_token(ByteView token);

// A document time-stamp: its /Contents is the token. Throws VerifyError like the other.
TimestampCheckResult verify_document_timestamp(ByteView contents,
                                               const std::optional<SignedSpans>& spans,
                                               const std::vector<Certificate>& anchors,
                                               UtcTime time);

}  // namespace morvel
