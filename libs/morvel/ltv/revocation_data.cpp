/*
 * Gathers what is known about a signer's chain into one result that Collection fills step by step.
 * The chain comes first, since the trust check and the checks of single certificates both read it.
 * The anchor that the trust check finds then serves as issuer of the last certificate, and the
 * verdict is drawn from the finished entries. A failed trust or role check becomes data, so the
 * remaining certificates are still looked at.
 */
#include "revocation_data.h"

#include "../core/errors.h"
#include "certificate_role.h"

namespace morvel {

namespace {

struct Collection {
    const RevocationOptions& options;
    const OcspFetcher& ocsp;
    const CrlFetcher& crl;
    std::optional<UtcTime> validation_time;
    // Trust and validity periods are judged at this moment; the revocation check gets the optional
    // above instead and can still tell that no time was given.
    UtcTime time;  // the validation time, or now
    RevocationData result;

    // Null means that no anchor was reached, which later makes the overall status Invalid. The
    // chain must not be empty, as its front is read.
    const Certificate* verify_chain(const TrustStore& store, const std::vector<Certificate>& pool) {
        try {
            const Certificate& anchor =
                verify_signer(store.anchors, result.chain.front(), pool, time);
            result.trust_anchor_subject = anchor.subject_text();
            return &anchor;
        } catch (const TrustError& error) {
            result.messages.push_back(std::string("chain verification failed: ") + error.what());
            return nullptr;
        }
    }

    void add_entry(std::size_t index, const Certificate* issuer) {
        const Certificate& certificate = result.chain[index];
        RevocationEntry entry;
        entry.subject = certificate.subject_text();
        // Both ends count: a certificate that expires exactly at this time is still valid.
        entry.time_valid = certificate.not_before() <= time && time <= certificate.not_after();
        const std::string name = "cert[" + std::to_string(index) + "] (" + entry.subject + "): ";
        try {
            check_certificate_role(certificate, index == 0 ? CertificateRole::EndEntity
                                                           : CertificateRole::IntermediateCa);
        } catch (const LtvError& error) {
            entry.extensions_valid = false;
            result.messages.push_back(name + "extension validation failed: " + error.what());
        }
        entry.status =
            issuer ? check_revocation_with_timeouts(certificate, *issuer, options, ocsp, crl,
                                                    validation_time)
                   : RevocationStatus::unknown("no issuer available for revocation checking");
        // Taken before the entry, status included, is moved into the result.
        const std::string status = display_text(entry.status);
        if (entry.status.kind == RevocationStatus::Kind::Revoked) {
            result.messages.push_back(name + status);
        } else if (entry.status.kind == RevocationStatus::Kind::Unknown &&
                   options.require_definite_status) {
            result.messages.push_back(name + "revocation status unknown: " + status);
        }
        result.entries.push_back(std::move(entry));
    }
};

}  // namespace

RevocationData collect_revocation_data(const Certificate& leaf,
                                       const std::vector<Certificate>& pool,
                                       const TrustStore& store, const RevocationOptions& options,
                                       const OcspFetcher& ocsp, const CrlFetcher& crl,
                                       std::optional<UtcTime> validation_time) {
    Collection collection{
        options, ocsp, crl, validation_time, validation_time.value_or(options.clock()), {}};
    RevocationData& result = collection.result;
    result.chain = build_certificate_chain(leaf, pool);
    const Certificate* anchor = collection.verify_chain(store, pool);
    for (std::size_t i = 0; i < result.chain.size(); ++i) {
        const bool last = i + 1 == result.chain.size();
        // In a chain of three, certificate 0 is checked against 1, 1 against 2, and 2 against the
        // anchor. Without an anchor only the last lacks an issuer.
        collection.add_entry(i, last ? anchor : &result.chain[i + 1]);
    }
    result.overall = summarize_chain_status(anchor != nullptr, result.entries,
                                            options.require_definite_status, options.clock());
    // The result is a member reached by reference, so without the move it would be copied.
    return std::move(result);
}

}  // namespace morvel
