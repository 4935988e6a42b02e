#pragma once

#include <vector>

#include "morvel/ltv/issuer_chain.h"
#include "morvel/signer/signer.h"

namespace orvan::sign {

// The certificates that go into the signature, so that its chain can be checked in later years. A
// signer that has only its own certificate gets its issuers from the network, where these can be
// had.
std::vector<Bytes> discover_certificate_chain(const morvel::Signer& signer,
                                              const morvel::IssuerFetcher& fetcher = {});

}  // namespace orvan::sign
