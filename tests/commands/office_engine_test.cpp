/*
 * Checks how the office conversion engine is fetched, installed, judged and removed, by running
 * its commands against a local HTTP server. A test calls offer() to set the manifest and the
 * archive, then runs a command; the requests it makes come back to serve(), which answers from
 * those two members. As serve() reads them at the time of the request, a test may still spoil them
 * between offer() and install(). Outcomes are compared as exact JSON or "error: " text, and by
 * what is left in engine_folder().
 */
#include "support/office_engine.h"

#include <gtest/gtest.h>

#include <condition_variable>
#include <thread>

#include "base/file.h"
#include "morvel/core/digest.h"
#include "support/command_caller.h"
#include "support/http_server.h"
#include "support/pdf_reading.h"

namespace orvan::commands {
namespace {

namespace fs = std::filesystem;
using nlohmann::json;

// Where the program lies below a version's folder. It has to match the first entry of
// engine_archive(), since one test puts programs there by hand instead of installing them.
constexpr const char* program_in_engine = "LibreOffice/program/soffice";

// The archive of an engine that runs `script`, with what people of ill will would add to it.
Bytes engine_archive(const std::string& script) {
    const TempFolder folder;
    write_program(folder / "soffice", script);
    // add() gives an entry the data "x" and mode 0755, and sets keywords such as type or linkname
    // on it. Links and the pipe get size 0, because addfile() copies as many bytes as the size
    // says. "deeper" looks harmless as text, where here/here/../.. cancels out to the folder
    // itself; but "here" is a link to ".", so when followed it leads two folders up.
    write_program(folder / "make.py", R"(
import io, sys, tarfile
with tarfile.open(sys.argv[2], "w:gz") as tar:
    def add(name, **members):
        entry = tarfile.TarInfo(name)
        data = members.pop("data", b"x")
        entry.size, entry.mode = len(data), 0o755
        for member, value in members.items():
            setattr(entry, member, value)
        if entry.type != tarfile.REGTYPE: entry.size = 0
        tar.addfile(entry, io.BytesIO(data))
    add("LibreOffice/program/soffice", data=open(sys.argv[1], "rb").read())
    add("LibreOffice/program/._soffice")
    add("../../escaped")
    add("LibreOffice/../../../escaped")
    add("/rooted")
    add("out", type=tarfile.SYMTYPE, linkname="../..")
    add("out/escaped")
    add("here", type=tarfile.SYMTYPE, linkname=".")
    add("deeper", type=tarfile.SYMTYPE, linkname="here/here/../..")
    add("hard", type=tarfile.LNKTYPE, linkname="../installed.json")
    add("pipe", type=tarfile.FIFOTYPE)
)");
    output_of("python3", {(folder / "make.py").string(), (folder / "soffice").string(),
                          (folder / "engine.tar.gz").string()});
    return read_file(folder / "engine.tar.gz");
}

// Serves a manifest, and the archive that it names.
class OfficeEngine : public testing::Test {
  protected:
    void offer(const std::string& version, Bytes new_archive) {
        // The archive is stored before it is hashed, so the digest covers exactly what serve()
        // will send. A test that changes the archive afterwards gets a mismatch.
        archive = std::move(new_archive);
        const std::string digest =
            hex_upper(morvel::compute_digest(morvel::DigestAlgorithm::Sha256, archive));
        // The digest is sent in capitals with a space before it, and installing must accept that.
        // The size 7 is not the archive's: the manifest command passes it on, while the progress
        // messages tell the real length.
        const json build = {{"url", server.url("/engine")}, {"sha256", " " + digest}, {"size", 7}};
        // Both processor types get the same build, so that the tests run on either.
        manifest = {{"version", version},
                    {"platforms",
                     {{"x86_64-unknown-linux-gnu", build}, {"aarch64-unknown-linux-gnu", build}}}};
    }
    ServedReply serve(const ServedRequest& request) {
        if (request.path == "/components/office-engine.json") {
            // A manifest that is a JSON string is sent as it stands. This allows texts that a JSON
            // object cannot hold, such as one with the same key twice.
            return {.body = to_bytes(manifest.is_string() ? manifest.get<std::string>()
                                                          : manifest.dump())};
        }
        // An empty archive stands for a server that accepts the request and then falls silent.
        if (request.path == "/engine") return {.body = archive, .hang = archive.empty()};
        return {.status = 404};
    }
    // Returns when the installation has ended, with the new status or an error; to act in the
    // middle of one, call it on a thread of its own. Its progress is fetched with
    // program.take_messages().
    std::string install() {
        return program.text("office_engine_install", {{"onProgress", {{"$channel", "progress"}}}});
    }
    std::string status() { return program.text("office_engine_status"); }
    fs::path engine_folder() { return program.state().platform.data_folder() / "office-engine"; }
    std::vector<std::string> names() {
        std::vector<std::string> found;
        for (const fs::path& entry : fs::directory_iterator(engine_folder()))
            found.push_back(entry.filename());
        // A directory iterator promises no order, so the names are sorted before they are
        // compared.
        std::ranges::sort(found);
        return found;
    }

