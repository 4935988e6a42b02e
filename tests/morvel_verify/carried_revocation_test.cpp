/*
 * Builds a small CMS signature by hand and checks that collect_carried_revocation gathers the CRLs
 * and OCSP responses kept in it. Numbered dummy elements stand in for the real ones, so the
 * expected lists show which place each came from and in what order.
 */
#include "morvel/verify/carried_revocation.h"

#include <gtest/gtest.h>

namespace morvel {
namespace {

Bytes attribute(std::string_view type, const Bytes& value) {
    return der_sequence({der_oid(type), der(0x31, value)});
}

// Two groups, each with one element.
Bytes values(const Bytes& list, const Bytes& response) {
    return der_sequence({der(0xA0, der_sequence({list})), der(0xA1, der_sequence({response}))});
}

TEST(CarriedRevocation, IsFoundWhereverSignaturesKeepIt) {
    // Number 0 sits where the signer is identified and must not be collected; 1 is in the CRL
    // field of the signed data, 2 and 3 in the signed attributes, 4 and 5 in the unsigned ones.
    const auto element = [](std::uint64_t number) { return der_sequence({der_integer(number)}); };
    const Bytes algorithm = der_sequence({der_oid("1.2.3")});
    const Bytes signer = der_sequence(
        {der_integer(1), element(0), algorithm,
         der(0xA0, attribute("1.2.840.113583.1.1.8", values(element(2), element(3)))), algorithm,
         der_octet_string({}),
         der(0xA1, attribute("1.2.840.113549.1.9.16.2.24", values(element(4), element(5))))});
    const Bytes cms =
        der_sequence({der_oid("1.2.840.113549.1.7.2"),
                      der(0xA0, der_sequence({der_integer(1), der(0x31, algorithm), algorithm,
                                              der(0xA1, element(1)), der(0x31, signer)}))});
    DssData found;
    collect_carried_revocation(cms, found);
    EXPECT_EQ(found.crls, (std::vector{element(1), element(2), element(4)}));
    // The second one was without the frame that says "successful".
    const Bytes framed = der_sequence(
        {der(0x0A, Bytes{0}),
         der(0xA0, der_sequence({der_oid("1.3.6.1.5.5.7.48.1.1"), der_octet_string(element(5))}))});
    EXPECT_EQ(found.ocsp_responses, (std::vector{element(3), framed}));

    // Input cut off after 20 bytes must neither throw nor disturb what an earlier call has put
    // into the same DssData.
    collect_carried_revocation(ByteView(cms).first(20), found);
    EXPECT_EQ(found.crls.size(), 3U);
}

}  // namespace
}  // namespace morvel
