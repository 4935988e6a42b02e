/*
 * Turns the DER of an OCSP response into a BasicOcspResponse, without judging signature or times.
 * parse_ocsp_response first opens the envelope and its status, then reads the signed data,
 * algorithm, signature and certificates, and last the answers within the signed data. Each reader
 * consumes elements in the order of the encoding, so the calls cannot be swapped. Broken mandatory
 * fields raise DerError, which the two public functions turn into LtvError, while a broken nonce
 * or revocation reason is treated as absent.
 */
#include "ocsp_response.h"

#include <algorithm>
#include <array>

#include "../core/der_fields.h"
#include "../core/der_tags.h"
#include "../core/errors.h"
#include "crl.h"

namespace morvel {

namespace {

// Good and unknown carry no content, so their tags are the primitive forms of [0] and [2]. Revoked
// has content and arrives under the constructed tag explicit_1_tag.
constexpr std::uint8_t good_tag = 0x80;
constexpr std::uint8_t unknown_tag = 0x82;

// The hash algorithm must be present but its OID is not kept. Answers are matched against SHA-1
// digests later, so one hashed with another algorithm finds no match.
void read_cert_id(DerFields fields, SingleResponse& response) {
    DerFields algorithm(
        fields.take(sequence_tag, "CertID hashAlgorithm", "expected hashAlgorithm SEQUENCE").value);
    algorithm.take(oid_tag, "hashAlgorithm OID", "expected OID in hashAlgorithm");
    const auto take_hash = [&](const std::string& name) {
        return orvan::to_bytes(
            fields.take(octet_string_tag, name, "expected " + name + " OCTET STRING").value);
    };
    response.issuer_name_hash = take_hash("issuerNameHash");
    response.issuer_key_hash = take_hash("issuerKeyHash");
    response.serial = orvan::to_bytes(normalize_serial(
        fields.take(integer_tag, "serialNumber", "expected serialNumber INTEGER").value));
}

// A missing or broken reason leaves the revocation without one.
CrlReason read_revocation_reason(ByteView content) {
    // Elements of another type are passed over until an ENUMERATED turns up, and its first octet
    // becomes the reason: 0A 01 04 gives the CrlReason with the value 4. An empty value ends the
    // search with Unspecified.
    try {
        DerFields fields(content);
        while (!fields.empty()) {
            const DerTlv element = fields.take("reason");
            if (element.tag != enumerated_tag) continue;
            if (element.value.empty()) break;
            return static_cast<CrlReason>(element.value.front());
        }
    } catch (const DerError&) {
    }
    return CrlReason::Unspecified;
}

void read_cert_status(const DerTlv& element, SingleResponse& response) {
    using CertStatus = SingleResponse::CertStatus;
    if (element.tag == good_tag) {
        response.status = CertStatus::Good;
    } else if (element.tag == unknown_tag) {
        response.status = CertStatus::Unknown;
    } else if (element.tag == explicit_1_tag) {
        response.status = CertStatus::Revoked;
        // The [1] tag replaces the SEQUENCE tag, so the time follows directly in its content. It
        // is mandatory: without it the DerError makes the whole response unreadable.
        DerFields info(element.value);
        response.revocation_time =
            info.take_time("revocationTime", "expected revocationTime GeneralizedTime, got 0x");
        if (info.next_is(explicit_0_tag)) {
            response.reason = read_revocation_reason(info.take("revocationReason").value);
        }
    } else {
        throw DerError("unknown certStatus tag: 0x" + orvan::hex_lower({&element.tag, 1}));
    }
}

SingleResponse read_single_response(ByteView content) {
    DerFields fields(content);
    SingleResponse response;
    read_cert_id(
        DerFields(fields.take(sequence_tag, "CertID", "expected CertID SEQUENCE, got 0x").value),
        response);
    read_cert_status(fields.take("certStatus"), response);
    response.this_update =
        fields.take_time("thisUpdate", "expected thisUpdate GeneralizedTime, got 0x");
    // nextUpdate may be absent, and then next_update stays empty and check_freshness sets no upper
    // limit on the age.
    if (fields.next_is(explicit_0_tag)) {
        const DerTlv time =
            DerFields(fields.take("nextUpdate [0]").value).take("nextUpdate GeneralizedTime");
        // The element has already been taken out of its wrapper, so a new reader over its whole
        // encoding lets take_time see it again, tag included.
        if (time.tag == generalized_time_tag)
            response.next_update = DerFields(time.whole).take_time("nextUpdate");
    }
    return response;
}

std::optional<Bytes> read_nonce(ByteView extension) {
    // The encoded content of 1.3.6.1.5.5.7.48.1.2. The first two arcs share one octet, 1 * 40 + 3
    // = 43 = 0x2B, and 48 is 0x30.
    constexpr std::array<std::uint8_t, 9> nonce_oid{0x2B, 6, 1, 5, 5, 7, 0x30, 1, 2};
    DerFields fields(extension);
    if (!std::ranges::equal(fields.take("extnID").value, nonce_oid)) return std::nullopt;
    // An optional critical flag may stand between the OID and the value, so anything that is not
    // an OCTET STRING is skipped.
    while (!fields.empty()) {
        const DerTlv value = fields.take("extnValue");
        if (value.tag != octet_string_tag) continue;
        // The standard wraps the nonce once more; some responders do not.
        try {
            const DerTlv inner = read_der_tlv(value.value);
            if (inner.tag == octet_string_tag) return orvan::to_bytes(inner.value);
        } catch (const DerError&) {
        }
        return orvan::to_bytes(value.value);
    }
    return std::nullopt;
}

// Answers nullopt both when there is no nonce and when the list cannot be read, so damage here
// does not make the rest of the response unusable. A broken extension is passed over, but a broken
// list ends the search.
std::optional<Bytes> find_nonce(ByteView response_extensions) {
    try {
        DerFields extensions(DerFields(response_extensions).take("extensions").value);
        while (!extensions.empty()) {
            const DerTlv extension = extensions.take("extension");
            try {
                if (auto nonce = read_nonce(extension.value)) return nonce;
            } catch (const DerError&) {
                // The next one may be sound.
            }
        }
    } catch (const DerError&) {
    }
    return std::nullopt;
}

// Fills one of the two responder members and leaves the other empty; is_responder picks its
// comparison by whether the key hash is empty. The reader is passed by reference so that the
// caller goes on at producedAt.
void read_responder(DerFields& fields, BasicOcspResponse& response) {
    if (fields.next_is(explicit_2_tag)) {
        DerFields key(fields.take("responderID byKeyHash").value);
        response.responder_key_hash =
            orvan::to_bytes(key.take(octet_string_tag, "responderID keyHash OCTET STRING",
                                     "expected OCTET STRING in byKeyHash, got 0x")
                                .value);
    } else if (fields.next_is(explicit_1_tag)) {
        response.responder_name = orvan::to_bytes(fields.take("responderID byName").value);
    } else {
        throw DerError("missing or unknown responderID");
    }
}

void read_response_data(ByteView content, BasicOcspResponse& response) {
    DerFields fields(content);
    // The version is optional and is taken just to step past it; otherwise read_responder would
    // meet its tag and throw.
    if (fields.next_is(explicit_0_tag)) fields.take("version");
    read_responder(fields, response);
    response.produced_at =
        fields.take_time("producedAt", "expected producedAt GeneralizedTime (0x18), got 0x");
    DerFields responses(
        fields.take(sequence_tag, "responses SEQUENCE", "expected responses SEQUENCE, got 0x")
            .value);
    // Elements that are not a SEQUENCE are skipped, but one that is and cannot be read makes the
    // whole parse fail.
    while (!responses.empty()) {
        const DerTlv single = responses.take("SingleResponse");
        if (single.tag != sequence_tag) continue;
        response.responses.push_back(read_single_response(single.value));
    }
    if (fields.next_is(explicit_1_tag)) {
        response.nonce = find_nonce(fields.take("responseExtensions").value);
    }
}

// Certificates are optional, so a missing list or one of another type gives an empty vector.
// Elements are kept whole, with tag and length, because find_responder parses them as complete
// certificates.
std::vector<Bytes> read_certificates(DerFields& fields) {
    std::vector<Bytes> certificates;
    if (!fields.next_is(explicit_0_tag)) return certificates;
    const DerTlv list = DerFields(fields.take("certs [0]").value).take("certs SEQUENCE");
    if (list.tag != sequence_tag) return certificates;
    DerFields elements(list.value);
    while (!elements.empty()) {
        const DerTlv certificate = elements.take("embedded cert");
        if (certificate.tag == sequence_tag)
            certificates.push_back(orvan::to_bytes(certificate.whole));
    }
    return certificates;
}

BasicOcspResponse read_basic_response(ByteView der) {
    DerFields fields(
        DerFields(der)
            .take(sequence_tag, "BasicOCSPResponse", "expected BasicOCSPResponse SEQUENCE, got 0x")
            .value);
    BasicOcspResponse response;
    const DerTlv data =
        fields.take(sequence_tag, "tbsResponseData", "expected tbsResponseData SEQUENCE, got 0x");
    // The signature covers the encoded element with its tag and length, so the received octets are
    // kept instead of being encoded anew.
    response.tbs_der = orvan::to_bytes(data.whole);
    response.signature_algorithm =
        orvan::to_bytes(fields
                            .take(sequence_tag, "signatureAlgorithm",
                                  "expected signatureAlgorithm SEQUENCE, got 0x")
                            .whole);
    const ByteView signature =
        fields.take(bit_string_tag, "signature BIT STRING", "expected signature BIT STRING, got 0x")
            .value;
    // The first octet of a BIT STRING counts the unused bits and is not part of the signature. The
    // check for empty content must come first, or subspan(1) would reach past the end.
    if (signature.empty()) throw DerError("empty signature BIT STRING");
    response.signature = orvan::to_bytes(signature.subspan(1));
    response.certificates = read_certificates(fields);
    read_response_data(data.value, response);
    return response;
}

// The BasicOCSPResponse inside an OCSPResponse.
ByteView find_basic_response(ByteView der) {
    // Content of the OID 1.3.6.1.5.5.7.48.1.1, the basic response type. The function returns a
    // view into the given DER and copies nothing, so the input has to outlive the result.
    constexpr std::array<std::uint8_t, 9> basic_oid{0x2B, 6, 1, 5, 5, 7, 0x30, 1, 1};
    DerFields outer(
        DerFields(der)
            .take(sequence_tag, "OCSPResponse outer", "expected OCSPResponse SEQUENCE, got 0x")
            .value);
    const ByteView status =
        outer.take(enumerated_tag, "responseStatus", "invalid responseStatus").value;
    if (status.empty()) throw DerError("invalid responseStatus");
    // An unsuccessful response normally has no responseBytes. Testing the status first reports the
    // responder's refusal rather than a missing element.
    if (status[0] != 0) {
        throw DerError("OCSP response not successful: " + std::to_string(status[0]));
    }
    if (outer.empty()) throw DerError("OCSP response successful but no responseBytes");
    DerFields wrapper(
        outer.take(explicit_0_tag, "responseBytes", "expected responseBytes [0], got 0x").value);
    DerFields fields(
        wrapper
            .take(sequence_tag, "ResponseBytes SEQUENCE", "expected ResponseBytes SEQUENCE, got 0x")
            .value);
    const ByteView type =
        fields.take(oid_tag, "responseType OID", "expected responseType OID").value;
    if (!std::ranges::equal(type, basic_oid)) {
        throw DerError("responseType is not id-pkix-ocsp-basic");
    }
    return fields.take(octet_string_tag, "response OCTET STRING", "expected response OCTET STRING")
        .value;
}

}  // namespace

BasicOcspResponse parse_ocsp_response(ByteView der) {
    try {
        return read_basic_response(find_basic_response(der));
    } catch (const DerError& error) {
        throw LtvError(LtvError::Kind::Ocsp, error.what());
    }
}

// Reads no further than the status, so a success here says nothing about the content behind it.
// post_ocsp_request relies on the exception to let the next responder be asked.
void check_ocsp_response_status(ByteView der) {
    // The position is the status code, so the order matters. Code 4 is not assigned in the
    // standard and holds its place as "unknown"; status 3 gives "tryLater (3)", and 9, beyond the
    // end, gives "unknown (9)".
    constexpr std::array names{"successful", "malformedRequest", "internalError", "tryLater",
                               "unknown",    "sigRequired",      "unauthorized"};
    // fail always throws, so the code after the check for an empty status can read status[0].
    const auto fail = [](const std::string& text) { throw LtvError(LtvError::Kind::Ocsp, text); };
    try {
        const std::string context = "OCSP response parse error";
        DerFields outer(DerFields(der)
                            .take(sequence_tag, context, "OCSP response: expected SEQUENCE, got 0x")
                            .value);
        const ByteView status =
            outer.take(enumerated_tag, context, "OCSP response: expected ENUMERATED status, got 0x")
                .value;
        if (status.empty()) fail("OCSP response: empty status");
        const std::size_t code = status[0];
        if (code == 0) return;
        const std::string name = code < names.size() ? names[code] : "unknown";
        fail("OCSP response status: " + name + " (" + std::to_string(code) + ")");
    } catch (const DerError& error) {
        fail(error.what());
    }
}

}  // namespace morvel
