#pragma once

#include <span>
#include <string>
#include <string_view>

#include "../core/der.h"

namespace morvel {

enum class RevocationSource : std::uint8_t { Crl, Ocsp };
std::string_view display_text(RevocationSource source);  // "OCSP"

// The codes of RFC 5280; other codes are kept as they came.
enum class CrlReason : std::uint8_t {
    Unspecified = 0,
    KeyCompromise = 1,
    CaCompromise = 2,
    AffiliationChanged = 3,
    Superseded = 4,
    CessationOfOperation = 5,
    CertificateHold = 6,
    RemoveFromCrl = 8,
    PrivilegeWithdrawn = 9,
    AaCompromise = 10,
};
std::string display_text(CrlReason reason);  // "keyCompromise", "unknown(7)"

// What is known about one certificate, or about a whole chain.
struct RevocationStatus {
    enum class Kind : std::uint8_t {
        Valid,
        Revoked,
        Invalid,  // a chain that fails for another reason than revocation
        Unknown,
    };

    static RevocationStatus valid(RevocationSource source, UtcTime checked_at);
    static RevocationStatus revoked(RevocationSource source, CrlReason reason, UtcTime since);
    static RevocationStatus invalid(std::string message);
    static RevocationStatus unknown(std::string message);

    Kind kind = Kind::Unknown;
    RevocationSource source = RevocationSource::Ocsp;
    CrlReason reason = CrlReason::Unspecified;
    UtcTime time{};       // checked at, or revoked since
    std::string message;  // of Invalid and Unknown

    bool operator==(const RevocationStatus&) const = default;
};

// "VALID (via OCSP, checked at 2026-03-01 09:05:00 UTC)"
std::string display_text(const RevocationStatus& status);

// "2026-03-01 09:05:00 UTC", as the messages about revocation write times.
std::string message_text(UtcTime time);

// The answer that says more: a revocation before a good answer before none. The first of equals.
RevocationStatus merge_revocation_answers(RevocationStatus first, RevocationStatus second);

// One certificate of a chain.
struct RevocationEntry {
    std::string subject;  // RFC 4514
    RevocationStatus status;
    bool time_valid = true;
    bool extensions_valid = true;
};

// The verdict on a chain, whose entries run from the signer up. `chain_ok`: it ends at an anchor.
RevocationStatus summarize_chain_status(bool chain_ok, std::span<const RevocationEntry> entries,
                                        bool fail_on_unknown_revocation, UtcTime now);

}  // namespace morvel
