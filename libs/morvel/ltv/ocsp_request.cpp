/*
 * Encodes an OCSP request for one certificate in DER, from the inside out. The issuer's name and
 * key are hashed, request_list joins the digests with the serial number, and the two builders wrap
 * that list with or without a nonce. Validation matches a response by the same digests, so both
 * sides must go on hashing alike.
 */
#include "ocsp_request.h"

#include <openssl/rand.h>

#include "../core/der_fields.h"
#include "../core/der_tags.h"
#include "../core/errors.h"
#include "../core/openssl.h"

namespace morvel {

namespace {

// SubjectPublicKeyInfo ::= SEQUENCE { algorithm, BIT STRING }; the key starts behind the octet
// that counts the unused bits.
ByteView public_key_bits(const Certificate& certificate) {
    DerFields fields(read_der_tlv(certificate.public_key_info()).value);
    fields.take("algorithm");
    const ByteView bits = fields.take("subjectPublicKey").value;
    return bits.empty() ? bits : bits.subspan(1);
}

Bytes request_list(const Certificate& certificate, const Certificate& issuer) {
    const OcspIssuerHashes hashes = ocsp_issuer_hashes(issuer);
    // The identifier has to name SHA-1, the digest that ocsp_issuer_hashes computes.
    const Bytes algorithm = der_sequence({der_oid("1.3.14.3.2.26"), der_null()});
    const Bytes certificate_id =
        der_sequence({algorithm, der_octet_string(hashes.name), der_octet_string(hashes.key),
                      der(integer_tag, certificate.serial())});
    return der_sequence({der_sequence({certificate_id})});
}

}  // namespace

OcspIssuerHashes ocsp_issuer_hashes(const Certificate& issuer) {
    return {compute_sha1(issuer.subject()), compute_sha1(public_key_bits(issuer))};
}

OcspNonce make_ocsp_nonce() {
    OcspNonce nonce;
    if (RAND_bytes(nonce.data(), static_cast<int>(nonce.size())) != 1) {
        throw LtvError(LtvError::Kind::Ocsp, "no random nonce: " + take_openssl_error());
    }
    return nonce;
}

Bytes build_ocsp_request(const Certificate& certificate, const Certificate& issuer,
                         const OcspNonce& nonce) {
    // The nonce is an OCTET STRING of its own inside the extension's OCTET STRING: 30 octets
    // become 32 with the inner header and 34 with the outer one. read_nonce undoes both layers.
    const Bytes extension =
        der_sequence({der_oid("1.3.6.1.5.5.7.48.1.2"), der_octet_string(der_octet_string(nonce))});
    const Bytes extensions = der(explicit_2_tag, der_sequence({extension}));
    return der_sequence({der_sequence({request_list(certificate, issuer), extensions})});
}

Bytes build_ocsp_request_without_nonce(const Certificate& certificate, const Certificate& issuer) {
    return der_sequence({der_sequence({request_list(certificate, issuer)})});
}

}  // namespace morvel
