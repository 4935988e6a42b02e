/*
 * Judges a certificate by its own basicConstraints and keyUsage extensions, without a look at
 * signatures, dates or other certificates. The role picks the rule: an end entity must not be an
 * authority and, where its key usage is limited, must be allowed to sign; an intermediate must be
 * an authority whose key may sign certificates. Both rules draw on the same two readers, which
 * fetch an extension by its OID and turn a DER error in its outer element into an LtvError. An
 * absent extension doesn't throw there, so the rules decide what absence means.
 */
#include "certificate_role.h"

#include <array>

#include "../core/der_fields.h"
#include "../core/der_tags.h"
#include "../core/errors.h"

namespace morvel {

namespace {

LtvError extension_error(const std::string& text) {
    return {LtvError::Kind::X509Extension, text};
}

// The content of the one element that the extension holds; none without the extension.
std::optional<ByteView> read_extension(const Certificate& certificate, std::string_view oid,
                                       std::uint8_t tag, std::string_view name,
                                       const std::string& type) {
    const std::optional<ByteView> extension = certificate.extension(oid);
    if (!extension) return std::nullopt;
    const std::string mismatch = std::string(name) + ": expected " + type + ", got 0x";
    try {
        return DerFields(*extension).take(tag, name, mismatch).value;
    } catch (const DerError& error) {
        throw extension_error(error.what());
    }
}

void check_end_entity(const Certificate& certificate) {
    // Without the extension `ca` stays false, so such a certificate passes here but fails as an
    // intermediate.
    if (read_basic_constraints(certificate).ca) {
        throw extension_error("EndEntity certificate has basicConstraints CA:TRUE");
    }
    check_signing_usage(certificate);
}

void check_intermediate(const Certificate& certificate) {
    if (!read_basic_constraints(certificate).ca) {
        throw extension_error("IntermediateCa certificate missing basicConstraints CA:TRUE");
    }
    const std::optional<KeyUsage> usage = read_key_usage(certificate);
    // An end entity may lack keyUsage; an intermediate may not, since its right to sign
    // certificates has to be stated.
    if (!usage) throw extension_error("IntermediateCa certificate missing keyUsage extension");
    if (usage->has(KeyPurpose::KeyCertSign)) return;
    throw extension_error("IntermediateCa certificate missing keyCertSign key usage (has: " +
                          format_key_usage(*usage) + ")");
}

}  // namespace

void check_certificate_role(const Certificate& certificate, CertificateRole role) {
    if (role == CertificateRole::EndEntity) {
        check_end_entity(certificate);
    } else {
        check_intermediate(certificate);
    }
}

void check_signing_usage(const Certificate& certificate) {
    const std::optional<KeyUsage> usage = read_key_usage(certificate);
    // No extension means no limit on the key. Once there is one, either of the two signing
    // purposes is enough.
    if (!usage || usage->has(KeyPurpose::DigitalSignature) ||
        usage->has(KeyPurpose::ContentCommitment)) {
        return;
    }
    throw extension_error(
        "EndEntity certificate missing digitalSignature or contentCommitment key usage (has: " +
        format_key_usage(*usage) + ")");
}

BasicConstraints read_basic_constraints(const Certificate& certificate) {
    const auto content = read_extension(certificate, "2.5.29.19", sequence_tag, "basicConstraints",
                                        "SEQUENCE (0x30)");
    BasicConstraints constraints;
    if (!content) return constraints;
    DerFields fields(*content);
    try {
        if (fields.next_is(boolean_tag)) {
            const ByteView flag = fields.take("cA").value;
            // Stored before pathLen is read, so that an unreadable pathLen leaves `ca` as found.
            constraints.ca = !flag.empty() && flag[0] != 0;
        }
        if (fields.next_is(integer_tag)) {
            std::uint32_t length = 0;
            // The highest octet comes first: 01 00 gives 1, then 1 << 8 | 0 = 256.
            for (const std::uint8_t octet : fields.take("pathLen").value)
                length = length << 8 | octet;
            constraints.path_len = length;
        }
    } catch (const DerError&) {
        // What cannot be read counts as absent.
    }
    return constraints;
}

std::optional<KeyUsage> read_key_usage(const Certificate& certificate) {
    const auto bits =
        read_extension(certificate, "2.5.29.15", bit_string_tag, "keyUsage", "BIT STRING (0x03)");
    if (!bits) return std::nullopt;
    if (bits->empty()) throw extension_error("keyUsage: empty BIT STRING");
    // The first octet counts the unused bits, which are zero.
    const auto octet = [&](std::size_t i) { return i < bits->size() ? (*bits)[i] : 0; };
    // Octets that DER left out count as zero. The content 01 06 gives 0x0600, which is KeyCertSign
    // (0x8000 >> 5 = 0x0400) and CrlSign (0x0200). DecipherOnly, the ninth purpose, is 0x0080 and
    // so needs the second octet.
    return KeyUsage(static_cast<std::uint16_t>(octet(1) << 8 | octet(2)));
}

std::string format_key_usage(const KeyUsage& usage) {
    constexpr std::array names{
        "digitalSignature", "contentCommitment", "keyEncipherment",
        "dataEncipherment", "keyAgreement",      "keyCertSign",
        "cRLSign",          "encipherOnly",      "decipherOnly",
    };
    std::string text;
    for (std::size_t i = 0; i < names.size(); ++i) {
        // The index doubles as the purpose, so the names must stay in the order of KeyPurpose.
        if (!usage.has(static_cast<KeyPurpose>(i))) continue;
        if (!text.empty()) text += ", ";
        text += names[i];
    }
    return text.empty() ? "(none)" : text;
}

}  // namespace morvel
