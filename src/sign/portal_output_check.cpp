/*
 * Compares a newly signed file with the operation that its preflight prepared and throws at the
 * first difference. The order is placement, document time-stamps, signer and finally the evidence
 * in the file. Trust is judged by the list kept in the prepared operation, at the time `now` that
 * the caller passes in. The prepared evidence is dereferenced without a test, so it must be
 * present before either public function is called. Whether the signature's own time-stamp is the
 * prepared one is a separate question, which check_portal_output does not ask.
 */
#include <algorithm>
#include <cmath>

#include "base/app_error.h"
#include "morvel/core/errors.h"
#include "output_check.h"
#include "page_geometry.h"
#include "portal_signing/certificate_assessment.h"
#include "trust/trust_list.h"

namespace orvan::sign {

namespace {

using morvel::Certificate;
using morvel::UtcTime;
using portal_signing::PreparedEvidence;
using portal_signing::PreparedSigningOperation;
using trust::TrustListSnapshot;

// With every other text something is wrong that a new preflight would not mend.
constexpr const char* recheck = "[preflight-recheck] ";

// The mark, if there is one, comes before the fixed text, so the message begins with it.
AppError untrusted(const std::string& text, const char* mark = "") {
    return AppError(mark + ("The output signer failed bound trust validation: " + text));
}

void check_placement(const SharedBytes& file, const morvel::InspectedSignature& created,
                     const std::optional<SignatureRect>& prepared) {
    if (!prepared) throw AppError("The prepared visible signature has no rectangle.");
    // The expected box is computed anew from the pages of the signed file and then compared with
    // the one found there.
    const std::vector<pdfobj::PageFrame> pages = collect_page_frames(pdfobj::Document::open(file));
    const auto box = normalize_signature_rect(pages.at(prepared->page), prepared->area);
    const std::array expected{box.x1, box.y1, box.x2, box.y2};
    constexpr float tolerance = 0.05F;  // points
    // The test for a rectangle comes first because the comparison dereferences it. Each side is
    // compared by itself: 100.00 against 100.04 passes, against 100.10 it does not.
    const bool is_there = created.rect && created.page_index == prepared->page &&
                          std::ranges::equal(*created.rect, expected, [](float a, float b) {
                              return std::abs(a - b) <= tolerance;
                          });
    if (!is_there) {
        throw AppError("The output signature widget does not match its prepared placement.");
    }
}

void check_path(const Certificate& signer, const std::vector<Certificate>& embedded,
                const PreparedEvidence& evidence) {
    const std::vector<Bytes>& path = evidence.certificate_path;
    // The path starts with the signer, compared byte by byte in its DER form.
    if (path.empty() || path.front() != signer.der()) {
        throw untrusted("prepared certificate path is not bound to the output signer");
    }
    // The signature may embed further certificates, and their order is free; only a missing one is
    // an error.
    for (const Bytes& der : path) {
        if (std::ranges::find(embedded, der, &Certificate::der) == embedded.end()) {
            throw untrusted("output CMS omitted a certificate from the prepared path");
        }
    }
}

void check_trust(const Certificate& signer, const trust::IssuingService& issuer, UtcTime now) {
    // This has to come before the path is used: its last certificate serves as the only trust
    // anchor below.
    if (issuer.status != trust::ServiceStatus::Granted) {
        throw untrusted("bound Serbian trust snapshot has no granted CA/QC service", recheck);
    }
    try {
        morvel::verify_signer({issuer.path.back()}, signer, issuer.path, now);
    } catch (const morvel::TrustError& error) {
        using Kind = morvel::TrustError::Kind;
        // These two kinds of error depend on `now`, so they carry the mark for another preflight;
        // the others go out without it.
        const bool is_about_time =
            error.kind() == Kind::Expired || error.kind() == Kind::NotYetValid;
        throw untrusted(
            std::string("output signer path is not trusted by the bound snapshot: ") + error.what(),
            is_about_time ? recheck : "");
    }
}

void check_signer(const morvel::SignatureVerification& created,
                  const PreparedSigningOperation& prepared, UtcTime now) {
    if (!created.signer_certificate) {
        throw AppError("The output signature has no signer certificate.");
    }
    const Certificate& signer = *created.signer_certificate;
    // The identity is settled first, so that all later steps judge the certificate that the
    // preflight saw and not just some qualified one.
    if (morvel::compute_digest(morvel::DigestAlgorithm::Sha256, signer.der()) !=
        prepared.intent.certificate_digest) {
        throw untrusted("output signer does not match the preflight certificate");
    }
    // Revocation evidence has a limited life, and it may have run out between the preflight and
    // this check.
    if (!prepared.holds_at(now)) {
        throw untrusted("prepared revocation evidence expired before output validation", recheck);
    }
    using Status = portal_signing::PreflightCheck::Status;
    const auto issuer =
        find_issuing_service(*prepared.trust_list, signer, created.embedded_certificates, now);
    if (trust::judge_qc_semantics(signer, issuer.qualifications) != Status::Pass) {
        throw untrusted("output signer is not semantically qualified");
    }
    check_path(signer, created.embedded_certificates, *prepared.evidence);
    check_trust(signer, issuer, now);
}

// The order is free, but the number of copies counts: {a, b} matches {b, a}, while {a, a, b} does
// not match {a, b, b}. An additional item fails as well as a missing one.
bool has_exactly(const std::vector<Bytes>& found, const std::vector<Bytes>& expected) {
    return std::ranges::is_permutation(found, expected);
}

void check_evidence(const SharedBytes& file, const morvel::InspectedSignature& created,
                    const morvel::DssData& prepared) {
    const morvel::SignatureInventory inventory = morvel::inspect_signatures(file);
    if (!inventory.dss) throw AppError("The portal signature is missing its prepared DSS.");
    // Only the entry of the new signature is compared, so evidence that the DSS holds for older
    // signatures does no harm.
    const morvel::VriSnapshot* entry = morvel::find_vri(*inventory.dss, created);
    if (entry == nullptr) {
        throw AppError("The portal DSS has no VRI entry for the new signature.");
    }
    if (!has_exactly(entry->certs, prepared.certificates) ||
        !has_exactly(entry->ocsps, prepared.ocsp_responses) ||
        !has_exactly(entry->crls, prepared.crls)) {
        throw AppError(
            "The new signature VRI does not contain the exact prepared validation evidence.");
    }
}

bool is_listed_timestamp(const morvel::SignatureVerification& signature,
                         const TrustListSnapshot& list, UtcTime now) {
    // The service must match at the time that the time-stamp states, not today, so an old one can
    // still pass. A time after `now` is refused. The tests on the left protect the dereferences to
    // their right.
    const auto time = signature.stated_timestamp_time;
    return signature.signer_certificate && time && *time <= now &&
           match_timestamp_service(list, *signature.signer_certificate, *time) != nullptr;
}

}  // namespace

void check_portal_output(const SharedBytes& file, const std::vector<CheckedSignature>& signatures,
                         const CheckedSignature& created, const PreparedSigningOperation& prepared,
                         UtcTime now) {
    check_placement(file, created.inspected, prepared.intent.rect);
    // Looks at document time-stamps only, older ones as well as new; one that the list does not
    // confirm refuses the whole file. Other kinds of signature are passed over here.
    for (const CheckedSignature& signature : signatures) {
        if (signature.verification.subfilter_kind == morvel::SubFilterKind::EtsiRfc3161 &&
            !is_listed_timestamp(signature.verification, *prepared.trust_list, now)) {
            throw AppError(
                "The signed output contains a new or historical signature that failed bound "
                "cryptographic or revision validation.");
        }
    }
    check_signer(created.verification, prepared, now);
    check_evidence(file, created.inspected, prepared.evidence->dss);
}

// A missing token or a preflight without a time-stamp server gives false and does not throw.
// Otherwise the token must lead to a qualified service, and that service must have the same
// identity as the prepared one.
bool has_prepared_timestamp(const CheckedSignature& created,
                            const PreparedSigningOperation& prepared, UtcTime now) {
    const morvel::SignatureVerification& signature = created.verification;
    const auto& server = prepared.evidence->timestamp_server;
    if (!signature.timestamp_token || !server) return false;
    const auto found = trust::find_qualified_timestamp(
        *prepared.trust_list, *signature.timestamp_token, signature.signature_value, now);
    return found && identity_of(*found->service) == server->service_identity;
}

}  // namespace orvan::sign
