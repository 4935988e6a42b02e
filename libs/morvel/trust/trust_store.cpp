/*
 * Builds certificate chains from a pool and verifies them against trusted anchors. Building goes
 * by names alone and proves nothing; verification then checks validity periods, links and
 * signatures, finds the anchor and hands the path to check_path_rules. verify_signer runs both
 * steps for a signer and adds the demands on what the certificates are for. The anchor that is
 * returned is a reference into the caller's `anchors`, which must outlive its use.
 */
#include "trust_store.h"

#include <openssl/objects.h>

#include <algorithm>

#include "../core/errors.h"
#include "../core/raw_signature.h"
#include "../ltv/certificate_role.h"
#include "path_rules.h"

namespace morvel {

namespace {

// Longer than any real chain; authorities that name each other would go on for ever.
constexpr std::size_t max_issuers = 10;

void require_valid_at(const Certificate& certificate, std::size_t index,
                      std::optional<UtcTime> time) {
    // Both ends of the period count as valid: a time equal to not_before or not_after passes.
    if (!time) return;
    const std::string place = "certificate at index " + std::to_string(index);
    if (*time < certificate.not_before()) {
        throw TrustError(TrustError::Kind::NotYetValid, place + " is not yet valid (not_before: " +
                                                            display_text(certificate.not_before()) +
                                                            ")");
    }
    if (*time > certificate.not_after()) {
        throw TrustError(
            TrustError::Kind::Expired,
            place + " is expired (not_after: " + display_text(certificate.not_after()) + ")");
    }
}

// Whether certificate `index` was issued by the next one of the chain.
void require_link(const std::vector<Certificate>& chain, std::size_t index) {
    const Certificate& issued = chain[index];
    const Certificate& issuer = chain[index + 1];
    // Names are compared before the signature, so a wrong neighbour is reported as a broken chain
    // and not as a bad signature.
    if (!std::ranges::equal(issued.issuer(), issuer.subject())) {
        throw TrustError(TrustError::Kind::ChainBroken,
                         "chain broken at index " + std::to_string(index) + ": expected issuer " +
                             issued.issuer_text() + ", found subject " + issuer.subject_text());
    }
    verify_certificate_signature(issued, issuer);
    // A matching name and signature do not show that the issuer may issue, hence the check of its
    // role. The LtvError is turned into a TrustError with the issuer's index, which is one above
    // the issued certificate's.
    try {
        check_certificate_role(issuer, CertificateRole::IntermediateCa);
    } catch (const LtvError& error) {
        throw TrustError(TrustError::Kind::SignatureVerification,
                         "intermediate at index " + std::to_string(index + 1) +
                             " failed extension validation: " + error.what());
    }
}

// The anchor that issued the last certificate of the chain.
const Certificate& find_issuing_anchor(const std::vector<Certificate>& anchors,
                                       const std::vector<Certificate>& chain,
                                       std::optional<UtcTime> time) {
    const Certificate& top = chain.back();
    std::optional<TrustError> failure;
    for (const Certificate& anchor : anchors) {
        // Several anchors may bear the same name, for instance with different keys. A failed
        // signature is therefore kept and the search goes on; it is thrown only if no later anchor
        // fits. Without a name match the root counts as untrusted.
        if (!std::ranges::equal(anchor.subject(), top.issuer())) continue;
        try {
            verify_certificate_signature(top, anchor);
        } catch (const TrustError& error) {
            failure = error;
            continue;
        }
        // The anchor is not part of the chain, so it is reported with the index after the last
        // one: 2 for a chain of two.
        require_valid_at(anchor, chain.size(), time);
        return anchor;
    }
    if (failure) throw *failure;
    throw TrustError(TrustError::Kind::UntrustedRoot, top.issuer_text());
}

// Such as web servers, whose certificates anybody can have without showing who they are. An issuer
// can vouch for nothing else than it is for itself.
bool is_for_machines(const Certificate& certificate) {
    static const std::set<int> of_machines{NID_server_auth, NID_OCSP_sign, NID_time_stamp};
    const auto purposes = stated_purposes(certificate);
    // True if the stated purposes are a subset of the three above. Server authentication alone
    // gives true, server together with client authentication gives false, and a certificate that
    // states nothing gives false. Both sets are sorted, which std::ranges::includes requires.
    return purposes && std::ranges::includes(of_machines, *purposes);
}

}  // namespace

std::vector<Certificate> build_certificate_chain(const Certificate& leaf,
                                                 const std::vector<Certificate>& pool) {
    std::vector<Certificate> chain{leaf};
    // The leaf and up to ten issuers make eleven entries at most. A self-issued leaf ends the loop
    // at once and stays as the single entry.
    while (chain.size() <= max_issuers && !chain.back().self_issued()) {
        const Certificate& current = chain.back();
        // The first candidate with the right name is taken, and its signature is not looked at
        // here. One with the serial number of the current certificate is passed over.
        const auto issuer = std::ranges::find_if(pool, [&](const Certificate& candidate) {
            return std::ranges::equal(candidate.subject(), current.issuer()) &&
                   !std::ranges::equal(candidate.serial(), current.serial());
        });
        if (issuer == pool.end()) break;
        chain.push_back(*issuer);
    }
    // A root proves nothing about itself: it is trusted as an anchor or not at all.
    if (chain.size() > 1 && chain.size() <= max_issuers && chain.back().self_issued()) {
        chain.pop_back();
    }
    return chain;
}

const Certificate& verify_chain_against_trust_store(const std::vector<Certificate>& anchors,
                                                    const std::vector<Certificate>& chain,
                                                    std::optional<UtcTime> time) {
    if (chain.empty()) throw TrustError(TrustError::Kind::EmptyChain, "");

    // A certificate that is trusted itself needs nobody above it.
    const Certificate* anchor = nullptr;
    std::size_t last = chain.size() - 1;
    // The search starts at the leaf and stops at the first trusted certificate. In a chain of
    // three with the middle one trusted, `last` becomes 1: certificates 0 and 1 are checked for
    // time, the link from 0 to 1 is checked, and certificate 2 plays no part.
    for (std::size_t i = 0; i < chain.size() && !anchor; ++i) {
        const auto found = std::ranges::find(anchors, chain[i]);
        if (found == anchors.end()) continue;
        anchor = &*found;
        last = i;
    }
    for (std::size_t i = 0; i <= last; ++i)
        require_valid_at(chain[i], i, time);
    for (std::size_t i = 0; i < last; ++i)
        require_link(chain, i);

    if (!anchor) {
        // No certificate of the chain is an anchor itself, so `last` is still the top one and its
        // issuer has to be found among the anchors.
        anchor = &find_issuing_anchor(anchors, chain, time);
    } else if (anchor->self_issued()) {
        verify_certificate_signature(*anchor, *anchor);
    }
    check_path_rules(std::span(chain).first(last + 1), *anchor);
    return *anchor;
}

const Certificate& verify_signer(const std::vector<Certificate>& anchors, const Certificate& signer,
                                 const std::vector<Certificate>& pool, UtcTime time) {
    // The chain is local, but the anchor found refers into `anchors` and so stays valid after the
    // return.
    const std::vector<Certificate> chain = build_certificate_chain(signer, pool);
    const Certificate& anchor = verify_chain_against_trust_store(anchors, chain, time);
    try {
        check_signing_usage(signer);
    } catch (const LtvError& error) {
        throw TrustError(TrustError::Kind::SignatureVerification, error.what());
    }
    // The whole built chain is looked at, including issuers above the one at which the trust check
    // stopped.
    if (std::ranges::any_of(chain, is_for_machines)) {
        throw TrustError(TrustError::Kind::SignatureVerification,
                         "the signer's certificate, or an issuer's, is for machines only");
    }
    return anchor;
}

}  // namespace morvel
