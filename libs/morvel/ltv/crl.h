#pragma once

#include <optional>
#include <vector>

#include "../core/certificate.h"
#include "revocation_status.h"

namespace morvel {

struct RevokedCertificate {
    Bytes serial;  // see normalize_serial
    UtcTime revocation_time;
    CrlReason reason = CrlReason::Unspecified;
};

// As much of a certificate revocation list as the check needs.
struct ParsedCrl {
    Bytes tbs_der;  // the signed part, as received
    Bytes signature;
    Bytes issuer_der;  // the Name element, as received
    std::vector<RevokedCertificate> revoked;
    Bytes signature_algorithm;  // the AlgorithmIdentifier element
    UtcTime this_update;
    std::optional<UtcTime> next_update;
};

// Throws LtvError.
ParsedCrl parse_crl(ByteView der);

// What the list says about the certificate: valid, or revoked at or before the validation time
// (`observed_at` when there is none). Throws LtvError for a list that is not its issuer's or not
// current at `observed_at`, the time of the check.
RevocationStatus check_crl(ByteView der, const Certificate& certificate, const Certificate& issuer,
                           std::optional<UtcTime> validation_time, UtcTime observed_at);

// The serial number's octets without the sign octet that DER may put before them.
ByteView normalize_serial(ByteView content);
bool serials_equal(ByteView a, ByteView b);

}  // namespace morvel
