/*
 * Prints through small shell scripts that are found in place of lp, lpstat and lpoptions, and
 * checks what reached them. The fixture puts its folder into the environment, opens a document of
 * three pages and builds requests out of single sheets. A script writes down its arguments or
 * copies the file it was given, and the test then reads that from the folder. Other tests look at
 * refusals, at the list of printers and at captured files.
 */
#include <gtest/gtest.h>
#include <sys/stat.h>

#include "pdfobj/full_writer.h"
#include "support/open_file.h"
#include "support/pdf_builder.h"
#include "support/pdf_reading.h"

namespace orvan::commands {
namespace {

using nlohmann::json;

// Small programs stand in for those of the print service.
class PrintCommands : public OpenFile {
  protected:
    // The folder comes first in PATH, so a script written there is found before a system program
    // of the same name. TMPDIR points to the same folder, where copies_left looks for what
    // printing left behind.
    PrintCommands() {
        ::setenv("PATH", (folder.path().string() + ":" + old_path).c_str(), 1);
        ::setenv("TMPDIR", folder.path().c_str(), 1);
        open(text_pdf({"one", "two", "three"}));
    }
    ~PrintCommands() override {
        ::setenv("PATH", old_path.c_str(), 1);
        ::unsetenv("TMPDIR");
    }

    void install(const std::string& name, const std::string& script) {
        write_file(folder / name, as_bytes("#!/bin/sh\n" + script));
        ::chmod((folder / name).c_str(), 0755);
    }

    json sheet(int page) {
        // 612 x 792 points are 8.5 x 11 inches. The printer is told 612 / 72 * 25.4 = 215.90 and
        // 792 / 72 * 25.4 = 279.40 millimetres.
        const json a4 = {{"width", 612}, {"height", 792}};
        return {{"key", "s"},
                {"sheetNumber", 1},
                {"pageIndex", page - 1},
                {"pageNumber", page},
                {"sourceSize", a4},
                {"paperSize", a4},
                {"placedRect", {0, 0, 612, 792}},
                {"sourceScale", 1}};
    }
    // The settings are an array, so their order counts: the expected call to lp takes Office as
    // the printer, 2 as the number of copies and true as collating.
    json request(const std::vector<json>& sheets) {
        return {{"documentId", id},
                {"annotations", json::array()},
                {"settings",
                 {"Office", 2, true, "grayscale", "longEdge", 300, "pdf", "a4", 0, 0, "", "auto"}},
                {"sheets", sheets},
                {"title", "report.pdf"}};
    }
    std::string print(const json& request) {
        return program.text("print_document", {{"request", request}});
    }
    std::size_t copies_left() {
        std::size_t count = 0;
        for (const auto& entry : std::filesystem::directory_iterator(folder.path()))
            count += entry.path().filename().string().starts_with("orvanpdf-print-");
        return count;
    }