    // The order of these members matters. The server's handler reads the manifest and the archive,
    // so they are declared before it and outlive it; the address is made from the server's and
    // comes last.
    json manifest;
    Bytes archive;
    CommandCaller program;
    const HttpServer server{[this](const ServedRequest& request) { return serve(request); }};
    Variable address{"ORVANPDF_OFFICE_ENGINE_URL", server.url("")};
};

TEST_F(OfficeEngine, IsJudgedByItsMarkerAndProgram) {
    const TempFolder no_programs;
    // With PATH leading to an empty folder, an office program of the machine that runs the test
    // cannot change the status.
    const Variable path("PATH", no_programs.path().string());
    const std::string none = R"({"state":"notInstalled"})";
    const std::string broken = R"({"state":"corrupted"})";
    const auto ready = [](const std::string& version) {
        return R"({"state":"ready","version":")" + version + "\"}";
    };
    const auto old = [](const std::string& version) {
        return R"({"state":"updateRequired","installed":")" + version + "\"}";
    };
    EXPECT_EQ(status(), none);
    // Without a marker these programs count for nothing, hence "notInstalled" below. For 28 a
    // folder stands where the program should be.
    for (const char* version : {"26.2.3", "26.2.4.0", "27", "abc", "26.2.4"})
        write_program(engine_folder() / version / program_in_engine, "");
    fs::create_directories(engine_folder() / "28" / program_in_engine);
    EXPECT_EQ(status(), none);
    const struct {
        std::string marker, status;
    } cases[] = {
        {R"({"version":"26.2.3"})", old("26.2.3")},
        {R"({"version":"26.2.4.0"})", ready("26.2.4.0")},
        {R"({"more":[1],"version":"27"} )"
         "\n",
         ready("27")},
        {R"({"version":"abc"})", old("abc")},
        {R"({"version":"28"})", broken},
        {R"({"version":"29"})", broken},
        {R"({"version":"27"} x)", none},
        {R"({"version":27})", none},
        {R"({"version":"27","version":"27"})", none},
        {R"({"version":"../office-engine/27"})", none},
        {R"({"version":".."})", none},
    };
    for (const auto& test : cases) {
        write_file(engine_folder() / "installed.json", as_bytes(test.marker));
        EXPECT_EQ(status(), test.status) << test.marker;
    }
    // The last marker above was an invalid one, so the program found through PATH is taken now. A
    // marker of an outdated engine goes before it, as the next status shows.
    write_program(no_programs / "soffice", "");
    EXPECT_EQ(status(), ready("system"));
    write_file(engine_folder() / "installed.json", as_bytes(R"({"version":"26.2.3"})"));
    EXPECT_EQ(status(), old("26.2.3"));
    EXPECT_EQ(program.text("convert_office_to_pdf",
                           {{"path", "/a.doc"}, {"onProgress", {{"$channel", "progress"}}}}),
              "error: The Office conversion engine is not installed.");
    {
        // The variable goes before both marker and PATH, and its program need not exist for this
        // status.
        const Variable replacing("ORVANPDF_SOFFICE_BIN", "/nowhere");
        EXPECT_EQ(status(), ready("env"));
    }
    EXPECT_EQ(program.text("office_engine_remove"), "null");
    EXPECT_FALSE(fs::exists(engine_folder()));
    EXPECT_EQ(program.text("office_engine_remove"), "null");
}

TEST_F(OfficeEngine, IsInstalledWithinItsFolder) {
    fs::create_directories(engine_folder());
    write_file(engine_folder() / ".download-1.tar.gz", as_bytes("half"));  // of a killed program
    offer("27.1", engine_archive("exit 0"));
    EXPECT_EQ(program.text("office_engine_manifest"), R"({"version":"27.1","size":7})");
    // Each round ends by leaving the file "former" in the version's folder. That the second round
    // no longer finds it shows that the folder is replaced, not unpacked over.
    for (int time = 0; time < 2; ++time) {  // the second replaces the first
        program.take_messages();
        EXPECT_EQ(install(), R"({"state":"ready","version":"27.1"})");
        const std::string size = std::to_string(archive.size());
        EXPECT_EQ(program.take_messages(), R"({"stage":"downloading","bytes":)" + size +
                                               R"(,"total":)" + size +
                                               "}\n{\"stage\":\"verifying\"}\n"
                                               "{\"stage\":\"installing\"}\n");
        // Besides the version and its marker nothing may stay, neither the half download from
        // before nor a temporary file of this installation.
        EXPECT_EQ(names(), (std::vector<std::string>{"27.1", "installed.json"}));
        const fs::path version = engine_folder() / "27.1";
        EXPECT_FALSE(fs::exists(version / "former"));
        // The leading slash is dropped, so "/rooted" lands within the version's folder.
        EXPECT_TRUE(fs::exists(version / "rooted"));
        EXPECT_FALSE(fs::exists(version / "LibreOffice/program/._soffice"));
        // symlink_status() looks at the entry itself. A plain exists() follows links and would
        // miss one that leads nowhere.
        for (const char* name : {"deeper", "hard", "pipe"})
            EXPECT_FALSE(fs::exists(fs::symlink_status(version / name))) << name;
        // The link "out" was left out, so "out/escaped" made a real folder of that name.
        EXPECT_TRUE(fs::is_directory(fs::symlink_status(version / "out")));
        // Seen from the folder 27.1, both "../../escaped" and "LibreOffice/../../../escaped" lead
        // to the parent of engine_folder().
        for (const fs::path& parent : {engine_folder(), engine_folder().parent_path()})
            EXPECT_FALSE(fs::exists(parent / "escaped"));
        write_program(version / "former", "");
    }
}

