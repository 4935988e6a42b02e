/*
 * Checks verify_cms_signature against signatures that were altered after signing, in parts that
 * the signature value itself does not cover. One signature comes from openssl and one from the
 * library's own signer; each is first verified untouched, then changed in place by replace() and
 * verified again. All tests share the same signed bytes, cut into two spans as a ByteRange would
 * do. Input that is no signed data at all has to end in a VerifyError.
 */
#include "morvel/verify/cms_signature.h"

#include <gtest/gtest.h>

#include <algorithm>

#include "base/file.h"
#include "morvel/cms/signed_data.h"
#include "morvel/core/errors.h"
#include "morvel/signer/software_signer.h"
#include "support/key_files.h"
#include "support/temp_folder.h"

namespace morvel {
namespace {

const Bytes data = orvan::to_bytes("the signed bytes");
// Taken from `data`, which therefore has to be defined first.
const SignedSpans spans{ByteView(data).first(5), ByteView(data).subspan(5)};

// Replaces the occurrence of `from` with that number, counted from 0.
void replace(Bytes& bytes, ByteView from, ByteView to, int number = 0) {
    // An exchange of equal length leaves the DER lengths around it valid, so the verifier meets a
    // well-formed structure with other content. A failed ASSERT leaves only this helper, not the
    // calling test.
    ASSERT_EQ(from.size(), to.size());
    auto found = std::ranges::search(bytes, from).begin();
    for (; number > 0; --number) {
        found = std::search(found + 1, bytes.end(), from.begin(), from.end());
    }
    ASSERT_NE(found, bytes.end());
    std::ranges::copy(to, found);
}

// Both certificates have the same key, issuer and serial number: the signature itself fits both.
TEST(CmsSignature, NoticesAnExchangedCertificate) {
    const orvan::TempFolder folder;
    orvan::write_file(folder / "data", data);
    // The loop has to take alice first, because the second certificate is given alice.pub. Names
    // of five letters and the common serial number 7 keep both certificates equally long, as
    // replace() demands. The -cades option adds the signed attribute with the hash of the signer's
    // certificate, the only thing here that tells the two apart.
    orvan::test::run_in(folder.path(), R"(
set -e
openssl req -x509 -newkey rsa:2048 -nodes -keyout ca.key -out ca.pem -subj /CN=CA
for name in alice mafia; do
    openssl req -newkey rsa:2048 -nodes -keyout $name.key -subj /CN=$name -out $name.csr
    openssl x509 -req -in $name.csr -CA ca.pem -CAkey ca.key -set_serial 7 -days 9 \
        $(test $name = mafia && echo -force_pubkey alice.pub) -out $name.pem
    openssl x509 -in $name.pem -outform DER -out $name.der
    openssl pkey -in $name.key -pubout -out $name.pub
done
openssl cms -sign -binary -cades -in data -signer alice.pem -inkey alice.key -outform DER -out value
)");
    Bytes value = orvan::read_file(folder / "value");
    EXPECT_EQ(verify_cms_signature(value, spans).certificate_binding, Answer::Yes);

    replace(value, orvan::read_file(folder / "alice.der"), orvan::read_file(folder / "mafia.der"));
    const CmsCheckResult result = verify_cms_signature(value, spans);
    // The signed attributes are untouched and the key is the same, so signature and digest still
    // hold; only the certificate hash differs.
    EXPECT_TRUE(result.signature_verified);
    EXPECT_TRUE(result.message_digest_matches);
    EXPECT_EQ(result.certificate_binding, Answer::No);
    EXPECT_EQ(result.findings.at(0),
              "signingCertificateV2 cert hash does NOT match signer certificate — possible "
              "certificate substitution");
}

TEST(CmsSignature, NoticesAnExchangedAlgorithm) {
    const orvan::TempFolder folder;
    orvan::test::make_key_file(folder.path(), "signer");
    const SoftwareSigner signer = load_pkcs12_signer(orvan::read_file(folder / "signer.p12"),
                                                     SecretText(std::string_view("secret")));
    Bytes value =
        build_cms_signed_data({.signer = signer}, compute_digest(DigestAlgorithm::Sha256, data));
    const CmsCheckResult sound = verify_cms_signature(value, spans);
    EXPECT_TRUE(sound.signature_verified && sound.algorithm_protection_ok);
    EXPECT_TRUE(sound.findings.empty());

    // The first is in the list of all digests, the second the signer's.
    replace(value, der_oid(oid(DigestAlgorithm::Sha256)), der_oid(oid(DigestAlgorithm::Sha384)), 1);
    // The protected copy of the algorithm in the signed attributes still names SHA-256 (ending in
    // 2.1), while the signer's field now names SHA-384 (ending in 2.2).
    const CmsCheckResult result = verify_cms_signature(value, spans);
    EXPECT_FALSE(result.algorithm_protection_ok);
    EXPECT_EQ(result.findings.at(1),
              "CMS-AP digest algorithm mismatch: attribute has 2.16.840.1.101.3.4.2.1, SignerInfo "
              "has 2.16.840.1.101.3.4.2.2");
}

TEST(CmsSignature, RefusesWhatCannotBeTakenApart) {
    // Nothing, an empty sequence, nested indefinite lengths without an end, and a well-formed
    // container whose type is plain data instead of signed data.
    for (const Bytes& value :
         {Bytes{}, Bytes{0x30, 0x00}, Bytes{0x30, 0x80, 0x30, 0x80},
          der_sequence({der_oid("1.2.840.113549.1.7.1"), der(0xA0, der_octet_string(data))})}) {
        EXPECT_THROW(verify_cms_signature(value, spans), VerifyError);
    }
}

}  // namespace
}  // namespace morvel
