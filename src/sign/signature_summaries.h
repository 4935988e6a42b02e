#pragma once

#include <optional>
#include <string>
#include <vector>

#include "base/json_writer.h"
#include "signed_file.h"

namespace orvan::sign {

// What a signature says of itself. Nothing of it is proven.
struct SignatureSummary {
    std::string field_name;
    std::optional<std::string> signer_name, signer_common_name, signer_subject, signer_issuer,
        signing_time, reason, location, contact_info, sub_filter;
};

// Empty also for a file that cannot be read.
std::vector<SignatureSummary> load_signature_summaries(const SignedFile& file);

void write_signature_summaries(JsonWriter& json, const std::vector<SignatureSummary>& signatures);

}  // namespace orvan::sign
