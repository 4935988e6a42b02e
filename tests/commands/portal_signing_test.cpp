/*
 * Runs a portal signature from end to end against local services: a check of the document, the
 * certificate and the request comes first, and the signing command is given the id that this check
 * returned. The fixture owns the folder, the services and the program, and its helpers pass JSON
 * between the two commands. Tests change the request, the trust list or the authority and compare
 * the names of the checks that object. A second fixture starts from a file that already has a
 * signature and a time-stamp, and its requests ask for no further one.
 */
#include <gtest/gtest.h>

#include "base/file.h"
#include "morvel/signer/software_signer.h"
#include "morvel_verify/signed_file.h"
#include "support/command_caller.h"
#include "support/pdf_builder.h"
#include "support/pdf_reading.h"
#include "support/portal_services.h"
#include "support/test_card.h"

namespace orvan::commands {
namespace {

using nlohmann::json;

class PortalSigning : public testing::Test {
  protected:
    // Gives back the id of the new certificate, which the requests send as certificateId.
    std::string add_card() {
        return program.state().certs.add(
            std::make_unique<test::TestCard>(morvel::load_pkcs12_signer(
                read_file(services.authority.folder() / "signer.both"), morvel::SecretText())));
    }

    std::string open(const Bytes& file) {
        write_file(folder / "a.pdf", file);
        return program.open(folder / "a.pdf");
    }

    json request(const std::string& document, const std::string& certificate) {
        // The first number of rect is the index of the page, counted from 0. Tests override single
        // members with update, so a member left alone keeps the good value given here.
        return {{"documentId", document},
                {"certificateId", certificate},
                {"profile", "ceop"},
                {"aprLock", "notApplicable"},
                {"rect", {0, 0.1, 0.1, 0.4, 0.1}},
                {"timestamp", true},
                {"tsaUrl", services.timestamps.url()}};
    }

    json preflight(const json& request) {
        return program.json("preflight_certificate_signing", {{"request", request}});
    }

    // Those that are not passed, as "code: status".
    static std::string objections(const json& answer) {
        // One line for each objection, in the order of the report, so that a test can compare the
        // whole text at once. Empty means that no check objects.
        std::string text;
        for (const json& check : answer["report"]["checks"]) {
            const std::string status = check["status"];
            if (status == "pass" || status == "notApplicable") continue;
            text += check["code"].get<std::string>() + ": " + status + "\n";
        }
        return text;
    }

    // The request is taken by value: the id and the signing members are added to a copy, and the
    // caller's request stays as it was checked.
    std::string sign(json request, const json& preflight) {
        request.update({{"preflightId", preflight["preflightId"]},
                        {"appearance", "visible"},
                        {"pin", "1234"},
                        {"outputPath", folder / "signed.pdf"}});
        return program.text("sign_pdf", {{"request", request}});
    }

