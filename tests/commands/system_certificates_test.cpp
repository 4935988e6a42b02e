/*
 * Fills a real NSS database with certutil and pk12util and checks that its certificates can be
 * listed, loaded and used for signing. The fixture points HOME at a folder of its own, where the
 * commands are expected to look. A listing gives each certificateId, loading one returns an id,
 * and sign_pdf takes that id. A database has to be created before keys are imported into it.
 */
#include <gtest/gtest.h>

#include <cstdlib>

#include "support/command_caller.h"
#include "support/key_files.h"
#include "support/pdf_builder.h"
#include "support/pdf_reading.h"

namespace orvan::commands {
namespace {

using nlohmann::json;

// The user's home folder is the test's own.
class SystemCertificates : public testing::Test {
  protected:
    // Members are initialised before this body runs, so home already holds the old value when the
    // variable is overwritten.
    SystemCertificates() { ::setenv("HOME", folder.path().c_str(), 1); }
    ~SystemCertificates() override { ::setenv("HOME", home.c_str(), 1); }

    void run(const std::string& line) { test::run_in(folder.path(), line); }

    void create_database(const std::string& options = "--empty-password") {
        run("mkdir -p .pki/nssdb && certutil -N -d sql:.pki/nssdb " + options);
    }
    void import(const std::string& name, const std::string& options = "") {
        // The .p12 file has to exist by now, so the tests call make_key_file with the same name
        // first.
        run("pk12util -i '" + name + ".p12' -W secret -d sql:.pki/nssdb " + options);
    }

    json list() { return program.json("list_system_certificates"); }

    const std::string home = std::getenv("HOME") ? std::getenv("HOME") : "";
    TempFolder folder;
    CommandCaller program;
};

TEST_F(SystemCertificates, SignWhatOthersAccept) {
    EXPECT_EQ(list(), json::array());  // no database
    create_database();
    struct Case {
        const char* name;
        const char* key;
    };
    for (const Case& kind : {Case{"RSA", "RSA -pkeyopt rsa_keygen_bits:2048"},
                             Case{"P-256", "EC -pkeyopt ec_paramgen_curve:P-256"},
                             Case{"P-384", "EC -pkeyopt ec_paramgen_curve:P-384"}}) {
        test::make_key_file(folder.path(), kind.name, kind.key);
        import(kind.name);
    }
    // Without a key of their own, authorities are not the user's certificates.
    const json listed = list();
    // An empty listing would let the loop below pass without checking anything.
    ASSERT_EQ(listed.size(), 3U);

    write_file(folder / "a.pdf", text_pdf({"Contract"}));
    const std::string document = program.open(folder / "a.pdf");
    const std::string signed_path = folder / "signed.pdf";
    json request{{"documentId", document},
                 {"appearance", "invisible"},
                 {"outputPath", signed_path},
                 {"embedLtv", false}};
    for (const json& certificate : listed) {
        SCOPED_TRACE(certificate["details"]["subject"]);
        EXPECT_EQ(certificate["isAvailable"], true);
        const json loaded = program.json("load_system_certificate",
                                         {{"certificateId", certificate["certificateId"]}});
        EXPECT_EQ(loaded["requiresPin"], false);
        request["certificateId"] = loaded["id"];
        EXPECT_EQ(program.json("sign_pdf", {{"request", request}})["padesLevel"], "B-B");
        // -nocert leaves the certificate itself unchecked, so the result speaks for the signature
        // alone.
        EXPECT_NE(output_of("pdfsig", {"-nocert", signed_path}).find("Signature is Valid."),
                  std::string::npos);
    }

    // The request still holds the id of the last certificate that was loaded. Signing has to fail
    // all the same, so an earlier load does not replace the store.
    run("rm -r .pki");
    EXPECT_NE(program.text("sign_pdf", {{"request", request}})
                  .find("System certificate store certificate is no longer available."),
              std::string::npos);
}

TEST_F(SystemCertificates, AKeyBehindAPasswordIsListedButNotLoaded) {
    run("echo 'pass-word-1' > password");
    create_database("-f password");
    test::make_key_file(folder.path(), "Ana");
    import("Ana", "-k password");
    const json listed = list();
    ASSERT_EQ(listed.size(), 1U);
    EXPECT_EQ(listed[0]["isAvailable"], false);
    const std::string id = listed[0]["certificateId"];
    EXPECT_NE(program.text("load_system_certificate", {{"certificateId", id}})
                  .find("protected with a password"),
              std::string::npos);
    // The answer keeps the order of the question, and an unknown id is reported as unavailable
    // instead of being dropped.
    EXPECT_EQ(
        program.json("check_system_certificate_availability", {{"certificateIds", {"none", id}}}),
        json::parse(R"([{"certificateId":"none","isAvailable":false},{"certificateId":")" + id +
                    R"(","isAvailable":false}])"));
}

TEST_F(SystemCertificates, ADamagedDatabaseIsAFailureNotAnEmptyList) {
    run("mkdir -p .pki/nssdb && echo 'no database' > .pki/nssdb/cert9.db");
    // Position 0 means that the answer begins with the error, whereas a missing database gives an
    // empty array.
    EXPECT_EQ(program.text("list_system_certificates")
                  .find("error: Could not read system certificate store identities: "),
              0U);
}

}  // namespace
}  // namespace orvan::commands
