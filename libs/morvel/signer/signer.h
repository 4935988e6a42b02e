#pragma once

#include <functional>
#include <string_view>
#include <vector>

#include "../core/digest.h"

namespace morvel {

enum class SignatureAlgorithm : std::uint8_t { RsaPkcs1v15, RsaPss, EcdsaP256, EcdsaP384, Ed25519 };

std::string_view display_text(SignatureAlgorithm algorithm);  // "RSA-PKCS1-v1.5"

// The library never holds a private key: it asks this object for all that depends on one. Keys in
// files, in the system's store and on smart cards implement it.
class Signer {
  public:
    virtual ~Signer() = default;

    // Takes a digest of digest_algorithm() and returns the value as it goes into the signature.
    // Throws CryptoError.
    virtual Bytes sign_digest(ByteView digest) const = 0;
    virtual Bytes sign(ByteView data) const {
        return sign_digest(compute_digest(digest_algorithm(), data));
    }

    virtual const Bytes& certificate_der() const = 0;
    // The certificates that go into the signature: the signer's own first, no repeats.
    virtual const std::vector<Bytes>& certificate_chain_der() const = 0;
    virtual DigestAlgorithm digest_algorithm() const = 0;
    virtual SignatureAlgorithm signature_algorithm() const = 0;
};

// Fetches a time-stamp token (DER) for a signature value; called at most once per signing.
// Throws TspError.
using TimestampProvider = std::function<Bytes(ByteView signature_value)>;

}  // namespace morvel
