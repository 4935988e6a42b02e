#pragma once

#include <optional>

#include "../core/der.h"

namespace morvel {

// The digest under the time-stamp was made with a hash that is not accepted (SHA-1) or not known.
class UnsupportedImprintHash : public DerError {
    using DerError::DerError;
};

// What a time-stamp token states (RFC 3161, TSTInfo).
struct TstInfo {
    DigestAlgorithm hash_algorithm{};
    Bytes hashed_message;
    Bytes serial_number;              // content octets
    std::optional<UtcTime> gen_time;  // none when it is no readable time
    std::optional<std::string> policy;
    std::optional<std::uint64_t> nonce;  // its lowest 64 bits
};

// Reads the statement out of a token, a CMS ContentInfo, without checking the token's signature.
// Throws DerError and VerifyError.
TstInfo extract_tst_info(ByteView token);

// The same from the statement itself, the token's eContent.
TstInfo parse_tst_info(ByteView encoded);

}  // namespace morvel
