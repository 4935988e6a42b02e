#pragma once

#include <array>
#include <cstdint>
#include <optional>
#include <string>
#include <vector>

#include "../core/digest.h"

namespace morvel {

// Start and length of the two signed spans; the gap between them holds the signature itself.
using ByteRange = std::array<std::uint64_t, 4>;

// Where the signed bytes end.
std::uint64_t end_of(const ByteRange& range);

struct SignedSpans {
    ByteView first, second;
    Bytes digest(DigestAlgorithm algorithm) const {
        return compute_digest(algorithm, {first, second});
    }
};

struct IntegrityResult {
    std::vector<std::string> findings;
    bool covers_whole_file = false;
    std::optional<SignedSpans> spans;  // none when they leave the file
    bool intact() const { return findings.empty(); }
};

// Whether the signed spans start at the file's begin, lie in order, and leave out nothing but one
// hexadecimal string: whatever else stood in the gap could be changed unnoticed.
IntegrityResult check_byte_range_integrity(ByteView file, const ByteRange& range);

}  // namespace morvel
