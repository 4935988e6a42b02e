#pragma once

#include <utility>

#include "signer.h"

namespace morvel {

// Another signer, which has to outlive this one, with a certificate chain of the caller's choice.
class ChainOverrideSigner final : public Signer {
  public:
    ChainOverrideSigner(const Signer& inner, std::vector<Bytes> chain)
        : inner_(inner), chain_(std::move(chain)) {}

    Bytes sign_digest(ByteView digest) const override { return inner_.sign_digest(digest); }
    const Bytes& certificate_der() const override { return inner_.certificate_der(); }
    const std::vector<Bytes>& certificate_chain_der() const override { return chain_; }
    DigestAlgorithm digest_algorithm() const override { return inner_.digest_algorithm(); }
    SignatureAlgorithm signature_algorithm() const override { return inner_.signature_algorithm(); }

  private:
    const Signer& inner_;
    std::vector<Bytes> chain_;
};

}  // namespace morvel
