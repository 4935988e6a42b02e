#pragma once

#include <optional>
#include <string>
#include <vector>

#include "base/json_writer.h"
#include "morvel/core/der.h"
#include "signing_choices.h"
#include "trust/trust_list.h"

namespace orvan::portal_signing {

// Names the rules by which the checks below judge.
inline constexpr std::string_view policy_version = "rs-portals-2026-08-02-v1";

// One thing that has to be in order before, or after, a document is signed.
struct PreflightCheck {
    enum class Stage : std::uint8_t { Document, Certificate, Signature, Portal };
    using Status = trust::CheckStatus;
    enum class Basis : std::uint8_t { Automated, UserAttestation };

    std::string code;  // "document.pages"; the page has a text for each
    Stage stage = Stage::Signature;
    bool required = true;  // counts for the whole
    Status status = Status::Pass;
    Basis basis = Basis::Automated;
    std::optional<std::string> remediation_key = std::nullopt;  // what the person can do about it
};

struct PreflightReport {
    enum class Status : std::uint8_t { Ready, Blocked, Indeterminate };

    SigningProfile profile = SigningProfile::Standard;
    Status aggregate_status = Status::Ready;
    std::string document_revision;  // see document_revision()
    std::string checked_at;         // RFC 3339, UTC
    std::optional<trust::TrustListMetadata> trust_list;
    std::vector<PreflightCheck> checks;
};

// What the required checks say together.
PreflightReport::Status aggregate_status(const std::vector<PreflightCheck>& checks);

// By which a report tells what bytes it is about.
std::string document_revision(ByteView document);

void write_preflight_report(JsonWriter& json, const PreflightReport& report);

}  // namespace orvan::portal_signing
