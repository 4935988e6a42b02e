/*
 * Returns the signer's own chain if it has more than one certificate, and otherwise what
 * fetch_issuer_chain() finds, starting from the signer's certificate. The result is empty if it
 * finds nothing.
 */
#include "certificate_chain.h"

namespace orvan::sign {

std::vector<Bytes> discover_certificate_chain(const morvel::Signer& signer,
                                              const morvel::IssuerFetcher& fetcher) {
    const std::vector<Bytes>& own = signer.certificate_chain_der();
    if (own.size() > 1) return own;
    std::vector<Bytes> chain;
    const auto certificate = morvel::Certificate::parse(signer.certificate_der());
    for (const morvel::Certificate& found : morvel::fetch_issuer_chain(fetcher, certificate))
        chain.push_back(found.der());
    return chain;
}

}  // namespace orvan::sign
