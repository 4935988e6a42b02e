#pragma once

#include <memory>
#include <optional>
#include <vector>

#include "../core/certificate.h"
#include "base/http.h"

namespace morvel {

struct IssuerFetcher {
    std::shared_ptr<orvan::HttpClient> http_client = std::make_shared<orvan::HttpClient>();
    std::chrono::milliseconds timeout{6'000};  // of one request
    std::size_t longest_chain = 10;
};

// The issuer's certificate, from one of the addresses that this one names.
std::optional<Certificate> fetch_issuer(const IssuerFetcher& fetcher,
                                        const Certificate& certificate);

// The certificate and its issuers up to a self-issued one, downloaded from the addresses that the
// certificates name. Ends early where an issuer cannot be had.
std::vector<Certificate> fetch_issuer_chain(const IssuerFetcher& fetcher,
                                            const Certificate& certificate);

}  // namespace morvel
