#pragma once

#include "portal_signing/prepared_signing.h"
#include "signed_file.h"

namespace orvan::sign {

// Refuses a signature for a portal that is not exactly what its preflight has prepared: the box,
// the signer, the trusted list's word for both signers and time-stamps, and the evidence in the
// file. Throws AppError, with the mark for another preflight where that helps.
void check_portal_output(const SharedBytes& file, const std::vector<CheckedSignature>& signatures,
                         const CheckedSignature& created,
                         const portal_signing::PreparedSigningOperation& prepared,
                         morvel::UtcTime now);

// Whether the signature's time-stamp comes from the service that the preflight has found.
bool has_prepared_timestamp(const CheckedSignature& created,
                            const portal_signing::PreparedSigningOperation& prepared,
                            morvel::UtcTime now);

}  // namespace orvan::sign
