#pragma once

#include <openssl/evp.h>

#include "../core/digest.h"

namespace morvel {

// An ECDSA signature (DER) whose nonce comes from the key and the digest (RFC 6979): signing needs
// no random source, and one digest always gives the same value. For keys on P-256 and P-384.
// Throws CryptoError.
Bytes sign_deterministic_ecdsa(EVP_PKEY* key, ByteView digest);

}  // namespace morvel
