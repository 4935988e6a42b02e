#pragma once

#include <optional>
#include <string>
#include <vector>

#include "prepared_signing.h"
#include "trust/revocation_evidence.h"
#include "trust/trust_list.h"

namespace orvan::portal_signing {

struct PreflightRequest {
    std::string document_id;
    std::string certificate_id;
    SigningProfile profile = SigningProfile::Standard;
    std::optional<SignatureRect> rect;
    AprLockMode apr_lock = AprLockMode::NotApplicable;
    bool timestamp = false;
    std::optional<std::string> tsa_url;
    // The person says that the document is a digitised original, so it needs no text.
    bool digitized_original_attestation = false;
};

// What an authority has put on the whole document.
struct DocumentTimestamp {
    morvel::Certificate authority;
    morvel::UtcTime time{};
};

struct PreflightFacts {
    SharedBytes document;
    std::size_t page_count = 0;
    std::uint64_t character_count = 0;
    bool takes_signature = true;  // its protection and its older signatures allow a new one
    std::vector<DocumentTimestamp> timestamps;  // sound ones
    std::vector<Bytes> certificate_chain;       // DER, the signer's first
    bool is_hardware_key = false;
};

struct Preflight {
    PreflightReport report;
    std::optional<PreparedSigningOperation> prepared;  // only when the report is ready
};

// Judges whether the document may be signed with the certificate for the chosen purpose. Portals
// need the trusted list: without it what depends on it is not determined. Throws AppError for a
// certificate that cannot be read.
Preflight run_portal_preflight(const PreflightRequest& request, const PreflightFacts& facts,
                               std::shared_ptr<const trust::TrustListSnapshot> trust_list,
                               const trust::RevocationSources& sources = {});

}  // namespace orvan::portal_signing
