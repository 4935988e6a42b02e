/*
 * Carries out one signing request, from the checks on the document to the written file. The signer
 * is taken from the store, a preflight is claimed for exactly this intent, and both serve the
 * signing of the bytes in memory. The file is written only after that, and the claim is retired
 * last. An exception on the way therefore leaves the claim unretired.
 */
#include "sign_pdf.h"

#include "base/app_error.h"
#include "base/file.h"
#include "document_bytes.h"
#include "pdf/handlers/saving.h"
#include "pdf/handlers/signed_pages.h"

namespace orvan::sign {

namespace {

using portal_signing::AprLockMode;
using portal_signing::PreparedClaim;
using portal_signing::SigningIntent;
using portal_signing::SigningProfile;

AppError preflight_recheck(const std::string& text) {
    return AppError("[preflight-recheck] " + text);
}

void check_lock_mode(const SignRequest& request) {
    const bool is_apr = request.profile == SigningProfile::Apr;
    // The two conditions must agree: the Apr profile needs a real lock mode, and any other profile
    // needs NotApplicable.
    if (is_apr != (request.apr_lock != AprLockMode::NotApplicable)) {
        throw AppError("The selected signing profile and APR lock mode are incompatible.");
    }
}

// A signature for a portal needs what its preflight has prepared; others may have one.
std::optional<PreparedClaim> claim_preflight(portal_signing::PreparedSigningStore& store,
                                             const SignRequest& request,
                                             const SigningIntent& intent) {
    const bool is_for_portal = request.profile != SigningProfile::Standard;
    // A Standard request without an id signs without a claim. If it names a preflight, that one
    // must be valid, just as for a portal.
    if (!request.preflight_id) {
        if (!is_for_portal) return std::nullopt;
        throw preflight_recheck("Run the selected portal preflight again before signing.");
    }
    try {
        PreparedClaim claim = store.claim(*request.preflight_id, request.document_id,
                                          request.certificate_id, intent, morvel::current_time());
        // The later check of a portal signature dereferences this evidence.
        if (is_for_portal && !claim.operation().evidence) {
            throw preflight_recheck(
                "The portal preflight has no strict revocation evidence. Run it again.");
        }
        return claim;
    } catch (const portal_signing::PreparedSigningError& error) {
        throw preflight_recheck(std::string("The signing preflight is no longer valid: ") +
                                error.what() + ". Run it again.");
    }
}

}  // namespace

SigningOutcome sign_pdf(pdf::Engine& engine, cert::CertificateStore& certificates,
                        portal_signing::PreparedSigningStore& prepared, SignRequest request,
                        const trust::TrustListSnapshot* trust_list,
                        const std::function<void()>& check_target) {
    pdf::engine_check_redaction_marks(engine, request.document_id);
    const SharedBytes document = document_to_sign(engine, request.document_id);

    std::optional<cert::TakenSigner> signer = certificates.take(request.certificate_id);
    check_lock_mode(request);
    // Built from the very bytes and certificate that will be used, so the claim is tested against
    // what is really signed.
    const SigningIntent intent = portal_signing::intent_of(request, request.visible, *document,
                                                           (*signer)->certificate_der());
    std::optional<PreparedClaim> claim = claim_preflight(prepared, request, intent);
    if ((*signer)->requires_pin()) {
        if (request.pin.view().empty()) {
            throw AppError("A PIN is required to sign with this smart card.");
        }
        (*signer)->set_pin(std::move(request.pin));
    }
    // The operation is lent as a pointer into `claim`, which must outlive this call. The PIN has
    // been moved out of the request by now if the signer needed one.
    SigningOutcome outcome =
        sign_pdf_bytes(request, **signer, document, claim ? &claim->operation() : nullptr,
                       pdf::signed_pages_comparer(engine), trust_list);
    // The signer is given up as soon as the signature exists, before any work on the target.
    signer.reset();

    // Runs after the signing, which may take time, and directly before the write. If it throws,
    // nothing has been written.
    check_target();
    write_file(request.output_path, *outcome.file);
    if (claim) claim->retire();
    return outcome;
}

}  // namespace orvan::sign
