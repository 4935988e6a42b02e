/*
 * Judges a verified signature by the trusted list and then chooses the message for the result.
 * qualify_signature separates document time-stamps from ordinary signatures, and each path fills
 * in the same outcome, which starts out undecided. For an ordinary signature, integrity and
 * verdict are independent answers: a Qualified verdict can stand beside Invalid integrity. They
 * are combined only in select_qualification_message, so the verdict alone must not be read as the
 * final word.
 */
#include "qualification.h"

#include <algorithm>

namespace orvan::sign {

namespace {

using morvel::Answer;
using morvel::SignatureVerification;
using morvel::UtcTime;
using portal_signing::CertificateAssessment;
using trust::RevocationSources;
using trust::ServiceStatus;
using trust::TrustListSnapshot;
using Outcome = QualificationOutcome;
using Verdict = Outcome::Verdict;
using Integrity = Outcome::Integrity;

// Proven damage is looked for first, then doubt. An answer that is neither Yes nor No leads to
// Unknown. With an Indeterminate CMS check, a digest that does not match gives Unknown if all else
// is well, but a broken byte range still gives Invalid.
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

// Reads the revocation, service status and time basis from the outcome, so these must be stored
// before the call. The first rule that applies decides: failed QC semantics give NotQualified even
// for a revoked certificate.
Verdict judge_signer(const CertificateAssessment& found, const Outcome& outcome) {
    using Status = CertificateAssessment::Status;
    if (found.qc_semantics == Status::Fail) return Verdict::NotQualified;
    if (outcome.revocation.kind == morvel::RevocationStatus::Kind::Revoked) return Verdict::Revoked;
    if (outcome.service_status == ServiceStatus::UnsupportedForeign) {
        return Verdict::UnsupportedTrust;
    }
    // The certificate may have been a good one when the document was signed, and none today.
    if (outcome.time_basis == Outcome::TimeBasis::UnprovenSigningTime)
        return Verdict::Indeterminate;
    // Reached only with a trusted time-stamp, so the four results hold for a proven time. One Fail
    // outweighs any Indeterminate, and Qualified needs all four to be free of both.
    const auto statuses = {found.qc_semantics, found.tsl_service, found.chain, found.revocation};
    const auto has = [&](Status status) { return std::ranges::count(statuses, status) > 0; };
    if (has(Status::Fail)) return Verdict::NotQualified;
    return has(Status::Indeterminate) ? Verdict::Indeterminate : Verdict::Qualified;
}

// Only a Valid status counts; an undecided one is treated like a bad one.
bool is_good(const trust::TrustService& service, const morvel::Certificate& authority, UtcTime time,
             const RevocationSources& sources) {
    return check_timestamp_authority(service, authority, time, sources).kind ==
           morvel::RevocationStatus::Kind::Valid;
}

void qualify_signer(const SignatureVerification& signature, const TrustListSnapshot& list,
                    const RevocationSources& sources, Outcome& outcome) {
    if (!signature.signer_certificate) {
        outcome.verdict = Verdict::NotQualified;
        return;
    }
    // The present is used until a time-stamp proves an earlier time. For that the token must lead
    // to a listed service and its authority must have been valid at that time; otherwise the time
    // basis stays unproven.
    UtcTime time = sources.clock();
    if (signature.timestamp_token) {
        const auto proven = trust::find_qualified_timestamp(list, *signature.timestamp_token,
                                                            signature.signature_value, time);
        if (proven && is_good(*proven->service, proven->authority, proven->time, sources)) {
            time = proven->time;
            outcome.time_basis = Outcome::TimeBasis::TrustedTimestamp;
        }
    }
    const CertificateAssessment found = portal_signing::assess_certificate(
        *signature.signer_certificate, signature.embedded_certificates, list, time, sources);
    // These fields must be set before judge_signer, which reads two of them. The service may be
    // null, and then no identity is recorded.
    outcome.service_status = found.issuer.status;
    if (found.issuer.service != nullptr) outcome.service_identity = found.issuer.service->name;
    outcome.revocation = found.evidence.status;
    outcome.verdict = judge_signer(found, outcome);
}

void qualify_timestamp(const SignatureVerification& signature, const TrustListSnapshot& list,
                       const RevocationSources& sources, Outcome& outcome) {
    const Integrity integrity = judge_integrity(signature);
    // The verdict is set in advance, so the early returns below leave a fitting one. An intact
    // time-stamp from an unlisted service, for example, stays DocumentTimestampIndeterminate. The
    // integrity itself is not stored in the outcome.
    outcome.verdict = integrity == Integrity::Invalid ? Verdict::DocumentTimestampInvalid
                                                      : Verdict::DocumentTimestampIndeterminate;
    const std::optional<UtcTime> time = signature.stated_timestamp_time;
    if (integrity != Integrity::Intact || !time || *time > sources.clock()) return;
    const auto* service =
        trust::match_timestamp_service(list, *signature.signer_certificate, *time);
    if (service == nullptr || !is_good(*service, *signature.signer_certificate, *time, sources)) {
        return;
    }
    outcome.verdict = Verdict::DocumentTimestamp;
    outcome.time_basis = Outcome::TimeBasis::TrustedTimestamp;
    outcome.service_status = ServiceStatus::Granted;
    outcome.service_identity = service->name;
}

}  // namespace

QualificationMessage select_qualification_message(const QualificationOutcome& outcome) {
    // These verdicts go first because their outcomes keep the default Unknown integrity, which
    // would otherwise select "integrityUnknown".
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
    // The order of these tests is the ranking of the reasons. Damage outranks even a Qualified
    // verdict, while a definite negative verdict outranks mere doubt about integrity.
    if (outcome.integrity == Integrity::Invalid) return {"invalidCrypto", "notQualified"};
    if (outcome.verdict == Verdict::NotQualified) return {"notQualified", "notQualified"};
    if (outcome.verdict == Verdict::Revoked) return {"revoked", "notQualified"};
    if (outcome.verdict == Verdict::UnsupportedTrust) return {"unsupportedTrust", "indeterminate"};
    if (outcome.verdict == Verdict::TrustUnavailable) return {"trustUnavailable", "indeterminate"};
    // Only Qualified and Indeterminate verdicts get this far. "qualified" therefore needs intact
    // integrity and a trusted time as well as the verdict.
    if (outcome.integrity == Integrity::Unknown) return {"integrityUnknown", "indeterminate"};
    if (outcome.time_basis == Outcome::TimeBasis::UnprovenSigningTime) {
        return {"unprovenTime", "indeterminate"};
    }
    if (outcome.verdict == Verdict::Qualified) return {"qualified", "qualified"};
    return {"indeterminate", "indeterminate"};
}

QualificationOutcome qualify_signature(const SignatureVerification& signature,
                                       const TrustListSnapshot* list,
                                       const RevocationSources& sources) {
    QualificationOutcome outcome;
    if (list != nullptr) outcome.trust_list_sequence = list->metadata.sequence_number;
    if (signature.subfilter_kind == morvel::SubFilterKind::Other) {
        outcome.verdict = Verdict::UnknownSignatureType;
        return outcome;
    }
    const bool is_timestamp = signature.subfilter_kind == morvel::SubFilterKind::EtsiRfc3161;
    // Judged even without a trusted list, so that a damaged signature is reported as
    // "invalidCrypto" and not as "trustUnavailable".
    if (!is_timestamp) outcome.integrity = judge_integrity(signature);
    if (list == nullptr) {
        outcome.verdict = Verdict::TrustUnavailable;
    } else if (is_timestamp) {
        qualify_timestamp(signature, *list, sources, outcome);
    } else {
        qualify_signer(signature, *list, sources, outcome);
    }
    return outcome;
}

}  // namespace orvan::sign
