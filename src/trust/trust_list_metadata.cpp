/*
 * Writes the facts about a trusted list as one JSON object; the cache reads the member sha256
 * back, so that name must stay the same there.
 */
#include "trust_list_metadata.h"

namespace orvan::trust {

void write_trust_list_metadata(JsonWriter& json, const TrustListMetadata& metadata) {
    json.object({{"sequenceNumber", metadata.sequence_number},
                 {"issueTime", metadata.issue_time},
                 {"nextUpdate", metadata.next_update},
                 {"sha256", metadata.sha256},
                 {"signerFingerprint", metadata.signer_fingerprint},
                 {"verifiedAt", metadata.verified_at}});
}

}  // namespace orvan::trust
