/*
 * Checks the verdict on whole PDF files, from the signature's value through the signer's
 * certificate to the revisions appended later. Most tests make keys in a fresh folder, let
 * SignedFile sign with openssl, change the file or the trust, and compare status, summary or
 * findings. Whether a signature holds, whether its signer is trusted and whether the file was
 * modified afterwards are separate answers: a signature can be valid and untrusted, or valid and
 * followed by a change.
 */
#include "morvel/verify/verify_document.h"

#include <gtest/gtest.h>

#include "morvel/core/errors.h"
#include "morvel/signer/sign_document.h"
#include "morvel/signer/software_signer.h"
#include "morvel/tsp/tsa_client.h"
#include "morvel_ltv/test_authority.h"
#include "signed_file.h"
#include "support/temp_folder.h"
#include "support/timestamp_authority.h"

namespace morvel {
namespace {

using orvan::stream_object;
using orvan::test::make_key_file;
using Update = PdfHistory::Update;

// Reads the file when called, so the keys and authorities of the folder must be made before.
TrustStore trust(const orvan::TempFolder& folder) {
    return {Certificate::parse_file(orvan::read_file(folder / "authority.pem")), {}};
}

// Uses one store for signers and time stamps alike; null means that none is configured. The
// options keep only the pointer, so the store must outlive the call.
std::vector<SignatureVerification> verify(const SignedFile& file, const TrustStore* store) {
    VerifyOptions options;
    options.signature_store = options.timestamp_store = store;
    return verify_pdf_signatures(options, file.bytes()).signatures;
}

TEST(VerifyDocument, AcceptsSoundSignaturesOfOthers) {
    struct Case {
        const char* key;
        const char* options;
    };
    for (const Case& signer : {
             Case{"RSA -pkeyopt rsa_keygen_bits:2048", "-md sha256 -cades"},
             Case{"RSA -pkeyopt rsa_keygen_bits:2048", "-md sha512 -keyopt rsa_padding_mode:pss"},
             Case{"EC -pkeyopt ec_paramgen_curve:P-384", "-md sha256"},
             Case{"EC -pkeyopt ec_paramgen_curve:P-256", "-md sha384 -keyid"},
             // Indefinite lengths: the value ends in zeros, like the padding behind it.
             Case{"EC -pkeyopt ec_paramgen_curve:P-256", "-md sha256 -stream"},
         }) {
        SCOPED_TRACE(std::string(signer.key) + " " + signer.options);
        const orvan::TempFolder folder;
        make_key_file(folder.path(), "signer", signer.key);
        // A copy of what the chain returns, since the temporary it was called on ends with this
        // statement.
        const SignedFile file = SignedFile(folder.path()).sign("signer", signer.options);
        const TrustStore store = trust(folder);

        const SignatureVerification trusted = verify(file, &store).at(0);
        EXPECT_EQ(trusted.summary, "VALID");
        EXPECT_EQ(trusted.signer_subject, "O=Test,CN=signer");
        EXPECT_TRUE(trusted.covers_whole_file);
        EXPECT_FALSE(trusted.modified_after_signing);
        // The same bytes without a store: the signature still holds, only the trust is missing.
        const SignatureVerification untrusted = verify(file, nullptr).at(0);
        EXPECT_TRUE(untrusted.summary.starts_with(
            "VALID (untrusted): no signature trust store configured"));
        // Others can put another certificate for the same key into most of these.
        EXPECT_FALSE(trusted.is_signer_exchangeable);
        // -cades puts a reference to the signer's certificate under the signature, so that no
        // other can take its place. The trusted result above is never called exchangeable,
        // whatever the options.
        EXPECT_EQ(untrusted.is_signer_exchangeable,
                  !std::string(signer.options).ends_with("-cades"));
    }
}

// Only who has the key can sign a certificate with it.
TEST(VerifyDocument, AHomeMadeCertificateCannotBeExchanged) {
    const orvan::TempFolder folder;
    make_key_file(folder.path(), "signer");
    // Replaces the certificate of the same key by one signed with that key itself. sign then finds
    // it under the usual name.
    orvan::test::run_in(
        folder.path(),
        "openssl req -x509 -key signer.key -subj /CN=Ana -out own.pem && mv own.pem signer.pem");
    // The whole summary is compared here, not just its beginning, so a remark on an exchangeable
    // signer would fail the test although -cades is missing.
    EXPECT_EQ(verify(SignedFile(folder.path()).sign(), nullptr).at(0).summary,
              "VALID (untrusted): no signature trust store configured");
}

TEST(VerifyDocument, FindsAChangeWithinTheSignedBytes) {
    const orvan::TempFolder folder;
    make_key_file(folder.path(), "signer");
    orvan::Bytes file = *SignedFile(folder.path()).sign().bytes();
    // Turns "Pay 100" into "Pay 900". The length stays the same, so the byte range still fits and
    // only the digest can tell.
    file[orvan::as_text(file).find("Pay 100") + 4] = '9';
    const SignatureVerification signature =
        verify_pdf_signatures({}, orvan::share(std::move(file))).signatures.at(0);
    EXPECT_EQ(signature.status, SignatureStatus::Invalid);
    EXPECT_EQ(signature.findings.at(0), "messageDigest does not match data hash");
}

// There is no trusted list to judge the certificate by, but its own dates speak for themselves.
TEST(VerifyDocument, TellsThatTheCertificateHadExpired) {
    const orvan::TempFolder folder;
    make_key_file(folder.path(), "signer");
    orvan::test::make_expired_certificate(folder.path(),
                                          "-in signer.pem -signkey signer.key -out old.pem");
    // Must happen before signing, so that the expired certificate is the one that goes into the
    // signature.
    std::filesystem::rename(folder.path() / "old.pem", folder.path() / "signer.pem");
    const SignatureVerification signature = verify(SignedFile(folder.path()).sign(), nullptr).at(0);
    EXPECT_EQ(signature.status, SignatureStatus::ValidUntrusted);
    EXPECT_TRUE(signature.findings.at(0).starts_with("signer certificate had expired"))
        << signature.summary;
}

// Anybody can add one, with any time, to what others have signed.
TEST(VerifyDocument, AStampByAnUnknownServerTellsNothingOfTheCertificate) {
    const orvan::TempFolder folder;
    make_key_file(folder.path(), "signer");
    const orvan::test::TimestampAuthority authority(folder.path());
    SignatureTimestamp stamp_of_today({.url = authority.url()});
    SignerConfig config;
    config.timestamp_provider = stamp_of_today.provider();
    // The signature claims second 0 of the clock, when the new certificate was not valid yet,
    // while the stamp tells the present time.
    config.stated_time = UtcTime(std::chrono::seconds(0));
    const orvan::Bytes file = sign_document(
        orvan::share(orvan::text_pdf({"page"})),
        load_pkcs12_signer(orvan::read_file(folder / "signer.p12"), SecretText("secret")), config);
    // Without this the test would also pass if no stamp had been made at all.
    stamp_of_today.require_success();
    // An empty store, unlike a null pointer, is configured and trusts no server.
    const TrustStore nobody;
    VerifyOptions options;
    options.timestamp_store = &nobody;
    // The chain is judged at the claimed time. Had the stamp of the unknown server counted, the
    // certificate would have been valid.
    EXPECT_EQ(verify_pdf_signatures(options, orvan::share(file)).signatures.at(0).chain_status.kind,
              ChainStatus::Kind::NotYetValid);
}

// What a signature over SHA-1 proves is open, unless even that digest shows a change.
TEST(VerifyDocument, LeavesSha1Open) {
    const orvan::TempFolder folder;
    make_key_file(folder.path(), "signer");
    // Ends in a space because further options are appended. With -nodetach the digest itself
    // becomes the content inside the value.
    const auto sign =
        "openssl cms -sign -binary -in digest -signer signer.pem -inkey signer.key "
        "-outform DER -out value -nodetach ";
    // The return type is a plain SignedFile, not a reference, so the result outlives the temporary
    // it was built on.
    const auto sign_digest = [&](const std::string& options) {
        return SignedFile(folder.path())
            .add_signature("adbe.pkcs7.sha1",
                           "openssl dgst -sha1 -binary -out digest signed && " + (sign + options));
    };
    // SHA-1 comes in at different places: as the digest of a detached signature, or as the digest
    // that is signed in turn. Signing that one with SHA-256 makes it no stronger, so the answer
    // stays open there too.
    for (const SignedFile& signed_file :
         {SignedFile(folder.path()).sign("signer", "-md sha1"), sign_digest("-md sha1"),
          sign_digest("-md sha256"), sign_digest("-noattr")}) {
        orvan::Bytes file = *signed_file.bytes();
        // Takes the bytes by reference, so that the second call sees the changed digit.
        const auto status = [&] {
            return verify_pdf_signatures({}, orvan::share(file)).signatures.at(0).status;
        };
        EXPECT_EQ(status(), SignatureStatus::Indeterminate);
        file[orvan::as_text(file).find("Pay 100") + 4] = '9';
        EXPECT_EQ(status(), SignatureStatus::Invalid);
    }
}

TEST(VerifyDocument, AllowsHonestLaterRevisions) {
    const orvan::TempFolder folder;
    const orvan::test::TimestampAuthority authority(folder.path());
    make_key_file(folder.path(), "signer");
    make_key_file(folder.path(), "second");
    const TrustStore store = trust(folder);
    SignedFile file = SignedFile(folder.path()).sign().sign("second");
    // Appends validation data between the second signature and the time stamp. The first two
    // signatures do not cover it, and still it must not count as a modification.
    file.update({{{1, "<</Type/Catalog/Pages 2 0 R/AcroForm 6 0 R/DSS 80 0 R>>"},
                  {80, "<</Certs[81 0 R]>>"},
                  {81, stream_object("certificate")}}});
    file.timestamp();

    const std::vector<SignatureVerification> signatures = verify(file, &store);
    ASSERT_EQ(signatures.size(), 3u);
    for (const SignatureVerification& signature : signatures) {
        EXPECT_EQ(signature.summary, "VALID") << signature.field_name;
        // Holds for all three, though the first two are followed by further revisions: these bring
        // nothing but signatures and validation data.
        EXPECT_EQ(signature.covers_latest_revision, Answer::Yes);
        EXPECT_FALSE(signature.modified_after_signing);
    }
    EXPECT_TRUE(signatures[2].timestamp_time);

    // The time of the stamp is given as a time only if its server is trusted. Otherwise it remains
    // as text to display, without weight for the verdict.
    const SignatureVerification untrusted = verify(file, nullptr).at(2);
    EXPECT_EQ(untrusted.status, SignatureStatus::ValidUntrusted);
    EXPECT_FALSE(untrusted.timestamp_time);
    EXPECT_TRUE(untrusted.timestamp_time_text);
}

TEST(VerifyDocument, FindsTamperingAfterSigning) {
    const std::string other_text = stream_object("BT /F1 24 Tf 72 700 Td (Pay 900) Tj ET");
    struct Case {
        const char* name;
        Update update;
    };
    const orvan::TempFolder folder;
    make_key_file(folder.path(), "signer");
    const SignedFile signed_file = SignedFile(folder.path()).sign();
    // Each case changes what the page shows in another way: by a new content stream, by taking it
    // away, by a second catalog whose number 40 is given as the new root, or by listing the
    // content among the certificates of the validation data. The new catalog keeps form 6, through
    // which the signatures are still found.
    for (const Case& attack : {
             Case{"replaced content", {{{4, other_text}}}},
             Case{"freed content", {{{4, ""}}}},
             Case{"new catalog",
                  {{{40, "<</Type/Catalog/Pages 41 0 R/AcroForm 6 0 R>>"},
                    {41, "<</Type/Pages/Kids[42 0 R]/Count 1>>"},
                    {42, "<</Type/Page/Parent 41 0 R/MediaBox[0 0 612 792]/Contents 43 0 R>>"},
                    {43, other_text}},
                   40}},
             Case{"content behind validation data",
                  {{{1, "<</Type/Catalog/Pages 2 0 R/AcroForm 6 0 R/DSS<</Certs[4 0 R]>>>>"},
                    {4, other_text}}}},
         }) {
        SCOPED_TRACE(attack.name);
        // A copy for each case, so that the changes do not add up.
        SignedFile file = signed_file;
        file.update(attack.update);
        EXPECT_TRUE(verify(file, nullptr).at(0).modified_after_signing);

        // A sound signature on top hides nothing.
        const std::vector<SignatureVerification> signatures = verify(file.sign(), nullptr);
        EXPECT_TRUE(signatures.at(0).modified_after_signing);
        // The second signature was made after the change and covers it, so for that one nothing
        // was modified.
        EXPECT_FALSE(signatures.at(1).modified_after_signing);
    }
}

// Honest forms may do so from the beginning. Later it would be a way to stop the check.
TEST(VerifyDocument, JudgesAFormThatContradictsItself) {
    const orvan::TempFolder folder;
    make_key_file(folder.path(), "signer");
    // Field 52 is listed as a child of both 50 and 51, so that its parent is not clear.
    const Update two_parents{
        {{50, "<</FT/Tx/Kids[52 0 R]>>"}, {51, "<</FT/Tx/Kids[52 0 R]>>"}, {52, "<</T(a)>>"}}};
    const auto is_changed = [](const SignedFile& file) {
        return verify(file, nullptr).at(0).modified_after_signing;
    };
    // The contradiction lies in the revision that was signed, and the second signature adds
    // nothing to it.
    EXPECT_FALSE(is_changed(SignedFile(folder.path()).update(two_parents).sign().sign()));
    EXPECT_TRUE(is_changed(SignedFile(folder.path()).sign().update(two_parents)));
    // The list of fields is a number here. The signature must still be reported, though the form
    // no longer leads to it.
    EXPECT_TRUE(is_changed(SignedFile(folder.path()).sign().update({{{6, "<</Fields 5>>"}}})));
}

TEST(VerifyDocument, EndlessUpdatesHideNoChange) {
    const orvan::TempFolder folder;
    make_key_file(folder.path(), "signer");
    SignedFile file = SignedFile(folder.path()).sign();
    // None of these revisions touches the page; each only sets the unused object 50. Their number
    // alone must lead to the answer "modified", rather than to a check that ends without one.
    for (int i = 0; i < 1001; ++i)
        file.update({{{50, "null"}}});
    EXPECT_TRUE(verify(file, nullptr).at(0).modified_after_signing);
}

// Whoever replaces it and signs anew speaks for himself only.
TEST(VerifyDocument, RemembersASignatureThatWasReplaced) {
    const orvan::TempFolder folder;
    orvan::test::make_key_file(folder.path(), "signer");
    orvan::test::make_key_file(folder.path(), "second");
    // Object 11 is the dictionary of the first signature. It is replaced by an empty one, by null
    // and by one with a worthless value, each time together with the page's content.
    for (const char* value : {"<<>>", "null", "<</Type/Sig/Contents<00>>>"}) {
        SignedFile file(folder.path());
        file.sign().update(
            {{{4, orvan::stream_object("BT /F1 24 Tf 72 700 Td (Pay 900) Tj ET")}, {11, value}}});
        const auto report = verify_pdf_signatures({}, file.sign("second").bytes());
        // Both must be listed, the first from its own revision, as the latest one no longer holds
        // it. The check stops the test before the index below is used.
        ASSERT_EQ(report.signatures.size(), 2U) << value;
        EXPECT_TRUE(report.signatures[0].modified_after_signing) << value;
    }
}

// Only a signature that holds may bring a field that everybody sees.
TEST(VerifyDocument, IsNotFooledByAFakeSignature) {
    const orvan::TempFolder folder;
    make_key_file(folder.path(), "signer");
    SignedFile file = SignedFile(folder.path()).sign();
    // The command writes five bytes that are no signature. The field around them is built like a
    // real one, so only the value can give it away.
    file.add_signature("adbe.pkcs7.detached", "printf '0\\003\\002\\001\\001' > value");
    const std::vector<SignatureVerification> signatures = verify(file, nullptr);
    EXPECT_EQ(signatures.at(0).status, SignatureStatus::ValidUntrusted);
    // The same step after a sound signature would be allowed. Since the second one is invalid, its
    // field counts as a change to what the first has signed.
    EXPECT_TRUE(signatures.at(0).modified_after_signing);
    EXPECT_EQ(signatures.at(1).status, SignatureStatus::Invalid);
}

TEST(VerifyDocument, AsksForRevocation) {
    TestAuthority authority;
    const SignedFile file = SignedFile(authority.folder()).sign();
    const TrustStore store{{authority.certificate("ca")}, {}};
    VerifyOptions options;
    options.signature_store = &store;
    options.check_revocation = true;
    // Verifies the same bytes anew at each call, so that a difference comes from the authority
    // alone.
    const auto check = [&] {
        return verify_pdf_signatures(options, file.bytes()).signatures.at(0);
    };
    EXPECT_EQ(check().summary, "VALID");
    EXPECT_TRUE(
        display_text(check().revocation.value()).starts_with("VALID (via OCSP, checked at"));

    // Year, month and day with two digits each, then the time: this is 2020-01-01 00:00:00 UTC,
    // before the file was signed.
    authority.revoke("200101000000Z");
    const SignatureVerification revoked = check();
    // Revocation takes the trust away, not the proof that the bytes are unchanged, so the status
    // is not Invalid.
    EXPECT_EQ(revoked.status, SignatureStatus::ValidUntrusted);
    EXPECT_EQ(revoked.chain_status.kind, ChainStatus::Kind::Revoked);
    EXPECT_EQ(revoked.chain_status.detail,
              "REVOKED (via OCSP, reason=keyCompromise, time=2020-01-01 00:00:00 UTC)");
}

TEST(VerifyDocument, SaysWhatCannotBeVerified) {
    // Turns the outcome into a text to compare. Other kinds of exceptions pass through and fail
    // the test.
    const auto message = [](const orvan::Bytes& file) -> std::string {
        try {
            verify_pdf_signatures({}, orvan::share(file));
        } catch (const VerifyError& error) {
            return error.display();
        }
        return "verified";
    };
    EXPECT_EQ(message(orvan::text_pdf({"x"})), "Verification error: no signatures found in PDF");
    EXPECT_TRUE(
        message(orvan::to_bytes("no PDF"))
            .starts_with("Verification error: CMS verification failed: failed to parse PDF: "));
}

}  // namespace
}  // namespace morvel