    // Members go in reverse order: the program ends before the services whose addresses it was
    // given, and the folder goes last.
    TempFolder folder;
    test::PortalServices services;
    CommandCaller program;
};

TEST_F(PortalSigning, FromPreflightToAQualifiedSignature) {
    const json request = this->request(open(text_pdf({"Contract"})), add_card());
    const json prepared = preflight(request);
    EXPECT_EQ(objections(prepared), "");
    EXPECT_EQ(prepared["report"]["aggregateStatus"], "ready");
    EXPECT_EQ(prepared["report"]["trustList"]["sequenceNumber"], 17);

    const std::string answer = sign(request, prepared);
    ASSERT_FALSE(answer.starts_with("error")) << answer;
    const json outcome = json::parse(answer);
    EXPECT_EQ(outcome["portalOutcome"], "prepared");
    EXPECT_EQ(outcome["padesLevel"], "B-LT");
    EXPECT_EQ(outcome["timestampQualified"], true);
    EXPECT_EQ(outcome["readiness"]["aggregateStatus"], "ready");
    EXPECT_NE(output_of("pdfsig", {"-nocert", folder / "signed.pdf"}).find("Signature is Valid."),
              std::string::npos);

    const std::string opened = program.open(folder / "signed.pdf");
    const auto report = [&] {
        return program.json("validate_signatures", {{"documentId", opened}})["signatures"][0];
    };
    const json qualified = report();
    EXPECT_EQ(qualified["qualifiedStatus"], "qualified") << qualified;
    EXPECT_EQ(qualified["serviceIdentity"], "Certificates");
    EXPECT_EQ(qualified["revocationSource"], "ocsp");
    EXPECT_EQ(qualified["validationTimeBasis"], "trustedTimestamp");

    // A revocation counts from its time on. While nobody can be asked, what the file has kept does.
    services.authority.revoke("350101000000Z");
    EXPECT_EQ(report()["qualifiedStatus"], "qualified");
    // The times are written as year, month, day and time with two digits each: 35 lies after the
    // signing and leaves the signature qualified, 20 lies before it and does not.
    services.authority.revoke("200101000000Z");
    EXPECT_EQ(report()["qualifiedMessageKey"], "validation.qualified.message.revoked");
    // With both ways of asking closed, only the answers kept in the file are left. They were taken
    // before the revocations above, so the verdict returns to qualified.
    services.authority.ocsp = services.authority.crl = morvel::TestAuthority::Service::Fails;
    EXPECT_EQ(report()["qualifiedStatus"], "qualified");
}

TEST_F(PortalSigning, EachObstacleIsNamed) {
    const std::string document = open(text_pdf({"Contract", "Second"}));
    const std::string empty = open(text_pdf({""}));
    const std::string card = add_card();
    const auto both = services.authority.folder();
    // The command loads key and certificate from one path, so the two are joined into one file
    // first.
    services.authority.run("cat other.key other.pem > other.both");
    const std::string other =
        program.json("load_certificate", {{"path", both / "other.both"}, {"password", ""}})["id"];
    const struct {
        const char* name;
        json change;
        std::string objections;
    } cases[] = {
        {"nothing to read", {{"documentId", empty}}, "document.text: fail\n"},
        {"a scan, as the person says",
         {{"documentId", empty}, {"digitizedOriginalAttestation", true}},
         ""},
        {"an ordinary certificate from a file",
         {{"certificateId", other}},
         "certificate.qcSemantics: fail\ncertificate.revocation: indeterminate\n"
         "certificate.qscdOperation: fail\n"},
        {"invisible", {{"rect", nullptr}}, "signature.placement: fail\n"},
        {"not on the first page",
         {{"rect", {1, 0.1, 0.1, 0.4, 0.1}}},
         "signature.placement: fail\n"},
        {"elsewhere the page is free",
         {{"rect", {1, 0.1, 0.1, 0.4, 0.1}}, {"profile", "euprava"}},
         ""},
        {"no time-stamp", {{"timestamp", false}}, ""},
        {"a server that makes no time-stamps",
         {{"tsaUrl", "http://127.0.0.1:1/"}},
         "signature.timestampService: fail\n"},
    };
    for (const auto& [name, change, expected] : cases) {
        // Each case starts from the good request and replaces only the members in its change. The
        // id must be null exactly when an objection is expected, since signing takes that id.
        json request = this->request(document, card);
        request.update(change);
        const json answer = preflight(request);
        EXPECT_EQ(objections(answer), expected) << name;
        EXPECT_EQ(answer["preflightId"].is_null(), !expected.empty()) << name;
    }
}

TEST_F(PortalSigning, TheListDecidesWhoIsQualified) {
    // The fragment reaches into the next element, so only a status followed by a start in 2025 is
    // changed. The altered list is signed anew, as the old signature would not fit the new text.
    const std::string granted = "/granted</ServiceStatus>\n<StatusStartingTime>2025";
    const std::string text = services.list_text();
    services.list.list = services.list.sign(
        test::replaced(text, granted, test::replaced(granted, "granted", "withdrawn")));
    const json request = this->request(open(text_pdf({"Contract"})), add_card());
    EXPECT_EQ(objections(preflight(request)), "certificate.tslService: fail\n");
}

// Signed and time-stamped by other programs.
class PortalTimestamps : public PortalSigning {
  protected:
    PortalTimestamps() {
        morvel::SignedFile file(services.folder());
        // The name request means the member here, so the function of the base has to be named in
        // full.
        request = PortalSigning::request(open(*file.sign().timestamp().bytes()), add_card());
        request["timestamp"] = false;
        request["rect"] = {0, 0.1, 0.4, 0.4, 0.1};  // where it covers no text
    }

    std::string verdict() {
        const json answer =
            program.json("validate_signatures", {{"documentId", request["documentId"]}});
        // Index 1 is the time-stamp of the document, which was added after the signature at index
        // 0.
        return answer["signatures"][1]["qualifiedMessageKey"];
    }

    json request;
};

TEST_F(PortalTimestamps, OfAListedServiceAreGood) {
    EXPECT_EQ(verdict(), "validation.qualified.message.documentTimestamp");
    const json prepared = preflight(request);
    EXPECT_EQ(objections(prepared), "");
    EXPECT_FALSE(sign(request, prepared).starts_with("error"));
}

TEST_F(PortalTimestamps, OfOthersMakeAFurtherSignatureVain) {
    services.list.list =
        services.list.sign(test::replaced(services.list_text(), "Svctype/TSA/QTST", "Svctype/TSA"));
    EXPECT_EQ(verdict(), "validation.qualified.message.documentTimestampIndeterminate");
    EXPECT_EQ(objections(preflight(request)), "document.signatures: fail\n");
}

TEST_F(PortalSigning, WithoutTheListNothingIsPromised) {
    ::setenv("ORVANPDF_TRUST_LIST_URL", "", 1);
    // What rests on the list becomes indeterminate and not failed, but that is enough to withhold
    // the id.
    const json answer = preflight(request(open(text_pdf({"Contract"})), add_card()));
    EXPECT_EQ(objections(answer),
              "certificate.tslService: indeterminate\ncertificate.chain: indeterminate\n"
              "certificate.revocation: indeterminate\nsignature.timestampService: indeterminate\n");
    EXPECT_EQ(answer["report"]["aggregateStatus"], "indeterminate");
    EXPECT_EQ(answer["report"]["trustList"], nullptr);
    EXPECT_EQ(answer["preflightId"], nullptr);
}

}  // namespace
}  // namespace orvan::commands
