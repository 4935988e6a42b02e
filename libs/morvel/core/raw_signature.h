#pragma once

#include <optional>

#include "certificate.h"

namespace morvel {

// Checks the signature over `message` with the key of `signer`. `algorithm` is a whole
// AlgorithmIdentifier element. A CMS may name rsaEncryption alone; its hash is then the
// SignerInfo's, given as `digest`.
//
// Throws TrustError: SignatureVerification, or UnsupportedAlgorithm (SHA-1 among them).
void verify_signature_by_oid(ByteView message, ByteView signature, const Certificate& signer,
                             ByteView algorithm, std::optional<DigestAlgorithm> digest = {});

// Whether the key of `issuer` signed `certificate`. Names and times are the caller's business.
void verify_certificate_signature(const Certificate& certificate, const Certificate& issuer);

// The same for an issuer of that name.
bool has_issued(const Certificate& issuer, const Certificate& certificate);

}  // namespace morvel
