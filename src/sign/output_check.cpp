/*
 * Checks a freshly signed file before it is given out, and completes the outcome with what was
 * found. validate_signed_output() finds the new signature by its field name, has check_profile()
 * compare it with the chosen profile, and looks at its time-stamp and long-term data. A mismatch
 * throws AppError. add_output_checks() comes last, because it turns the finished outcome into
 * entries of the readiness report.
 */
#include "output_check.h"

#include <algorithm>

#include "base/app_error.h"
#include "ltv/validation_data.h"
#include "morvel/ltv/revocation_check.h"
#include "signable.h"

namespace orvan::sign {

namespace {

using portal_signing::AprLockMode;
using portal_signing::PreflightCheck;
using portal_signing::SigningProfile;

void check_profile(const morvel::InspectedSignature& signature, SigningOutcome& outcome) {
    // A signature that names no subfilter fails here as well, and is told as None.
    if (signature.subfilter != "ETSI.CAdES.detached") {
        const std::string found = signature.subfilter.value_or("None");
        throw AppError("The produced signature is not the required PAdES signature profile (got " +
                       found + ").");
    }
    // Pages count from 0.
    if (outcome.profile == SigningProfile::Ceop && signature.page_index != 0U) {
        throw AppError("The produced CEOP signature is not on the first page.");
    }
    outcome.field_locked = signature.field_lock == "all";
    // The lock has to match both ways: APR with the final lock must lock all fields, and any other
    // choice must not.
    const bool should_lock =
        outcome.profile == SigningProfile::Apr && outcome.apr_lock == AprLockMode::Final;
    // DocMDP permissions are refused whatever they allow, since none of the profiles here asks for
    // them.
    if (outcome.field_locked != should_lock || signature.docmdp_permissions) {
        throw AppError("The produced signature does not match the selected APR lock policy.");
    }
}

void add_output_checks(SigningOutcome& outcome, bool is_for_portal) {
    using Status = PreflightCheck::Status;
    // Three cases: no value means that no time-stamp was asked for, true passes, and false is left
    // open rather than failed, since outside a portal nobody here knows whether the service is
    // qualified.
    const Status timestamp = !outcome.timestamp_qualified   ? Status::NotApplicable
                             : *outcome.timestamp_qualified ? Status::Pass
                                                            : Status::Indeterminate;
    portal_signing::PreflightReport& report = outcome.readiness;
    const auto add = [&](const char* code, bool required, Status status) {
        report.checks.push_back({.code = code, .required = required, .status = status});
    };
    // These two can be fixed values: an unsound file or a wrong profile has thrown before this is
    // reached.
    add("signature.outputIntegrity", true, Status::Pass);
    add("signature.outputProfile", true, Status::Pass);
    add("signature.outputLtv", is_for_portal, is_for_portal ? Status::Pass : Status::NotApplicable);
    add("signature.outputTimestamp", false, timestamp);
    report.profile = outcome.profile;
    report.checked_at = morvel::display_text(morvel::current_time());
    report.document_revision = portal_signing::document_revision(*outcome.file);
    // After the entries above, so that they count together with those that the report already
    // held.
    report.aggregate_status = portal_signing::aggregate_status(report.checks);
}

}  // namespace

void validate_signed_output(const SignRequest& request,
                            const portal_signing::PreparedSigningOperation* prepared,
                            const morvel::ComparerOf& comparer,
                            const trust::TrustListSnapshot* trust_list, SigningOutcome& outcome) {
    const std::vector<CheckedSignature> signatures =
        require_sound_signatures({.bytes = outcome.file, .comparer = comparer}, outcome.field_name);
    // The field's name is what ties the outcome to a signature, as the file may hold earlier ones.
    const auto created = std::ranges::find(
        signatures, outcome.field_name,
        [](const CheckedSignature& signature) { return signature.verification.field_name; });
    if (created == signatures.end()) {
        throw AppError("Signed output does not contain the newly created signature field.");
    }
    check_profile(created->inspected, outcome);
    outcome.timestamped = created->verification.timestamp_token.has_value();
    // Only a preflight for a portal knows which time-stamp services are qualified.
    if (request.timestamp) outcome.timestamp_qualified = false;
    // Prepared data without evidence is treated like an ordinary signature.
    const bool is_for_portal = prepared != nullptr && prepared->evidence;
    if (is_for_portal) {
        // One moment for both calls, so that they cannot judge the same time-stamp by different
        // times.
        const morvel::UtcTime now = morvel::current_time();
        check_portal_output(outcome.file, signatures, *created, *prepared, now);
        // Replaces the plain answer from above: for a portal a token has to match the prepared
        // data as well.
        outcome.timestamped = has_prepared_timestamp(*created, *prepared, now);
        if (request.timestamp) outcome.timestamp_qualified = outcome.timestamped;
    }
    if (is_for_portal || request.embed_ltv) {
        // Read from the finished file, so it tells what was really embedded. Without a portal or a
        // request for it, both fields stay as they came.
        outcome.missing_ltv = missing_long_term_data(
            *created, morvel::inspect_signatures(outcome.file).dss, trust_list);
        outcome.ltv_embedded = outcome.missing_ltv.empty();
    }
    add_output_checks(outcome, is_for_portal);
}

}  // namespace orvan::sign
