#pragma once

#include <vector>

#include "../trust/trust_store.h"
#include "revocation_check.h"

namespace morvel {

// All that is known about a signer's chain at one time.
struct RevocationData {
    std::vector<Certificate> chain;  // the signer's first
    std::vector<RevocationEntry> entries;
    std::vector<std::string> messages;
    std::optional<std::string> trust_anchor_subject;  // present exactly when the chain is trusted
    RevocationStatus overall;
};

// Builds the chain from the pool, verifies it against the store and checks each certificate. Every
// problem goes into the result.
RevocationData collect_revocation_data(const Certificate& leaf,
                                       const std::vector<Certificate>& pool,
                                       const TrustStore& store, const RevocationOptions& options,
                                       const OcspFetcher& ocsp, const CrlFetcher& crl,
                                       std::optional<UtcTime> validation_time);

}  // namespace morvel
