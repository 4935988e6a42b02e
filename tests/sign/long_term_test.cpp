#include <gtest/gtest.h>

#include "base/app_error.h"
#include "morvel/inspect/signature_inventory.h"
#include "morvel/signer/software_signer.h"
#include "morvel_ltv/test_authority.h"
#include "sign/signing_body.h"
#include "support/pdf_builder.h"
#include "support/pdf_reading.h"
#include "support/timestamp_authority.h"

namespace orvan::sign {
namespace {

using Service = morvel::TestAuthority::Service;

// Signs with a key whose file holds no certificate but its own.
class LongTermSigning : public testing::Test {
  protected:
    LongTermSigning() {
        request.document_id = "a";
        request.timestamp = true;
        request.tsa_url = timestamps.url();
    }

    SigningOutcome sign() {
        authority.run("cat signer.key signer.pem > signer.both");
        const auto signer = morvel::load_pkcs12_signer(
            read_file(authority.folder() / "signer.both"), morvel::SecretText());
        return sign_pdf_bytes(request, signer, share(text_pdf({"Contract"})), nullptr);
    }

    // What openssl reads in one piece of the document's store.
    std::string read_piece(const Bytes& piece, const std::string& command) {
        write_file(folder / "piece", piece);
        test::run_in(folder.path(), "openssl " + command + " > text");
        return std::string(as_text(read_file(folder / "text")));
    }

    TempFolder folder;
    morvel::TestAuthority authority;
    test::TimestampAuthority timestamps{folder.path()};
    SignRequest request;
};

TEST_F(LongTermSigning, TheFileBringsWhatOthersNeedToCheckIt) {
    const SigningOutcome outcome = sign();
    EXPECT_TRUE(outcome.timestamped);
    EXPECT_TRUE(outcome.ltv_embedded);
    EXPECT_EQ(outcome.timestamp_qualified, false);

    const morvel::SignatureInventory inventory = morvel::inspect_signatures(outcome.file);
    ASSERT_TRUE(inventory.dss);
    ASSERT_EQ(inventory.dss->certs.size(), 2U);
    const std::string certificate = "x509 -inform DER -in piece -noout -subject";
    EXPECT_EQ(read_piece(inventory.dss->certs[0], certificate), "subject=CN = signer\n");
    EXPECT_EQ(read_piece(inventory.dss->certs[1], certificate), "subject=CN = Authority\n");
    ASSERT_EQ(inventory.dss->ocsps.size(), 1U);
    const std::string response =
        read_piece(inventory.dss->ocsps[0], "ocsp -respin piece -noverify -text");
    EXPECT_NE(response.find("Cert Status: good"), std::string::npos);
    ASSERT_EQ(inventory.dss->vri.size(), 1U);
    EXPECT_EQ(inventory.dss->vri[0].ocsps, inventory.dss->ocsps);

    write_file(folder / "signed.pdf", *outcome.file);
    const std::string verdict = output_of("pdfsig", {"-nocert", folder / "signed.pdf"});
    EXPECT_NE(verdict.find("Signature is Valid."), std::string::npos);
}

TEST_F(LongTermSigning, TheRevocationListStepsInForTheResponder) {
    authority.ocsp = Service::Fails;
    const SigningOutcome outcome = sign();
    EXPECT_TRUE(outcome.ltv_embedded);
    const morvel::SignatureInventory inventory = morvel::inspect_signatures(outcome.file);
    const std::string list =
        read_piece(inventory.dss->crls.at(0), "crl -inform DER -in piece -text");
    EXPECT_NE(list.find("Issuer: CN = Authority"), std::string::npos);
}

TEST_F(LongTermSigning, WithoutItsServersTheSignatureIsMadeAllTheSame) {
    authority.ocsp = authority.crl = authority.issuer = Service::Fails;
    const SigningOutcome outcome = sign();
    EXPECT_TRUE(outcome.timestamped);
    EXPECT_FALSE(outcome.ltv_embedded);
    EXPECT_EQ(morvel::inspect_signatures(outcome.file).dss->certs.size(), 1U);
}

TEST_F(LongTermSigning, ARevokedCertificateDoesNotSign) {
    authority.revoke("260301090000Z");
    for (const Service ocsp : {Service::Works, Service::Fails}) {
        authority.ocsp = ocsp;
        try {
            sign();
            ADD_FAILURE();
        } catch (const AppError& error) {
            EXPECT_NE(std::string(error.what()).find("has been revoked"), std::string::npos);
        }
    }
}

TEST_F(LongTermSigning, ATimestampThatWasAskedForMustCome) {
    const HttpServer liar(
        [](const ServedRequest&) { return ServedReply{.body = to_bytes("yes")}; });
    request.tsa_url = liar.url();
    try {
        sign();
        ADD_FAILURE();
    } catch (const AppError& error) {
        EXPECT_TRUE(std::string(error.what()).starts_with("Signing failed: ")) << error.what();
    }
    EXPECT_EQ(liar.request_count(), 1);
}

// A blank address is none, and only the ministry's certificates have a server of their own.
TEST_F(LongTermSigning, WithoutAServerThereIsNoTimestamp) {
    ::setenv("ORVANPDF_TSA_URL", timestamps.url().c_str(), 1);
    request.tsa_url = " ";
    request.embed_ltv = false;
    EXPECT_FALSE(sign().timestamped);
    ::unsetenv("ORVANPDF_TSA_URL");
}

TEST_F(LongTermSigning, AFinalSignatureClosesTheDocument) {
    request.timestamp = false;
    request.profile = portal_signing::SigningProfile::Apr;
    request.apr_lock = portal_signing::AprLockMode::Final;
    const SigningOutcome outcome = sign();
    EXPECT_TRUE(outcome.field_locked);
    EXPECT_TRUE(outcome.ltv_embedded);

    authority.run("cat other.key other.pem > other.both");
    const auto other = morvel::load_pkcs12_signer(read_file(authority.folder() / "other.both"),
                                                  morvel::SecretText());
    EXPECT_THROW(sign_pdf_bytes(request, other, outcome.file, nullptr), AppError);
}

}  // namespace
}  // namespace orvan::sign
