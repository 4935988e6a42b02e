#pragma once

#include "morvel/core/certificate.h"
#include "signer_kind.h"

namespace orvan::cert {

// A key that stays where it is kept, in the system's store or on a card, and signs there.
class DeviceSigner : public SignerKind {
  public:
    const Bytes& certificate_der() const override { return chain_.front(); }
    const std::vector<Bytes>& certificate_chain_der() const override { return chain_; }
    morvel::DigestAlgorithm digest_algorithm() const override {
        return morvel::digest_algorithm_for(algorithm_);
    }
    morvel::SignatureAlgorithm signature_algorithm() const override { return algorithm_; }

  protected:
    // `chain` begins with the key's own certificate. Throws AppError for a kind of key that is not
    // signed with.
    explicit DeviceSigner(std::vector<Bytes> chain);

    bool is_rsa() const { return algorithm_ == morvel::SignatureAlgorithm::RsaPkcs1v15; }

  private:
    std::vector<Bytes> chain_;
    morvel::SignatureAlgorithm algorithm_;
};

// Whether signatures can be made with the certificate's kind of key.
bool has_signing_key(const morvel::Certificate& certificate);

// Devices give r and s one after the other; signatures carry them as a DER sequence. Throws
// CryptoError.
Bytes der_ecdsa_signature(ByteView r_and_s);

}  // namespace orvan::cert
