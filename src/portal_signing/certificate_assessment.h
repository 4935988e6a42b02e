#pragma once

#include "preflight_report.h"
#include "trust/revocation_evidence.h"
#include "trust/service_match.h"

namespace orvan::portal_signing {

// Whether signatures with a certificate are qualified ones, which have the effect of those by hand:
// what it and the trusted list say about it, who vouches for that, and whether it still held at one
// time. An indeterminate status means that data are missing.
struct CertificateAssessment {
    using Status = PreflightCheck::Status;
    Status qc_semantics = Status::Indeterminate;
    Status tsl_service = Status::Indeterminate;
    Status chain = Status::Indeterminate;
    Status revocation = Status::Indeterminate;

    trust::IssuingService issuer;
    trust::RevocationEvidence evidence;
};

PreflightCheck::Status status_of(const morvel::RevocationStatus& revocation);

// Asks only issuers that the list has: the addresses in other certificates could be anybody's.
CertificateAssessment assess_certificate(const morvel::Certificate& certificate,
                                         const std::vector<morvel::Certificate>& pool,
                                         const trust::TrustListSnapshot& list, morvel::UtcTime time,
                                         const trust::RevocationSources& sources);

}  // namespace orvan::portal_signing
