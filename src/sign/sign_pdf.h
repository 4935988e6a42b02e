#pragma once

#include <functional>
#include <optional>
#include <string>

#include "cert/certificate_store.h"
#include "morvel/changes/page_pictures.h"
#include "morvel/core/secret_text.h"
#include "morvel/ltv/long_term_data.h"
#include "pdf/engine.h"
#include "portal_signing/prepared_signing.h"
#include "portal_signing/signing_choices.h"

namespace orvan::sign {

// What the person chose before signing.
struct SignRequest {
    std::string document_id;
    std::string certificate_id;
    portal_signing::SigningProfile profile = portal_signing::SigningProfile::Standard;
    portal_signing::AprLockMode apr_lock = portal_signing::AprLockMode::NotApplicable;
    std::optional<std::string> preflight_id;
    bool visible = false;
    std::optional<SignatureRect> rect;
    std::optional<std::string> reason, location, contact_info;
    std::optional<std::string> signer_name;  // shown in the box
    std::string output_path;
    std::string language = "en";  // of the box
    morvel::SecretText pin;
    bool timestamp = false;
    std::optional<std::string> tsa_url;
    bool embed_ltv = true;  // data for checking the signature in later years
};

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
