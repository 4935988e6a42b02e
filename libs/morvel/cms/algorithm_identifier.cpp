/*
 * Writes the DER AlgorithmIdentifier that names a digest or a signature algorithm. The signature
 * function switches on the algorithm: both RSA forms go to helpers, because their encoding depends
 * on the digest, while the ECDSA and Ed25519 cases are fixed OIDs that do not look at it.
 */
#include "algorithm_identifier.h"

#include "../core/der.h"
#include "../core/errors.h"

namespace morvel {

namespace {

// PKCS #1 v1.5 has one OID for each digest, and its parameters are an explicit NULL. A digest
// outside the three cases leaves the switch and throws.
Bytes rsa_pkcs1_identifier(DigestAlgorithm digest) {
    const auto identifier = [](const char* oid) {
        return der_sequence({der_oid(oid), der_null()});
    };
    switch (digest) {
        case DigestAlgorithm::Sha256:
            return identifier("1.2.840.113549.1.1.11");
        case DigestAlgorithm::Sha384:
            return identifier("1.2.840.113549.1.1.12");
        case DigestAlgorithm::Sha512:
            return identifier("1.2.840.113549.1.1.13");
        default:
            break;
    }
    throw CmsError(CmsError::Kind::UnsupportedAlgorithm,
                   "RSA-PKCS1-v1.5 with " + std::string(display_text(digest)));
}

// The salt is as long as the digest, and the mask is made with the digest's algorithm.
Bytes rsa_pss_identifier(DigestAlgorithm digest) {
    const Bytes hash = digest_algorithm_identifier(digest);
    const Bytes mask = der_sequence({der_oid("1.2.840.113549.1.1.8"), hash});
    // Hashing empty input is just a way to learn the digest's size: 32 for SHA-256, which makes
    // the salt field A2 03 02 01 20.
    const Bytes salt_length = der_integer(compute_digest(digest, ByteView()).size());
    const Bytes parameters =
        der_sequence({der(0xA0, hash), der(0xA1, mask), der(0xA2, salt_length)});
    return der_sequence({der_oid("1.2.840.113549.1.1.10"), parameters});
}

}  // namespace

Bytes digest_algorithm_identifier(DigestAlgorithm digest) {
    return der_sequence({der_oid(oid(digest))});
}

Bytes signature_algorithm_identifier(SignatureAlgorithm signature, DigestAlgorithm digest) {
    switch (signature) {
        case SignatureAlgorithm::RsaPkcs1v15:
            return rsa_pkcs1_identifier(digest);
        case SignatureAlgorithm::RsaPss:
            return rsa_pss_identifier(digest);
        // From here on the identifier is the OID alone, without the NULL that PKCS #1 v1.5 has.
        case SignatureAlgorithm::EcdsaP256:
            return der_sequence({der_oid("1.2.840.10045.4.3.2")});
        case SignatureAlgorithm::EcdsaP384:
            return der_sequence({der_oid("1.2.840.10045.4.3.3")});
        case SignatureAlgorithm::Ed25519:
            return der_sequence({der_oid("1.3.101.112")});
    }
    throw CmsError(CmsError::Kind::UnsupportedAlgorithm, "unknown signature algorithm");
}

}  // namespace morvel
