#include <gtest/gtest.h>

#include <filesystem>

#include "base/file.h"
#include "morvel/cms/signed_data.h"
#include "morvel/signer/sign_document.h"
#include "morvel/signer/software_signer.h"
#include "pdfobj/full_writer.h"
#include "support/command_caller.h"
#include "support/key_files.h"
#include "support/pdf_builder.h"
#include "support/temp_folder.h"
#include "support/trust_list_server.h"

namespace orvan::commands {
namespace {

using nlohmann::json;

// A cropped page that is shown turned to the right.
Bytes cropped_page() {
    return build_pdf({"<</Type/Catalog/Pages 2 0 R>>", "<</Type/Pages/Kids[3 0 R]/Count 1>>",
                      "<</Type/Page/Parent 2 0 R/MediaBox[0 0 500 500]/CropBox[100 100 300 500]"
                      "/Rotate 90/Resources<<>>>>"});
}

class SignatureCommands : public testing::Test {
  protected:
    static void SetUpTestSuite() { test::make_key_file(keys->path(), "Ana"); }
    static void TearDownTestSuite() { keys.reset(); }

    static Bytes signed_file(const Bytes& file) {
        const auto signer =
            morvel::load_pkcs12_signer(read_file(*keys / "Ana.p12"), morvel::SecretText("secret"));
        morvel::SignerConfig config;
        config.reason = "Сагласан";
        config.appearance = {morvel::AppearanceText{{{"Ana"}}},
                             morvel::RectPlacement{100, 200, 150, 300}};
        return morvel::sign_document(share(file), signer, config);
    }

    std::string open(const Bytes& file) {
        write_file(folder / "a.pdf", file);
        return program.open(folder / "a.pdf");
    }

