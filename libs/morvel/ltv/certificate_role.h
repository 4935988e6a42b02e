#pragma once

#include <bitset>
#include <optional>
#include <string>

#include "../core/certificate.h"

namespace morvel {

enum class CertificateRole : std::uint8_t { EndEntity, IntermediateCa };

struct BasicConstraints {
    bool ca = false;
    std::optional<std::uint32_t> path_len;
};

// The flags of RFC 5280 in their order: digitalSignature is bit 0, decipherOnly bit 8.
using KeyUsage = std::bitset<9>;

// Both throw LtvError for an extension that cannot be read.
BasicConstraints read_basic_constraints(const Certificate& certificate);
std::optional<KeyUsage> read_key_usage(const Certificate& certificate);

std::string format_key_usage(KeyUsage usage);  // "digitalSignature, keyCertSign"

// Throws LtvError unless the certificate's own extensions allow the role.
void check_certificate_role(const Certificate& certificate, CertificateRole role);

}  // namespace morvel
