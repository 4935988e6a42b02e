#pragma once

#include <chrono>
#include <exception>
#include <memory>
#include <optional>
#include <string>

#include "../signer/signer.h"
#include "base/http.h"

namespace morvel {

// A time-stamp authority (RFC 3161) and how it is asked.
struct TsaClient {
    std::string url;
    std::chrono::milliseconds timeout{30'000};  // for the whole exchange
    int max_redirects = 10;
    std::optional<std::string> policy = std::nullopt;  // dotted object identifier
    bool cert_req = true;  // the token brings the authority's certificate
    DigestAlgorithm hash_algorithm = DigestAlgorithm::Sha256;
    std::shared_ptr<orvan::HttpClient> http_client = std::make_shared<orvan::HttpClient>();
};

// A token over a digest that was made with the client's algorithm. It answers this very request;
// whether it can be trusted is for the verifier to say. Asks once. Throws TspError.
Bytes request_timestamp(const TsaClient& client, ByteView digest);

// The DER of a TimeStampReq.
Bytes build_timestamp_request(const TsaClient& client, ByteView digest, std::uint64_t nonce);

// The time-stamp of one signature. Signing goes on without it when the authority fails, so the one
// who asked for it has to call require_success() before the signature is used.
class SignatureTimestamp {
  public:
    explicit SignatureTimestamp(TsaClient client) : client_(std::move(client)) {}
    SignatureTimestamp(const SignatureTimestamp&) = delete;
    SignatureTimestamp& operator=(const SignatureTimestamp&) = delete;

    // For SignerConfig; must not outlive this object.
    TimestampProvider provider();

    // Throws what went wrong.
    void require_success() const {
        if (failure_) std::rethrow_exception(failure_);
    }

  private:
    TsaClient client_;
    std::exception_ptr failure_;
};

}  // namespace morvel
