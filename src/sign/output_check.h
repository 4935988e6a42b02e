#pragma once

#include "signing_body.h"

namespace orvan::sign {

// Reads a signed file back as any verifier would and refuses one that does not prove what was asked
// for. Adds what it finds to the outcome, whose file, names and readiness are there already.
void validate_signed_output(const SignRequest& request, SigningOutcome& outcome);

}  // namespace orvan::sign
