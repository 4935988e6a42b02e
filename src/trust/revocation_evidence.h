#pragma once

#include <functional>

#include "morvel/ltv/dss.h"

namespace orvan::trust {

// How issuers are asked whether they have revoked a certificate.
struct RevocationSources {
    morvel::OcspFetcher ocsp{.timeout = std::chrono::seconds(2)};
    morvel::CrlFetcher crl{.timeout = std::chrono::seconds(5)};
    std::function<morvel::UtcTime()> clock = morvel::current_time;
    // Earlier answers that a document has brought along, for when the issuers give none any more.
    morvel::DssData kept = {};
};

// Signed answers of the issuers about a path of certificates.
struct RevocationEvidence {
    morvel::RevocationStatus status;  // valid only with an answer for each certificate
    morvel::DssData answers;          // without the certificates and without kept answers
    // While none of the answers is out of date.
    morvel::UtcTime valid_from{}, valid_until{};
};

// For each certificate but the last, whom the trusted list vouches for. A revocation after `time`
// doesn't count. What cannot be found out is an unknown status.
RevocationEvidence gather_revocation_evidence(const std::vector<morvel::Certificate>& path,
                                              morvel::UtcTime time,
                                              const RevocationSources& sources);

// Whether a time-stamp authority's certificate vouches for what it signed at `time`. Whoever got
// hold of its key can date time-stamps back, so that a later revocation counts too, unless its
// reason is a harmless one.
morvel::RevocationStatus check_authority_revocation(const morvel::Certificate& authority,
                                                    const morvel::Certificate& issuer,
                                                    morvel::UtcTime time,
                                                    const RevocationSources& sources);

}  // namespace orvan::trust
