/*
 * Reads a DER revocation list and decides from it whether one certificate was revoked at a given
 * time. Parsing walks the elements strictly in their order and copies what it keeps, so the result
 * doesn't depend on the input buffer. The check then verifies the signature over the copied signed
 * part, the list's dates and its issuer's name, and looks for the serial number last, so that no
 * status comes from a list that failed one of these. DER and signature errors both leave as
 * LtvError of the kind Crl.
 */
#include "crl.h"

#include <algorithm>

#include "../core/der_fields.h"
#include "../core/der_tags.h"
#include "../core/errors.h"
#include "../core/raw_signature.h"

namespace morvel {

namespace {

LtvError crl_error(const std::string& text) {
    return {LtvError::Kind::Crl, text};
}

// The next element with this tag, passing over others; none when there is no more.
std::optional<ByteView> find_element(DerFields& fields, std::uint8_t tag) {
    // What is passed over is consumed, and the next search goes on behind the match. This lets
    // read_reason step over the optional critical flag between an extension's OID and its value.
    while (!fields.empty()) {
        const DerTlv element = fields.take("element");
        if (element.tag == tag) return element.value;
    }
    return std::nullopt;
}

std::optional<CrlReason> read_reason(ByteView extension) {
    constexpr std::uint8_t reason_code_oid[] = {0x55, 0x1D, 0x15};
    DerFields fields(extension);
    const auto oid = find_element(fields, oid_tag);
    if (!oid || !std::ranges::equal(*oid, reason_code_oid)) return std::nullopt;
    const auto value = find_element(fields, octet_string_tag);
    if (!value) return std::nullopt;
    // The octet string wraps a DER element of its own, so its content needs a second reader.
    DerFields inner(*value);
    const auto code = find_element(inner, enumerated_tag);
    if (!code || code->empty()) return std::nullopt;
    return static_cast<CrlReason>(code->front());
}

// A reason is a courtesy: broken extensions leave the entry a revocation without one.
CrlReason find_reason(DerFields entry) {
    try {
        if (!entry.next_is(sequence_tag)) return CrlReason::Unspecified;
        DerFields extensions(entry.take("crlEntryExtensions").value);
        while (!extensions.empty()) {
            const DerTlv extension = extensions.take("extension");
            // Two levels of errors: a broken extension costs only itself, as its end is already
            // known, while a broken list around it ends the search in the outer handler.
            try {
                const auto reason = read_reason(extension.value);
                if (reason && extension.tag == sequence_tag) return *reason;
            } catch (const DerError&) {
                // The next one may be sound.
            }
        }
    } catch (const DerError&) {
    }
    return CrlReason::Unspecified;
}

RevokedCertificate read_revoked_certificate(ByteView content) {
    DerFields fields(content);
    RevokedCertificate entry;
    // The order of the three reads is that of the elements. The serial is kept without its sign
    // octet: 00 9A becomes 9A.
    entry.serial = orvan::to_bytes(normalize_serial(
        fields.take(integer_tag, "revoked serial", "expected serial INTEGER (0x02), got 0x")
            .value));
    entry.revocation_time = fields.take_time("revocation date");
    entry.reason = find_reason(fields);
    return entry;
}

void read_tbs(ByteView content, ParsedCrl& crl) {
    DerFields fields(content);
    // The version is optional, and lists of the first version leave it out.
    if (fields.next_is(integer_tag)) fields.take("CRL version");
    fields.take(sequence_tag, "CRL inner sigAlg", "expected issuer SEQUENCE, got 0x");
    // Kept with tag and length, the form in which check_crl compares it with the certificate's
    // issuer.
    crl.issuer_der = orvan::to_bytes(
        fields.take(sequence_tag, "CRL issuer", "expected issuer SEQUENCE, got 0x").whole);
    crl.this_update = fields.take_time("CRL thisUpdate");
    // The next update is optional and can be told only by its tag, of which there is one for each
    // time format.
    if (fields.next_is(utc_time_tag) || fields.next_is(generalized_time_tag)) {
        crl.next_update = fields.take_time("CRL nextUpdate");
    }
    // A list that revokes nothing leaves this element out; `revoked` then stays empty.
    if (!fields.next_is(sequence_tag)) return;
    for (DerFields list(fields.take("CRL revokedCertificates").value); !list.empty();) {
        crl.revoked.push_back(read_revoked_certificate(
            list.take(sequence_tag, "revoked entry", "expected revoked entry SEQUENCE, got 0x")
                .value));
    }
}

ParsedCrl read_crl(ByteView der) {
    DerFields outer(
        DerFields(der)
            .take(sequence_tag, "CRL outer SEQUENCE", "expected CRL SEQUENCE (0x30), got 0x")
            .value);
    const DerTlv tbs =
        outer.take(sequence_tag, "CRL tbsCertList", "expected tbsCertList SEQUENCE, got 0x");
    const DerTlv algorithm =
        outer.take(sequence_tag, "CRL sigAlg", "expected signatureAlgorithm SEQUENCE, got 0x");
    const ByteView signature = outer
                                   .take(bit_string_tag, "CRL sigValue",
                                         "expected signatureValue BIT STRING (0x03), got 0x")
                                   .value;
    if (signature.empty()) throw DerError("empty signature BIT STRING");

    ParsedCrl crl;
    // The signature covers the tag and length too, hence `whole` and not `value`.
    crl.tbs_der = orvan::to_bytes(tbs.whole);
    crl.signature_algorithm = orvan::to_bytes(algorithm.whole);
    // Drops the octet that counts the unused bits. The check for an empty bit string above ensures
    // that it is there.
    crl.signature = orvan::to_bytes(signature.subspan(1));
    read_tbs(tbs.value, crl);
    return crl;
}

void check_freshness(const ParsedCrl& crl, UtcTime observed_at) {
    const std::string observation = ", observed_at=" + message_text(observed_at);
    // The list is current from thisUpdate, inclusive, to nextUpdate, exclusive: an observation at
    // exactly nextUpdate is stale. Without nextUpdate there is no upper end.
    if (crl.this_update > observed_at) {
        throw crl_error("CRL thisUpdate is later than observation: thisUpdate=" +
                        message_text(crl.this_update) + observation);
    }
    if (crl.next_update && observed_at >= *crl.next_update) {
        throw crl_error("CRL is stale: nextUpdate=" + message_text(*crl.next_update) + observation);
    }
}

}  // namespace

ParsedCrl parse_crl(ByteView der) {
    try {
        return read_crl(der);
    } catch (const DerError& error) {
        throw crl_error(error.what());
    }
}

RevocationStatus check_crl(ByteView der, const Certificate& certificate, const Certificate& issuer,
                           std::optional<UtcTime> validation_time, UtcTime observed_at) {
    const ParsedCrl crl = parse_crl(der);
    try {
        verify_signature_by_oid(crl.tbs_der, crl.signature, issuer, crl.signature_algorithm);
    } catch (const TrustError& error) {
        throw crl_error(std::string("CRL signature verification failed: ") + error.what());
    }
    check_freshness(crl, observed_at);
    if (!std::ranges::equal(certificate.issuer(), crl.issuer_der)) {
        throw crl_error("CRL issuer does not match certificate issuer");
    }
    const auto entry = std::ranges::find_if(crl.revoked, [&](const RevokedCertificate& revoked) {
        return serials_equal(revoked.serial, certificate.serial());
    });
    // Being listed is not enough. An entry revoked on the 5th leaves the certificate valid for a
    // validation time on the 4th and revokes it for one on the 5th.
    const bool revoked = entry != crl.revoked.end() &&
                         entry->revocation_time <= validation_time.value_or(observed_at);
    if (!revoked) return RevocationStatus::valid(RevocationSource::Crl, observed_at);
    return RevocationStatus::revoked(RevocationSource::Crl, entry->reason, entry->revocation_time);
}

ByteView normalize_serial(ByteView content) {
    // Drops one octet at most and leaves a lone zero, so that the serial number 0 doesn't become
    // empty: 00 80 gives 80, 00 stays 00.
    return content.size() >= 2 && content[0] == 0 ? content.subspan(1) : content;
}

bool serials_equal(ByteView a, ByteView b) {
    return std::ranges::equal(normalize_serial(a), normalize_serial(b));
}

}  // namespace morvel
