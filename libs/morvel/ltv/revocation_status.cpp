/*
 * Makes, words, compares and sums up revocation statuses. The factories fill the fields that
 * belong to each kind, and the text functions read those same fields back. Merging picks one of
 * two answers about a certificate, while the summary reduces the entries of a whole chain to a
 * single status by a fixed order of precedence.
 */
#include "revocation_status.h"

#include <algorithm>
#include <array>

namespace morvel {

std::string_view display_text(RevocationSource source) {
    return source == RevocationSource::Ocsp ? "OCSP" : "CRL";
}

std::string display_text(CrlReason reason) {
    // The index is the code itself, so place 7, which CrlReason does not name, has to stay for
    // code 8 to find its text.
    constexpr std::array texts{
        "unspecified",   "keyCompromise",        "cACompromise",    "affiliationChanged",
        "superseded",    "cessationOfOperation", "certificateHold", "",
        "removeFromCRL", "privilegeWithdrawn",   "aACompromise",
    };
    const auto code = static_cast<std::size_t>(reason);
    // The size is tested first, as a code kept from outside the table, such as 11, would read past
    // its end; it gives "unknown(11)".
    if (code < texts.size() && *texts[code]) return texts[code];
    return "unknown(" + std::to_string(code) + ")";
}

RevocationStatus RevocationStatus::valid(RevocationSource source, UtcTime checked_at) {
    return {Kind::Valid, source, CrlReason::Unspecified, checked_at, {}};
}

RevocationStatus RevocationStatus::revoked(RevocationSource source, CrlReason reason,
                                           UtcTime since) {
    return {Kind::Revoked, source, reason, since, {}};
}

RevocationStatus RevocationStatus::invalid(std::string message) {
    // The empty braces set the source to zero, which is Crl, not to the Ocsp of a default-made
    // status. The comparison operator sees that difference; the text for this kind does not show
    // it.
    return {Kind::Invalid, {}, {}, {}, std::move(message)};
}

RevocationStatus RevocationStatus::unknown(std::string message) {
    return {Kind::Unknown, {}, {}, {}, std::move(message)};
}

std::string message_text(UtcTime time) {
    std::string text = display_text(time);  // "2026-03-01T09:05:00Z"
    // Counted from the end: in the 20 characters of the example, 20 - 10 = 10 is the place of the
    // T. This must come before the Z is replaced, which makes the text longer.
    text[text.size() - 10] = ' ';
    text.replace(text.size() - 1, 1, " UTC");
    return text;
}

std::string display_text(const RevocationStatus& status) {
    const std::string source(display_text(status.source));
    switch (status.kind) {
        case RevocationStatus::Kind::Valid:
            return "VALID (via " + source + ", checked at " + message_text(status.time) + ")";
        case RevocationStatus::Kind::Revoked:
            return "REVOKED (via " + source + ", reason=" + display_text(status.reason) +
                   ", time=" + message_text(status.time) + ")";
        case RevocationStatus::Kind::Invalid:
            return "INVALID (" + status.message + ")";
        default:
            return "UNKNOWN (" + status.message + ")";
    }
}

RevocationStatus merge_revocation_answers(RevocationStatus first, RevocationStatus second) {
    const auto rank = [](const RevocationStatus& status) {
        // Valid gets 2, Revoked 3, Invalid 0 and Unknown 1, so a change to the order of Kind needs
        // the same change here.
        constexpr std::array ranks{2, 3, 0, 1};  // in the order of Kind
        return ranks.at(static_cast<std::size_t>(status.kind));
    };
    // Strictly greater, so of two unknown answers the first one's message survives.
    return rank(second) > rank(first) ? second : first;
}

RevocationStatus summarize_chain_status(bool chain_ok, std::span<const RevocationEntry> entries,
                                        bool fail_on_unknown_revocation, UtcTime now) {
    using Kind = RevocationStatus::Kind;
    if (!chain_ok) return RevocationStatus::invalid("certificate chain verification failed");

    const auto first_of = [&](Kind kind) {
        return std::ranges::find_if(
            entries, [&](const RevocationEntry& entry) { return entry.status.kind == kind; });
    };
    // Looked for in the whole chain before anything else about the entries: a revoked CA outweighs
    // an expired signer. The status is passed on whole, with its reason and time.
    const auto revoked = first_of(Kind::Revoked);
    if (revoked != entries.end()) return revoked->status;

    // The first failing entry from the signer up is the one named, and its dates are tested before
    // its extensions.
    for (const RevocationEntry& entry : entries) {
        const std::string certificate = "certificate " + entry.subject;
        if (!entry.time_valid) {
            return RevocationStatus::invalid(certificate + " is not time-valid");
        }
        if (!entry.extensions_valid) {
            return RevocationStatus::invalid(certificate + " failed extension validation");
        }
    }

    // Comes last, so a definite failure is reported rather than a missing answer. With the switch
    // off, an unknown status does not keep the chain from being valid.
    const auto unknown = first_of(Kind::Unknown);
    if (fail_on_unknown_revocation && unknown != entries.end()) {
        return RevocationStatus::unknown("revocation status unknown for " + unknown->subject);
    }
    return RevocationStatus::valid(RevocationSource::Ocsp, now);
}

}  // namespace morvel
