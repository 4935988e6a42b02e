#pragma once

#include <functional>

#include "cert/certificate_store.h"
#include "pdf/engine.h"
#include "signing_body.h"

namespace orvan::sign {

// Signs the open document and writes the signed file. On every way out the signer is back in its
// store without its PIN, and a preflight that was not used up can be used again. Throws AppError;
// its text begins with "[preflight-recheck] " where another preflight helps.
// `trust_list` may be null; see sign_pdf_bytes().
// `check_target` is called last before the file is written, and can still refuse it by throwing.
SigningOutcome sign_pdf(pdf::Engine& engine, cert::CertificateStore& certificates,
                        portal_signing::PreparedSigningStore& prepared, SignRequest request,
                        const trust::TrustListSnapshot* trust_list,
                        const std::function<void()>& check_target);

}  // namespace orvan::sign
