#pragma once

#include <optional>
#include <string>
#include <string_view>

#include "morvel/verify/signature_verification.h"
#include "portal_signing/certificate_assessment.h"

namespace orvan::sign {

// Whether a signature counts as a qualified one, which has the effect of one by hand.
struct QualificationOutcome {
    enum class Verdict : std::uint8_t {
        Qualified,
        NotQualified,
        Revoked,
        UnsupportedTrust,
        TrustUnavailable,
        DocumentTimestamp,
        DocumentTimestampInvalid,
        DocumentTimestampIndeterminate,
        UnknownSignatureType,
        Indeterminate,
    };
    enum class Integrity : std::uint8_t { Intact, Invalid, Unknown };
    enum class TimeBasis : std::uint8_t { TrustedTimestamp, UnprovenSigningTime };

    Verdict verdict = Verdict::Indeterminate;
    Integrity integrity = Integrity::Unknown;
    TimeBasis time_basis = TimeBasis::UnprovenSigningTime;
    trust::ServiceStatus service_status = trust::ServiceStatus::Unknown;
    morvel::RevocationStatus revocation;
    std::optional<std::uint64_t> trust_list_sequence;  // none without a trusted list
    std::optional<std::string> service_identity;
};

// What is said about it: "validation.qualified.message." and the suffix name the page's text.
struct QualificationMessage {
    std::string_view key_suffix;
    std::string_view status;  // "qualified", "notQualified" or "indeterminate"
};
QualificationMessage select_qualification_message(const QualificationOutcome& outcome);

// Judges by the national trusted list, if there is one. May ask the certificate's issuer.
QualificationOutcome qualify_signature(const morvel::SignatureVerification& signature,
                                       const trust::TrustListSnapshot* list,
                                       const trust::RevocationSources& sources = {});

}  // namespace orvan::sign
