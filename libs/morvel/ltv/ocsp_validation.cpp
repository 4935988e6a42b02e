/*
 * Decides what a parsed OCSP response says about one certificate, and whether that may be relied
 * on. validate_ocsp_response checks the production time, finds the signer, checks its delegation
 * and compares nonces before it looks up the answer by issuer and serial number and tests its
 * freshness. Failures of these checks throw, whereas a missing answer or one the responder gives
 * as unknown is returned as an unknown status.
 */
#include <algorithm>

#include "../core/der_fields.h"
#include "../core/errors.h"
#include "../core/raw_signature.h"
#include "crl.h"
#include "ocsp_response.h"

namespace morvel {

namespace {

// The response names its signer either by subject or by key digest. ocsp_issuer_hashes serves here
// for the candidate itself: its key member is the SHA-1 of the candidate's own key bits.
bool is_responder(const Certificate& candidate, const BasicOcspResponse& response) {
    if (response.responder_key_hash.empty()) {
        return std::ranges::equal(candidate.subject(), response.responder_name);
    }
    return ocsp_issuer_hashes(candidate).key == response.responder_key_hash;
}

// A failed verification is an ordinary outcome while candidates are tried, so TrustError becomes
// false and the search goes on.
bool has_signed(const Certificate& candidate, const BasicOcspResponse& response) {
    try {
        verify_signature_by_oid(response.tbs_der, response.signature, candidate,
                                response.signature_algorithm);
        return true;
    } catch (const TrustError&) {
        return false;
    }
}

// Looks for 1.3.6.1.5.5.7.3.9 in the extended key usage. A certificate without that extension is
// refused, and so is one whose list breaks off before the purpose is found.
bool may_sign_ocsp(const Certificate& responder) {
    constexpr std::uint8_t ocsp_signing[] = {0x2B, 6, 1, 5, 5, 7, 3, 9};
    const std::optional<ByteView> extension = responder.extension("2.5.29.37");
    if (!extension) return false;
    try {
        DerFields purposes(DerFields(*extension).take("extKeyUsage").value);
        while (!purposes.empty()) {
            if (std::ranges::equal(purposes.take("purpose").value, ocsp_signing)) return true;
        }
    } catch (const DerError&) {
    }
    return false;
}

// A responder other than the issuer needs the issuer's word for it.
void check_delegation(const Certificate& responder, const Certificate& issuer,
                      UtcTime produced_at) {
    // When the issuer signed the response itself, no delegation is needed and the remaining checks
    // do not apply.
    if (responder == issuer) return;
    if (!std::ranges::equal(responder.issuer(), issuer.subject())) {
        throw ocsp_error("OCSP responder certificate names a different issuer");
    }
    if (!has_issued(issuer, responder)) {
        throw ocsp_error("OCSP responder certificate is not issued by the expected CA");
    }
    if (!may_sign_ocsp(responder)) {
        throw ocsp_error("OCSP responder certificate lacks id-kp-OCSPSigning EKU");
    }
    // Validity is measured at producedAt, not now, so an answer does not fail merely because the
    // responder's certificate has expired since. Both ends of the period count as valid.
    if (produced_at < responder.not_before() || produced_at > responder.not_after()) {
        throw ocsp_error("OCSP responder certificate is not valid at producedAt " +
                         message_text(produced_at));
    }
}

// Serial numbers are unique only within one issuer, so both digests have to match as well. The
// first match wins. The pointer leads into response.responses and is good only as long as the
// response lives.
const SingleResponse* find_single_response(const BasicOcspResponse& response,
                                           const OcspIssuerHashes& issuer, ByteView serial) {
    const auto found =
        std::ranges::find_if(response.responses, [&](const SingleResponse& candidate) {
            return candidate.issuer_name_hash == issuer.name &&
                   candidate.issuer_key_hash == issuer.key &&
                   serials_equal(candidate.serial, serial);
        });
    return found == response.responses.end() ? nullptr : &*found;
}

// An answer is current from thisUpdate, inclusive, to nextUpdate, exclusive: with 10:00 and 12:00,
// an observation at 10:00 passes and one at 12:00 is stale. Without nextUpdate just the lower
// bound is tested.
void check_freshness(const SingleResponse& response, UtcTime observed_at) {
    if (response.this_update > observed_at) {
        throw ocsp_error("OCSP thisUpdate " + message_text(response.this_update) +
                         " is after observation time " + message_text(observed_at));
    }
    if (!response.next_update) return;
    const std::string next_update = message_text(*response.next_update);
    if (*response.next_update <= response.this_update) {
        throw ocsp_error("OCSP nextUpdate " + next_update + " is not after thisUpdate " +
                         message_text(response.this_update));
    }
    if (observed_at >= *response.next_update) {
        throw ocsp_error("OCSP SingleResponse is stale: nextUpdate=" + next_update +
                         ", observed_at=" + message_text(observed_at));
    }
}

}  // namespace

Certificate find_responder(const BasicOcspResponse& response, const Certificate& issuer) {
    std::vector<Certificate> candidates;
    for (const Bytes& der : response.certificates) {
        try {
            candidates.push_back(Certificate::parse(der));
        } catch (const DerError&) {
            // One that cannot be read cannot be the responder's.
        }
    }
    // The issuer comes last, so certificates sent along are tried before it. A candidate needs
    // both the matching name or key digest and a signature that verifies, since the name alone
    // proves nothing.
    candidates.push_back(issuer);
    for (const Certificate& candidate : candidates) {
        if (is_responder(candidate, response) && has_signed(candidate, response)) return candidate;
    }
    throw ocsp_error(
        "OCSP response signature could not be verified against any candidate certificate");
}

RevocationStatus validate_ocsp_response(ByteView der, ByteView serial, const Certificate& issuer,
                                        const std::optional<OcspNonce>& nonce,
                                        std::optional<UtcTime> validation_time,
                                        UtcTime observed_at) {
    const BasicOcspResponse response = parse_ocsp_response(der);
    if (response.produced_at > observed_at) {
        throw ocsp_error("OCSP response producedAt " + message_text(response.produced_at) +
                         " is after observation time " + message_text(observed_at));
    }
    // find_responder throws unless a signature verifies, so no status below is read from a
    // response that nobody among the candidates signed.
    check_delegation(find_responder(response, issuer), issuer, response.produced_at);
    if (nonce && response.nonce && !std::ranges::equal(*nonce, *response.nonce)) {
        throw ocsp_error("OCSP response nonce mismatch");
    }

    const SingleResponse* single =
        find_single_response(response, ocsp_issuer_hashes(issuer), serial);
    if (!single) return RevocationStatus::unknown("certificate not found in OCSP response");
    check_freshness(*single, observed_at);

    using CertStatus = SingleResponse::CertStatus;
    if (single->status == CertStatus::Unknown) {
        return RevocationStatus::unknown("OCSP responder reported certificate status as unknown");
    }
    // A revocation at the very moment of validation counts. Revoked at 12:00, the certificate is
    // still valid for a validation time of 11:00 and revoked for 12:00.
    const bool revoked = single->status == CertStatus::Revoked &&
                         single->revocation_time <= validation_time.value_or(observed_at);
    if (!revoked) return RevocationStatus::valid(RevocationSource::Ocsp, observed_at);
    return RevocationStatus::revoked(RevocationSource::Ocsp, single->reason,
                                     single->revocation_time);
}

}  // namespace morvel
