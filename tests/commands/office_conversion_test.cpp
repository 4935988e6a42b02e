/*
 * Runs the convert_office_to_pdf and office_convert_cancel commands through CommandCaller and
 * checks their answers, their progress messages and what stays on disk. The first test uses the
 * installed engine; the others point ORVANPDF_SOFFICE_BIN at a small shell script that plays the
 * engine and decides how it ends. TMPDIR lies inside each test's own folder, so leftovers() sees
 * what that test's conversions left there. Tests set the variable before they call convert().
 */
#include <gtest/gtest.h>
#include <sys/stat.h>

#include <thread>

#include "base/file.h"
#include "support/command_caller.h"
#include "support/http_server.h"
#include "support/office_engine.h"
#include "support/pdf_reading.h"

namespace orvan::commands {
namespace {

namespace fs = std::filesystem;
using nlohmann::json;

// Members are built in the order declared: the folder must exist before TMPDIR can point into it.
// The constructor body runs last and makes the directory itself. Destruction goes the other way,
// so program is gone before the folder is.
class OfficeConversion : public testing::Test {
  protected:
    OfficeConversion() { fs::create_directory(folder / "tmp"); }

    std::string write(const std::string& name, const std::string& contents) {
        write_file(folder / name, as_bytes(contents));
        return (folder / name).string();
    }
    // The answer is a JSON string holding the path of the PDF on success, hence json::parse in the
    // tests, and plain text starting with "error: " on failure.
    std::string convert(const std::string& path) {
        return program.text("convert_office_to_pdf",
                            {{"path", path}, {"onProgress", {{"$channel", "progress"}}}});
    }
    // What conversions have left, other than their results.
    std::vector<std::string> leftovers() {
        std::vector<std::string> names;
        // Looks at the top level alone; what lies inside a directory with an expected prefix is
        // not reported.
        for (const fs::path& entry : fs::directory_iterator(folder / "tmp")) {
            const std::string name = entry.filename();
            const bool is_expected =
                name.starts_with("orvanpdf-create-") || name.starts_with("orvanpdf-data-");
            if (!is_expected) names.push_back(name);
        }
        return names;
    }

