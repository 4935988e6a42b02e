/*
 * Checks the verification of time-stamp tokens against a real token that openssl issues for a
 * short text. The fixture makes the token and reads the authority's certificate as the only
 * anchor; the tests then change one thing at a time: the stamped data, the anchors or a byte of
 * the token. Signature, imprint and chain are expected to be judged separately, with a finding for
 * each that fails.
 */
#include "morvel/verify/timestamp.h"

#include <gtest/gtest.h>

#include "morvel/core/errors.h"
#include "morvel/ltv/revocation_check.h"
#include "support/temp_folder.h"
#include "support/timestamp_authority.h"

namespace morvel {
namespace {

class Timestamp : public testing::Test {
  protected:
    Timestamp() {
        orvan::write_file(folder_ / "data", data_);
        // -cert asks for the certificate of the stamping server within the token, and -token_out
        // writes the bare token instead of the whole response.
        orvan::test::run_in(folder_.path(),
                            "openssl ts -query -data data -sha512 -cert -out q.tsq && "
                            "openssl ts -reply -config tsa.cnf -queryfile q.tsq -signer tsa.pem "
                            "-inkey tsa.key -chain authority.pem -token_out -out token");
        token_ = orvan::read_file(folder_ / "token");
        anchors_ = Certificate::parse_file(orvan::read_file(folder_ / "authority.pem"));
    }

    TimestampCheckResult verify(ByteView token) const {
        return verify_timestamp_token(token, data_, anchors_, current_time());
    }

    orvan::TempFolder folder_;
    // Declared after folder_, whose path it needs; both are ready before the constructor's body
    // runs openssl there.
    orvan::test::TimestampAuthority authority_{folder_.path()};
    Bytes data_ = orvan::to_bytes("a signature value");
    Bytes token_;
    std::vector<Certificate> anchors_;
};

TEST_F(Timestamp, VerifiesAGenuineToken) {
    const TimestampCheckResult result = verify(token_);
    EXPECT_TRUE(result.fully_verified());
    EXPECT_TRUE(result.findings.empty());
    EXPECT_EQ(result.tsa_subject, "O=Test,CN=tsa");
    EXPECT_LT(current_time() - result.gen_time.value(), std::chrono::minutes(10));
}

TEST_F(Timestamp, TellsWhatDoesNotHold) {
    // Two spans with the same text make the data twice as long, so its digest is not the stamped
    // one. The missing anchors break the chain as well, but the token's own signature still holds.
    const SignedSpans other{data_, data_};
    const TimestampCheckResult result =
        verify_document_timestamp(token_, other, {}, current_time());
    EXPECT_TRUE(result.signature_verified);
    EXPECT_FALSE(result.imprint_verified);
    EXPECT_FALSE(result.chain_verified);
    ASSERT_EQ(result.findings.size(), 2u);
    EXPECT_TRUE(result.findings[0].starts_with(
        "doc timestamp: TSA certificate chain verification failed: untrusted root"));
    EXPECT_TRUE(
        result.findings[1].starts_with("doc timestamp: TSTInfo messageImprint mismatch: expected"));
    EXPECT_THROW(verify(orvan::as_bytes("no token")), VerifyError);
}

// The signature covers only a digest of the statement.
TEST_F(Timestamp, IsNotFooledByAnotherTimeInAGenuineToken) {
    // These two bytes are the DER tag of a GeneralizedTime and its length of 15, so the year's
    // first digit follows them. Three places on is its last digit: 2031 would become 2032.
    const std::size_t time = orvan::as_text(token_).find("\x18\x0F") + 2;
    ASSERT_EQ(token_.at(time), '2');
    ++token_.at(time + 3);
    const TimestampCheckResult result = verify(token_);
    EXPECT_FALSE(result.signature_verified);
    EXPECT_EQ(result.findings.at(0),
              "TSA signature verification failed: the TSTInfo is not the one that was signed");
}

}  // namespace
}  // namespace morvel
