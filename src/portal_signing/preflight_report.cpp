/*
 * Sums up the single checks in one status and writes the report as JSON. The text_of overloads
 * turn enum values into the words of the JSON, and write_check is handed to the writer as the
 * function for the elements of the list. The digest that identifies the document is also made
 * here.
 */
#include "preflight_report.h"

#include "morvel/core/digest.h"

namespace orvan::portal_signing {

namespace {

// The value is the index, so the texts must stand in the order of the enumerators:
// Stage::Certificate is 1 and gives "certificate". The same holds for the overloads below, and a
// new enumerator needs its text at the same place.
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

// Message keys are built from the code: "document.pages" becomes "signing.check.document.pages".
// The params object is written empty for each check.
void write_check(JsonWriter& json, const PreflightCheck& check) {
    json.begin_object()
        .members({{"code", check.code},
                  {"stage", text_of(check.stage)},
                  {"required", check.required},
                  {"status", text_of(check.status)},
                  {"basis", text_of(check.basis)},
                  {"messageKey", "signing.check." + check.code},
                  {"remediationKey", check.remediation_key}})
        .key("params")
        .begin_object()
        .end_object()
        .end_object();
}

}  // namespace

// Fail outranks Indeterminate, which outranks the rest. Pass, Indeterminate, Fail gives Blocked;
// without the Fail it gives Indeterminate. NotApplicable counts like Pass, and an empty list is
// Ready.
PreflightReport::Status aggregate_status(const std::vector<PreflightCheck>& checks) {
    auto status = PreflightReport::Status::Ready;
    for (const PreflightCheck& check : checks) {
        if (!check.required) continue;
        if (check.status == PreflightCheck::Status::Fail) return PreflightReport::Status::Blocked;
        if (check.status == PreflightCheck::Status::Indeterminate) {
            // No return here, because a required check further on may still fail and block the
            // whole.
            status = PreflightReport::Status::Indeterminate;
        }
    }
    return status;
}

std::string document_revision(ByteView document) {
    // The 32 bytes of the SHA-256 digest become 64 hexadecimal digits.
    return hex_lower(morvel::compute_digest(morvel::DigestAlgorithm::Sha256, document));
}

void write_preflight_report(JsonWriter& json, const PreflightReport& report) {
    json.object({{"profile", text_of(report.profile)},
                 {"aggregateStatus", text_of(report.aggregate_status)},
                 {"policyVersion", policy_version},
                 {"documentRevision", report.document_revision},
                 {"checkedAt", report.checked_at},
                 {"trustList", report.trust_list, trust::write_trust_list_metadata},
                 {"checks", report.checks, write_check}});
}

}  // namespace orvan::portal_signing
