/*
 * Signs PDF files with keys on a SoftHSM software card, and provokes refusals with a test module.
 * The Card fixture builds a token with command line tools, then takes the path of a user: list the
 * certificates, load one, sign with the PIN, and let pdfsig judge the file. A test must put its
 * first keys on the card before it calls program(). The tests at the end use CardSigner and the
 * DER conversion directly, without the fixture.
 */
#include <gtest/gtest.h>

#include <cstdlib>
#include <future>

#include "base/file.h"
#include "build_paths.h"
#include "card/card_signer.h"
#include "morvel/core/errors.h"
#include "support/command_caller.h"
#include "support/key_files.h"
#include "support/pdf_builder.h"
#include "support/pdf_reading.h"

namespace orvan::card {
namespace {

using nlohmann::json;

constexpr const char* softhsm = "/usr/lib/softhsm/libsofthsm2.so";

// A software card of the test's own, with the PIN "1234".
class Card : public testing::Test {
  protected:
    // The variable is set first because softhsm2-util inherits it here, and the driver inside this
    // process reads it later.
    Card() {
        ::setenv("SOFTHSM2_CONF", (folder / "softhsm.conf").c_str(), 1);
        // The shell expands $PWD, so the settings hold an absolute path that is right from
        // whatever folder the driver is used.
        run("mkdir tokens && echo \"directories.tokendir = $PWD/tokens\" > softhsm.conf && "
            "softhsm2-util --init-token --free --label 'Test card' --pin 1234 --so-pin 5678");
    }

    void run(const std::string& line) { test::run_in(folder.path(), line); }

    // The key and its certificate go onto the card separately; the shared hexadecimal id is what
    // ties them together.
    void put(const std::string& name, const std::string& id, const std::string& key) {
        test::make_key_file(folder.path(), name, key);
        run("softhsm2-util --import '" + name + ".key' --token 'Test card' --pin 1234 --id " + id +
            " --label '" + name + "'");
        put_certificate(name, id);
    }
    // Its key wants the PIN for every signature, as those for qualified ones do.
    void put_careful(const std::string& name, const std::string& id, const std::string& key) {
        test::make_key_file(folder.path(), name, key);
        // The key is converted to DER for pkcs11-tool, which is used here because it can set the
        // mark for a PIN at each signature.
        run("openssl pkey -in '" + name +
            ".key' -outform der -out key.der && pkcs11-tool --module " + softhsm +
            " --token-label 'Test card' --login --pin 1234 --write-object key.der" +
            " --type privkey --always-auth --usage-sign --id " + id);
        put_certificate(name, id);
    }
    // Stands apart from put() so that a certificate without a key, such as that of an authority,
    // can go onto the card. The name serves both as file name and as label.
    void put_certificate(const std::string& name, const std::string& id) {
        run("openssl x509 -in '" + name +
            ".pem' -outform der -out one.der && pkcs11-tool --module " + softhsm +
            " --token-label 'Test card' --login --pin 1234 --write-object one.der" +
            " --type cert --id " + id + " --label '" + name + "'");
    }

    // Some tests pass an empty path, which names no driver and leaves it to the program to find
    // the card.
    json list(const std::string& module = softhsm) {
        return program().json("list_card_certificates", {{"modulePath", module}});
    }
    // Takes one entry of list() and returns the id that sign() needs, which is not the certId of
    // the card. Each loaded certificate must report that it is on hardware and wants a PIN.
    std::string load(const json& listed, const std::string& module = softhsm) {
        const json loaded = program().json(
            "load_card_certificate",
            {{"modulePath", module}, {"slotId", listed["slotId"]}, {"certId", listed["certId"]}});
        EXPECT_EQ(loaded["requiresPin"], true);
        EXPECT_EQ(loaded["isHardware"], true);
        return loaded["id"];
    }