    TempFolder folder;
    Variable temporary{"TMPDIR", (folder / "tmp").string()};
    CommandCaller program;
};

TEST_F(OfficeConversion, WithTheRealEngineNothingLeavesTheMachine) {
    const HttpServer server([](const ServedRequest&) { return ServedReply{}; });
    const std::string secret = write("secret.txt", "the neighbour's file");
    // Stylesheet, background and picture each name an address on the local server, so an engine
    // that loads linked content would raise its request count.
    const std::string page = "<html><meta charset=utf-8><link rel=stylesheet href='" +
                             server.url("/style") + "'><body background='" + server.url("/back") +
                             "'><p>Strana</p><p>Ugovor o šljivama</p><p>Kraj</p><img src='" +
                             server.url("/picture") + "'></html>";
    // Space, %, # and ? would change the meaning of a file URL if left unescaped. The name also
    // has two dots and an upper-case extension, and the content is HTML in spite of it.
    const std::string path = json::parse(convert(write("Šljive 100%20 #1?.final.DOC", page)));
    EXPECT_EQ(program.take_messages(),
              "{\"stage\":\"queued\",\"jobId\":0}\n{\"stage\":\"converting\"}\n"
              "{\"stage\":\"finishing\"}\n");
    output_of("qpdf", {"--check", path});
    EXPECT_NE(output_of("pdftotext", {path, "-"}).find("Ugovor o šljivama"), std::string::npos);
    EXPECT_EQ(server.request_count(), 0);
    struct stat status {};
    ASSERT_EQ(::stat(path.c_str(), &status), 0);
    // The mask drops the file type bits; 0600 lets the owner alone read and write the result.
    EXPECT_EQ(status.st_mode & 0777, 0600u);
    EXPECT_EQ(leftovers(), std::vector<std::string>{});
}

TEST_F(OfficeConversion, GivesTheEngineAWholePathAndAPrivateProfile) {
    write_program(folder / "engine", "for a; do echo \"$a\"; done > " +
                                         (folder / "arguments").string() +
                                         "\n"
                                         "stat -c %a \"$6\" > " +
                                         (folder / "mode").string() +
                                         "\n"
                                         "printf 'made' > \"$7/-x.final.pdf\"\n");
    const Variable engine("ORVANPDF_SOFFICE_BIN", (folder / "engine").string());
    write("-x.final.rtf", "{\\rtf1}");
    const fs::path before = fs::current_path();
    // A relative name with a leading dash could pass for an option, so the engine has to be given
    // the full path.
    fs::current_path(folder.path());
    const std::string path = json::parse(convert("-x.final.rtf"));
    fs::current_path(before);
    EXPECT_EQ(as_text(read_file(path)), "made");
    const Bytes arguments = read_file(folder / "arguments");
    EXPECT_TRUE(as_text(arguments).starts_with("-env:UserInstallation=file:///"));
    // The newline in front shows that the path is a whole argument, and the last one.
    EXPECT_TRUE(as_text(arguments).ends_with("\n" + (folder / "-x.final.rtf").string() + "\n"));
}

// A file of the older kinds with one stream, which begins in its fourth sector of 512 bytes.
std::string old_document(std::string_view stream, std::string_view begin) {
    std::string file(2048, '\0');
    const auto put = [&](std::size_t at, std::string_view bytes) {
        file.replace(at, bytes.size(), bytes);
    };
    put(0, "\xD0\xCF\x11\xE0\xA1\xB1\x1A\xE1");
    // Sector size as a power of two: 2^9 = 512. Sector n starts at 512 * (n + 1), as the header
    // takes the first 512 bytes.
    put(30, "\x09");
    put(48, "\x01");                   // the list of streams lies in sector 1, sector 0 chains them
    // Chain entries take four bytes each, so this is the one for sector 1; the value marks the end
    // of a chain.
    put(512 + 4, "\xFE\xFF\xFF\xFF");  // it has no other
    // Entries are 128 bytes long; the first belongs to the root and stays zero, the stream takes
    // the second.
    const std::size_t entry = 1024 + 128;
    // Names are UTF-16 little-endian; the high bytes are already zero.
    for (std::size_t i = 0; i < stream.size(); ++i)
        file[entry + 2 * i] = stream[i];
    // Length in bytes with the closing null: "Workbook" gives 2 * 8 + 2 = 18.
    file[entry + 64] = static_cast<char>(2 * stream.size() + 2);
    // The stream starts in sector 2, at 512 * 3 = 1536.
    put(entry + 116, "\x02");
    put(1536, begin);
    return file;
}

TEST_F(OfficeConversion, TellsWhenAnOldDocumentHasAPassword) {
    write_program(folder / "engine", "echo reached >&2");
    const Variable engine("ORVANPDF_SOFFICE_BIN", (folder / "engine").string());
    using namespace std::string_view_literals;
    // The Word pair differs in the lowest bit of byte 11, the encryption flag. In the first
    // workbook, record 0x2F follows the opening record; in the second, 2F is merely data inside
    // that record, so records must be walked by length, not searched for a byte. The sv suffix
    // keeps the embedded nulls.
    const struct {
        std::string_view stream, begin;
        bool is_locked;
    } cases[] = {
        {"WordDocument", "\xEC\xA5\x01\x01\0\0\0\0\0\0\xF8\x13"sv, true},
        {"WordDocument", "\xEC\xA5\x01\x01\0\0\0\0\0\0\xF8\x12"sv, false},
        {"Workbook", "\x09\x08\x02\0\0\x06\x2F\0\x04\0"sv, true},
        {"Workbook", "\x09\x08\x02\0\x2F\0\xE1\0\x02\0"sv, false},
        {"EncryptedSummary", "", true},
        {"PowerPoint Document", "", false},
    };
    for (const auto& [stream, begin, is_locked] : cases) {
        const std::string answer = convert(write("old.doc", old_document(stream, begin)));
        EXPECT_EQ(answer.find("password-protected") != answer.npos, is_locked) << stream;
    }
}

TEST_F(OfficeConversion, RefusesWhatIsNoOfficeDocument) {
    write_program(folder / "engine", "echo reached >&2");
    const Variable engine("ORVANPDF_SOFFICE_BIN", (folder / "engine").string());
    const std::string compound("\xD0\xCF\x11\xE0\xA1\xB1\x1A\xE1 and more");
    const std::string reached = "error: Could not convert this file: reached";
    const std::string type = "error: This file type can't be converted to PDF.";
    // The same compound header means a password under .XLSX, since a plain one is a zip archive,
    // but is normal for .xls. The last content needs its explicit length because of the null in
    // it.
    const struct {
        std::string name, contents, answer;
    } cases[] = {
        {"notes.odt", "", type},
        {".docx", "", type},
        {"name.", "", type},
        {"locked.XLSX", compound,
         "error: This file is password-protected. Remove the password in the original app, then "
         "try again."},
        {"old.xls", compound, reached},
        {"zip.pptx", "PK\x03\x04", reached},
        {"page.docx", "<html>", reached},
        {"noise.docx", std::string("\x9A\x01\x00\x7F", 4),
         "error: Could not convert this file: the file is damaged"},
    };
    for (const auto& test : cases) {
        EXPECT_EQ(convert(write(test.name, test.contents)), test.answer) << test.name;
    }
    EXPECT_EQ(convert((folder / "missing.docx").string()), reached);
    EXPECT_EQ(leftovers(), std::vector<std::string>{});
}

TEST_F(OfficeConversion, TellsWhatWentWrongAndLeavesNothing) {
    const std::string path = write("a.doc", "text");
    const std::string failure = "error: Could not convert this file: ";
    const std::string no_output = "the conversion produced no output";
    const std::string java = "Warning: failed to launch javaldx - java may not function correctly";
    // The last stderr line becomes the reason, except the javaldx warning, which is skipped even
    // when it comes last. A partial PDF does not count if the exit code is 1. The background sleep
    // inherits stderr and would hold it open if only the shell were killed.
    const struct {
        std::string script, answer;
    } cases[] = {
        {"exit 0", failure + no_output},
        {"echo part > \"$7/a.pdf\"; echo first >&2; echo last >&2; exit 1", failure + "last"},
        {"echo '" + java + "' >&2", failure + no_output},
        {"echo 'Error: none' >&2; echo '" + java + "' >&2", failure + "Error: none"},
        {"kill -9 $$", failure + no_output},
        {"sleep 60 & sleep 60", "error: The conversion timed out."},
    };
    const Variable engine("ORVANPDF_SOFFICE_BIN", (folder / "engine").string());
    for (const auto& test : cases) {
        write_program(folder / "engine", test.script);
        const bool is_endless = test.script.starts_with("sleep");
        const Variable limit("ORVANPDF_OFFICE_TIMEOUT_SECS", is_endless ? "+1" : "60");
        EXPECT_EQ(convert(path), test.answer) << test.script;
        EXPECT_EQ(leftovers(), std::vector<std::string>{}) << test.script;
    }
    // With the variable still set, a missing engine is an error that names the path.
    fs::remove(folder / "engine");
    EXPECT_EQ(convert(path), "error: ORVANPDF_SOFFICE_BIN is set but does not exist: " +
                                 (folder / "engine").string());
}

TEST_F(OfficeConversion, OneAfterTheOtherAndEachCanBeCancelled) {
    const std::string path = write("a.doc", "text");
    // The file "running" signals that the engine has started; the sleep keeps it busy until
    // cancelled.
    write_program(folder / "engine", "touch " + (folder / "running").string() + "; sleep 60");
    const Variable engine("ORVANPDF_SOFFICE_BIN", (folder / "engine").string());
    const auto cancel = [&](int job) {
        return program.text("office_convert_cancel", {{"jobId", job}});
    };
    // Polls with no time limit, so the condition must come true at some point.
    const auto wait_until = [](auto condition) {
        while (!condition())
            std::this_thread::sleep_for(std::chrono::milliseconds(5));
    };
    std::string first, second;
    std::thread running([&] { first = convert(path); });
    // Starting the second conversion only now fixes the ids: 0 is converting, 1 has to queue.
    wait_until([&] { return fs::exists(folder / "running"); });
    std::thread waiting([&] { second = convert(path); });
    // Cancelling answers "false" until job 1 is known, hence the retries.
    wait_until([&] { return cancel(1) == "true"; });
    // Job 1 has no "converting" stage: it was cancelled while still queued.
    EXPECT_EQ(program.take_messages(),
              "{\"stage\":\"queued\",\"jobId\":0}\n{\"stage\":\"converting\"}\n"
              "{\"stage\":\"queued\",\"jobId\":1}\n");
    EXPECT_EQ(cancel(0), "true");
    // Both threads must be joined before their strings are read.
    running.join();
    waiting.join();
    EXPECT_EQ(first, "error: The conversion was cancelled.");
    EXPECT_EQ(second, first);
    // A job that has ended can no longer be cancelled.
    EXPECT_EQ(cancel(0), "false");
    EXPECT_EQ(leftovers(), std::vector<std::string>{});
}

}  // namespace
}  // namespace orvan::commands
