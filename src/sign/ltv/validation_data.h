#pragma once

#include <string>
#include <vector>

#include "base/bytes.h"
#include "portal_signing/prepared_signing.h"

namespace orvan::sign {

struct LtvResult {
    SharedBytes file;  // the one given, when there is nothing to add
    bool has_revocation_data = false;
};

// Adds what others need to check the signature in later years: its certificates and, as far as
// their issuers answer, that they had not been revoked. What goes wrong is told on standard error
// only: the signature is good without it. Throws AppError when they answer that the signer's
// certificate is revoked.
LtvResult embed_online_ltv(const SharedBytes& signed_file, const std::string& field_name,
                           const std::vector<Bytes>& chain);

// Adds what a preflight has gathered for this signature. A signature for a portal is nothing
// without it: throws AppError.
SharedBytes embed_prepared_ltv(const SharedBytes& signed_file, const std::string& field_name,
                               const portal_signing::PreparedEvidence& evidence);

}  // namespace orvan::sign
