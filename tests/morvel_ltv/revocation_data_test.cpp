/*
 * Takes one signer certificate through collect_revocation_data under changing conditions: trusted,
 * untrusted, checked before its validity begins, revoked, and with both revocation services
 * failing. One TestAuthority serves all the calls, so the order of the steps matters: once made,
 * the revocation stays on record for the steps after it.
 */
#include "morvel/ltv/revocation_data.h"

#include <gtest/gtest.h>

#include "test_authority.h"

namespace morvel {
namespace {

using Kind = RevocationStatus::Kind;

TEST(CollectRevocationData, ExaminesTheWholeChain) {
    TestAuthority authority;
    const Certificate signer = authority.certificate("signer");
    const TrustStore trusting{{authority.certificate("ca")}, {}};
    const CrlFetcher crl;
    const auto collect = [&](const TrustStore& store, std::optional<UtcTime> time = {}) {
        return collect_revocation_data(signer, {}, store, {}, {}, crl, time);
    };

    const RevocationData good = collect(trusting);
    EXPECT_EQ(good.trust_anchor_subject, "CN=Authority");
    EXPECT_EQ(good.overall.kind, Kind::Valid) << display_text(good.overall);
    EXPECT_EQ(good.entries.at(0).subject, "CN=signer");
    EXPECT_TRUE(good.messages.empty());

    // With an empty store the signer has no issuer, so no anchor is named and the failure appears
    // in the overall status, the messages and the signer's entry.
    const RevocationData untrusted = collect({});
    EXPECT_FALSE(untrusted.trust_anchor_subject);
    EXPECT_EQ(untrusted.overall.message, "certificate chain verification failed");
    EXPECT_TRUE(untrusted.messages.at(0).starts_with("chain verification failed: "));
    EXPECT_EQ(untrusted.entries.at(0).status.message,
              "no issuer available for revocation checking");

    // The authority still lists the signer as good here, so Invalid comes from the date alone.
    const RevocationData too_early = collect(trusting, signer.not_before() - std::chrono::days(1));
    EXPECT_FALSE(too_early.entries.at(0).time_valid);
    EXPECT_EQ(too_early.overall.kind, Kind::Invalid);

    authority.revoke("260301000000Z", "superseded");
    const RevocationData revoked = collect(trusting);
    EXPECT_EQ(revoked.overall.kind, Kind::Revoked);
    EXPECT_EQ(revoked.messages.at(0),
              "cert[0] (CN=signer): REVOKED (via OCSP, reason=superseded, time=2026-03-01 00:00:00 "
              "UTC)");

    authority.ocsp = TestAuthority::Service::Fails;
    authority.crl = TestAuthority::Service::Fails;
    // A new CrlFetcher, because a list that crl kept from the earlier calls could still answer
    // while the service fails.
    const RevocationData unknown =
        collect_revocation_data(signer, {}, trusting, {}, {}, CrlFetcher(), {});
    EXPECT_EQ(unknown.overall.message, "revocation status unknown for CN=signer");
}

}  // namespace
}  // namespace morvel
