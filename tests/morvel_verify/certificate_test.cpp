/*
 * Has the openssl tool make self-signed certificates and checks that Certificate reads them and
 * that the signature functions judge them as they should. Each test works in its own temporary
 * folder, where self_signed leaves c.pem for date_in to read again. The signature tests use a
 * certificate as its own issuer, so one file supplies the key, the signed bytes and the signature.
 */
#include "morvel/core/certificate.h"

#include <gtest/gtest.h>

#include <fstream>

#include "base/file.h"
#include "morvel/core/errors.h"
#include "morvel/core/raw_signature.h"
#include "support/openssl_tool.h"
#include "support/temp_folder.h"

namespace morvel {
namespace {

// The options end the command line, so each test picks the key type, hash and extensions there,
// while the subject and the names of the files stay the same. A second call in the same folder
// would replace c.pem.
Certificate self_signed(const orvan::TempFolder& folder, const std::string& options) {
    orvan::test::run_in(folder.path(),
                        "openssl req -x509 -nodes -days 30 -keyout k.pem -out c.pem -utf8 "
                        "-subj '/O=Проба/CN=Žana Šimić' " +
                            options);
    return Certificate::parse_file(orvan::read_file(folder / "c.pem")).at(0);
}

// What openssl reads out of the certificate made before.
std::chrono::sys_seconds date_in(const orvan::TempFolder& folder, const std::string& which) {
    // Needs the c.pem of an earlier self_signed call. Openssl prints a line such as
    // "notBefore=..."; the part after the equals sign is turned into seconds since 1970 by date,
    // so the expected value does not come from the library's own parser.
    orvan::test::run_in(folder.path(), "openssl x509 -in c.pem -noout -" + which +
                                           " | cut -d= -f2 | date -f - +%s > date");
    long long seconds = 0;
    std::ifstream(folder / "date") >> seconds;
    return std::chrono::sys_seconds(std::chrono::seconds(seconds));
}

TEST(Certificate, ReadsWhatOpensslWrote) {
    const orvan::TempFolder folder;
    const Certificate certificate = self_signed(
        folder, "-newkey rsa:2048 -set_serial 0xff01 -addext keyUsage=digitalSignature");

    // The name was given with O first; the text form runs the other way round, with the last part
    // in front.
    EXPECT_EQ(certificate.subject_text(), "CN=Žana Šimić,O=Проба");
    EXPECT_EQ(certificate.common_name(), "Žana Šimić");
    EXPECT_TRUE(certificate.self_issued());
    // The top bit of 0xff is set, so DER puts a zero byte in front to keep the number positive,
    // and serial() keeps that byte.
    EXPECT_EQ(orvan::hex_lower(certificate.serial()), "00ff01");
    EXPECT_EQ(certificate.not_before(), date_in(folder, "startdate"));
    EXPECT_EQ(certificate.not_after(), date_in(folder, "enddate"));
    // A bit string of two content bytes: 7 unused bits, then 0x80, whose top bit is
    // digitalSignature. The octet string around an extension's value is already gone.
    EXPECT_EQ(orvan::hex_lower(certificate.extension("2.5.29.15").value()), "03020780");
    EXPECT_FALSE(certificate.extension("2.5.29.99"));
}

TEST(Certificate, RefusesWhatIsNone) {
    const orvan::TempFolder folder;
    const Bytes good = self_signed(folder, "-newkey ec -pkeyopt ec_paramgen_curve:P-256").der();
    // Cuts the certificate at each possible length, from nothing to one byte short; each cut has
    // to end in a DerError.
    for (std::size_t length = 0; length < good.size(); ++length) {
        EXPECT_THROW(Certificate::parse({good.data(), length}), DerError) << length;
    }
    EXPECT_THROW(Certificate::parse_file(orvan::as_bytes("-----BEGIN PUBLIC KEY-----\n")),
                 DerError);
}

// Every key and hash that signers use, judged against signatures made by openssl.
TEST(RawSignature, ChecksEverySupportedAlgorithm) {
    const std::string pss = "-newkey rsa:2048 -sigopt rsa_padding_mode:pss ";
    // The hash is deliberately not the one usual for the curve in some rows, and one PSS row uses
    // SHA-512 with SHA-256 for its mask. A verifier that assumes such parameters instead of
    // reading them from the certificate fails here.
    for (const std::string& options : {
             std::string("-newkey rsa:2048 -sha256"),
             std::string("-newkey rsa:2048 -sha512"),
             pss + "-sha256 -sigopt rsa_pss_saltlen:20",
             pss + "-sha512 -sigopt rsa_mgf1_md:sha256",
             std::string("-newkey ec -pkeyopt ec_paramgen_curve:P-256 -sha384"),
             std::string("-newkey ec -pkeyopt ec_paramgen_curve:P-384 -sha256"),
             std::string("-newkey ec -pkeyopt ec_paramgen_curve:P-521 -sha512"),
             std::string("-newkey ed25519"),
         }) {
        SCOPED_TRACE(options);
        const orvan::TempFolder folder;
        const Certificate certificate = self_signed(folder, options);
        EXPECT_NO_THROW(verify_certificate_signature(certificate, certificate));

        Bytes changed(certificate.tbs().begin(), certificate.tbs().end());
        // One flipped bit in the signed part must break the signature. The key and the algorithm
        // still come from the untouched certificate, so the error can only be about the signature.
        changed.back() ^= 1;
        EXPECT_THROW(verify_signature_by_oid(changed, certificate.signature_value(), certificate,
                                             certificate.signature_algorithm()),
                     TrustError);
    }
}

TEST(RawSignature, RefusesSha1) {
    const orvan::TempFolder folder;
    const Certificate certificate = self_signed(folder, "-newkey rsa:2048 -sha1");
    try {
        verify_certificate_signature(certificate, certificate);
        // FAIL() leaves the test, so it is reached only if the SHA-1 signature was accepted. That
        // signature is mathematically right, which is why the kind of the error is checked and not
        // merely that one was thrown.
        FAIL();
    } catch (const TrustError& error) {
        EXPECT_EQ(error.kind(), TrustError::Kind::UnsupportedAlgorithm);
        EXPECT_STREQ(
            error.what(),
            "unsupported signature algorithm: signature algorithm OID: 1.2.840.113549.1.1.5");
    }
}

}  // namespace
}  // namespace morvel
