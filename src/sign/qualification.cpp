#include "qualification.h"

namespace orvan::sign {

namespace {

using morvel::Answer;
using morvel::SignatureVerification;
using Outcome = QualificationOutcome;
using Verdict = Outcome::Verdict;
using Integrity = Outcome::Integrity;

Integrity judge_integrity(const SignatureVerification& signature) {
    using Kind = morvel::CmsOutcome::Kind;
    const Kind cms = signature.cms_check.kind;
    // Where the algorithm is not accepted any more, the digest is not known to differ.
    const bool digest_differs = !signature.message_digest_matches && cms != Kind::Indeterminate;
    if (!signature.byte_range_intact || digest_differs || cms == Kind::Invalid ||
        signature.suspicious_later_changes == Answer::Yes ||
        signature.covers_latest_revision == Answer::No) {
        return Integrity::Invalid;
    }
    if (cms == Kind::Indeterminate || signature.suspicious_later_changes != Answer::No ||
        signature.covers_latest_revision != Answer::Yes) {
        return Integrity::Unknown;
    }
    return Integrity::Intact;
}

}  // namespace

QualificationMessage select_qualification_message(const QualificationOutcome& outcome) {
    switch (outcome.verdict) {
        case Verdict::DocumentTimestamp:
            return {"documentTimestamp", "indeterminate"};
        case Verdict::DocumentTimestampInvalid:
            return {"documentTimestampInvalid", "indeterminate"};
        case Verdict::DocumentTimestampIndeterminate:
            return {"documentTimestampIndeterminate", "indeterminate"};
        case Verdict::UnknownSignatureType:
            return {"unknownSignatureType", "indeterminate"};
        default:
            break;
    }
    if (outcome.integrity == Integrity::Invalid) return {"invalidCrypto", "notQualified"};
    if (outcome.verdict == Verdict::NotQualified) return {"notQualified", "notQualified"};
    if (outcome.verdict == Verdict::Revoked) return {"revoked", "notQualified"};
    if (outcome.verdict == Verdict::UnsupportedTrust) return {"unsupportedTrust", "indeterminate"};
    if (outcome.verdict == Verdict::TrustUnavailable) return {"trustUnavailable", "indeterminate"};
    if (outcome.integrity == Integrity::Unknown) return {"integrityUnknown", "indeterminate"};
    if (outcome.time_basis == Outcome::TimeBasis::UnprovenSigningTime) {
        return {"unprovenTime", "indeterminate"};
    }
    if (outcome.verdict == Verdict::Qualified) return {"qualified", "qualified"};
    return {"indeterminate", "indeterminate"};
}

QualificationOutcome qualify_signature(const SignatureVerification& signature) {
    QualificationOutcome outcome;
    if (signature.subfilter_kind == morvel::SubFilterKind::Other) {
        outcome.verdict = Verdict::UnknownSignatureType;
        return outcome;
    }
    outcome.verdict = Verdict::TrustUnavailable;
    if (signature.subfilter_kind != morvel::SubFilterKind::EtsiRfc3161) {
        outcome.integrity = judge_integrity(signature);
    }
    return outcome;
}

}  // namespace orvan::sign
