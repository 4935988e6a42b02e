/*
 * Builds a detached CMS SignedData from a digest that the caller has computed. The order of steps
 * is fixed: the signed attributes are collected and sorted into a SET OF, that set is hashed and
 * signed, and the finished signature goes to the time-stamp provider, whose token becomes an
 * unsigned attribute. All of it is then nested from the inside out, with the same two algorithm
 * identifiers in the protected attribute and in the SignerInfo.
 */
#include "signed_data.h"

#include <algorithm>
#include <cstdio>

#include "../core/certificate.h"
#include "../core/der_tags.h"
#include "../core/errors.h"
#include "../core/oids.h"
#include "algorithm_identifier.h"

namespace morvel {

namespace {

// The element with another tag in place of its own: IMPLICIT tagging.
Bytes retagged(Bytes element, std::uint8_t tag) {
    // Replacing one octet is enough, as length and content stay: 31 05 becomes A0 05. The element
    // must not be empty, and its tag must be a single octet.
    element[0] = tag;
    return element;
}

Bytes attribute(const char* oid, ByteView value) {
    return der_sequence({der_oid(oid), der(set_tag, value)});
}

Certificate parse_certificate(ByteView encoded, const char* whose) {
    // Turns the DerError into a CmsError that says whose certificate could not be read.
    try {
        return Certificate::parse(encoded);
    } catch (const DerError& error) {
        throw CmsError(CmsError::Kind::DerEncoding,
                       std::string("failed to parse ") + whose + " certificate: " + error.what());
    }
}

// RFC 5652, section 11.3: two-digit years up to 2049, four digits from then on.
Bytes signing_time_attribute(UtcTime time) {
    const std::string text = display_text(time);  // 2026-03-01T09:05:00Z
    // A year of five digits makes the text longer than 20 characters, and an earlier year such as
    // 1969 sorts before "1970".
    if (text.size() != 20 || text < "1970") {
        throw CmsError(CmsError::Kind::DerEncoding,
                       "failed to create signing time: the year is not between 1970 and 9999");
    }
    // 2026-03-01T09:05:00Z becomes 20260301090500Z. Text comparison with "2050" works because the
    // year comes first; below it the century is cut off, which leaves 260301090500Z under tag
    // 0x17.
    std::string digits;
    std::copy_if(text.begin(), text.end(), std::back_inserter(digits),
                 [](char c) { return c >= '0' && c <= '9'; });
    digits += 'Z';
    const bool two_digit_year = digits < "2050";
    if (two_digit_year) digits.erase(0, 2);
    return attribute(signing_time_oid, der(two_digit_year ? 0x17 : 0x18, orvan::as_bytes(digits)));
}

// Binds the signature to this very certificate (RFC 5035).
Bytes signing_certificate_attribute(const Certificate& certificate, DigestAlgorithm algorithm) {
    // The issuer is a whole Name element, so it is wrapped in tag 4 and keeps its own SEQUENCE
    // header. The serial comes without a header and gets one back around the octets as received.
    const Bytes directory_name = der(0xA4, certificate.issuer());
    const Bytes issuer_serial =
        der_sequence({der_sequence({directory_name}), der(0x02, certificate.serial())});
    const Bytes certificate_id = der_sequence(
        {digest_algorithm_identifier(algorithm),
         der_octet_string(compute_digest(algorithm, certificate.der())), issuer_serial});
    // The innermost sequence is the list of certificates, which has this single entry; the outer
    // one is the attribute's value.
    return attribute(signing_certificate_v2_oid, der_sequence({der_sequence({certificate_id})}));
}

// Nobody can exchange the algorithms named beside the signature for weaker ones (RFC 6211).
Bytes algorithm_protection_attribute(ByteView digest_identifier,
                                     const Bytes& signature_identifier) {
    return attribute(algorithm_protection_oid,
                     der_sequence({digest_identifier, retagged(signature_identifier, 0xA1)}));
}

// The signer's own certificate is always among them, whatever its chain holds.
Bytes certificate_set(const Signer& signer) {
    // Chain entries are parsed just to refuse unreadable ones, and the result is dropped.
    // Duplicates are found byte for byte, so a chain that repeats the signer's certificate adds
    // nothing. The order of the chain is lost, as the set gets sorted.
    std::vector<Bytes> certificates{signer.certificate_der()};
    for (const Bytes& encoded : signer.certificate_chain_der()) {
        parse_certificate(encoded, "chain");
        if (std::ranges::find(certificates, encoded) == certificates.end()) {
            certificates.push_back(encoded);
        }
    }
    return retagged(der_set_of(std::move(certificates)), 0xA0);
}

std::optional<Bytes> timestamp_attribute(const TimestampProvider& provider, ByteView signature) {
    if (!provider) return std::nullopt;
    try {
        const Bytes token = provider(signature);
        // The token must be exactly one element, since it becomes the single value in the
        // attribute's SET; octets behind it would count as a further value. Such a token is
        // treated like a failed request.
        if (!read_der_tlv(token).rest.empty()) return std::nullopt;
        return attribute(timestamp_token_oid, token);
    } catch (const TspError&) {
        return std::nullopt;  // the provider knows, and its owner asks it
    } catch (const DerError&) {
        return std::nullopt;
    }
}

Bytes sign_attributes(const Signer& signer, ByteView signed_attributes) {
    try {
        return signer.sign_digest(compute_digest(signer.digest_algorithm(), signed_attributes));
    } catch (const CryptoError& error) {
        // The CryptoError stays nested in the CmsError, so that a caller can still get at the
        // cause.
        std::throw_with_nested(
            CmsError(CmsError::Kind::Builder, std::string("signing failed: ") + error.what()));
    }
}

}  // namespace

Bytes build_cms_signed_data(const CmsOptions& options, ByteView document_digest) {
    const Signer& signer = options.signer;
    // Parsed first, so that an unreadable certificate is noticed before the signer's key is used.
    const Certificate certificate = parse_certificate(signer.certificate_der(), "signer");
    const Bytes digest_identifier = digest_algorithm_identifier(signer.digest_algorithm());
    const Bytes signature_identifier =
        signature_algorithm_identifier(signer.signature_algorithm(), signer.digest_algorithm());

    // The content type has to match the OID in the encapsulated content info below. Neither it nor
    // the message digest may be missing once there are signed attributes.
    std::vector<Bytes> signed_list{
        attribute(content_type_oid, der_oid(data_oid)),
        attribute(message_digest_oid, der_octet_string(document_digest)),
        algorithm_protection_attribute(digest_identifier, signature_identifier),
    };
    // The two profiles exclude each other here: a signing time given together with the PAdES
    // profile does not enter the signed list.
    if (!options.pkcs7_detached) {
        signed_list.push_back(
            signing_certificate_attribute(certificate, signer.digest_algorithm()));
    } else if (options.signing_time && !options.unsigned_signing_time) {
        signed_list.push_back(signing_time_attribute(*options.signing_time));
    }
    // They are signed as the SET OF that they are, and stored under another tag.
    const Bytes signed_attributes = der_set_of(std::move(signed_list));
    // The signature covers exactly these octets, tag 0x31 included. The set must not be built anew
    // afterwards; the SignerInfo takes a copy with just the tag changed.
    const Bytes signature = sign_attributes(signer, signed_attributes);

    std::vector<Bytes> unsigned_list;
    if (options.signing_time && options.unsigned_signing_time) {
        unsigned_list.push_back(signing_time_attribute(*options.signing_time));
    }
    if (auto timestamp = timestamp_attribute(options.timestamp_provider, signature)) {
        unsigned_list.push_back(std::move(*timestamp));
    }
    // An empty set may not be stored. Zero bytes add nothing to the sequence below, so the field
    // is simply absent.
    const Bytes unsigned_attributes =
        unsigned_list.empty() ? Bytes() : retagged(der_set_of(std::move(unsigned_list)), 0xA1);

    // Version 1 belongs to a signer who is named by issuer and serial number.
    const Bytes signer_info = der_sequence({
        der_integer(1),
        der_sequence({certificate.issuer(), der(0x02, certificate.serial())}),
        digest_identifier,
        retagged(signed_attributes, 0xA0),
        signature_identifier,
        der_octet_string(signature),
        unsigned_attributes,
    });
    // The content info holds the OID without any content, which is what makes the signature
    // detached.
    const Bytes signed_data = der_sequence({
        der_integer(1),
        der(set_tag, digest_identifier),
        der_sequence({der_oid(data_oid)}),
        certificate_set(signer),
        der(set_tag, signer_info),
    });
    return der_sequence({der_oid(signed_data_oid), der(0xA0, signed_data)});
}

}  // namespace morvel
