/*
 * Turns a parsed certificate into the texts and flags that people see, and writes these as JSON.
 * describe_certificate fills a CertificateInfo with the help of the functions above it; the id and
 * the two device flags keep their defaults there, for the caller to set. The fingerprint made here
 * also serves as the key by which system certificates are listed and found again, so its format
 * matters beyond display.
 */
#include "certificate_info.h"

#include <algorithm>
#include <array>

#include "base/unicode.h"
#include "morvel/core/errors.h"
#include "morvel/ltv/certificate_role.h"

namespace orvan::cert {

namespace {

using morvel::Certificate;
using morvel::UtcTime;

struct AlgorithmName {
    std::string_view oid;
    std::string_view name;
};
// Signature algorithms and kinds of public keys share this table, since both are looked up through
// algorithm_display_name(). An identifier that is not in it is shown as its dotted number.
constexpr auto algorithm_names = std::to_array<AlgorithmName>({
    {"1.2.840.113549.1.1.1", "RSA"},
    {"1.2.840.113549.1.1.5", "SHA-1 with RSA"},
    {"1.2.840.113549.1.1.10", "RSASSA-PSS"},
    {"1.2.840.113549.1.1.11", "SHA-256 with RSA"},
    {"1.2.840.113549.1.1.12", "SHA-384 with RSA"},
    {"1.2.840.113549.1.1.13", "SHA-512 with RSA"},
    {"1.2.840.10045.2.1", "Elliptic Curve (EC)"},
    {"1.2.840.10045.4.3.2", "ECDSA with SHA-256"},
    {"1.2.840.10045.4.3.3", "ECDSA with SHA-384"},
    {"1.2.840.10045.4.3.4", "ECDSA with SHA-512"},
    {"1.3.101.112", "Ed25519"},
});

// `element` is an AlgorithmIdentifier.
std::string algorithm_display_name(ByteView element) {
    // The inner read opens the SEQUENCE, the next takes its first element, the OID, and parameters
    // after it are ignored. The bytes 30 0D 06 09 2A 86 48 86 F7 0D 01 01 0B 05 00 give
    // "1.2.840.113549.1.1.11", shown as "SHA-256 with RSA".
    const std::string oid =
        morvel::read_oid(morvel::read_der_tlv(morvel::read_der_tlv(element).value).value);
    const auto* const known = std::ranges::find(algorithm_names, oid, &AlgorithmName::oid);
    return known == algorithm_names.end() ? oid : std::string(known->name);
}

std::optional<morvel::KeyUsage> readable_key_usage(const Certificate& certificate) {
    try {
        return morvel::read_key_usage(certificate);
    } catch (const morvel::LtvError&) {  // a description has to come about all the same
        return std::nullopt;
    }
}

std::vector<std::string> key_usage_names(const Certificate& certificate) {
    // The position is the bit number in the KeyUsage extension and is cast to KeyPurpose below, so
    // the order must not change: bit 5 is "Certificate Signing".
    constexpr const char* names[] = {"Digital Signature", "Non-Repudiation", "Key Encipherment",
                                     "Data Encipherment", "Key Agreement",   "Certificate Signing",
                                     "CRL Signing",       "Encipher Only",   "Decipher Only"};
    std::vector<std::string> set;
    const std::optional<morvel::KeyUsage> usage = readable_key_usage(certificate);
    // Testing usage in the condition keeps the loop from running, and from dereferencing nothing,
    // when the usage could not be read; the list is then empty.
    for (int i = 0; usage && i < 9; ++i) {
        if (usage->has(static_cast<morvel::KeyPurpose>(i))) set.emplace_back(names[i]);
    }
    return set;
}

}  // namespace

// Two digits stand for each byte, so the loop goes in steps of two and puts a colon before every
// pair but the first: bytes 00 A1 FF become "00A1FF", then "00:A1:FF". No bytes give an empty
// text.
std::string format_certificate_fingerprint(ByteView bytes) {
    const std::string digits = hex_upper(bytes);
    std::string text;
    for (std::size_t i = 0; i < digits.size(); i += 2) {
        if (i > 0) text += ':';
        text.append(digits, i, 2);
    }
    return text;
}

std::string sha256_fingerprint(ByteView der) {
    return format_certificate_fingerprint(
        morvel::compute_digest(morvel::DigestAlgorithm::Sha256, der));
}

CertificateInfo describe_certificate(const Certificate& certificate, std::size_t chain_length,
                                     UtcTime now) {
    CertificateInfo info;
    // Without a common name the field stays unset, which differs from an empty text: a name of
    // nothing but blanks is trimmed to "".
    if (const std::optional<std::string> name = certificate.common_name()) {
        info.subject_common_name = std::string(trimmed(*name));
    }
    info.subject = certificate.subject_text();
    info.issuer = certificate.issuer_text();
    info.serial_number = format_certificate_fingerprint(certificate.serial());
    info.valid_from = morvel::message_text(certificate.not_before());
    info.valid_to = morvel::message_text(certificate.not_after());
    // Both comparisons are strict, so the two limits themselves count as valid: with an end at
    // 12:00:00, a certificate is not expired at 12:00:00 but is at 12:00:01. Both use the same
    // `now`, so the flags agree with each other.
    info.is_expired = certificate.not_after() < now;
    info.is_not_yet_valid = now < certificate.not_before();
    info.key_usage = key_usage_names(certificate);
    info.signature_algorithm = algorithm_display_name(certificate.signature_algorithm());
    // Opening the outer SEQUENCE of the public key info leaves the AlgorithmIdentifier in front,
    // with the key bits after it.
    info.public_key_algorithm =
        algorithm_display_name(morvel::read_der_tlv(certificate.public_key_info()).value);
    info.sha256_fingerprint = sha256_fingerprint(certificate.der());
    info.chain_length = chain_length;
    return info;
}

void write_certificate_info(JsonWriter& json, const CertificateInfo& info) {
    json.object({{"id", info.id},
                 {"subjectCommonName", info.subject_common_name},
                 {"subject", info.subject},
                 {"issuer", info.issuer},
                 {"serialNumber", info.serial_number},
                 {"validFrom", info.valid_from},
                 {"validTo", info.valid_to},
                 {"isExpired", info.is_expired},
                 {"isNotYetValid", info.is_not_yet_valid},
                 {"keyUsage", info.key_usage},
                 {"signatureAlgorithm", info.signature_algorithm},
                 {"publicKeyAlgorithm", info.public_key_algorithm},
                 {"sha256Fingerprint", info.sha256_fingerprint},
                 {"chainLength", info.chain_length},
                 {"isHardware", info.is_hardware},
                 {"requiresPin", info.requires_pin}});
}

}  // namespace orvan::cert