    // Returns the answer of the command as text, whether it signed or not, so callers search it
    // for "error" or for the message they expect.
    std::string sign(const std::string& certificate, const std::string& pin,
                     const std::string& name = "signed.pdf") {
        // The document is opened by the first call and kept for later ones. This writes a member
        // without a lock, so a test that signs from two threads must sign once beforehand.
        if (document.empty()) {
            write_file(folder / "a.pdf", text_pdf({"Contract"}));
            document = program().open(folder / "a.pdf");
        }
        return program().text("sign_pdf", {{"request",
                                            {{"documentId", document},
                                             {"certificateId", certificate},
                                             {"appearance", "invisible"},
                                             {"outputPath", (folder / name).string()},
                                             {"pin", pin},
                                             {"embedLtv", false}}}});
    }
    // With -nocert pdfsig leaves out the check of the certificate, which comes from a test
    // authority, and judges only whether the signature fits the file.
    bool is_valid(const std::string& name = "signed.pdf") {
        return output_of("pdfsig", {"-nocert", folder / name}).find("Signature is Valid.") !=
               std::string::npos;
    }

    // Started when the card is ready: the driver reads its settings once.
    commands::CommandCaller& program() {
        if (!program_) program_.emplace();
        return *program_;
    }

    TempFolder folder;
    std::string document;