    static inline std::optional<TempFolder> keys{std::in_place};
    TempFolder folder;
    CommandCaller program;
};

TEST_F(SignatureCommands, ASoundSignatureIsDescribed) {
    const std::string id = open(signed_file(cropped_page()));
    const json report = program.json("validate_signatures", {{"documentId", id}})["signatures"][0];
    EXPECT_EQ(report, program.json("validate_signature",
                                   {{"documentId", id}, {"fieldName", "Signature1"}}));
    EXPECT_EQ(report["signerCommonName"], "Ana");
    EXPECT_EQ(report["reason"], "Сагласан");
    EXPECT_EQ(report["validity"], "valid");
    EXPECT_EQ(report["documentIntact"], true);
    EXPECT_EQ(report["coversWholeDocument"], true);
    EXPECT_EQ(report["padesLevel"], "B-B");
    EXPECT_EQ(report["trustStatus"], "notEvaluated");
    EXPECT_EQ(report["qualifiedMessageKey"], "validation.qualified.message.trustUnavailable");

    const json summary = program.json("load_signature_summaries", {{"documentId", id}})[0];
    EXPECT_EQ(summary["signerCommonName"], "Ana");
    EXPECT_EQ(summary["signerIssuer"], "CN=Test authority,O=Test");
    EXPECT_EQ(summary["subFilter"], "ETSI.CAdES.detached");
}

TEST_F(SignatureCommands, AChangeOfTheSignedBytesIsSeen) {
    Bytes file = signed_file(cropped_page());
    const std::size_t box = as_text(file).find("[0 0 500 500]");
    file[box + 1] = '1';
    const json report =
        program.json("validate_signatures", {{"documentId", open(file)}})["signatures"][0];
    EXPECT_EQ(report["validity"], "invalidDigest");
    EXPECT_EQ(report["documentIntact"], false);
    EXPECT_EQ(report["qualifiedMessageKey"], "validation.qualified.message.invalidCrypto");
    EXPECT_EQ(report["qualifiedStatus"], "notQualified");
}

TEST_F(SignatureCommands, BoxesAreAnsweredWhereThePageShowsThem) {
    const std::string id = open(signed_file(cropped_page()));
    const json widget = program.json("list_signature_widgets", {{"documentId", id}})[0];
    EXPECT_EQ(widget["fieldName"], "Signature1");
    EXPECT_EQ(widget["rect"],
              (json{{"page", 0}, {"x", 0.25}, {"y", 0.0}, {"width", 0.25}, {"height", 0.25}}));
}

// Signed by a program that can do so with a protected file.
Bytes protected_signed_file(const morvel::Signer& signer) {
    const std::string number(10, '1');
    const Bytes clear = build_pdf(
        {"<</Type/Catalog/Pages 2 0 R/AcroForm<</Fields[4 0 R]/SigFlags 3>>>>",
         "<</Type/Pages/Kids[3 0 R]/Count 1>>",
         "<</Type/Page/Parent 2 0 R/MediaBox[0 0 200 100]/Annots[4 0 R]>>",
         "<</Type/Annot/Subtype/Widget/FT/Sig/T(Approval)/Rect[0 0 50 25]/P 3 0 R/V 5 0 R>>",
         "<</Type/Sig/Filter/Adobe.PPKLite/SubFilter/ETSI.CAdES.detached/Reason(Agreed)"
         "/ByteRange[0 " +
             number + " " + number + " " + number + "]/Contents<" + std::string(8000, 'A') +
             ">>>"});
    const auto protection = pdfobj::Protection::create("user", "owner", {});
    const Bytes written =
        pdfobj::write_document(pdfobj::Document::open(share(clear)), {.protection = &protection});
    std::string file(as_text(written));
    const std::size_t gap = file.find("<AAAA"), gap_end = file.find('>', gap) + 1;
    std::string range = std::to_string(gap) + " " + std::to_string(gap_end) + " " +
                        std::to_string(file.size() - gap_end);
    range.resize(32, ' ');
    file.replace(file.find(number), range.size(), range);
    const Bytes value = morvel::build_cms_signed_data(
        {signer},
        morvel::compute_digest(signer.digest_algorithm(),
                               {as_bytes(file).first(gap), as_bytes(file).subspan(gap_end)}));
    std::string digits = hex_upper(value);
    digits.resize(8000, '0');
    file.replace(gap + 1, digits.size(), digits);
    return to_bytes(file);
}

TEST_F(SignatureCommands, AProtectedFileIsCheckedWithWhatOpenedIt) {
    const auto signer =
        morvel::load_pkcs12_signer(read_file(*keys / "Ana.p12"), morvel::SecretText("secret"));
    write_file(folder / "a.pdf", protected_signed_file(signer));
    const json document =
        program.json("open_pdf", {{"path", folder / "a.pdf"}, {"opId", "1"}, {"password", "user"}});
    const json report =
        program.json("validate_signatures", {{"documentId", document["id"]}})["signatures"][0];
    EXPECT_EQ(report["fieldName"], "Approval");
    EXPECT_EQ(report["reason"], "Agreed");
    EXPECT_EQ(report["validity"], "valid");
    EXPECT_EQ(report["documentIntact"], true);
}

TEST_F(SignatureCommands, AFileThatHasGoneIsStillChecked) {
    const std::string id = open(signed_file(cropped_page()));
    std::filesystem::remove(folder / "a.pdf");
    const json report = program.json("validate_signatures", {{"documentId", id}})["signatures"][0];
    EXPECT_EQ(report["validity"], "valid");
}

TEST_F(SignatureCommands, DocumentsWithoutSignatures) {
    const std::string id = open(cropped_page());
    EXPECT_EQ(program.text("load_signature_summaries", {{"documentId", id}}), "[]");
    EXPECT_EQ(program.text("list_signature_widgets", {{"documentId", id}}), "[]");
    EXPECT_EQ(program.text("validate_signatures", {{"documentId", id}}),
              "error: Could not verify signatures: Verification error: no signatures found in PDF");
    EXPECT_EQ(program.text("validate_signature", {{"documentId", id}, {"fieldName", "A"}}),
              "error: Could not verify signature: Verification error: no signatures found in PDF");
}

TEST_F(SignatureCommands, TheTrustListIsRefreshed) {
    EXPECT_EQ(program.text("refresh_serbian_trust_list"),
              "error: Serbian trust list unavailable: no address is set for it.");
    test::TrustListServer server(folder.path());
    server.list = server.sign(test::replaced(test::trust_list_text, "2026-07-01", "9999-01-01"));
    const json answer = program.json("refresh_serbian_trust_list");
    EXPECT_EQ(answer["sequenceNumber"], 17);
    EXPECT_EQ(answer["issueTime"], "2026-01-01T00:00:00Z");
    EXPECT_EQ(answer["nextUpdate"], "9999-01-01T00:00:00Z");
    EXPECT_EQ(answer["sha256"], portal_signing::document_revision(as_bytes(server.list)));
    EXPECT_EQ(program.json("refresh_serbian_trust_list"), answer);
    EXPECT_EQ(server.request_count(), 2);
}

}  // namespace
}  // namespace orvan::commands
