#include "preflight_report.h"

#include "morvel/core/digest.h"

namespace orvan::portal_signing {

namespace {

std::string_view text_of(PreflightCheck::Stage stage) {
    constexpr std::string_view texts[] = {"document", "certificate", "signature", "portal"};
    return texts[static_cast<std::size_t>(stage)];
}

std::string_view text_of(PreflightCheck::Status status) {
    constexpr std::string_view texts[] = {"pass", "fail", "indeterminate", "notApplicable"};
    return texts[static_cast<std::size_t>(status)];
}

std::string_view text_of(PreflightCheck::Basis basis) {
    constexpr std::string_view texts[] = {"automated", "userAttestation"};
    return texts[static_cast<std::size_t>(basis)];
}

std::string_view text_of(PreflightReport::Status status) {
    constexpr std::string_view texts[] = {"ready", "blocked", "indeterminate"};
    return texts[static_cast<std::size_t>(status)];
}

void write_check(JsonWriter& json, const PreflightCheck& check) {
    json.begin_object();
    json.key("code").value(check.code);
    json.key("stage").value(text_of(check.stage));
    json.key("required").value(check.required);
    json.key("status").value(text_of(check.status));
    json.key("basis").value(text_of(check.basis));
    json.key("messageKey").value("signing.check." + check.code);
    json.key("remediationKey").value(check.remediation_key);
    json.key("params").begin_object().end_object();
    json.end_object();
}

}  // namespace

PreflightReport::Status aggregate_status(const std::vector<PreflightCheck>& checks) {
    auto status = PreflightReport::Status::Ready;
    for (const PreflightCheck& check : checks) {
        if (!check.required) continue;
        if (check.status == PreflightCheck::Status::Fail) return PreflightReport::Status::Blocked;
        if (check.status == PreflightCheck::Status::Indeterminate) {
            status = PreflightReport::Status::Indeterminate;
        }
    }
    return status;
}

std::string document_revision(ByteView document) {
    return hex_lower(morvel::compute_digest(morvel::DigestAlgorithm::Sha256, document));
}

void write_preflight_report(JsonWriter& json, const PreflightReport& report) {
    json.begin_object();
    json.key("profile").value(text_of(report.profile));
    json.key("aggregateStatus").value(text_of(report.aggregate_status));
    json.key("policyVersion").value(policy_version);
    json.key("documentRevision").value(report.document_revision);
    json.key("checkedAt").value(report.checked_at);
    json.key("trustList");
    if (report.trust_list) {
        trust::write_trust_list_metadata(json, *report.trust_list);
    } else {
        json.null();
    }
    json.key("checks").list(report.checks, write_check);
    json.end_object();
}

}  // namespace orvan::portal_signing
