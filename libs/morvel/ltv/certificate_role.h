#pragma once

#include <optional>

#include "../core/certificate.h"

namespace morvel {

enum class CertificateRole : std::uint8_t { EndEntity, IntermediateCa };

struct BasicConstraints {
    bool ca = false;
    std::optional<std::uint32_t> path_len;
};

// Whether the certificate may stand where it stands in a chain, by its own extensions. Throws
// LtvError.
void check_certificate_role(const Certificate& certificate, CertificateRole role);

// Whether its key may sign documents, not only decrypt keys, say. Throws LtvError.
void check_signing_usage(const Certificate& certificate);

BasicConstraints read_basic_constraints(const Certificate& certificate);

// The purposes of RFC 5280 in the order of their bits.
enum class KeyPurpose : std::uint8_t {
    DigitalSignature,
    ContentCommitment,
    KeyEncipherment,
    DataEncipherment,
    KeyAgreement,
    KeyCertSign,
    CrlSign,
    EncipherOnly,
    DecipherOnly,
};

class KeyUsage {
  public:
    explicit KeyUsage(std::uint16_t bits) : bits_(bits) {}  // the first purpose is the highest bit
    bool has(KeyPurpose purpose) const { return bits_ & (0x8000 >> static_cast<int>(purpose)); }

  private:
    std::uint16_t bits_;
};

std::optional<KeyUsage> read_key_usage(const Certificate& certificate);
std::string format_key_usage(const KeyUsage& usage);  // "digitalSignature, keyCertSign"

}  // namespace morvel
