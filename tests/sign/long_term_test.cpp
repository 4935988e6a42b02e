/*
 * Signs a small PDF with keys from a test authority and checks what the file then carries for
 * later verification: the time-stamp, certificates, OCSP answers and revocation lists. The fixture
 * prepares one request, and a test may alter that request or the state of the servers before it
 * calls sign(). The results are then read back from the output bytes, partly through the program's
 * own inspection and partly with openssl and pdfsig, which work on files in a temporary folder.
 */
#include <gtest/gtest.h>

#include "base/app_error.h"
#include "morvel/inspect/signature_inventory.h"
#include "morvel/signer/software_signer.h"
#include "morvel_ltv/test_authority.h"
#include "sign/sign_pdf.h"
#include "sign/validation.h"
#include "support/hex.h"
#include "support/pdf_builder.h"
#include "support/pdf_reading.h"
#include "support/timestamp_authority.h"

namespace orvan::sign {
namespace {

using Service = morvel::TestAuthority::Service;

// Signs with a key whose file holds no certificate but its own.
class LongTermSigning : public testing::Test {
  protected:
    // The body runs after all members are built, so the time-stamp server already has an address
    // to give.
    LongTermSigning() {
        request.document_id = "a";
        request.timestamp = true;
        request.tsa_url = timestamps.url();
    }

    SigningOutcome sign() {
        // Key and certificate are joined anew on each call, so a pair that a test has replaced in
        // the authority's folder is the one that signs.
        authority.run("cat signer.key signer.pem > signer.both");
        const auto signer = morvel::load_pkcs12_signer(
            read_file(authority.folder() / "signer.both"), morvel::SecretText());
        return sign_pdf_bytes(request, signer, share(text_pdf({"Contract"})), nullptr);
    }

    // As the signature's details show it.
    static morvel::PadesLevel level_of(const SigningOutcome& outcome) {
        return validate_signatures({.bytes = outcome.file}, nullptr).at(0).verification.pades_level;
    }

    // What openssl reads in one piece of the document's store.
    std::string read_piece(const Bytes& piece, const std::string& command) {
        // Both file names are used again by the next call, so the text is taken into a string of
        // its own.
        write_file(folder / "piece", piece);
        test::run_in(folder.path(), "openssl " + command + " > text");
        return std::string(as_text(read_file(folder / "text")));
    }

    // Stands before timestamps, whose initializer needs this path: members are built from top to
    // bottom.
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
    EXPECT_EQ(level_of(outcome), morvel::PadesLevel::BaselineLt);

    const morvel::SignatureInventory inventory = morvel::inspect_signatures(outcome.file);
    // Stops the test here, before the lines below reach into an absent store.
    ASSERT_TRUE(inventory.dss);
    std::string subjects;
    for (const Bytes& certificate : inventory.dss->certs)
        subjects +=
            read_piece(certificate, "x509 -inform DER -in piece -noout -subject -nameopt RFC2253");
    // Fixes the order as well as the set: the signer and its issuer, then the time-stamp's
    // certificate and its issuer. RFC2253 prints the last part of a name first, hence O before CN
    // for the tsa.
    EXPECT_EQ(subjects,
              "subject=CN=signer\nsubject=CN=Authority\nsubject=O=Test,CN=tsa\n"
              "subject=CN=Test authority,O=Test\n");
    ASSERT_EQ(inventory.dss->ocsps.size(), 1U);
    // With -noverify openssl prints the answer without checking who signed it; only the status is
    // wanted here.
    const std::string response =
        read_piece(inventory.dss->ocsps[0], "ocsp -respin piece -noverify -text");
    EXPECT_NE(response.find("Cert Status: good"), std::string::npos);
    ASSERT_EQ(inventory.dss->vri.size(), 1U);
    EXPECT_EQ(inventory.dss->vri[0].ocsps, inventory.dss->ocsps);
    // As all others look for it: by what stands between the brackets of the file.
    const morvel::ByteRange ranges = inventory.signatures.at(0).byte_range.value();
    // The second number is where the first signed part ends and "<" stands, the third is where
    // signing goes on behind ">". With 0 100 200 50 the brackets are at 100 and 199, so start is
    // 101, end is 199 and 98 digits lie between them.
    const auto start = static_cast<std::size_t>(ranges[1]) + 1;
    const auto end = static_cast<std::size_t>(ranges[2]) - 1;
    // The whole value is decoded, with any zeros that pad it at the end, because the key is a
    // digest over all of it.
    write_file(folder / "value",
               test::from_hex(std::string(as_text(*outcome.file).substr(start, end - start))));
    // A SHA-1 digest is 20 bytes, so cut keeps its 40 digits and drops the file name behind them.
    // The key in the file is in upper case, and the line end left by the tools is added on the
    // other side of the comparison.
    test::run_in(folder.path(), "openssl dgst -sha1 -r value | cut -c1-40 | tr a-z A-Z > key");
    EXPECT_EQ(as_text(read_file(folder / "key")), inventory.dss->vri[0].key + "\n");

