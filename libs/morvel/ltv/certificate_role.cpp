#include "certificate_role.h"

#include <array>

#include "../core/errors.h"

namespace morvel {

namespace {

constexpr std::array key_usage_names{"digitalSignature", "contentCommitment", "keyEncipherment",
                                     "dataEncipherment", "keyAgreement",      "keyCertSign",
                                     "cRLSign",          "encipherOnly",      "decipherOnly"};
constexpr std::size_t digital_signature = 0;
constexpr std::size_t content_commitment = 1;
constexpr std::size_t key_cert_sign = 5;

LtvError failure(const std::string& text) {
    return LtvError(LtvError::Kind::X509Extension, text);
}

// The content of the extension's one element, which has to have this tag.
std::optional<ByteView> read_extension(const Certificate& certificate, std::string_view oid,
                                       std::uint8_t tag, const std::string& name,
                                       const char* expected) {
    const auto value = certificate.extension(oid);
    if (!value) return std::nullopt;
    try {
        const DerTlv element = read_der_tlv(*value);
        if (element.tag == tag) return element.value;
        throw failure(name + ": expected " + expected + ", got 0x" +
                      orvan::hex_lower(ByteView(&element.tag, 1)));
    } catch (const DerError& error) {
        throw failure(name + ": " + error.what());
    }
}

}  // namespace

BasicConstraints read_basic_constraints(const Certificate& certificate) {
    BasicConstraints constraints;
    auto fields =
        read_extension(certificate, "2.5.29.19", 0x30, "basicConstraints", "SEQUENCE (0x30)");
    if (!fields) return constraints;
    try {
        while (!fields->empty()) {
            const DerTlv field = read_der_tlv(*fields);
            fields = field.rest;
            if (field.tag == 0x01) constraints.ca = !field.value.empty() && field.value[0] != 0;
            if (field.tag != 0x02) continue;
            constraints.path_len = 0;
            for (const std::uint8_t octet : field.value) {
                constraints.path_len = *constraints.path_len << 8 | octet;
            }
        }
    } catch (const DerError&) {
        // What was read up to here counts.
    }
    return constraints;
}

std::optional<KeyUsage> read_key_usage(const Certificate& certificate) {
    const auto bits =
        read_extension(certificate, "2.5.29.15", 0x03, "keyUsage", "BIT STRING (0x03)");
    if (!bits) return std::nullopt;
    if (bits->empty()) throw failure("keyUsage: empty BIT STRING");
    KeyUsage usage;
    for (std::size_t i = 0; i < usage.size(); ++i) {
        const std::size_t octet = 1 + i / 8;  // the first one counts unused bits
        usage[i] = octet < bits->size() && (*bits)[octet] & 0x80 >> i % 8;
    }
    return usage;
}

std::string format_key_usage(KeyUsage usage) {
    std::string text;
    for (std::size_t i = 0; i < usage.size(); ++i) {
        if (usage[i]) text += (text.empty() ? "" : ", ") + std::string(key_usage_names[i]);
    }
    return text.empty() ? "(none)" : text;
}

void check_certificate_role(const Certificate& certificate, CertificateRole role) {
    const bool is_ca = read_basic_constraints(certificate).ca;
    if (role == CertificateRole::EndEntity) {
        if (is_ca) throw failure("EndEntity certificate has basicConstraints CA:TRUE");
        const std::optional<KeyUsage> usage = read_key_usage(certificate);
        if (usage && !usage->test(digital_signature) && !usage->test(content_commitment)) {
            throw failure(
                "EndEntity certificate missing digitalSignature or contentCommitment key usage "
                "(has: " +
                format_key_usage(*usage) + ")");
        }
        return;
    }
    if (!is_ca) throw failure("IntermediateCa certificate missing basicConstraints CA:TRUE");
    const std::optional<KeyUsage> usage = read_key_usage(certificate);
    if (!usage) throw failure("IntermediateCa certificate missing keyUsage extension");
    if (!usage->test(key_cert_sign)) {
        throw failure("IntermediateCa certificate missing keyCertSign key usage (has: " +
                      format_key_usage(*usage) + ")");
    }
}

}  // namespace morvel