  private:
    // Declared after the folder and so destroyed before it: the program goes while the files of
    // the card still exist.
    std::optional<commands::CommandCaller> program_;
};

TEST_F(Card, SignsWhatOthersAcceptWithEveryKindOfKey) {
    put("RSA", "0a01", "RSA -pkeyopt rsa_keygen_bits:2048");
    put("P-256", "0a02", "EC -pkeyopt ec_paramgen_curve:P-256");
    put("P-384", "0a03", "EC -pkeyopt ec_paramgen_curve:P-384");
    // put_certificate() looks for a file with the name of the label, hence the copy.
    run("cp authority.pem Authority.pem");
    put_certificate("Authority", "0b");
    const json listed = list();
    ASSERT_EQ(listed.size(), 3U);  // the authority only completes the chains
    for (const json& certificate : listed) {
        SCOPED_TRACE(certificate["certId"]);
        EXPECT_EQ(certificate["tokenLabel"], "Test card");
        EXPECT_EQ(sign(load(certificate), "1234").find("error"), std::string::npos);
        EXPECT_TRUE(is_valid());
    }
    const std::string report =
        program().json("card_scan_report", {{"modulePath", softhsm}, {"language", "en"}});
    // The report counts the authority as well, so it says 4 where the list has 3.
    EXPECT_NE(report.find("Certificates: 4"), std::string::npos) << report;
    EXPECT_NE(report.find("CKA_ID: 0a03"), std::string::npos) << report;
}

TEST_F(Card, AWrongPinLeavesTheCertificateUsable) {
    put("Ana", "01", "EC -pkeyopt ec_paramgen_curve:P-256");
    const std::string certificate = load(list()[0]);
    EXPECT_NE(sign(certificate, "9999").find("[pin-incorrect] PIN login failed: CKR_PIN_INCORRECT"),
              std::string::npos);
    // A refused signature must leave no file behind; the same loaded certificate then has to work
    // with the right PIN, without being loaded again.
    EXPECT_FALSE(std::filesystem::exists(folder / "signed.pdf"));
    EXPECT_EQ(sign(certificate, "1234").find("error"), std::string::npos);
    EXPECT_TRUE(is_valid());

    // The card now vanishes under a loaded certificate, which must give an error and not a
    // signature.
    run("softhsm2-util --delete-token --token 'Test card'");
    EXPECT_NE(sign(certificate, "1234").find("error: "), std::string::npos);
}

TEST_F(Card, AKeyThatWantsThePinEachTimeSigns) {
    put_careful("Ana", "01", "RSA -pkeyopt rsa_keygen_bits:2048");
    put_careful("Vera", "02", "EC -pkeyopt ec_paramgen_curve:P-256");
    // The first round names the driver, the second lets the program find the card, so both ways
    // must give the PIN again for the signature itself.
    for (const std::string module : {softhsm, ""}) {
        for (const json& certificate : list(module)) {
            EXPECT_EQ(sign(load(certificate, module), "1234").find("error"), std::string::npos);
            EXPECT_TRUE(is_valid());
        }
    }
}

// Cards of one issuer keep their keys under the same ids.
TEST_F(Card, AnotherCardInTheReaderIsNeverSignedWith) {
    put("Ana", "01", "EC -pkeyopt ec_paramgen_curve:P-256");
    const std::string certificate = load(list()[0]);
    // Ana's key and certificate make room for Vera's under the same id 01, on the same token.
    // Neither the id nor the token label can tell the two apart, only the certificate itself.
    run("pkcs11-tool --module " + std::string(softhsm) +
        " --login --pin 1234 --delete-object --type cert --id 01 && pkcs11-tool --module " +
        softhsm + " --login --pin 1234 --delete-object --type privkey --id 01");
    put("Vera", "01", "EC -pkeyopt ec_paramgen_curve:P-256");
    // Not even the PIN goes to it: a wrong one costs a try.
    EXPECT_NE(sign(certificate, "9999").find("Another smart card is in the reader."),
              std::string::npos);
    EXPECT_FALSE(std::filesystem::exists(folder / "signed.pdf"));
}

TEST_F(Card, TwoCertificatesOfOneCardSignAtTheSameTime) {
    put("Ana", "01", "EC -pkeyopt ec_paramgen_curve:P-256");
    put("Seal", "02", "RSA -pkeyopt rsa_keygen_bits:2048");
    const json listed = list();
    const std::string one = load(listed[0]), other = load(listed[1]);
    sign(one, "1234");  // opens the document
    for (int i = 0; i < 5; ++i) {
        // The async policy forces a second thread. The two signatures share the card and the open
        // document but write to different files.
        auto beside = std::async(std::launch::async, [&] { return sign(one, "1234", "one.pdf"); });
        EXPECT_EQ(sign(other, "1234", "other.pdf").find("error"), std::string::npos);
        EXPECT_EQ(beside.get().find("error"), std::string::npos);
        EXPECT_TRUE(is_valid("one.pdf") && is_valid("other.pdf"));
    }
}

TEST_F(Card, IsFoundAmongAllThatTheSystemKnows) {
    put("Ana", "01", "EC -pkeyopt ec_paramgen_curve:P-256");
    const json listed = list("");
    ASSERT_EQ(listed.size(), 1U);
    EXPECT_EQ(sign(load(listed[0], ""), "1234").find("error"), std::string::npos);
    EXPECT_TRUE(is_valid());
}

TEST_F(Card, AnIssuerThatTheCardLacksComesFromTheInstalledOnes) {
    put("Ana", "01", "EC -pkeyopt ec_paramgen_curve:P-256");
    const std::string certificate = load(list()[0]);
    // The chain counts the signer's own certificate too: 1 means that no issuer was found, 2 that
    // the authority was added.
    const auto length_of_chain = [&](const std::string& id) {
        return program().state().certs.read(id, [](const cert::SignerKind& signer) {
            return signer.certificate_chain_der().size();
        });
    };
    EXPECT_EQ(length_of_chain(certificate), 1U);
    const std::string installed = ORVAN_BUILD "/certs/mup";
    // The note lies beside the certificate to show that other files there do no harm. The folder
    // belongs to the build and not to this test, so it is removed again at the end.
    run("mkdir -p '" + installed + "' && echo note > '" + installed +
        "/note.txt' && cp authority.pem '" + installed + "'");
    // The certificate is listed and loaded anew, now that the issuer is installed.
    EXPECT_EQ(length_of_chain(load(list()[0])), 2U);
    run("rm -r '" + installed + "'");
}

TEST_F(Card, AFileThatIsNoDriverIsRefused) {
    write_file(folder / "text.so", as_bytes("text"));
    const auto answer = [&](const std::string& path) {
        return program().text("list_card_certificates", {{"modulePath", path}});
    };
    // Only the start of the message is compared, because the rest comes from the system's loader.
    EXPECT_EQ(answer(folder / "text.so").find("error: Could not load the smart card driver: "), 0U);
    // A real library that loads well but lacks the PKCS#11 entry point, so it fails at a later
    // step than the text file.
    EXPECT_EQ(answer("libz.so.1"),
              "error: The chosen file is not a smart card driver (PKCS#11 module).");
}

TEST(CardPin, TheMarkTellsWhatIsLeft) {
    const TempFolder folder;
    test::make_key_file(folder.path(), "Ana");
    Pkcs11ModuleCache modules;
    const auto certificate =
        morvel::Certificate::parse_file(read_file(folder / "Ana.pem")).front().der();
    // The module is pointed to the same certificate that the signer gets, since a signer refuses a
    // card with another one.
    write_file(folder / "Ana.der", certificate);
    ::setenv("PIN_MODULE_CERTIFICATE", (folder / "Ana.der").c_str(), 1);
    CardSigner signer(modules.load(ORVAN_BUILD "/pin_module.so"), 7, {1}, {certificate});
    struct Case {
        // The PKCS#11 return value for the login, in hexadecimal: 0xa0 is CKR_PIN_INCORRECT.
        const char* error;
        const char* flags;  // of the card afterwards; null: it does not say
        const char* text;
        AppError::Kind remedy;
    };
    // The flags of the token refine the error: 0x20000 marks the final try and 0x40000 a locked
    // PIN. In 0x60000 both are set and locked wins. A locked flag also turns a plain device error
    // into a locked PIN, while 0x10000, a low count of tries, changes nothing.
    for (const Case& refusal : {
             Case{"0xa0", "0", "[pin-incorrect] PIN login failed: CKR_PIN_INCORRECT",
                  AppError::WrongPin},
             Case{"0xa0", nullptr, "[pin-incorrect] PIN login failed: CKR_PIN_INCORRECT",
                  AppError::WrongPin},
             Case{"0xa0", "0x10000", "[pin-incorrect] PIN login failed: CKR_PIN_INCORRECT",
                  AppError::WrongPin},
             Case{"0xa0", "0x20000", "[pin-final-try] PIN login failed: CKR_PIN_INCORRECT",
                  AppError::LastPinTry},
             Case{"0xa0", "0x60000", "[pin-locked] PIN login failed: CKR_PIN_INCORRECT",
                  AppError::PinLocked},
             Case{"0xa4", nullptr, "[pin-locked] PIN login failed: CKR_PIN_LOCKED",
                  AppError::PinLocked},
             Case{"0x30", "0x40000", "[pin-locked] PIN login failed: CKR_DEVICE_ERROR",
                  AppError::PinLocked},
             Case{"0x30", "0", "PIN login failed: CKR_DEVICE_ERROR", AppError::Msg},
             Case{"0xa2", "0", "PIN login failed: CKR_PIN_LEN_RANGE", AppError::PinDoesNotFit},
             Case{"0x32", "0", "PIN login failed: CKR_DEVICE_REMOVED", AppError::CardGone},
         }) {
        ::setenv("PIN_MODULE_ERROR", refusal.error, 1);
        // Without the unset, the flags of the round before would still be there when the card is
        // to say nothing.
        refusal.flags ? ::setenv("PIN_MODULE_FLAGS", refusal.flags, 1)
                      : ::unsetenv("PIN_MODULE_FLAGS");
        signer.set_pin(morvel::SecretText("1234"));
        try {
            // The content of the digest does not matter, as the login fails before anything is
            // signed.
            signer.sign_digest(Bytes(32));
            ADD_FAILURE() << refusal.text;
        } catch (const cert::DeviceRefusal& error) {
            EXPECT_EQ(error.what(), std::string("signing operation failed: ") + refusal.text);
            EXPECT_EQ(error.remedy(), refusal.remedy) << refusal.text;
        }
    }
}

TEST(CardSignature, EllipticValuesBecomeDer) {
    // The value is two halves of 32 bytes, r and then s; here r starts with 0x80 and s is zero.
    Bytes value(64);
    value[0] = 0x80;
    const Bytes der = cert::der_ecdsa_signature(value);
    // The top bit of 0x80 would make r negative, so a zero byte goes in front and its length is
    // 33, or 0x21. The zero s shrinks to one byte, 02 01 00. Together that is 35 + 3 = 38 bytes,
    // the 0x26 after the first byte.
    EXPECT_EQ(hex_lower(ByteView(der).first(6)), "302602210080");
    EXPECT_EQ(hex_lower(ByteView(der).last(3)), "020100");
    // An odd length cannot be split into two equal halves.
    EXPECT_THROW(cert::der_ecdsa_signature(Bytes(63)), morvel::CryptoError);
}

}  // namespace
}  // namespace orvan::card
