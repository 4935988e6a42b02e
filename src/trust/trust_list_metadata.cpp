#include "trust_list_metadata.h"

namespace orvan::trust {

void write_trust_list_metadata(JsonWriter& json, const TrustListMetadata& metadata) {
    json.begin_object();
    json.key("sequenceNumber").value(metadata.sequence_number);
    json.key("issueTime").value(metadata.issue_time);
    json.key("nextUpdate").value(metadata.next_update);
    json.key("sha256").value(metadata.sha256);
    json.key("signerFingerprint").value(metadata.signer_fingerprint);
    json.key("verifiedAt").value(metadata.verified_at);
    json.end_object();
}

}  // namespace orvan::trust
