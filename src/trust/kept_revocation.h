#pragma once

#include "morvel/ltv/dss.h"

namespace orvan::trust {

// What answers kept in a document prove about a certificate at `time`. Whoever made the document
// chose them: they must be signed for this issuer, speak of this certificate and have been given
// late enough to know about `time`, but before the certificate's end, as issuers may forget those
// that have expired. Revocations count up to `latest`.
morvel::RevocationStatus judge_kept_answers(const morvel::DssData& kept,
                                            const morvel::Certificate& certificate,
                                            const morvel::Certificate& issuer, morvel::UtcTime time,
                                            morvel::UtcTime latest, morvel::UtcTime now);

}  // namespace orvan::trust
