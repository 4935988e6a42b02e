/*
 * Holds what signers with keys on a device share: the choice of algorithm from the certificate's
 * public key, and the conversion of raw ECDSA signatures to DER.
 */
#include "device_signer.h"

#include "base/app_error.h"
#include "morvel/core/errors.h"

namespace orvan::cert {

namespace {

morvel::SignatureAlgorithm algorithm_of(ByteView certificate) {
    const auto parsed = morvel::Certificate::parse(certificate);
    if (const auto algorithm = morvel::signature_algorithm_for(parsed.public_key())) {
        return *algorithm;
    }
    throw AppError("Keys of this kind cannot be used for signing.");
}

}  // namespace

// chain_ is declared before algorithm_ and so initialized first; algorithm_of() reads the member
// because the parameter has been moved from. The chain must not be empty.
DeviceSigner::DeviceSigner(std::vector<Bytes> chain)
    : chain_(std::move(chain)), algorithm_(algorithm_of(chain_.front())) {}

bool has_signing_key(const morvel::Certificate& certificate) {
    return morvel::signature_algorithm_for(certificate.public_key()).has_value();
}

Bytes der_ecdsa_signature(ByteView r_and_s) {
    if (r_and_s.empty() || r_and_s.size() % 2 != 0) {
        throw morvel::CryptoError(morvel::CryptoError::Kind::SigningFailed,
                                  "Bad ECDSA signature: unexpected signature length");
    }
    // The halves are equally long: 64 bytes give r from the first 32 and s from the last 32.
    const std::size_t half = r_and_s.size() / 2;
    return morvel::der_sequence(
        {morvel::der_integer(r_and_s.first(half)), morvel::der_integer(r_and_s.last(half))});
}

}  // namespace orvan::cert
