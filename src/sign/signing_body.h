#pragma once

#include "morvel/changes/page_pictures.h"
#include "morvel/ltv/long_term_data.h"
#include "morvel/signer/signer.h"
#include "portal_signing/prepared_signing.h"
#include "sign_request.h"

namespace orvan::sign {

struct SigningOutcome {
    SharedBytes file;
    std::string field_name;
    portal_signing::SigningProfile profile = portal_signing::SigningProfile::Standard;
    portal_signing::AprLockMode apr_lock = portal_signing::AprLockMode::NotApplicable;
    bool timestamped = false;
    bool ltv_embedded = false;                     // all that checks need in later years
    std::vector<morvel::MissingData> missing_ltv;  // otherwise, where it was asked for
    bool field_locked = false;
    std::optional<bool> timestamp_qualified;  // none when no time-stamp was asked for
    portal_signing::PreflightReport readiness;
};

// Signs a document in memory and reads the result back as any verifier would: it is answered only
// when it proves what was asked for. `prepared` belongs to a claimed preflight. A document that was
// signed before takes a `comparer`, to see that nothing of it gets covered. Nobody has to vouch for
// the services of the trusted list, if there is one. Throws AppError.
SigningOutcome sign_pdf_bytes(const SignRequest& request, const morvel::Signer& signer,
                              const SharedBytes& document,
                              const portal_signing::PreparedSigningOperation* prepared,
                              const morvel::ComparerOf& comparer = {},
                              const trust::TrustListSnapshot* trust_list = nullptr);

}  // namespace orvan::sign
