/*
 * Checks what is gathered so that a signature can still be verified long after signing:
 * certificates, and a revocation response or else a revocation list. Tests switch the services of
 * a test authority between working and failing, run build() and look at the collected data and at
 * what the verdict calls missing or revoked. The data stays in the fixture between calls, so a
 * test that needs a fresh start empties it first.
 */
#include "morvel/ltv/long_term_data.h"

#include <gtest/gtest.h>

#include "test_authority.h"

namespace morvel {
namespace {

using Service = TestAuthority::Service;

// "revocation of signer"
std::vector<std::string> words(const std::vector<MissingData>& missing) {
    std::vector<std::string> all;
    for (const auto& [kind, certificate] : missing) {
        all.push_back((kind == MissingData::Kind::Issuer ? "issuer of " : "revocation of ") +
                      certificate.common_name().value());
    }
    return all;
}

using Words = std::vector<std::string>;

class LongTermData : public testing::Test {
  protected:
    LongTermVerdict build() { return build_dss_data(data, subjects, {}); }

    TestAuthority authority;
    // The authority has to be declared before this, as members are initialised in order and this
    // one asks it for a certificate.
    LongTermSubjects subjects{{authority.certificate("signer")}, {}, current_time()};
    DssData data;
};

TEST_F(LongTermData, TakesAResponseOrElseTheList) {
    EXPECT_TRUE(build().missing.empty());
    EXPECT_EQ(data.certificates, (std::vector<Bytes>{authority.certificate("signer").der(),
                                                     authority.certificate("ca").der()}));
    EXPECT_EQ(data.ocsp_responses.size(), 1U);
    EXPECT_TRUE(data.crls.empty());
    const int requests = authority.request_count();
    EXPECT_TRUE(build().missing.empty());
    EXPECT_EQ(authority.request_count(), requests);  // all is there

    authority.ocsp = Service::Fails;
    // Otherwise the response from the first part would still do, and no list would be needed.
    data = {};
    EXPECT_TRUE(build().missing.empty());
    EXPECT_EQ(data.crls.size(), 1U);
}

TEST_F(LongTermData, TellsWhatIsMissing) {
    authority.ocsp = authority.crl = Service::Fails;
    EXPECT_EQ(words(build().missing), Words{"revocation of signer"});
    // Without the issuer just that gap is reported, no longer the revocation as well.
    authority.issuer = Service::Fails;
    data = {};
    EXPECT_EQ(words(build().missing), Words{"issuer of signer"});
    EXPECT_EQ(data.certificates.size(), 1U);

    // Nobody speaks for those who speak for themselves, and anchors need nobody to.
    subjects.certificates = {authority.certificate("ca")};
    EXPECT_EQ(words(build().missing), Words{"issuer of Authority"});
    subjects.anchors = subjects.certificates;
    EXPECT_TRUE(build().missing.empty());
}

// An answer from before does not tell what happened until the signature.
TEST_F(LongTermData, AsksForAnAnswerThatWasCurrent) {
    EXPECT_TRUE(build().missing.empty());
    // The data stays as it is and the time moves on. build() could ask for a newer answer, so the
    // check without fetching is used.
    subjects.time += std::chrono::days(30);
    EXPECT_EQ(words(check_long_term_data(data, subjects).missing), Words{"revocation of signer"});
}

// The list of its issuer says what is missing about it, though it names no list itself.
TEST_F(LongTermData, AResponderNeedsProofToo) {
    authority.run(
        "printf 'extendedKeyUsage=OCSPSigning' > plain.txt && openssl x509 -req -in responder.csr "
        "-CA ca.pem -CAkey ca.key -set_serial 4097 -days 365 -extfile plain.txt -out "
        "responder.pem");
    authority.crl = Service::Fails;
    EXPECT_EQ(words(build().missing), Words{"revocation of responder"});
    authority.crl = Service::Works;
    EXPECT_TRUE(build().missing.empty());
    EXPECT_EQ(data.ocsp_responses.size(), 1U);
    EXPECT_EQ(data.crls.size(), 1U);
}

TEST_F(LongTermData, TellsWhoIsRevoked) {
    authority.revoke("260301090000Z");
    // A revocation has to be noticed by either road, the response or the list.
    for (const Service ocsp : {Service::Works, Service::Fails}) {
        authority.ocsp = ocsp;
        data = {};
        EXPECT_EQ(build().revoked, subjects.certificates);
    }
}

}  // namespace
}  // namespace morvel
