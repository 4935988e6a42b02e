#pragma once

#include <optional>
#include <vector>

#include "morvel/inspect/signature_inventory.h"
#include "morvel/verify/signature_fields.h"
#include "pdfobj/document.h"

namespace orvan::sign {

// A document's file as it lies on the disk: signatures are judged by what others would receive, not
// by changes that are only in memory.
struct SignedFile {
    SharedBytes bytes;
    std::optional<pdfobj::Password> password = std::nullopt;
};

// What the file says about its signatures, read in one go.
struct ReadSignatures {
    std::vector<morvel::SignatureFieldRecord> fields;
    std::vector<morvel::InspectedSignature> inventory;
};

// Throws VerifyError.
ReadSignatures read_signatures(const SignedFile& file);

// The entry of the signature in this field; none when it is missing.
const morvel::InspectedSignature* find_inspected(
    const std::vector<morvel::InspectedSignature>& inventory, const std::string& field_name);

}  // namespace orvan::sign
