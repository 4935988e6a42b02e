#pragma once

#include "sign_pdf.h"
#include "signed_file.h"

namespace orvan::sign {

// Reads a signed file back as any verifier would and refuses one that does not prove what was asked
// for. Adds what it finds to the outcome, whose file, names and readiness are there already. A
// signature for a portal has to be what was `prepared`; null for any other. `comparer` draws the
// pages on which others have signed.
void validate_signed_output(const SignRequest& request,
                            const portal_signing::PreparedSigningOperation* prepared,
                            const morvel::ComparerOf& comparer,
                            const trust::TrustListSnapshot* trust_list, SigningOutcome& outcome);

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
