#pragma once

#include <optional>
#include <vector>

#include "../core/certificate.h"
#include "ocsp_request.h"
#include "revocation_status.h"

namespace morvel {

// What a responder says about one certificate.
struct SingleResponse {
    enum class CertStatus : std::uint8_t { Good, Revoked, Unknown };

    Bytes issuer_name_hash;
    Bytes issuer_key_hash;
    Bytes serial;  // see normalize_serial
    CertStatus status = CertStatus::Unknown;
    UtcTime revocation_time{};
    CrlReason reason = CrlReason::Unspecified;
    UtcTime this_update{};
    std::optional<UtcTime> next_update;
};

struct BasicOcspResponse {
    // One of the two tells who signed.
    Bytes responder_name;  // the Name element
    Bytes responder_key_hash;
    UtcTime produced_at{};
    std::vector<SingleResponse> responses;
    std::optional<Bytes> nonce;
    Bytes tbs_der;              // the signed part, as received
    Bytes signature_algorithm;  // the AlgorithmIdentifier element
    Bytes signature;
    std::vector<Bytes> certificates;  // DER
};

// Throws LtvError.
BasicOcspResponse parse_ocsp_response(ByteView der);

// Whether the responder answered at all, before anything else is read. Throws LtvError.
void check_ocsp_response_status(ByteView der);

// Who signed the response: the issuer or one whose certificate came with it. Whether the issuer has
// chosen that one is not asked. Throws LtvError.
Certificate find_responder(const BasicOcspResponse& response, const Certificate& issuer);

// The answer for the certificate with this serial number, after checking that the issuer or a
// responder of its choice signed it and that it is current at `observed_at`, the time of the check.
// A revocation after the validation time (`observed_at` when there is none) counts as valid. A
// response without a nonce passes: many responders sign theirs in advance. Throws LtvError.
RevocationStatus validate_ocsp_response(ByteView der, ByteView serial, const Certificate& issuer,
                                        const std::optional<OcspNonce>& nonce,
                                        std::optional<UtcTime> validation_time,
                                        UtcTime observed_at);

}  // namespace morvel
