#pragma once

#include "cert/certificate_store.h"
#include "pdf/engine.h"
#include "signing_body.h"

namespace orvan::sign {

// Signs the open document and writes the signed file. On every way out the signer is back in its
// store without its PIN, and a preflight that was not used up can be used again. Throws AppError;
// its text begins with "[preflight-recheck] " where another preflight helps.
SigningOutcome sign_pdf(pdf::Engine& engine, cert::CertificateStore& certificates,
                        portal_signing::PreparedSigningStore& prepared, SignRequest request);

}  // namespace orvan::sign
