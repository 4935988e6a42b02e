/*
 * Tests how the program's arguments become documents to open and a print capture, and how a
 * further launch passes them on as events with paths that no longer depend on its folder.
 */
#include "app/launch.h"

#include <gtest/gtest.h>

namespace orvan::app {
namespace {

using Texts = std::vector<std::string>;

TEST(LaunchFiles, AreTheArgumentsWithoutOptionsAndTheFirstCapture) {
    // --from-print uses up the argument after it, so that one is no document. An empty capture
    // still counts as the first: the b.pdf after it is neither a capture nor a document.
    const struct {
        Texts arguments;
        Texts documents;
        std::optional<std::string> print_capture;
    } cases[] = {
        {{"a.pdf", "--from-print", "/tmp/c.pdf", "B.PDF", "-x.pdf", "notes.txt"},
         {"a.pdf", "B.PDF", "notes.txt"},
         "/tmp/c.pdf"},
        // File managers know a PDF by its contents.
        {{"scan", "", "letter.docx"}, {"scan", "letter.docx"}, std::nullopt},
        {{"--from-print"}, {}, std::nullopt},
        {{"--from-print", "", "--from-print", "b.pdf"}, {}, std::nullopt},
        {{"--from-print", "a.pdf", "--from-print", "b.pdf"}, {}, "a.pdf"},
    };
    for (const auto& [arguments, documents, print_capture] : cases) {
        // The first argument is the program itself and must be skipped, even when its name looks
        // like a PDF.
        Texts with_program{"program.pdf"};
        with_program.insert(with_program.end(), arguments.begin(), arguments.end());
        const LaunchFiles files = read_launch_files(with_program);
        EXPECT_EQ(files.documents, documents);
        EXPECT_EQ(files.print_capture, print_capture);
    }
}

TEST(LaunchFiles, OfAFurtherLaunchCountFromItsFolder) {
    const LaunchFiles files{{"a.pdf", "/abs/b.pdf"}, "c.pdf"};
    // Each entry is the event's name followed directly by its JSON: a list for the documents, a
    // single string for the capture. The absolute path stays as it is.
    Texts events;
    emit_launch_files(
        [&](std::string_view event, const std::string& payload) {
            events.push_back(std::string(event) + payload);
        },
        files.resolved_in("/home/me"));
    EXPECT_EQ(events, (Texts{R"(open-file["/home/me/a.pdf","/abs/b.pdf"])",
                             R"(print-capture"/home/me/c.pdf")"}));
}

}  // namespace
}  // namespace orvan::app
