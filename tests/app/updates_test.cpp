/*
 * Runs the search for an update and its download against a server played by the test fixture
 * itself, with packages signed beforehand. The fixture holds the status, manifest and package that
 * the next request gets, so a test changes these fields and calls run() again. The answer is one
 * string, be it the package, "newest" or the text of the failure, which lets tables of cases
 * compare it directly. The last test covers how a fetched package is kept on disk.
 */
#include "app/updates.h"

#include <gtest/gtest.h>

#include <nlohmann/json.hpp>

#include "base/app_error.h"
#include "base/file.h"
#include "support/temp_folder.h"

namespace orvan::app {
namespace {

using nlohmann::json;

// Made with minisign; the secret keys are gone.
const std::string key =
    "untrusted comment: minisign public key BAF3672D6C056FDD\n"
    "RWTdbwVsLWfzukMFsSBi/vVtqzaLSYUHPDNrYsPVBsKTSK9tgSu/qJUY\n";

struct Signed {
    const char* version;
    const char* package;
    const char* signature;
    const char* comment_signature;

    // Builds the four lines of a minisign signature file. The trusted comment names the version,
    // and in minisign the second signature covers the first signature together with that comment,
    // so neither can be exchanged alone.
    std::string file() const {
        return std::string("untrusted comment: signature\n") + signature +
               "\ntrusted comment: OrvanPDF " + version + "\n" + comment_signature + "\n";
    }
};

const Signed newer{"0.10.0", "new package",
                   "RUTdbwVsLWfzuh3ZDBHtpE1qxE2BAmmVuOBpXqqJh50gZbIU7PIfuMvGKFsJUPol17RUYXD/"
                   "USkmi30MTuRKlVfiXhveVtF+4gk=",
                   "CnHhx6z3QMte4fXX1UqVdzypWWCmUj4qDRUbj0V7c3DruAg/"
                   "Y9oWR5qyEag4MTAFemXQAw0FqtGEhF7UnLKRDA=="};
const Signed older{"0.9.0", "old package",
                   "RUTdbwVsLWfzukyrGFbSeGtwYMV4aVClO7HBKDhQol0emI8VyX0pzEscCBdDtMAPsd9gU88UoRQjn3p"
                   "ZvwtRujbSyk2gp6i"
                   "n3AI=",
                   "Xp4K1h7IfPAh7JUy5yhqX6X37ycfimBcXXbIe+"
                   "0RUFlOkaVzbYoOXEwIdcaGW6cJtCqpZduzjjboCl6db0D3Aw=="};
const Signed foreign{"0.10.0", "new package",
                     "RUTkD1PynQUNjlwZ8i9MI+ceQ6gp4sV3olU6rfnbcuAaJgrrRcmmkJ0fIrpO/"
                     "2yFfK0SVuFXkedr8r2vnSSkxnCLF++blpWpnQE=",
                     "9tfCRL2GRXjF8NDZ3yFi5X17PcRXPm9QHk8xmTnx51R8yYn793ssf3Lj+"
                     "KTmNe59etfpYIGfjh0EEsjbYzjUDA=="};

std::string base64(const std::string& text) {
    return base64_encode(as_bytes(text));
}

class UpdatesTest : public testing::Test, protected HttpClient {
  protected:
    // Any address but that of the manifest gets the package, and both get the same status.
    HttpResponse exchange(const HttpRequest& request) override {
        EXPECT_TRUE(request.https_only);
        const bool is_manifest = request.url == "https://updates.test/latest.json";
        return {status, "", to_bytes(is_manifest ? manifest : package)};
    }

    static std::string describe(const std::string& version, const std::string& signature) {
        return json{{"version", version},
                    {"notes", "Faster"},
                    {"url", "https://updates.test/orvanpdf.deb"},
                    {"signature", base64(signature)}}
            .dump();
    }

    // Finds and downloads as the page does it. Answers the package, "newest", or the failure.
    std::string run() {
        // The program passes for 0.9.1, so 0.10.0 must count as newer although it sorts lower as
        // text.
        const Updates updates({"https://updates.test/latest.json", base64(key)}, "0.9.1", *this);
        try {
            const auto update = updates.find();
            if (!update) return "newest";
            // The update goes through JSON and back, so a field lost on that way would make the
            // download fail.
            const Update returned = Update::from_json(json::parse(update->to_json()));
            return std::string(as_text(updates.download(returned, {})));
        } catch (const AppError& error) {
            return error.what();
        }
    }

