#pragma once

#include <openssl/types.h>

#include <optional>
#include <string>
#include <string_view>

#include "base/bytes.h"

namespace morvel {

using orvan::Bytes;
using orvan::ByteView;

enum class DigestAlgorithm : std::uint8_t { Sha256, Sha384, Sha512, Sha3_256, Sha3_384, Sha3_512 };

std::string_view display_text(DigestAlgorithm algorithm);  // "SHA-256"
std::string_view debug_text(DigestAlgorithm algorithm);    // "Sha256"
std::string_view oid(DigestAlgorithm algorithm);           // "2.16.840.1.101.3.4.2.1"
std::optional<DigestAlgorithm> digest_algorithm_from_oid(std::string_view oid);

const EVP_MD* evp_digest(DigestAlgorithm algorithm);

Bytes compute_digest(DigestAlgorithm algorithm, ByteView data);

// The two signed spans of a file are digested one after the other, without joining them.
Bytes compute_digest(DigestAlgorithm algorithm, std::initializer_list<ByteView> parts);

// SHA-1, for the places where the standards name it: certificate ids and VRI keys.
Bytes compute_sha1(ByteView data);
Bytes compute_sha1(std::initializer_list<ByteView> parts);

// The key of a signature's entry in the /VRI dictionary, from its /Contents value as it stands in
// the file, with its padding.
std::string compute_vri_key(ByteView contents);

}  // namespace morvel
