#pragma once

#include "signing_body.h"

namespace orvan::sign {

// Reads a signed file back as any verifier would and refuses one that does not prove what was asked
// for. Adds what it finds to the outcome, whose file, names and readiness are there already. A
// signature for a portal has to be what was `prepared`; null for any other. `comparer` draws the
// pages on which others have signed.
void validate_signed_output(const SignRequest& request,
                            const portal_signing::PreparedSigningOperation* prepared,
                            const morvel::ComparerOf& comparer,
                            const trust::TrustListSnapshot* trust_list, SigningOutcome& outcome);

}  // namespace orvan::sign
