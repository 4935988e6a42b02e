/*
 * Checks signatures over raw bytes with the public key of a certificate. The algorithm identifier
 * is parsed into an object identifier and parameters, the identifier selects a scheme and a hash,
 * and the key must suit that scheme before OpenSSL is asked. Success is a plain return; failures
 * met on the way become a TrustError whose kind separates an unsupported algorithm from a failed
 * verification. For RSA-PSS and ECDSA several hashes may be tried, and one match is enough.
 * Certificate checks go the same way, with the issuer as signer.
 */
#include "raw_signature.h"

#include <openssl/err.h>
#include <openssl/rsa.h>

#include <algorithm>
#include <array>
#include <memory>

#include "errors.h"
#include "openssl.h"

namespace morvel {

namespace {

enum class Scheme { RsaPkcs1, RsaPss, Ecdsa, Ed25519 };

struct Algorithm {
    std::string_view oid;
    Scheme scheme;
    // Read for PKCS#1 and ECDSA only: PSS takes its hashes from the parameters or tries several,
    // and Ed25519 is checked without a separate one.
    DigestAlgorithm digest;
};

constexpr int smallest_rsa_key = 1024;  // bits; shorter ones can be broken at home
constexpr std::string_view rsa_encryption = "1.2.840.113549.1.1.1";

constexpr std::array<Algorithm, 8> algorithms{{
    {"1.2.840.113549.1.1.11", Scheme::RsaPkcs1, DigestAlgorithm::Sha256},
    {"1.2.840.113549.1.1.12", Scheme::RsaPkcs1, DigestAlgorithm::Sha384},
    {"1.2.840.113549.1.1.13", Scheme::RsaPkcs1, DigestAlgorithm::Sha512},
    {"1.2.840.113549.1.1.10", Scheme::RsaPss, DigestAlgorithm::Sha256},
    {"1.2.840.10045.4.3.2", Scheme::Ecdsa, DigestAlgorithm::Sha256},
    {"1.2.840.10045.4.3.3", Scheme::Ecdsa, DigestAlgorithm::Sha384},
    {"1.2.840.10045.4.3.4", Scheme::Ecdsa, DigestAlgorithm::Sha512},
    {"1.3.101.112", Scheme::Ed25519, DigestAlgorithm::Sha512},
}};

TrustError invalid(const std::string& text) {
    return {TrustError::Kind::SignatureVerification, text};
}

Algorithm choose_algorithm(const std::string& oid, std::optional<DigestAlgorithm> digest) {
    // This identifier names no hash, so the caller has to supply it. Without one the search below
    // finds no row and the algorithm is reported as unsupported. For other identifiers the
    // caller's hash is ignored.
    if (oid == rsa_encryption && digest) {
        // Relies on the order of DigestAlgorithm, where the SHA-3 values come after Sha512.
        if (*digest > DigestAlgorithm::Sha512) {
            throw TrustError(TrustError::Kind::UnsupportedAlgorithm,
                             "unsupported rsaEncryption digest algorithm: " +
                                 std::string(display_text(*digest)));
        }
        return {rsa_encryption, Scheme::RsaPkcs1, *digest};
    }
    for (const Algorithm& algorithm : algorithms) {
        if (algorithm.oid == oid) return algorithm;
    }
    throw TrustError(TrustError::Kind::UnsupportedAlgorithm, "signature algorithm OID: " + oid);
}

// Returns an empty text when the signature is good, else what is wrong.
std::string check(ByteView message, ByteView signature, EVP_PKEY* key, const EVP_MD* digest,
                  bool pss = false, const EVP_MD* mask_digest = nullptr) {
    const std::unique_ptr<EVP_MD_CTX, Release<EVP_MD_CTX_free>> context(EVP_MD_CTX_new());
    // Set by EVP_DigestVerifyInit and owned by the context, so it must not be freed here.
    EVP_PKEY_CTX* settings = nullptr;
    bool ready = EVP_DigestVerifyInit(context.get(), &settings, digest, nullptr, key) == 1;
    if (ready && pss) {
        // The padding must be set first, as the other two settings apply to PSS only. The salt
        // length is recovered from the signature, and the mask uses the message hash unless
        // another is given.
        ready = EVP_PKEY_CTX_set_rsa_padding(settings, RSA_PKCS1_PSS_PADDING) > 0 &&
                EVP_PKEY_CTX_set_rsa_pss_saltlen(settings, RSA_PSS_SALTLEN_AUTO) > 0 &&
                EVP_PKEY_CTX_set_rsa_mgf1_md(settings, mask_digest ? mask_digest : digest) > 0;
    }
    // The one-shot call takes the whole message at once, which Ed25519 requires. If the setup
    // failed it is skipped and the setup's error is reported.
    const int result = ready ? EVP_DigestVerify(context.get(), signature.data(), signature.size(),
                                                message.data(), message.size())
                             : -1;
    if (result == 1) return {};
    // A sound signature over other bytes leaves no error behind.
    return ERR_peek_last_error() ? take_openssl_error() : "the signature does not match";
}

// The hashes that RSASSA-PSS-params name: [0] for the message, [1] for the mask.
struct PssDigests {
    std::optional<DigestAlgorithm> message, mask;
};

// Unknown hashes, absent fields and unreadable parameters leave the entry empty; what was read
// before a failure is kept.
PssDigests read_pss_parameters(ByteView parameters) {
    PssDigests digests;
    try {
        ByteView fields = read_der_tlv(parameters).value;
        while (!fields.empty()) {
            const DerTlv field = read_der_tlv(fields);
            fields = field.rest;
            // Other fields, such as the salt length under 0xA2, are passed over.
            if (field.tag != 0xA0 && field.tag != 0xA1) continue;
            // Goes through the explicit tag and the AlgorithmIdentifier's SEQUENCE to its first
            // element. Under 0xA0 that is already the hash's identifier.
            DerTlv oid = read_der_tlv(read_der_tlv(field.value).value);
            // Under 0xA1 the first identifier names the mask function; the hash is in the SEQUENCE
            // that follows it, so one more level is opened.
            if (field.tag == 0xA1) oid = read_der_tlv(read_der_tlv(oid.rest).value);
            (field.tag == 0xA0 ? digests.message : digests.mask) =
                digest_algorithm_from_oid(read_oid(oid.value));
        }
    } catch (const DerError&) {
        // The usual combinations are tried whatever the parameters say.
    }
    return digests;
}

void verify_rsa_pss(ByteView message, ByteView signature, EVP_PKEY* key, ByteView parameters) {
    const PssDigests named = read_pss_parameters(parameters);
    // Only this attempt can use different hashes for message and mask, or a SHA-3 hash, so it
    // needs both names.
    if (named.message && named.mask &&
        check(message, signature, key, evp_digest(*named.message), true, evp_digest(*named.mask))
            .empty()) {
        return;
    }
    std::string problem;
    for (const DigestAlgorithm digest :
         {DigestAlgorithm::Sha256, DigestAlgorithm::Sha384, DigestAlgorithm::Sha512}) {
        // The same hash serves message and mask here. If none fits, the reported problem is that
        // of the last attempt, SHA-512.
        problem = check(message, signature, key, evp_digest(digest), true);
        if (problem.empty()) return;
    }
    throw invalid("RSA-PSS signature invalid: " + problem);
}

// The hash that the algorithm names comes first. Some signers always use the hash that suits the
// curve, whatever they write down.
void verify_ecdsa(ByteView message, ByteView signature, EVP_PKEY* key, DigestAlgorithm named) {
    const int bits = EVP_PKEY_get_bits(key);
    std::string problem = check(message, signature, key, evp_digest(named));
    if (problem.empty()) return;
    // A 384-bit key whose algorithm names SHA-256 is tried with SHA-256, then SHA-384. Keys of
    // other sizes, such as 521 bits, get only the named hash.
    if (bits == 256 || bits == 384) {
        problem = check(message, signature, key, bits == 256 ? EVP_sha256() : EVP_sha384());
        if (problem.empty()) return;
    }
    throw invalid("ECDSA P-" + std::to_string(bits) + " invalid: " + problem);
}

}  // namespace

void verify_signature_by_oid(ByteView message, ByteView signature, const Certificate& signer,
                             ByteView algorithm_identifier, std::optional<DigestAlgorithm> digest) {
    std::string oid;
    ByteView parameters;
    try {
        // The identifier is the first element inside the SEQUENCE; what remains after it is the
        // parameters, which only RSA-PSS reads.
        const DerTlv element = read_der_tlv(read_der_tlv(algorithm_identifier).value);
        oid = read_oid(element.value);
        parameters = element.rest;
    } catch (const DerError& error) {
        throw invalid(std::string("signature algorithm: ") + error.what());
    }
    const Algorithm algorithm = choose_algorithm(oid, digest);

    EVP_PKEY* key = signer.public_key();
    if (!key) throw invalid("SPKI decode failed: unreadable public key");
    const int type = EVP_PKEY_get_base_id(key);
    const int bits = EVP_PKEY_get_bits(key);
    // The type matters because the limit is meant for RSA: a 256-bit EC key is far below it and
    // still accepted. An RSA key of exactly 1024 bits passes.
    if ((type == EVP_PKEY_RSA || type == EVP_PKEY_RSA_PSS) && bits < smallest_rsa_key) {
        throw TrustError(TrustError::Kind::UnsupportedAlgorithm,
                         "RSA key of only " + std::to_string(bits) + " bits");
    }
    switch (algorithm.scheme) {
        case Scheme::RsaPkcs1: {
            // A key restricted to PSS has its own type and is refused here, while the PSS case
            // takes both.
            if (type != EVP_PKEY_RSA) throw invalid("RSA key decode failed: not an RSA key");
            const std::string problem =
                check(message, signature, key, evp_digest(algorithm.digest));
            if (!problem.empty()) throw invalid("RSA signature invalid: " + problem);
            return;
        }
        case Scheme::RsaPss:
            if (type != EVP_PKEY_RSA && type != EVP_PKEY_RSA_PSS) {
                throw invalid("RSA key decode failed: not an RSA key");
            }
            return verify_rsa_pss(message, signature, key, parameters);
        case Scheme::Ecdsa:
            if (type != EVP_PKEY_EC) throw invalid("EC key decode failed: not an EC key");
            return verify_ecdsa(message, signature, key, algorithm.digest);
        case Scheme::Ed25519: {
            if (type != EVP_PKEY_ED25519) {
                throw invalid("Ed25519 key decode failed: not an Ed25519 key");
            }
            // No digest is passed because Ed25519 hashes the message itself, and OpenSSL demands a
            // null one.
            const std::string problem = check(message, signature, key, nullptr);
            if (!problem.empty()) throw invalid("Ed25519 signature invalid: " + problem);
            return;
        }
    }
}

void verify_certificate_signature(const Certificate& certificate, const Certificate& issuer) {
    // No separate hash is given, so a certificate's algorithm must name its own; bare
    // rsaEncryption is refused as unsupported.
    verify_signature_by_oid(certificate.tbs(), certificate.signature_value(), issuer,
                            certificate.signature_algorithm());
}

bool has_issued(const Certificate& issuer, const Certificate& certificate) {
    // Names are compared byte for byte, so the same name in another encoding doesn't match. This
    // also spares the costly signature check for unrelated issuers.
    if (!std::ranges::equal(issuer.subject(), certificate.issuer())) return false;
    try {
        verify_certificate_signature(certificate, issuer);
        return true;
    } catch (const TrustError&) {
        // Every TrustError counts as "not issued", also an unsupported algorithm or a short RSA
        // key; call verify_certificate_signature to learn the reason. Other exceptions pass
        // through.
        return false;
    }
}

}  // namespace morvel
