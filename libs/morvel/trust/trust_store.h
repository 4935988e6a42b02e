#pragma once

#include <optional>
#include <vector>

#include "../core/certificate.h"

namespace morvel {

// Certificates that are trusted as such. One store serves any number of verifications at a time.
struct TrustStore {
    std::vector<Certificate> anchors;
    std::vector<Certificate> certificates;  // further issuers that help to build chains
};

// The leaf and its issuers as far as the pool holds them, without a self-signed root.
std::vector<Certificate> build_certificate_chain(const Certificate& leaf,
                                                 const std::vector<Certificate>& pool);

// The anchor at which the chain (leaf first) ends. Without a time no validity period is looked at.
// Throws TrustError.
const Certificate& verify_chain_against_trust_store(const std::vector<Certificate>& anchors,
                                                    const std::vector<Certificate>& chain,
                                                    std::optional<UtcTime> time);

// The same for somebody who signed; that certificate has to be meant for signing.
const Certificate& verify_signer(const std::vector<Certificate>& anchors, const Certificate& signer,
                                 const std::vector<Certificate>& pool, UtcTime time);

}  // namespace morvel
