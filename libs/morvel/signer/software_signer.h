#pragma once

#include <optional>

#include "../core/openssl.h"
#include "../core/secret_text.h"
#include "signer.h"

namespace morvel {

// How a key signs; none for kinds and curves that are not signed with.
std::optional<SignatureAlgorithm> signature_algorithm_for(const EVP_PKEY* key);
DigestAlgorithm digest_algorithm_for(SignatureAlgorithm algorithm);

// A private key that lives in memory: RSA, or ECDSA on P-256 or P-384. Signing may run on several
// threads at once.
class SoftwareSigner final : public Signer {
  public:
    // `chain` begins with the certificate that belongs to the key. Throws CryptoError for any
    // other kind of key.
    SoftwareSigner(KeyPtr key, std::vector<Bytes> chain);

    Bytes sign_digest(ByteView digest) const override;
    const Bytes& certificate_der() const override { return chain_.front(); }
    const std::vector<Bytes>& certificate_chain_der() const override { return chain_; }
    DigestAlgorithm digest_algorithm() const override { return digest_algorithm_; }
    SignatureAlgorithm signature_algorithm() const override { return signature_algorithm_; }

  private:
    KeyPtr key_;  // OpenSSL wipes it when it is released
    std::vector<Bytes> chain_;
    SignatureAlgorithm signature_algorithm_;
    DigestAlgorithm digest_algorithm_;
};

// Reads the key, its certificate and the issuers that come with them from a PKCS#12 or PEM file.
// Throws CryptoError.
SoftwareSigner load_pkcs12_signer(ByteView file, const SecretText& password);

}  // namespace morvel
