#pragma once

#include <array>

#include "../core/certificate.h"

namespace morvel {

// The SHA-1 digests by which OCSP names the issuer of a certificate.
struct OcspIssuerHashes {
    Bytes name;
    Bytes key;  // of the key bits alone
};
OcspIssuerHashes ocsp_issuer_hashes(const Certificate& issuer);

constexpr std::size_t ocsp_nonce_size = 30;
using OcspNonce = std::array<std::uint8_t, ocsp_nonce_size>;

OcspNonce make_ocsp_nonce();

// Requests for one certificate, unsigned, in DER.
Bytes build_ocsp_request(const Certificate& certificate, const Certificate& issuer,
                         const OcspNonce& nonce);
Bytes build_ocsp_request_without_nonce(const Certificate& certificate, const Certificate& issuer);

}  // namespace morvel