    write_file(folder / "signed.pdf", *outcome.file);
    // With -nocert the verdict is about the signature over the bytes and not about the
    // certificate's issuer.
    const std::string verdict = output_of("pdfsig", {"-nocert", folder / "signed.pdf"});
    EXPECT_NE(verdict.find("Signature is Valid."), std::string::npos);
}

// Three issuers above the signer, and the time-stamp's own: openssl checks all of them against
// lists from the file alone, while no server answers any more.
TEST_F(LongTermSigning, NoIssuerOnTheWayUpIsForgotten) {
    // Serves the authority's folder. The leading slash must go, since joining a folder with
    // "/ca.pem" would give that absolute path and lose the folder. A file that is not there gives
    // 404, which is used further down.
    const HttpServer issuers([&](const ServedRequest& request) {
        const std::filesystem::path file = authority.folder() / request.path.substr(1);
        if (!std::filesystem::exists(file)) return ServedReply{.status = 404};
        return ServedReply{.body = read_file(file)};
    });
    // Each round issues one certificate under $above, writes the revocation list of $above and
    // moves one step down: ca issues upper, upper issues lower, lower issues signer. The last
    // round replaces signer.key and signer.pem, which sign() picks up. The extensions name an
    // issuer file and a list but no OCSP responder, so the lists are the way to learn about
    // revocation.
    authority.run("address=" + issuers.url("") + R"(
set -e
above=ca
for name in upper lower signer; do
    test $name = signer && usage=digitalSignature || usage=keyCertSign,cRLSign
    test $name = signer && ca=FALSE || ca=TRUE
    cat > $name.txt << END
basicConstraints=critical,CA:$ca
keyUsage=critical,$usage
authorityInfoAccess=caIssuers;URI:$address/$above.pem
crlDistributionPoints=URI:$address/$above.crl
END
    openssl req -newkey ec -pkeyopt ec_paramgen_curve:P-256 -nodes -keyout $name.key         -subj /CN=$name -out $name.csr
    openssl x509 -req -in $name.csr -CA $above.pem -CAkey $above.key -days 365         -extfile $name.txt -out $name.pem
    touch none.txt
    printf "[ca]
default_ca=a
[a]
database=none.txt
crlnumber=crlnumber
default_md=sha256
"         > none.cnf
    openssl ca -config none.cnf -gencrl -cert $above.pem -keyfile $above.key -crldays 7 |
        openssl crl -outform DER -out $above.crl
    above=$name
done
)");
    const SigningOutcome outcome = sign();
    EXPECT_TRUE(outcome.ltv_embedded);
    const morvel::DssSnapshot store = morvel::inspect_signatures(outcome.file).dss.value();
    // Without -noout openssl prints each piece as PEM, and PEM blocks can simply be strung
    // together into one file.
    std::string certificates, lists;
    for (const Bytes& certificate : store.certs)
        certificates += read_piece(certificate, "x509 -inform DER -in piece");
    for (const Bytes& list : store.crls)
        lists += read_piece(list, "crl -inform DER -in piece");
    write_file(folder / "store.pem", as_bytes(certificates));
    write_file(folder / "lists.pem", as_bytes(lists));
    const auto verify = [&](const std::filesystem::path& root, const std::filesystem::path& one) {
        // Every certificate in the chain needs a matching list under -crl_check_all. Those from
        // the store are given as untrusted, so they may link the chain but not end it; that is
        // left to the root.
        test::run_in(folder.path(), "openssl verify -crl_check_all -CRLfile lists.pem -CAfile " +
                                        root.string() + " -untrusted store.pem " + one.string());
    };
    verify(authority.folder() / "ca.pem", authority.folder() / "signer.pem");
    verify(folder / "authority.pem", folder / "tsa.pem");

    // The certificate of lower points to upper.crl, so taking this list away leaves lower, and no
    // other, without an answer. The signature is still made and keeps its time-stamp, but its
    // level drops from LT to T.
    std::filesystem::remove(authority.folder() / "upper.crl");
    const SigningOutcome second = sign();
    EXPECT_FALSE(second.ltv_embedded);
    ASSERT_EQ(second.missing_ltv.size(), 1U);
    EXPECT_EQ(second.missing_ltv[0].certificate.common_name(), "lower");
    EXPECT_EQ(level_of(second), morvel::PadesLevel::BaselineT);
}

TEST_F(LongTermSigning, TheRevocationListStepsInForTheResponder) {
    authority.ocsp = Service::Fails;
    const SigningOutcome outcome = sign();
    EXPECT_TRUE(outcome.ltv_embedded);
    const morvel::SignatureInventory inventory = morvel::inspect_signatures(outcome.file);
    // The first list must come from the signer's own issuer.
    EXPECT_EQ(read_piece(inventory.dss->crls.at(0),
                         "crl -inform DER -in piece -noout -issuer -nameopt RFC2253"),
              "issuer=CN=Authority\n");
}

TEST_F(LongTermSigning, WithoutItsServersTheSignatureIsMadeAllTheSame) {
    // With the issuer's certificate out of reach as well, the signer is the one entry expected in
    // the report.
    authority.ocsp = authority.crl = authority.issuer = Service::Fails;
    const SigningOutcome outcome = sign();
    EXPECT_TRUE(outcome.timestamped);
    EXPECT_FALSE(outcome.ltv_embedded);
    ASSERT_EQ(outcome.missing_ltv.size(), 1U);
    EXPECT_EQ(outcome.missing_ltv[0].certificate.common_name(), "signer");
}

TEST_F(LongTermSigning, ARevokedCertificateDoesNotSign) {
    authority.revoke("260301090000Z");
    // The first round can learn of the revocation from the responder, the second has to find it in
    // the list. Unlike an answer that is missing, a revocation ends the signing.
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
    // Answers with status 200 but with a body that is no time-stamp.
    const HttpServer liar(
        [](const ServedRequest&) { return ServedReply{.body = to_bytes("yes")}; });
    request.tsa_url = liar.url();
    try {
        sign();
        ADD_FAILURE();
    } catch (const AppError& error) {
        EXPECT_TRUE(std::string(error.what()).starts_with("Signing failed: ")) << error.what();
    }
    // One request and no more: a bad answer is not asked for again.
    EXPECT_EQ(liar.request_count(), 1);
}

// A blank address is none, and only the ministry's certificates have a server of their own.
TEST_F(LongTermSigning, WithoutAServerThereIsNoTimestamp) {
    ::setenv("ORVANPDF_TSA_URL", timestamps.url().c_str(), 1);
    // The request still asks for a time-stamp and the variable names a working server, so a stamp
    // would appear if either could make up for the blank address.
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
    // Evidence about the signer is embedded even though this request wants no time-stamp.
    EXPECT_TRUE(outcome.ltv_embedded);

    authority.run("cat other.key other.pem > other.both");
    const auto other = morvel::load_pkcs12_signer(read_file(authority.folder() / "other.both"),
                                                  morvel::SecretText());
    // The signed file is now the input, and another key tries to add its signature behind the
    // final one.
    EXPECT_THROW(sign_pdf_bytes(request, other, outcome.file, nullptr), AppError);
}

}  // namespace
}  // namespace orvan::sign
