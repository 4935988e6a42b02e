#pragma once

#include <cstdint>
#include <string>

#include "base/json_writer.h"

namespace orvan::trust {

// The national trusted list that was used. Also kept beside the cached list.
struct TrustListMetadata {
    std::uint64_t sequence_number = 0;
    std::string issue_time;
    std::string next_update;
    std::string sha256;
    std::string signer_fingerprint;
    std::string verified_at;
};

void write_trust_list_metadata(JsonWriter& json, const TrustListMetadata& metadata);

}  // namespace orvan::trust