    long status = 200;
    std::string manifest = describe(newer.version, newer.file());
    std::string package = newer.package;
};

constexpr const char* not_genuine =
    "The update is not signed by the makers of OrvanPDF. Nothing was installed.";
constexpr const char* unreadable = "The information about updates cannot be read.";

TEST_F(UpdatesTest, BringTheSignedPackage) {
    EXPECT_EQ(run(), "new package");
    package = "new packagE";
    // The package differs from the signed one in its last letter only.
    EXPECT_EQ(run(), not_genuine);
}

TEST_F(UpdatesTest, RefuseWhatIsNotSignedAsThisVersion) {
    std::string mixed = newer.file();
    // The comment and its signature stay those of 0.10.0, but that comment signature was made over
    // the newer first signature and no longer fits.
    mixed.replace(mixed.find(newer.signature), std::string(newer.signature).size(),
                  older.signature);
    std::string renamed = older.file();
    // The 5 is the length of "0.9.0". The package still fits its signature here; only the comment
    // signature can give the change away.
    renamed.replace(renamed.find("0.9.0"), 5, "0.10.0");
    // Every package is the one that the signature was made for.
    const struct {
        const char* name;
        std::string signature;
        const char* package;
    } cases[] = {
        {"another key", foreign.file(), foreign.package},
        {"an old package", older.file(), older.package},
        {"an old package with a new comment", renamed, older.package},
        {"an old signature beside the new comment", mixed, older.package},
        {"no signature", "", newer.package},
        {"half a signature", newer.file().substr(0, 100), newer.package},
    };
    for (const auto& [name, signature, its_package] : cases) {
        // The manifest claims 0.10.0 in each case, so the search offers an update and the refusal
        // comes from the signature.
        manifest = describe("0.10.0", signature);
        package = its_package;
        EXPECT_EQ(run(), not_genuine) << name;
    }
}

TEST_F(UpdatesTest, OfferOnlyNewerVersions) {
    // In "0.8.10" the last number is greater than the 1 of 0.9.1, but the 8 before it decides.
    for (const char* version : {"0.9.1", "0.9.0", "0.8.10", "0.0.99"}) {
        manifest = describe(version, newer.file());
        EXPECT_EQ(run(), "newest") << version;
    }
    const Updates updates({"https://updates.test/latest.json", base64(key)}, "0.9.1", *this);
    // This skips find(). The package is properly signed as 0.9.0, so download() must itself refuse
    // to go back behind 0.9.1.
    const Update old{older.version, "", "https://updates.test/", base64(older.file())};
    package = older.package;
    EXPECT_THROW(updates.download(old, {}), AppError);
}

TEST_F(UpdatesTest, SayWhatIsWrongWithTheServer) {
    for (const char* text : {"", "{", "null", "[]", "{}", R"({"version": 1})"}) {
        manifest = text;
        EXPECT_EQ(run(), unreadable) << text;
    }
    // A version becomes part of a file name in keep_package, so one with "/../" in it must not get
    // through.
    for (const char* version : {"", "1", "1.2", "1.2.3.4", "1.2.x", "1.-2.3", "1.2.3/../x"}) {
        manifest = describe(version, newer.file());
        EXPECT_EQ(run(), unreadable) << version;
    }
    // The manifest is still the last malformed one, so this also shows that the status is judged
    // before the contents.
    status = 404;
    EXPECT_EQ(run(), "The server for updates answered: 404 Not Found");
}

TEST(KeptPackage, ReplacesEarlierOnesInAPrivateFolder) {
    const TempFolder home;
    const auto folder = home / "updates";
    keep_package(folder, "1.0.0", as_bytes("a"));
    // The folder does not exist before the first call; the second call must remove the package of
    // the first.
    const auto path = keep_package(folder, "1.0.1", as_bytes("b"));
    EXPECT_EQ(as_text(read_file(path)), "b");
    EXPECT_FALSE(std::filesystem::exists(folder / "orvanpdf-1.0.0.deb"));
    EXPECT_EQ(std::filesystem::status(folder).permissions(), std::filesystem::perms::owner_all);
}

}  // namespace
}  // namespace orvan::app
