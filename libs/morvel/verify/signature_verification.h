#pragma once

#include <optional>
#include <string>
#include <string_view>
#include <vector>

#include "../changes/page_pictures.h"
#include "../ltv/revocation_data.h"
#include "../trust/trust_store.h"
#include "cms_signature.h"
#include "signature_fields.h"

namespace morvel {

// A page on which something that came after the signature hides or alters what the signer saw.
struct HiddenContent {
    std::size_t page = 0;
    std::string field_name;  // of the later signature that brought it
};

// Where the page shows something that came later, whatever it is: people cannot tell it from the
// document.
struct LaterPlace {
    std::size_t page = 0;
    std::string field_name;  // of the later signature that brought it; may be empty
    orvan::NormRect rect;
    bool is_page_pink = false;  // see PageHarm
};

struct VerifyOptions {
    // Without a store nobody is trusted; soundness is judged all the same.
    const TrustStore* signature_store = nullptr;
    const TrustStore* timestamp_store = nullptr;
    UtcTime now = current_time();

    bool is_to_be_signed = false;  // by somebody who vouches for what was filled in before

    // Without it nobody looks at the pages: see compare_pages().
    ComparerOf comparer;

    // Ask the issuers whether the certificates were revoked. Needs a signature store.
    bool check_revocation = false;
    RevocationOptions revocation_options;
    OcspFetcher ocsp_fetcher;
    CrlFetcher crl_fetcher;
};

enum class SignatureStatus : std::uint8_t { Valid, ValidUntrusted, Invalid, Indeterminate };

std::string_view display_text(SignatureStatus status);  // "VALID (untrusted)"

struct CmsOutcome {
    enum class Kind : std::uint8_t { Valid, Invalid, Indeterminate };
    Kind kind = Kind::Invalid;
    std::string reason;

    // Why it cannot be told whether the signature holds, though what was signed did not change.
    enum class Obstacle : std::uint8_t {
        None,
        NoCertificate,
        UnknownAlgorithm,
        UnsignedPart,   // anybody could change a part of what the document shows
        SecondReading,  // programs show different things in the document
    };
    Obstacle obstacle = Obstacle::None;
};

struct ChainStatus {
    enum class Kind : std::uint8_t {
        Trusted,
        Expired,
        NotYetValid,
        Revoked,
        ChainIncomplete,
        UntrustedRoot,
        Error,
    };
    Kind kind = Kind::ChainIncomplete;
    std::string detail;  // for Revoked and Error
};

enum class PadesLevel : std::uint8_t {
    BaselineB,
    BaselineT,
    BaselineLt,
    BaselineLta,
    NotPades,
    DocumentTimestamp,
};

// All that is known about one signature. Problems are values here, never errors.
struct SignatureVerification {
    std::string field_name;
    ByteRange byte_range{};
    SubFilterKind subfilter_kind = SubFilterKind::Other;
    std::string subfilter;
    std::optional<std::string> reason;

    SignatureStatus status = SignatureStatus::Invalid;
    std::string summary;                // the status and all findings
    std::vector<std::string> findings;  // in the order of the checks
    CmsOutcome cms_check;

    // What was signed
    bool byte_range_intact = false;
    bool message_digest_matches = false;
    bool covers_whole_file = false;

    // What happened to the document afterwards
    bool modified_after_signing = false;
    Answer covers_latest_revision = Answer::NotDetermined;
    Answer suspicious_later_changes = Answer::NotDetermined;
    bool lacks_time = false;  // to compare all pages: nothing else speaks against it
    std::vector<HiddenContent> hidden_content;
    std::vector<LaterAddition> later_additions;
    std::vector<LaterPlace> later_places;

    // Who signed: the authority, where it is a document time-stamp
    std::optional<std::string> signer_subject;
    std::optional<Certificate> signer_certificate;
    std::vector<Certificate> embedded_certificates;
    Answer certificate_binding = Answer::NotDetermined;
    // Neither the signature nor a trusted issuer vouches for the certificate: anybody could have
    // put in another one for the same key, with any name.
    bool is_signer_exchangeable = false;
    bool trusted = false;
    ChainStatus chain_status;
    std::optional<std::string> trust_anchor_subject;
    std::optional<RevocationStatus> revocation;  // of the whole chain; none when not checked

    // When
    std::optional<std::string> signing_time_text;    // /M as written
    std::optional<UtcTime> signing_time_attribute;   // both are the signer's claim
    std::optional<UtcTime> timestamp_time;           // of a fully verified time-stamp only
    std::optional<UtcTime> stated_timestamp_time;    // of any that can be read
    std::optional<std::string> timestamp_time_text;  // the same

    PadesLevel pades_level = PadesLevel::NotPades;
    Bytes signature_value;
    std::optional<std::string> signature_algorithm;  // dotted
    std::optional<Bytes> timestamp_token;
};

// Judges the signature for itself. What was changed after it depends on the other signatures too:
// see verify_pdf_signatures().
SignatureVerification verify_signature(const VerifyOptions& options, ByteView file,
                                       const ExtractedSignature& signature);

// "VALID", or with findings "VALID: one; another".
std::string status_text(SignatureStatus status, const std::vector<std::string>& findings);

}  // namespace morvel
