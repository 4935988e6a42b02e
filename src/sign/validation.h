#pragma once

#include <string>
#include <vector>

#include "base/json_writer.h"
#include "qualification.h"
#include "signed_file.h"

namespace orvan::sign {

// All that the program finds out about one signature.
struct SignatureValidation : CheckedSignature {
    QualificationOutcome qualification;
};

// In the order in which they were applied, or that of one field alone. Throws AppError: a document
// without signatures has none to validate. Without a trusted list nothing is said about
// qualification.
std::vector<SignatureValidation> validate_signatures(
    const SignedFile& file, const trust::TrustListSnapshot* trust_list,
    const std::optional<std::string>& field_name = std::nullopt);

void write_validation_report(JsonWriter& json, const SignatureValidation& signature);

}  // namespace orvan::sign
