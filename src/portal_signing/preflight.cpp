#include "preflight.h"

#include "base/app_error.h"
#include "morvel/core/errors.h"
#include "morvel/ltv/certificate_role.h"

namespace orvan::portal_signing {

namespace {

using morvel::Certificate;
using morvel::UtcTime;
using Stage = PreflightCheck::Stage;
using Status = PreflightCheck::Status;

Certificate read_certificate(const PreflightFacts& facts) {
    try {
        return Certificate::parse(facts.certificate_chain.at(0));
    } catch (const morvel::DerError&) {
        throw AppError("The selected signing certificate is malformed.");
    }
}

bool is_meant_for_signing(const Certificate& certificate) {
    try {
        morvel::check_signing_usage(certificate);
        return true;
    } catch (const morvel::LtvError&) {
        return false;
    }
}

PreflightCheck check(const char* code, Stage stage, bool passed) {
    PreflightCheck result{.code = code, .stage = stage};
    if (!passed) {
        result.status = Status::Fail;
        result.remediation_key = "signing.remedy." + result.code;
    }
    return result;
}

// The portals want documents whose text can be read; others may sign what they like.
PreflightCheck check_text(const PreflightRequest& request, const PreflightFacts& facts) {
    PreflightCheck result =
        check("document.text", Stage::Document,
              facts.character_count > 0 || request.digitized_original_attestation);
    if (request.profile == SigningProfile::Standard) {
        result.status = Status::NotApplicable;
        result.remediation_key.reset();
    } else if (facts.character_count == 0 && request.digitized_original_attestation) {
        result.basis = PreflightCheck::Basis::UserAttestation;
    }
    return result;
}

SigningIntent intent_of(const PreflightRequest& request, const PreflightFacts& facts) {
    const auto digest = [](ByteView bytes) {
        return morvel::compute_digest(morvel::DigestAlgorithm::Sha256, bytes);
    };
    return {.document_digest = digest(*facts.document),
            .certificate_digest = digest(facts.certificate_chain.at(0)),
            .profile = request.profile,
            .apr_lock = request.apr_lock,
            .rect = request.rect,
            .visible = request.rect.has_value(),
            .timestamp = request.timestamp,
            .tsa_url = chosen_address(request.tsa_url)};
}

}  // namespace

Preflight run_portal_preflight(const PreflightRequest& request, const PreflightFacts& facts,
                               UtcTime now) {
    if (request.profile != SigningProfile::Standard) {
        throw AppError("Preparing documents for portals is not built yet.");
    }
    const Certificate certificate = read_certificate(facts);
    PreflightReport report;
    report.profile = request.profile;
    report.document_revision = document_revision(*facts.document);
    report.checked_at = morvel::display_text(now);
    report.checks = {
        check("document.pages", Stage::Document, facts.page_count > 0),
        check_text(request, facts),
        check("document.signatures", Stage::Document, facts.takes_signature),
        check("certificate.validity", Stage::Certificate,
              now >= certificate.not_before() && now <= certificate.not_after() &&
                  is_meant_for_signing(certificate)),
    };
    report.aggregate_status = aggregate_status(report.checks);
    if (report.aggregate_status != PreflightReport::Status::Ready) return {report, std::nullopt};

    PreparedSigningOperation operation;
    operation.document_id = request.document_id;
    operation.certificate_id = request.certificate_id;
    operation.intent = intent_of(request, facts);
    operation.report = report;
    operation.checked_at = now;
    operation.valid_until = certificate.not_after();
    return {report, std::move(operation)};
}

}  // namespace orvan::portal_signing
