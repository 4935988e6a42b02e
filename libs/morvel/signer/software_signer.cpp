/*
 * Signs digests with a private key held in memory and tells which signature and digest algorithms
 * go with a key. The constructor settles both algorithms from the key, and sign_digest later takes
 * the RSA or the ECDSA path by the stored value. Failures on the RSA path come out as CryptoError
 * of kind SigningFailed.
 */
#include "software_signer.h"

#include <openssl/rsa.h>

#include "../core/errors.h"
#include "deterministic_ecdsa.h"

namespace morvel {

namespace {

[[noreturn]] void fail(const std::string& detail) {
    throw CryptoError(CryptoError::Kind::SigningFailed, detail);
}

// RSASSA-PKCS1-v1_5 over a SHA-256 digest.
Bytes sign_rsa(EVP_PKEY* key, ByteView digest) {
    constexpr std::size_t digest_info_header = 19;
    constexpr std::size_t least_padding = 11;
    const auto modulus_size = static_cast<std::size_t>(EVP_PKEY_get_size(key));
    if (digest.size() != 32) fail("input must be hashed");
    // One block of modulus size has to hold the header, the digest and the padding: 19 + 32 + 11 =
    // 62 bytes. A 256-byte modulus passes, one of 61 bytes is refused before OpenSSL is asked.
    if (modulus_size < digest_info_header + digest.size() + least_padding) {
        fail("message too long");
    }

    const KeyContextPtr context(EVP_PKEY_CTX_new(key, nullptr));
    Bytes signature(modulus_size);
    std::size_t length = signature.size();
    // The order matters: padding and digest can be set only after the init. Naming SHA-256 makes
    // OpenSSL put the DigestInfo header before the bare digest. The first step that fails stops
    // the rest.
    const bool good =
        context && EVP_PKEY_sign_init(context.get()) == 1 &&
        EVP_PKEY_CTX_set_rsa_padding(context.get(), RSA_PKCS1_PADDING) == 1 &&
        EVP_PKEY_CTX_set_signature_md(context.get(), EVP_sha256()) == 1 &&
        EVP_PKEY_sign(context.get(), signature.data(), &length, digest.data(), digest.size()) == 1;
    if (!good) fail(take_openssl_error());
    signature.resize(length);
    return signature;
}

SignatureAlgorithm algorithm_of(const EVP_PKEY* key) {
    if (const auto algorithm = signature_algorithm_for(key)) return *algorithm;
    throw CryptoError(CryptoError::Kind::Pkcs8,
                      "could not parse private key as RSA, ECDSA P-256, or ECDSA P-384");
}

}  // namespace

std::optional<SignatureAlgorithm> signature_algorithm_for(const EVP_PKEY* key) {
    if (key && EVP_PKEY_is_a(key, "RSA")) return SignatureAlgorithm::RsaPkcs1v15;
    char curve[32] = "";
    if (key && EVP_PKEY_is_a(key, "EC")) {
        EVP_PKEY_get_group_name(key, curve, sizeof curve, nullptr);
    }
    // For a key that is null or not EC the buffer is still empty, so neither curve name matches
    // and the result is none.
    const std::string_view name = curve;
    if (name == SN_X9_62_prime256v1) return SignatureAlgorithm::EcdsaP256;
    if (name == SN_secp384r1) return SignatureAlgorithm::EcdsaP384;
    return std::nullopt;
}

DigestAlgorithm digest_algorithm_for(SignatureAlgorithm algorithm) {
    return algorithm == SignatureAlgorithm::EcdsaP384 ? DigestAlgorithm::Sha384
                                                      : DigestAlgorithm::Sha256;
}

// Members are initialised in the order the class declares them. The key has to be moved in before
// algorithm_of() reads it, and the digest follows from the signature algorithm, so that order must
// stay.
SoftwareSigner::SoftwareSigner(KeyPtr key, std::vector<Bytes> chain)
    : key_(std::move(key)),
      chain_(std::move(chain)),
      signature_algorithm_(algorithm_of(key_.get())),
      digest_algorithm_(digest_algorithm_for(signature_algorithm_)) {
    // certificate_der() returns the front of the chain, which needs at least one entry.
    if (chain_.empty()) {
        throw CryptoError(CryptoError::Kind::Certificate, "no certificate for the private key");
    }
}

Bytes SoftwareSigner::sign_digest(ByteView digest) const {
    return signature_algorithm_ == SignatureAlgorithm::RsaPkcs1v15
               ? sign_rsa(key_.get(), digest)
               : sign_deterministic_ecdsa(key_.get(), digest);
}

}  // namespace morvel
