#pragma once

#include <chrono>
#include <functional>
#include <map>
#include <memory>
#include <mutex>
#include <optional>

#include "../core/certificate.h"
#include "base/http.h"
#include "revocation_status.h"

namespace morvel {

UtcTime current_time();

struct RevocationOptions {
    std::chrono::milliseconds ocsp_timeout{3'000};
    std::chrono::milliseconds crl_timeout{7'000};
    std::chrono::milliseconds per_certificate_timeout{10'000};
    bool require_definite_status = true;  // an unknown status decides the chain's
    bool ocsp_nonce = true;
    std::function<UtcTime()> clock = current_time;
};

struct OcspFetcher {
    std::shared_ptr<orvan::HttpClient> http_client = std::make_shared<orvan::HttpClient>();
    std::chrono::milliseconds timeout{30'000};  // of one request
};

// The lists downloaded so far, by address. One may serve any number of checks at a time.
class CrlCache {
  public:
    std::optional<Bytes> find(const std::string& url, std::chrono::milliseconds lifetime) const;
    void store(const std::string& url, Bytes crl);

  private:
    struct Entry {
        Bytes crl;
        std::chrono::steady_clock::time_point stored;
    };
    mutable std::mutex mutex_;
    std::map<std::string, Entry> entries_;
};

struct CrlFetcher {
    std::shared_ptr<orvan::HttpClient> http_client = std::make_shared<orvan::HttpClient>();
    std::shared_ptr<CrlCache> cache = std::make_shared<CrlCache>();
    std::chrono::milliseconds timeout{30'000};  // of one request
    std::chrono::milliseconds cache_lifetime{3'600'000};
};

// Asks the certificate's OCSP responders and its CRL at the same time and keeps the stronger
// answer. A revocation after the validation time (now, when there is none) counts as valid. Never
// fails and never takes longer than the limits: what goes wrong is the text of an unknown status.
RevocationStatus check_revocation_with_timeouts(const Certificate& certificate,
                                                const Certificate& issuer,
                                                const RevocationOptions& options,
                                                const OcspFetcher& ocsp, const CrlFetcher& crl,
                                                std::optional<UtcTime> validation_time);

// The first response that one of the certificate's responders gives, not validated. Throws
// LtvError.
Bytes fetch_ocsp_response(const OcspFetcher& fetcher, const Certificate& certificate,
                          const Certificate& issuer);

// The first list that one of the certificate's distribution points gives.
std::optional<Bytes> fetch_crl(const CrlFetcher& fetcher, const Certificate& certificate);

}  // namespace morvel
