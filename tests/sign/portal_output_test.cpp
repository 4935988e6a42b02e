/*
 * Checks that a signature for a portal is bound to the preflight made before it. The fixture
 * describes one signer, document and placement twice, for the request and for the preflight, and
 * keeps the operation that the preflight prepared. sign() hands both to the signing code. One test
 * finds the prepared evidence unchanged in the output file, the other alters the operation in one
 * place at a time and expects the matching refusal.
 */
#include <gtest/gtest.h>

#include <algorithm>

#include "base/app_error.h"
#include "morvel/inspect/signature_inventory.h"
#include "morvel/signer/software_signer.h"
#include "portal_signing/preflight.h"
#include "sign/sign_pdf.h"
#include "support/pdf_builder.h"
#include "support/portal_services.h"
#include "trust/trust_list_cache.h"

namespace orvan::sign {
namespace {

using portal_signing::PreparedSigningOperation;

// What a signature for a portal must have in common with its preflight is read out of the file.
class PortalOutput : public testing::Test {
  protected:
    PortalOutput() {
        request.profile = portal_signing::SigningProfile::Euprava;
        request.visible = true;
        request.rect = {1, {0.1F, 0.1F, 0.4F, 0.1F}};
        request.timestamp = true;
        request.tsa_url = services.timestamps.url();

        // Facts and question have to agree with the request above, because the output is later
        // compared with what was prepared from them.
        portal_signing::PreflightFacts facts;
        facts.document = document;
        facts.page_count = 2;
        facts.character_count = 1;
        facts.certificate_chain = {signer.certificate_der()};
        facts.is_hardware_key = true;
        portal_signing::PreflightRequest question;
        question.profile = request.profile;
        question.rect = request.rect;
        question.timestamp = true;
        question.tsa_url = request.tsa_url;
        HttpClient network;
        trust::TrustListCache lists;
        // The trust list is obtained first, since the preflight judges the signer's certificate by
        // it.
        auto preflight = run_portal_preflight(
            question, facts, lists.ensure_verified(folder.path(), morvel::current_time(), network));
        // Throws if the preflight prepared nothing, so no test goes on with an empty operation.
        prepared = std::move(preflight.prepared.value());
    }

    SigningOutcome sign(const PreparedSigningOperation& operation) {
        return sign_pdf_bytes(request, signer, document, &operation);
    }

    TempFolder folder;
    // Comes before signer, whose initializer reads a file from this authority's folder.
    test::PortalServices services;
    morvel::SoftwareSigner signer = morvel::load_pkcs12_signer(
        read_file(services.authority.folder() / "signer.both"), morvel::SecretText());
    SharedBytes document = share(text_pdf({"One", "Two"}));
    SignRequest request;
    PreparedSigningOperation prepared;
};

TEST_F(PortalOutput, BringsThePreparedEvidenceUnchanged) {
    // Counted after the fixture's preflight, so that only requests made while signing would show.
    const int requests = services.authority.request_count();
    const SigningOutcome outcome = sign(prepared);
    // The evidence is taken from the prepared operation; the authority is not asked a second time.
    EXPECT_EQ(services.authority.request_count(), requests);
    EXPECT_EQ(outcome.timestamp_qualified, true);
    const auto dss = morvel::inspect_signatures(outcome.file).dss.value();
    // Compares the whole path including its order, signer's entry by entry.
    EXPECT_EQ(dss.vri.at(0).certs, prepared.evidence->certificate_path);
    EXPECT_EQ(dss.vri.at(0).ocsps, prepared.evidence->dss.ocsp_responses);
    EXPECT_EQ(dss.ocsps.size(), 1U);
}

TEST_F(PortalOutput, IsRefusedWhenItIsNotWhatWasPrepared) {
    // Sends every request on to the time-stamp server that works. A client that followed it would
    // get a good stamp, so the refusal shows that the redirect is not followed.
    const HttpServer redirect([&](const ServedRequest&) {
        return ServedReply{.status = 307, .headers = {"Location: " + services.timestamps.url()}};
    });
    const std::string untrusted = "The output signer failed bound trust validation: ";
    // Each change touches one part of the operation and is paired with the start of the expected
    // message. The shift of the rectangle is a mere thousandth of the page's width, and the
    // reversed path holds the same certificates in the wrong order.
    const struct {
        std::string failure;
        std::function<void(PreparedSigningOperation&)> change;
    } cases[] = {
        {"Portal LTV embedding failed: prepared DSS has no validated revocation evidence",
         [](auto& operation) { operation.evidence->dss.ocsp_responses.clear(); }},
        {"The output signature widget does not match its prepared placement.",
         [](auto& operation) { operation.intent.rect->area.x += 0.001F; }},
        {untrusted + "output signer does not match the preflight certificate",
         [](auto& operation) { operation.intent.certificate_digest = {1}; }},
        {untrusted + "prepared certificate path is not bound to the output signer",
         [](auto& operation) { std::ranges::reverse(operation.evidence->certificate_path); }},
        {"[preflight-recheck] " + untrusted +
             "prepared revocation evidence expired before output validation",
         [](auto& operation) { operation.evidence->valid_until = morvel::current_time(); }},
        {"[preflight-recheck] " + untrusted +
             "bound Serbian trust snapshot has no granted CA/QC service",
         [](auto& operation) {
             // A snapshot without any entries, so no service in it can vouch for the signer's
             // issuer.
             operation.trust_list = std::make_shared<trust::TrustListSnapshot>();
         }},
        // Only the very server that was checked is asked.
        {"Signing failed: ",
         [&](auto& operation) { operation.evidence->timestamp_server->url = redirect.url(); }},
    };
    for (const auto& [failure, change] : cases) {
        // Every case begins again from the prepared operation, so that the changes do not add up.
        PreparedSigningOperation changed = prepared;
        change(changed);
        try {
            sign(changed);
            ADD_FAILURE() << failure;
        } catch (const AppError& error) {
            // Only the beginning is compared, as the rest may give details; the full message is
            // shown on a mismatch.
            EXPECT_TRUE(std::string(error.what()).starts_with(failure)) << error.what();
        }
    }
}

}  // namespace
}  // namespace orvan::sign
