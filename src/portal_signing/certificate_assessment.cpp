/*
 * Judges a certificate against a trusted list at a given time and sums that up in four statuses.
 * assess_certificate() first looks for the issuing service, whose path then serves for the chain
 * check and the revocation evidence. A status that isn't reached stays Indeterminate.
 */
#include "certificate_assessment.h"

#include "morvel/core/errors.h"
#include "morvel/trust/trust_store.h"

namespace orvan::portal_signing {

namespace {

using morvel::Certificate;
using morvel::UtcTime;
using Status = PreflightCheck::Status;

Status pass_if(bool holds) {
    return holds ? Status::Pass : Status::Fail;
}

// The path runs from the certificate at the front to the sole trust anchor at the back, and must
// not be empty. Errors other than TrustError pass through to the caller.
Status judge_path(const std::vector<Certificate>& path, UtcTime time) {
    try {
        morvel::verify_signer({path.back()}, path.front(), path, time);
        return Status::Pass;
    } catch (const morvel::TrustError&) {
        return Status::Fail;
    }
}

}  // namespace

PreflightCheck::Status status_of(const morvel::RevocationStatus& revocation) {
    switch (revocation.kind) {
        case morvel::RevocationStatus::Kind::Valid:
            return Status::Pass;
        case morvel::RevocationStatus::Kind::Unknown:
            return Status::Indeterminate;
        // Whatever is neither Valid nor Unknown fails, including kinds that are added later.
        default:
            return Status::Fail;
    }
}

CertificateAssessment assess_certificate(const Certificate& certificate,
                                         const std::vector<Certificate>& pool,
                                         const trust::TrustListSnapshot& list, UtcTime time,
                                         const trust::RevocationSources& sources) {
    CertificateAssessment result;
    result.issuer = trust::find_issuing_service(list, certificate, pool, time);
    // Comes before the early return, so this status is judged even when no issuer is found.
    result.qc_semantics = trust::judge_qc_semantics(certificate, result.issuer.qualifications);
    if (result.issuer.service == nullptr) {
        // With an issuer missing, the one above it may still be in the list.
        if (result.issuer.is_pool_complete) result.tsl_service = result.chain = Status::Fail;
        return result;
    }
    result.tsl_service = pass_if(result.issuer.status == trust::ServiceStatus::Granted);
    result.chain = judge_path(result.issuer.path, time);
    // Gathered even if the service or the chain has failed: one bad status doesn't hide the
    // others.
    result.evidence = trust::gather_revocation_evidence(result.issuer.path, time, sources);
    result.revocation = status_of(result.evidence.status);
    return result;
}

}  // namespace orvan::portal_signing