TEST_F(OfficeEngine, KeepsTheFormerOneUntilItsSuccessorIsWhole) {
    const Bytes good = engine_archive("exit 0");
    offer("27.1", good);
    install();
    const std::string former = status();
    const std::vector<std::string> files = names();

    offer("27.1", good);
    // One bit is flipped after offer() took the digest, so the check of the digest fails. The next
    // two archives are offered with their right digests and get as far as unpacking.
    archive[40] ^= 1;
    EXPECT_EQ(install(),
              "error: The downloaded component failed its integrity check. Please try again.");
    offer("27.1", to_bytes("no archive"));
    EXPECT_TRUE(install().starts_with("error: Could not unpack the component: "));
    offer("27.1", Bytes(good.begin(), good.end() - 60));
    EXPECT_TRUE(install().starts_with("error: Could not unpack the component: "));
    offer("../27.1", good);
    EXPECT_EQ(install(), "error: Component manifest is invalid: the version is no plain name");
    offer("27.1", good);
    manifest["platforms"] = {{"other", manifest["platforms"]["x86_64-unknown-linux-gnu"]}};
    EXPECT_EQ(install(), "error: No engine build is available for this platform yet.");
    manifest = "{\"version\":\"1\",\"version\":\"1\",\"platforms\":{}}";
    EXPECT_EQ(install(), "error: Component manifest is invalid: duplicate field `version`");
    EXPECT_EQ(status(), former);
    EXPECT_EQ(names(), files);

    // This archive unpacks, but its program exits with 1, and what it wrote to stderr ends the
    // message. Afterwards the folder 27.1 is still there, but neither 28 nor a marker.
    offer("28", engine_archive("echo 'no library' >&2; exit 1"));
    EXPECT_EQ(install(), "error: The conversion engine failed its health check: no library");
    EXPECT_EQ(names(), std::vector<std::string>{"27.1"});
}

TEST_F(OfficeEngine, IsFetchedFromSafeAddressesOnly) {
    const std::string unreachable = "error: Could not reach the component server: ";
    // In the second address "localhost:1" is a user name and password, and the host is
    // example.invalid; in the last, localhost is merely the beginning of a longer name. Comparing
    // the start of the text would take both for the local machine.
    for (const char* unsafe : {"http://example.invalid", "http://localhost:1@example.invalid",
                               "file:///etc", "http://localhost.example.invalid"}) {
        const Variable other("ORVANPDF_OFFICE_ENGINE_URL", unsafe);
        const std::string answer = program.text("office_engine_manifest");
        EXPECT_TRUE(answer.starts_with(unreachable + "Protocol ")) << answer;
    }
    const Variable none("ORVANPDF_OFFICE_ENGINE_URL", "");
    EXPECT_EQ(program.text("office_engine_manifest"), unreachable + "no server is set");
}

TEST_F(OfficeEngine, ADownloadCanBeCancelledAlsoAfterASecondTry) {
    offer("27.1", {});  // the server falls silent
    EXPECT_EQ(program.text("office_engine_cancel_install"), "false");
    std::string first;
    // install() blocks while the server is silent, so it runs on its own thread; "first" may be
    // read after join() and not before.
    std::thread running([&] { first = install(); });
    // The first request is for the manifest, the second for the archive. Waiting for both makes
    // sure that the download is under way when it is cancelled.
    while (server.request_count() < 2)
        std::this_thread::sleep_for(std::chrono::milliseconds(5));
    // The refused second try must not disturb the state of the first, which the cancelling after
    // it relies on.
    EXPECT_EQ(install(), "error: An engine install is already in progress.");
    EXPECT_EQ(program.text("office_engine_cancel_install"), "true");
    running.join();
    EXPECT_EQ(first, "error: The download was cancelled.");
    EXPECT_EQ(names(), std::vector<std::string>{});
    EXPECT_EQ(program.text("office_engine_cancel_install"), "false");
}

}  // namespace
}  // namespace orvan::commands
