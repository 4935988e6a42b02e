#include "tst_info.h"

#include "../core/der_fields.h"
#include "../core/der_tags.h"

namespace morvel {

namespace {

void require_tag(const DerTlv& element, std::uint8_t tag, const std::string& expectation) {
    if (element.tag == tag) return;
    throw DerError(expectation + ", got 0x" + orvan::hex_lower(ByteView(&element.tag, 1)));
}

ByteView take_sequence(ByteView& rest, const char* context, const char* name) {
    const DerTlv element = take_element(rest, context);
    if (element.tag != sequence_tag) throw DerError(std::string(name) + ": expected SEQUENCE");
    return element.value;
}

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
    ByteView fields = take_sequence(encoded, "TSTInfo: failed to parse SEQUENCE", "TSTInfo");
    TstInfo info;
    take_element(fields, "TSTInfo: failed to parse version");
    info.policy = read_policy(take_element(fields, "TSTInfo: failed to parse policy").value);
    read_message_imprint(take_element(fields, "TSTInfo: failed to parse messageImprint").value,
                         info);
    const ByteView serial = take_element(fields, "TSTInfo: failed to parse serialNumber").value;
    info.serial_number.assign(serial.begin(), serial.end());
    info.gen_time = read_gen_time(take_element(fields, "TSTInfo: failed to parse genTime").value);
    info.nonce = nonce_among(fields);
    return info;
}

TstInfo extract_tst_info(ByteView token) {
    ByteView content_info = take_sequence(token, "failed to parse ContentInfo", "ContentInfo");
    take_element(content_info, "failed to parse contentType");
    const DerTlv content = take_element(content_info, "failed to parse content [0]");
    require_tag(content, explicit_0_tag, "expected [0] EXPLICIT tag 0xA0");

    ByteView inner = content.value;
    ByteView signed_data = take_sequence(inner, "failed to parse SignedData", "SignedData");
    take_element(signed_data, "failed to parse SD version");
    take_element(signed_data, "failed to parse digestAlgorithms");
    ByteView encapsulated = take_element(signed_data, "failed to parse encapContentInfo").value;
    take_element(encapsulated, "failed to parse eContentType");
    const DerTlv explicit_content = take_element(encapsulated, "failed to parse eContent [0]");
    require_tag(explicit_content, explicit_0_tag, "expected eContent [0] tag 0xA0");
    ByteView octets = explicit_content.value;
    const DerTlv statement = take_element(octets, "failed to parse eContent OCTET STRING");
    require_tag(statement, octet_string_tag, "expected OCTET STRING 0x04 for eContent");
    return parse_tst_info(statement.value);
}

}  // namespace morvel
