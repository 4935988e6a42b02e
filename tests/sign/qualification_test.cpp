/*
 * Checks the verdict on a time-stamped signature as time passes, servers fail and the time-stamp
 * authority is revoked. sign() makes a file that carries its revocation answers, and judge() reads
 * it back, takes those answers out as a source and returns the key suffix of the resulting
 * message. A test can sign once and judge the same file under changed conditions.
 */
#include "sign/qualification.h"

#include <gtest/gtest.h>

#include "morvel/signer/software_signer.h"
#include "sign/sign_pdf.h"
#include "sign/signed_file.h"
#include "support/pdf_builder.h"
#include "support/portal_services.h"
#include "trust/trust_list_cache.h"

namespace orvan::sign {
namespace {

using Service = morvel::TestAuthority::Service;

// A signature with a time-stamp and with what its issuer said about the signer at that time.
class Qualification : public testing::Test {
  protected:
    SignedFile sign() const {
        const auto signer = morvel::load_pkcs12_signer(
            read_file(services.authority.folder() / "signer.both"), morvel::SecretText());
        SignRequest request;
        request.timestamp = true;
        request.tsa_url = services.timestamps.url();
        return {sign_pdf_bytes(request, signer, share(text_pdf({"Contract"})), nullptr).file};
    }

    std::string judge(const SignedFile& file, std::chrono::days later = {}) {
        HttpClient network;
        const auto list = lists.ensure_verified(folder.path(), morvel::current_time(), network);
        ReadSignatures read = read_signatures(file);
        trust::RevocationSources sources;
        // Only the clock of the revocation check is moved ahead; the trust list is still obtained
        // for the present time.
        sources.clock = [later] { return morvel::current_time() + later; };
        // Has to come before the next line, which moves read away.
        sources.kept = carried_revocation(read);
        const auto signatures = check_signatures(file, std::move(read));
        return std::string(
            select_qualification_message(
                qualify_signature(signatures.at(0).verification, list.get(), sources))
                .key_suffix);
    }

    TempFolder folder;
    test::PortalServices services;
    trust::TrustListCache lists;
};

// The certificate is good for a year.
TEST_F(Qualification, OutlivesTheCertificateWithKeptAnswers) {
    const SignedFile file = sign();
    EXPECT_EQ(judge(file), "qualified");
    EXPECT_EQ(judge(file, std::chrono::days(700)), "qualified");
    // The old file is still judged by the answers inside it. A signature made from now on finds
    // none to keep, so its verdict stays open.
    services.authority.ocsp = services.authority.crl = Service::Fails;
    EXPECT_EQ(judge(file), "qualified");
    EXPECT_EQ(judge(sign()), "indeterminate");
}

TEST_F(Qualification, AnAuthorityMayHaveLostItsKey) {
    const SignedFile file = sign();
    const struct {
        // A time, then perhaps a reason. The first case lies before the signing, so its reason
        // does not help. The others lie after it, and there the reason decides: superseded or
        // cessationOfOperation leaves earlier stamps valid, while keyCompromise or no reason at
        // all puts them in doubt.
        const char* revocation;
        std::string verdict;
    } cases[] = {
        {"200101000000Z,superseded", "unprovenTime"},
        {"350101000000Z,superseded", "qualified"},
        {"350101000000Z,cessationOfOperation", "qualified"},
        {"350101000000Z,keyCompromise", "unprovenTime"},
        {"350101000000Z", "unprovenTime"},
    };
    for (const auto& [revocation, verdict] : cases) {
        services.timestamps.revoke(revocation);
        EXPECT_EQ(judge(file), verdict) << revocation;
    }
    // When its certificate has expired, nobody can tell any more.
    services.timestamps.revoke("350101000000Z,superseded");
    // About 109 years ahead. The same revocation still gave "qualified" in the loop above.
    EXPECT_EQ(judge(file, std::chrono::days(40'000)), "unprovenTime");
}

}  // namespace
}  // namespace orvan::sign