    // Although declared last, it is read before the body of the constructor changes PATH, since
    // members are initialised first.
    const std::string old_path = ::getenv("PATH");
};

TEST_F(PrintCommands, HandsACopyToThePrinter) {
    // The script writes its arguments to a file, one per line, and copies the last one, the
    // document, because the program deletes its own copy after printing.
    install("lp",
            "cd $(dirname $0); for a in \"$@\"; do printf '%s\\n' \"$a\"; last=$a; done > said\n"
            "cp \"$last\" sent.pdf\n");
    // Sheets sent in the order 3, 2, 1 arrive as the pages 1,2,3 together with
    // outputorder=reverse.
    EXPECT_EQ(print(request({sheet(3), sheet(2), sheet(1)})), "null");
    const std::string said(as_text(read_file(folder / "said")));
    EXPECT_TRUE(said.starts_with(
        "-d\nOffice\n-t\nreport.pdf\n-n\n2\n-o\nCollate=True\n-o\nsides=two-sided-long-edge\n"
        "-o\nprint-color-mode=monochrome\n-o\nprint-quality=4\n-o\nmedia=Custom.215.90x279.40mm\n"
        "-o\noutputorder=reverse\n-P\n1,2,3\n"))
        << said;
    EXPECT_EQ(pages_of(folder / "sent.pdf"), "one|two|three|");
    EXPECT_EQ(copies_left(), 0u);
    EXPECT_EQ(program.text("is_document_dirty", {{"documentId", id}}), "false");
}

// A layer or a note can be there for paper only. People get what they have seen.
TEST_F(PrintCommands, PaperSaysWhatTheWindowShows) {
    install("lp", "for a in \"$@\"; do last=$a; done; cp \"$last\" $(dirname $0)/sent.pdf\n");
    const std::string states = "/Usage<</View<</ViewState/OFF>>/Print<</PrintState/ON>>>>";
    const std::string look = stream_object("BT /F 9 Tf (9) Tj ET", "/Subtype/Form/BBox[0 0 9 9]"
                                                                   "/Resources<</Font<</F 5 0 R>>>>");
    // The digits tell what was printed: 75 is the page's own text, 0 is inside the layer and 9 is
    // the annotation. So 759 means that the layer is missing and 750 that the annotation is.
    struct Case {
        const char* name;
        std::string layer, settings, flags, shown;
    };
    for (const Case& test : {
             Case{"a usual layer", "6 0 R", "", "4", "7509"},
             Case{"one that is off", "6 0 R", "/OFF[6 0 R]", "4", "759"},
             Case{"one for paper", "7 0 R", "/AS[<</Event/Print/OCGs[7 0 R]>>]", "4", "759"},
             Case{"one that nothing lists", "<</Type/OCG" + states + ">>", "", "4", "759"},
             Case{"one for another purpose", "8 0 R", "/OFF[8 0 R]", "4", "7509"},
             Case{"a note for paper", "6 0 R", "", "36", "750"},
             Case{"a text that says nothing of paper", "6 0 R", "", "0", "7509"},
             Case{"a button for the screen", "6 0 R", "", "0/Ff 65536", "750"},
         }) {
        // The flags are put behind /F of the annotation. 4 is the flag for printing, 36 adds the
        // one that hides it in the window, and 0 is shown but not meant for paper. The text 0/Ff
        // 65536 brings a second entry along, the flag of a push button.
        open(build_pdf({
            "<</Type/Catalog/Pages 2 0 R/OCProperties<</OCGs[6 0 R 7 0 R 8 0 R]/D<<" +
                test.settings + ">>>>>>",
            "<</Type/Pages/Kids[3 0 R]/Count 1/MediaBox[0 0 99 99]>>",
            "<</Type/Page/Parent 2 0 R/Contents 4 0 R/Resources<</Font<</F 5 0 R>>/Properties<</L " +
                test.layer + ">>>>/Annots[<</Subtype/Stamp/Rect[60 9 69 18]/AP<</N 9 0 R>>/F " +
                test.flags + ">>]>>",
            stream_object("BT /F 9 Tf 9 9 Td (75) Tj /OC /L BDC (0) Tj EMC ET"),
            "<</Type/Font/Subtype/Type1/BaseFont/Helvetica>>",
            "<</Type/OCG/Name(a)>>",
            "<</Type/OCG/Name(b)" + states + ">>",
            "<</Type/OCG/Name(c)/Intent/Design>>",
            look,
        }));
        ASSERT_EQ(print(request({sheet(1)})), "null") << test.name;
        std::string text = pages_of(folder / "sent.pdf");
        // Separators and blanks depend on the layout, so only the digits are compared.
        std::erase_if(text, [](char c) { return c < '0' || c > '9'; });
        EXPECT_EQ(text, test.shown) << test.name;
    }
}

TEST_F(PrintCommands, RefusalsLeaveNothingBehind) {
    install("lp", "echo 'lp: Error - no such printer' >&2; exit 1\n");
    EXPECT_EQ(print(request({sheet(1)})),
              "error: Could not send print job: lp: Error - no such printer");
    json wrong = sheet(1);
    wrong["pageNumber"] = 2;
    EXPECT_EQ(print(request({wrong})), "error: Printable sheet page number is inconsistent.");
    json poster = sheet(1);
    poster["tile"] = {0, 1, 2, 2, 0, false, false, ""};
    EXPECT_EQ(print(request({poster})),
              "error: Poster tiling is currently available with native Windows printing only.");
    EXPECT_EQ(print(request({})), "error: There are no printable sheets.");
    EXPECT_EQ(program.text("cleanup_print_document", {{"documentId", id}}),
              "error: That document is no longer open. Please open the PDF again.");
    EXPECT_EQ(copies_left(), 0u);
}

TEST_F(PrintCommands, DocumentsThatForbidPrinting) {
    const auto document = pdfobj::Document::open(share(text_pdf({"secret"})));
    // The user password is empty, so the file opens without one but with the restriction in force.
    const auto protection = pdfobj::Protection::create("", "owner", {.print = false});
    const std::string path = (folder / "b.pdf").string();
    write_file(path, pdfobj::write_document(document, {.protection = &protection}));
    id = program.open(path);
    EXPECT_EQ(print(request({sheet(1)})), "error: The owner password is needed to print this PDF.");
}

TEST_F(PrintCommands, Printers) {
    // Only two printers may come out: the indented line is a reason that belongs to Alpha. Office
    // is expected first though lpstat names it second.
    install("lpstat",
            "case $1 in\n"
            "-d) echo 'system default destination: Office' ;;\n"
            "-p) echo 'printer Alpha disabled since today -'\n"
            "    echo '  reason unknown'\n"
            "    echo 'printer Office now printing Office-5.  enabled' ;;\n"
            "esac\n");
    const json printers = json::parse(program.text("list_printers", json::object()));
    ASSERT_EQ(printers.size(), 2u);
    EXPECT_EQ(printers[0].dump(),
              R"({"displayName":"Office","driverName":null,"isDefault":true,"isOnline":true,)"
              R"("jobs":0,"name":"Office","portName":null,"status":"Printing"})");
    EXPECT_EQ(printers[1]["status"], "Disabled");
    // A star marks the choice in force. The first line has one too, so the paper must be read from
    // the line for PageSize.
    install("lpoptions",
            "echo 'Duplex/Sides: *None Tumble'\n"
            "echo \"PageSize/Media Size: Letter *A4 $2\"\n");
    const json office = {{"printerName", "Office"}};
    EXPECT_EQ(program.text("printer_paper", office), "\"A4\"");
    install("lpoptions", "exit 1\n");
    EXPECT_EQ(program.text("printer_paper", office), "\"\"");
    // This failure means an empty list; the same exit code with another message is an error.
    install("lpstat", "echo 'lpstat: No destinations added.' >&2; exit 1\n");
    EXPECT_EQ(program.text("list_printers", json::object()), "[]");
    install("lpstat", "echo 'lpstat: Scheduler is not running.' >&2; exit 1\n");
    EXPECT_EQ(program.text("list_printers", json::object()),
              "error: Could not query default printer: lpstat: Scheduler is not running.");
}

TEST_F(PrintCommands, CapturedFilesAreKeptOrNot) {
    const std::string captured = (folder / "captured").string();
    write_file(captured, as_bytes("%PDF-1.7"));
    const std::string target = (folder / "kept.pdf").string();
    EXPECT_EQ(program.text("validate_captured_pdf", {{"path", captured}}), "null");
    // The folder does not exist, so the move fails. The captured file has to survive that, as the
    // next call moves it.
    EXPECT_EQ(program.text("finalize_print_capture",
                           {{"temp", captured}, {"target", (folder / "no/kept.pdf").string()}}),
              "error: File error: No such file or directory");
    EXPECT_EQ(program.text("finalize_print_capture", {{"temp", captured}, {"target", target}}),
              "null");
    EXPECT_FALSE(std::filesystem::exists(captured));
    EXPECT_EQ(program.text("discard_print_capture", {{"temp", target}}), "null");
    // Discarding a file that is already gone is no error.
    EXPECT_EQ(program.text("discard_print_capture", {{"temp", target}}), "null");
}

}  // namespace
}  // namespace orvan::commands
