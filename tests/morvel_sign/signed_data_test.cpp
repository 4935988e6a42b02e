/*
 * Builds detached CMS signatures over a short text and has openssl verify or print them, so the
 * structure is read by a second implementation. The fixture writes data, structure and print into
 * a temporary folder, and the tests search the print for attributes and their order. The
 * signature's algorithm identifier is compared octet by octet without a signer.
 */
#include "morvel/cms/signed_data.h"

#include <gtest/gtest.h>

#include "base/file.h"
#include "morvel/cms/algorithm_identifier.h"
#include "morvel/core/errors.h"
#include "morvel/signer/chain_override_signer.h"
#include "morvel/signer/software_signer.h"
#include "support/key_files.h"
#include "support/temp_folder.h"

namespace morvel {

namespace {

using namespace std::chrono_literals;
using orvan::test::run_in;

// 1 March 2026, 09:00 UTC, which openssl prints with two spaces before the one-digit day.
constexpr UtcTime signing_time = std::chrono::sys_days(2026y / 3 / 1) + 9h;

class SignedData : public testing::Test {
  protected:
    SoftwareSigner make_signer(const std::string& key = "EC -pkeyopt ec_paramgen_curve:P-256") {
        orvan::test::make_key_file(folder_.path(), "signer", key);
        return load_pkcs12_signer(orvan::read_file(folder_ / "signer.p12"), SecretText("secret"));
    }

    // Has openssl check the signature and the chain; answers its description of the structure.
    std::string judge(const CmsOptions& options) {
        std::string text = describe(options);
        run_in(folder_.path(),
               "openssl cms -verify -binary -inform DER -in cms -content data -purpose any "
               "-CAfile authority.pem -out /dev/null");
        return text;
    }

    // Writes the structure and prints it without verifying. The digest must use the signer's own
    // algorithm, as openssl hashes the data again by the algorithm named in the structure. The
    // text itself is not embedded, so verification needs the data file.
    std::string describe(const CmsOptions& options) {
        const ByteView data = orvan::as_bytes("the document");
        orvan::write_file(folder_ / "data", data);
        orvan::write_file(folder_ / "cms",
                          build_cms_signed_data(
                              options, compute_digest(options.signer.digest_algorithm(), data)));
        run_in(folder_.path(), "openssl cms -cmsout -print -noout -inform DER -in cms > print.txt");
        return std::string(orvan::as_text(orvan::read_file(folder_ / "print.txt")));
    }

    orvan::TempFolder folder_;
};

bool mentions(const std::string& text, const std::string& part) {
    return text.find(part) != std::string::npos;
}

TEST_F(SignedData, EveryKeyVerifiesOutside) {
    for (const char* key :
         {"RSA -pkeyopt rsa_keygen_bits:2048", "EC -pkeyopt ec_paramgen_curve:P-256",
          "EC -pkeyopt ec_paramgen_curve:P-384"}) {
        const SoftwareSigner signer = make_signer(key);
        const std::string text = judge({signer});
        EXPECT_TRUE(mentions(text, "id-smime-aa-signingCertificateV2"));
        EXPECT_TRUE(mentions(text, "Test authority"));
        EXPECT_FALSE(mentions(text, "signingTime"));
    }
}

TEST_F(SignedData, ProfilesPlaceTheSigningTime) {
    const SoftwareSigner signer = make_signer();
    // A missing part gives npos, which becomes -1 here and sorts before anything found.
    const auto position = [](const std::string& text, const char* part) {
        return static_cast<std::ptrdiff_t>(text.find(part));
    };
    // The two flags choose where the time goes. The last one puts it among the signed attributes
    // and leaves out signingCertificateV2; the one before puts it among the unsigned attributes;
    // with both false a given time is not written. openssl prints the label unsignedAttrs even
    // when there are none, so it can serve as the dividing mark.
    std::string text = judge({signer, {}, signing_time, false, true});
    EXPECT_TRUE(mentions(text, "UTCTIME:Mar  1 09:00:00 2026 GMT"));
    EXPECT_LT(position(text, "signingTime"), position(text, "unsignedAttrs"));
    EXPECT_FALSE(mentions(text, "signingCertificateV2"));

    text = describe({signer, {}, signing_time, true, false});
    EXPECT_GT(position(text, "signingTime"), position(text, "unsignedAttrs"));

    text = judge({signer, {}, signing_time, false, false});
    EXPECT_FALSE(mentions(text, "signingTime"));

    // UTCTime ends with 2049, so 2050 has to switch to GeneralizedTime.
    text = judge({signer, {}, UtcTime(std::chrono::sys_days(2050y / 1 / 1)), false, true});
    EXPECT_TRUE(mentions(text, "GENERALIZEDTIME:Jan  1 00:00:00 2050 GMT"));
    EXPECT_THROW(
        build_cms_signed_data(
            {signer, {}, UtcTime(std::chrono::sys_days(1969y / 12 / 31)), false, true}, {}),
        CmsError);
}

TEST_F(SignedData, FailedTimestampLeavesAValidSignature) {
    const SoftwareSigner signer = make_signer();
    // Not a real token, but a complete DER element, and that is enough to be embedded. 30 05
    // promises five octets that are missing, and the third provider throws; both must lead to a
    // signature without the attribute.
    const Bytes token = der_sequence({der_integer(7)});
    const std::pair<TimestampProvider, bool> cases[] = {
        {[&](ByteView) { return token; }, true},
        {[](ByteView) {
             return Bytes{0x30, 0x05};
         },
         false},
        {[](ByteView) -> Bytes { throw TspError(TspError::Kind::Request, "down"); }, false},
    };
    for (const auto& [provider, present] : cases) {
        // judge verifies in each case, so a useless answer costs the timestamp but not the
        // signature.
        EXPECT_EQ(mentions(judge({signer, provider}), "id-smime-aa-timeStampToken"), present);
    }
}

TEST_F(SignedData, AlwaysCarriesTheSignersCertificateOnce) {
    const SoftwareSigner signer = make_signer();
    const Bytes& authority = signer.certificate_chain_der()[1];
    // The override names the authority twice and the signer not at all. The structure must still
    // hold two certificates: the signer's own is added and the repeated one dropped.
    judge({ChainOverrideSigner(signer, {authority, authority})});
    run_in(folder_.path(),
           "openssl pkcs7 -print_certs -inform DER -in cms | grep -c ^subject > count && "
           "grep -qx 2 count");
}

// The values that openssl writes for the same choices.
TEST(AlgorithmIdentifier, NamesThePssParameters) {
    // The parameters name SHA-384, then MGF1 with the same hash, then the salt length. The last
    // octet, 30, is 48, the size of a SHA-384 digest.
    EXPECT_EQ(orvan::hex_lower(signature_algorithm_identifier(SignatureAlgorithm::RsaPss,
                                                              DigestAlgorithm::Sha384)),
              "303d06092a864886f70d01010a3030a00d300b0609608648016503040202a11a301806092a864886f70d"
              "010108300b0609608648016503040202a203020130");
    EXPECT_THROW(
        signature_algorithm_identifier(SignatureAlgorithm::RsaPkcs1v15, DigestAlgorithm::Sha3_256),
        CmsError);
}

}  // namespace

}  // namespace morvel
