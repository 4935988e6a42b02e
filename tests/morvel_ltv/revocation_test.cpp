/*
 * Checks how check_revocation_with_timeouts combines an OCSP answer with a CRL: which source is
 * reported, when a revocation counts, and what is said when neither source can settle the matter.
 * Each test sets the switches of a shared TestAuthority, changes the options or the fetcher where
 * needed, and then calls check(), which asks about the signer's certificate. Several tests call
 * check() once just to fill the list cache or to leave a response behind, so the calls cannot be
 * reordered.
 */
#include <gtest/gtest.h>

#include "morvel/ltv/revocation_check.h"
#include "test_authority.h"

namespace morvel {
namespace {

using namespace std::chrono_literals;
using Kind = RevocationStatus::Kind;
using Service = TestAuthority::Service;

class Revocation : public testing::Test {
  protected:
    // The suite shares one authority because building it runs OpenSSL for four key pairs and their
    // certificates. What a test changes in it therefore outlives that test.
    static void SetUpTestSuite() { shared_ = std::make_unique<TestAuthority>(); }
    static void TearDownTestSuite() { shared_.reset(); }

    // Puts the shared authority back to a signer on record as good and both services working, so
    // tests do not depend on their order. The options and the fetcher need no reset, as GoogleTest
    // makes a new fixture object for each test.
    void SetUp() override {
        authority().set_good();
        authority().ocsp = authority().crl = Service::Works;
        authority().ocsp_signer = "responder";
        authority().replay_ocsp = false;
    }

    static TestAuthority& authority() { return *shared_; }

    RevocationStatus check(std::optional<UtcTime> validation_time = {}) const {
        return check_revocation_with_timeouts(authority().certificate("signer"),
                                              authority().certificate("ca"), options, {}, crl,
                                              validation_time);
    }

    RevocationOptions options;
    CrlFetcher crl;

  private:
    static inline std::unique_ptr<TestAuthority> shared_;
};

constexpr UtcTime march_first = std::chrono::sys_days(std::chrono::year(2026) / 3 / 1);

TEST_F(Revocation, BothSourcesKnowAGoodCertificate) {
    EXPECT_EQ(check().kind, Kind::Valid);
    EXPECT_EQ(check().source, RevocationSource::Ocsp);
    authority().ocsp = Service::Fails;
    EXPECT_EQ(check().source, RevocationSource::Crl);
    EXPECT_EQ(check().kind, Kind::Valid);
}

TEST_F(Revocation, CountsFromTheTimeOfRevocation) {
    authority().revoke("260301000000Z");
    // One source works at a time, so both must give the same result by themselves. The revocation
    // counts from its very second: at 00:00:00 on 1 March the status is revoked, one second
    // earlier it is still valid.
    for (const RevocationSource source : {RevocationSource::Ocsp, RevocationSource::Crl}) {
        authority().ocsp = source == RevocationSource::Ocsp ? Service::Works : Service::Fails;
        authority().crl = source == RevocationSource::Crl ? Service::Works : Service::Fails;
        const auto revoked =
            RevocationStatus::revoked(source, CrlReason::KeyCompromise, march_first);
        EXPECT_EQ(check(), revoked) << display_text(check());
        EXPECT_EQ(check(march_first), revoked);
        EXPECT_EQ(check(march_first - 1s).kind, Kind::Valid);
    }
}

TEST_F(Revocation, ARevocationInEitherSourceWins) {
    check();  // the list is now cached, and the response on record
    authority().revoke("260301000000Z");
    // The cached list predates the revocation, so here the responder alone knows of it.
    const RevocationStatus by_responder = check();
    EXPECT_EQ(by_responder.source, RevocationSource::Ocsp);
    EXPECT_EQ(by_responder.kind, Kind::Revoked);

    authority().set_good();
    // Leaves a good response on record, to be replayed after the revocation. With the nonce
    // switched off the old response is not refused for a mismatch, and the new cache forces a
    // download of the list that names the signer, so now the list alone knows.
    check();
    authority().revoke("260301000000Z");
    authority().replay_ocsp = true;
    options.ocsp_nonce = false;
    crl.cache = std::make_shared<CrlCache>();
    const RevocationStatus by_list = check();
    EXPECT_EQ(by_list.source, RevocationSource::Crl);
    EXPECT_EQ(by_list.kind, Kind::Revoked);
}

TEST_F(Revocation, SaysWhyNothingIsKnown) {
    authority().crl = Service::Fails;
    authority().forget_signer();
    EXPECT_EQ(display_text(check()),
              "UNKNOWN (OCSP responder reported certificate status as unknown)");

    authority().set_good();
    // The certificate of "other" comes from the same authority but has no extended key usage for
    // OCSP signing, so its signature on the response is not accepted.
    authority().ocsp_signer = "other";
    EXPECT_EQ(check().message,
              "OCSP check failed: OCSP error: OCSP responder certificate lacks id-kp-OCSPSigning "
              "EKU");

    authority().ocsp = Service::Fails;
    EXPECT_TRUE(check().message.ends_with("returned HTTP 404 Not Found")) << check().message;
}

TEST_F(Revocation, RefusesAReplayedResponse) {
    authority().crl = Service::Fails;
    EXPECT_EQ(check().kind, Kind::Valid);
    // The replayed response carries the nonce of the first request, which differs from the one the
    // second check sends.
    authority().replay_ocsp = true;
    EXPECT_EQ(check().message, "OCSP check failed: OCSP error: OCSP response nonce mismatch");
}

TEST_F(Revocation, RefusesAnswersThatHaveExpired) {
    // The authority makes its responses and lists for 7 days, so a clock 8 days ahead is past the
    // nextUpdate of both.
    options.clock = [] { return current_time() + std::chrono::days(8); };
    EXPECT_TRUE(check().message.starts_with(
        "OCSP check failed: OCSP error: OCSP SingleResponse is stale: nextUpdate="))
        << check().message;
    // With the responder failing, only the expired list is left, and it must not count as an
    // answer.
    authority().ocsp = Service::Fails;
    EXPECT_EQ(check().kind, Kind::Unknown);
}

TEST_F(Revocation, KeepsItsTimeLimits) {
    check();  // caches the list
    options.ocsp_timeout = 200ms;
    options.crl_timeout = 300ms;
    authority().ocsp = Service::Hangs;
    EXPECT_EQ(check().source, RevocationSource::Crl);
    EXPECT_EQ(check().kind, Kind::Valid);

    // Without the cached list both sources hang, and the message reports the OCSP limit.
    crl.cache = std::make_shared<CrlCache>();
    authority().crl = Service::Hangs;
    EXPECT_EQ(check().message, "OCSP check timed out after 200ms");

    // The limit for the whole certificate, 100ms, now runs out before the 200ms for OCSP, and the
    // message then names no duration.
    options.per_certificate_timeout = 100ms;
    EXPECT_EQ(check().message, "OCSP check timed out");
}

TEST_F(Revocation, DownloadsAListOnce) {
    authority().ocsp = Service::Fails;
    check();
    const int requests = authority().request_count();
    check();
    EXPECT_EQ(authority().request_count(), requests + 1) << "the responder alone";
    // A lifetime of zero makes the cached list too old at once, so this check asks the responder
    // and downloads the list again: 1 request from the check before plus 2 now gives 3.
    crl.cache_lifetime = 0ms;
    check();
    EXPECT_EQ(authority().request_count(), requests + 3);
}

}  // namespace
}  // namespace morvel
