#pragma once

#include <optional>
#include <vector>

#include "morvel/inspect/signature_inventory.h"
#include "morvel/ltv/dss.h"
#include "morvel/verify/signature_verification.h"
#include "pdfobj/document.h"

namespace orvan::sign {

// A document's file as it was opened or last saved: signatures are judged by what others would
// receive, not by changes that are only in memory.
struct SignedFile {
    SharedBytes bytes;
    std::optional<pdfobj::Password> password = std::nullopt;
    morvel::ComparerOf comparer = {};  // without it, later signatures leave the earlier ones open
    bool is_to_be_signed = false;      // now, by somebody who vouches for what was filled in
};

// What the file says about its signatures, read in one go.
struct ReadSignatures {
    morvel::SignatureFields fields;
    std::vector<morvel::InspectedSignature> inventory;
    std::optional<morvel::DssSnapshot> security_store;
};

// Throws VerifyError.
ReadSignatures read_signatures(const SignedFile& file);

// What the issuers of certificates once said about them, as the file has kept it. Unchecked.
morvel::DssData carried_revocation(const ReadSignatures& read);

struct CheckedSignature {
    morvel::SignatureVerification verification;
    morvel::InspectedSignature inspected;  // what its dictionary says
};

// In the order in which they were applied. Throws VerifyError.
std::vector<CheckedSignature> check_signatures(const SignedFile& file, ReadSignatures read);

}  // namespace orvan::sign
