/*
 * Reads the TSTInfo statement out of a time-stamp token into owned values. The fields are taken in
 * their fixed order, each take moving the view on to the next field, so the calls must not be
 * rearranged. An unreadable policy or time leaves its field empty, whereas a broken imprint or a
 * missing required field ends the parse with an exception.
 */
#include "tst_info.h"

#include "../core/der_fields.h"
#include "../core/der_tags.h"
#include "../verify/received_cms.h"

namespace morvel {

namespace {

std::optional<std::string> read_policy(ByteView content) {
    try {
        return read_oid(content);
    } catch (const DerError&) {
        return std::nullopt;
    }
}

std::optional<UtcTime> read_gen_time(ByteView content) {
    try {
        return parse_generalized_time(content);
    } catch (const DerError&) {
        return std::nullopt;
    }
}

void read_message_imprint(ByteView fields, TstInfo& info) {
    ByteView identifier =
        take_element(fields, "messageImprint: failed to parse hashAlgorithm").value;
    const ByteView oid =
        take_element(identifier, "messageImprint: failed to parse algorithm OID").value;
    std::string name;
    try {
        name = read_oid(oid);
    } catch (const DerError& error) {
        throw DerError(std::string("messageImprint: invalid algorithm OID: ") + error.what());
    }
    const auto algorithm = digest_algorithm_from_oid(name);
    // Thrown outside the try block above, so it keeps its own type and callers can tell an
    // unaccepted hash from malformed DER.
    if (!algorithm) throw UnsupportedImprintHash("unsupported hash algorithm OID: " + name);
    info.hash_algorithm = *algorithm;
    const ByteView hash =
        take_element(fields, "messageImprint: failed to parse hashedMessage").value;
    info.hashed_message.assign(hash.begin(), hash.end());
}

// The nonce is the only INTEGER among the optional fields.
std::optional<std::uint64_t> nonce_among(ByteView fields) {
    std::optional<std::uint64_t> nonce;
    try {
        while (!fields.empty()) {
            const DerTlv element = read_der_tlv(fields);
            fields = element.rest;
            if (element.tag != integer_tag) continue;
            nonce = 0;
            // Octets shifted beyond 64 bits drop out. A 64-bit nonce with its top bit set is
            // encoded in nine octets, the first being 00 to keep it positive, and still comes back
            // unchanged.
            for (const std::uint8_t octet : element.value)
                nonce = *nonce << 8 | octet;
        }
    } catch (const DerError&) {
        // What cannot be read ends the list.
    }
    return nonce;
}

}  // namespace

TstInfo parse_tst_info(ByteView encoded) {
    const DerTlv statement = take_element(encoded, "TSTInfo: failed to parse SEQUENCE");
    if (statement.tag != sequence_tag) throw DerError("TSTInfo: expected SEQUENCE");
    ByteView fields = statement.value;
    TstInfo info;
    // The version is read just to step over it; its value is not checked.
    take_element(fields, "TSTInfo: failed to parse version");
    info.policy = read_policy(take_element(fields, "TSTInfo: failed to parse policy").value);
    read_message_imprint(take_element(fields, "TSTInfo: failed to parse messageImprint").value,
                         info);
    const ByteView serial = take_element(fields, "TSTInfo: failed to parse serialNumber").value;
    info.serial_number.assign(serial.begin(), serial.end());
    info.gen_time = read_gen_time(take_element(fields, "TSTInfo: failed to parse genTime").value);
    // What is left now are the optional fields. The serial number, also an INTEGER, has been taken
    // already and cannot be mistaken for the nonce.
    info.nonce = nonce_among(fields);
    return info;
}

TstInfo extract_tst_info(ByteView token) {
    // The content is a view, while TstInfo holds copies, so the result does not depend on `cms` or
    // on the token. Absent content is parsed as an empty statement.
    const ReceivedCms cms(token, {});
    return parse_tst_info(cms.content().value_or(ByteView()));
}

}  // namespace morvel
