#pragma once

#include <string>
#include <vector>

#include "base/json_writer.h"
#include "morvel/core/certificate.h"
#include "morvel/ltv/revocation_check.h"

namespace orvan::cert {

// A certificate as people see it in lists and beside signatures.
struct CertificateInfo {
    std::string id;  // under which it is listed or loaded; empty when it is only described
    std::optional<std::string> subject_common_name;
    std::string subject;  // names in the form of RFC 4514
    std::string issuer;
    std::string serial_number;  // "00:A1"
    std::string valid_from;     // "2031-05-04 09:07:00 UTC"
    std::string valid_to;
    bool is_expired = false;
    bool is_not_yet_valid = false;
    std::vector<std::string> key_usage;  // "Digital Signature"
    std::string signature_algorithm;
    std::string public_key_algorithm;
    std::string sha256_fingerprint;
    std::size_t chain_length = 1;
    bool is_hardware = false;
    bool requires_pin = false;
};

CertificateInfo describe_certificate(const morvel::Certificate& certificate,
                                     std::size_t chain_length = 1,
                                     morvel::UtcTime now = morvel::current_time());

void write_certificate_info(JsonWriter& json, const CertificateInfo& info);

// "00:A1:FF"
std::string format_certificate_fingerprint(ByteView bytes);

// The fingerprint by which system certificates are named: of the SHA-256 of the DER.
std::string sha256_fingerprint(ByteView der);

}  // namespace orvan::cert
