/*
 * Gathers the revocation lists and OCSP responses that travel inside a CMS signature and adds them
 * to the caller's DssData. collect() reads the SignedData's own lists, then the signed and the
 * unsigned attribute, and does the same once more for the signature's time-stamp token. A parsing
 * error ends the walk quietly, and what was added before it stays in the answers.
 */
#include "carried_revocation.h"

#include "../core/der_fields.h"
#include "../core/errors.h"
#include "received_cms.h"

namespace morvel {

namespace {

// Signed: what one large maker of PDF programs has defined.
constexpr std::string_view revocation_archival = "1.2.840.113583.1.1.8";
// Unsigned (ETSI TS 101 733)
constexpr std::string_view revocation_values = "1.2.840.113549.1.9.16.2.24";
constexpr std::string_view signature_timestamp = "1.2.840.113549.1.9.16.2.14";

void add_lists(ByteView elements, DssData& answers) {
    for (DerFields lists(elements); !lists.empty();) {
        const DerTlv list = lists.take("revocation list");
        // A CRL is a SEQUENCE; CMS marks other kinds of revocation information with a context tag,
        // and these are passed over.
        if (list.tag == 0x30) add_dss_crl(answers, Bytes(list.whole.begin(), list.whole.end()));
    }
}

// The second form leaves out what every successful response begins with.
Bytes complete_response(ByteView basic) {
    // An ENUMERATED 0 is the status "successful". The [0] after it holds the type of a basic
    // response and, in an OCTET STRING, the response itself.
    const std::uint8_t successful[] = {0x0A, 1, 0};
    return der_sequence({successful, der(0xA0, der_sequence({der_oid("1.3.6.1.5.5.7.48.1.1"),
                                                             der_octet_string(basic)}))});
}

// Both attributes have the same form: lists in [0], responses in [1].
void add_values(ByteView attribute, bool has_basic_responses, DssData& answers) {
    for (DerFields groups(read_der_tlv(attribute).value); !groups.empty();) {
        const DerTlv group = groups.take("revocation values");
        if (group.tag == 0xA0) add_lists(read_der_tlv(group.value).value, answers);
        if (group.tag != 0xA1) continue;
        for (DerFields responses(read_der_tlv(group.value).value); !responses.empty();) {
            const ByteView response = responses.take("OCSP response").whole;
            add_dss_ocsp_response(answers, has_basic_responses
                                               ? complete_response(response)
                                               : Bytes(response.begin(), response.end()));
        }
    }
}

void collect(ByteView contents, DssData& answers, bool is_timestamp) {
    try {
        const ReceivedCms cms(contents, {});
        const ReceivedSigner& signer = cms.signer();
        add_lists(cms.revocation_lists(), answers);
        if (const auto values = signer.signed_attributes.find(revocation_archival))
            add_values(*values, false, answers);
        if (const auto values = signer.unsigned_attributes.find(revocation_values))
            add_values(*values, true, answers);
        const auto token = signer.unsigned_attributes.find(signature_timestamp);
        // The token is a CMS of its own and a view into this one, which lives until the call
        // returns. The flag limits the descent to one level: a time-stamp inside a time-stamp is
        // not followed.
        if (token && !is_timestamp) collect(*token, answers, true);
    } catch (const DerError&) {
        // What follows the damage cannot be found.
    } catch (const VerifyError&) {
    }
}

}  // namespace

void collect_carried_revocation(ByteView contents, DssData& answers) {
    collect(contents, answers, false);
}

}  // namespace morvel
