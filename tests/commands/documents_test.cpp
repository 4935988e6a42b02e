/*
 * Takes documents through their life by command: opening, changing, saving, closing, and exporting
 * as text or pictures. The fixture writes a fresh three-page PDF before each test, and most tests
 * open it and use the returned id for what follows. Several tests replace or remove the file
 * behind an open document, to tell what is answered from memory from what is read from disk. The
 * last test runs the separate tool without its PDF engine.
 */
#include "commands/documents.h"

#include <gtest/gtest.h>

#include "base/file.h"
#include "base/image.h"
#include "base/process.h"
#include "build_paths.h"
#include "pdfobj/full_writer.h"
#include "support/open_file.h"
#include "support/pdf_builder.h"
#include "support/temp_folder.h"

namespace orvan::commands {
namespace {

class DocumentCommands : public OpenFile {
  protected:
    // The texts are placed in PDF strings, where parentheses need a backslash; the page itself
    // reads "Second (2)".
    void SetUp() override { write_file(pdf, text_pdf({"First", "Second \\(2\\)", "Third"})); }

    std::string read(const std::string& name) {
        return std::string(as_text(read_file(folder / name)));
    }
};

TEST_F(DocumentCommands, OpeningDescribesTheDocument) {
    const std::string answer = program.text("open_pdf", {{"path", pdf}, {"opId", "1"}});
    const std::string id = nlohmann::json::parse(answer)["id"];
    EXPECT_EQ(id.size(), 36U);
    // In the text form of a UUID, 8-4-4-4-12 digits, position 14 holds the version: 4 means
    // random.
    EXPECT_EQ(id[14], '4');
    const std::string size = R"({"width":612.0,"height":792.0})";
    // Compared as text and not as parsed JSON, so the order of the keys and the form of numbers
    // such as 612.0 are fixed too.
    EXPECT_EQ(answer, R"({"id":")" + id + R"(","path":")" + pdf +
                          R"(","pageCount":3,"pageSizes":[)" + size + "," + size + "," + size +
                          R"(],"title":null,"author":null,"encrypted":false,"signatureCount":0,)"
                          R"("signatureInspectionComplete":false,"signatures":[]})");
}

TEST_F(DocumentCommands, OpeningFailsWithTheSystemsWords) {
    EXPECT_EQ(program.text("open_pdf", {{"path", folder / "b.pdf"}, {"opId", "1"}}),
              "error: File error: No such file or directory");
}

TEST_F(DocumentCommands, ACancellationStopsOneOpening) {
    // The cancellation may come before the opening it is meant for. It is remembered by opId and
    // used up by one opening, so the second attempt with the same id succeeds.
    EXPECT_EQ(program.text("cancel_open", {{"opId", "1"}}), "null");
    EXPECT_EQ(program.text("open_pdf", {{"path", pdf}, {"opId", "1"}}),
              "error: The document open was canceled.");
    EXPECT_EQ(program.json("open_pdf", {{"path", pdf}, {"opId", "1"}})["pageCount"], 3);
}

TEST_F(DocumentCommands, AClosedDocumentIsGone) {
    const std::string id = program.open(pdf);
    EXPECT_EQ(program.text("close_pdf", {{"documentId", id}}), "null");
    // Closing twice is no error, but using the id afterwards is.
    EXPECT_EQ(program.text("close_pdf", {{"documentId", id}}), "null");
    EXPECT_EQ(program.text("snapshot_document", {{"documentId", id}}),
              "error: That document is no longer open. Please open the PDF again.");
}

TEST_F(DocumentCommands, ChangesAreUndoneAndSaved) {
    const std::string id = program.open(pdf);
    // Taken before the rotation and handed back unchanged below, in the very form in which the
    // command returned it.
    const nlohmann::json snapshot = program.json("snapshot_document", {{"documentId", id}});
    program.json("rotate_pages", {{"documentId", id}, {"indices", {0}}, {"delta", 90}});
    EXPECT_EQ(program.text("is_document_dirty", {{"documentId", id}}), "true");
    const nlohmann::json meta =
        program.json("restore_document_from_bytes", {{"documentId", id}, {"bytes", snapshot}});
    EXPECT_EQ(meta["pageSizes"][0]["width"], 612.0);
    const std::string copy = folder / "copy.pdf";
    EXPECT_EQ(program.text("save_document", {{"documentId", id}, {"outputPath", copy}}), "null");
    EXPECT_EQ(program.text("is_document_dirty", {{"documentId", id}}), "false");
    // The restored document is written byte for byte as it was opened, with no trace of the
    // rotation.
    EXPECT_EQ(read("copy.pdf"), read("a.pdf"));
    // Saving elsewhere clears the dirty mark but does not move the document to the new path.
    EXPECT_EQ(document_path(program.state(), id), pdf);
}

TEST_F(DocumentCommands, SavingCanSpareWhatOthersWroteMeanwhile) {
    const std::string id = program.open(pdf);
    // With onlyIfUnchanged, the save goes ahead only if the file still holds what this document
    // last read from it or wrote to it.
    const auto save = [&](bool only_if_unchanged) {
        return program.text(
            "save_document",
            {{"documentId", id}, {"outputPath", pdf}, {"onlyIfUnchanged", only_if_unchanged}});
    };
    const std::string refusal = "error: The file has changed on disk since it was opened.";
    const auto rotate = [&] {
        program.text("rotate_pages", {{"documentId", id}, {"indices", {0}}, {"delta", 90}});
    };
    rotate();
    EXPECT_EQ(save(true), "null");
    EXPECT_EQ(save(true), "null") << "its own work";
    // Changes the file's status but not its bytes, which must not count as a change by others.
    std::filesystem::permissions(pdf, std::filesystem::perms::owner_all);
    EXPECT_EQ(save(true), "null") << "the contents are the same";

    // This writes an encrypted file over the original. The document does not take it for its own
    // save, so the next careful save is refused.
    EXPECT_EQ(program.text("protect_document",
                           {{"documentId", id}, {"userPassword", "u"}, {"outputPath", pdf}}),
              "null");
    rotate();
    EXPECT_EQ(save(true), refusal);
    // After a refusal the changes remain unsaved and the file on disk remains encrypted.
    EXPECT_EQ(program.text("is_document_dirty", {{"documentId", id}}), "true");
    EXPECT_NE(read("a.pdf").find("/Encrypt"), std::string::npos);
    // A forced save replaces the file, and from then on its contents are known again.
    EXPECT_EQ(save(false), "null");
    EXPECT_EQ(save(true), "null");

    write_file(pdf, text_pdf({"Another"}));
    EXPECT_EQ(save(true), refusal);
    const SharedBytes signed_file = share(text_pdf({"With drawings"}));
    write_file(pdf, *signed_file);
    // Tells the state that these bytes are expected at this path. The file differs from the last
    // save just as "Another" did, but now the save is allowed.
    remember_file(program.state(), id, pdf, signed_file);
    EXPECT_EQ(save(true), "null");
    std::filesystem::remove(pdf);
    EXPECT_EQ(save(true), "null") << "nothing to lose";
}

TEST_F(DocumentCommands, PropertiesAreEditedInTheFile) {
    // A title outside ASCII has to survive being written to the file and read back.
    EXPECT_EQ(program.text("set_pdf_info", {{"path", pdf}, {"meta", {{"title", "Уговор"}}}}),
              "null");
    const nlohmann::json properties = program.json("document_properties", {{"path", pdf}});
    EXPECT_EQ(properties["title"], "Уговор");
    EXPECT_EQ(properties["author"], nullptr);
    EXPECT_EQ(properties["sizeBytes"], read("a.pdf").size());
    // A wrong type is refused before anything is written, with the argument and the command named.
    EXPECT_EQ(program.text("set_pdf_info", {{"path", pdf}, {"meta", {{"title", 1}}}}),
              "error: invalid args `meta` for command `set_pdf_info`: invalid type: integer `1`, "
              "expected a string");
}

TEST_F(DocumentCommands, AnOpenDocumentKeepsItsPropertiesWhenItsFileIsReplaced) {
    program.text("set_pdf_info", {{"path", pdf}, {"meta", {{"title", "Mine"}}}});
    const std::string id = program.open(pdf);
    write_file(pdf, text_pdf({"Another"}));
    // The steps must keep this order: "Mine" is in the file when it is opened, "Theirs" only after
    // it has been replaced.
    program.text("set_pdf_info", {{"path", pdf}, {"meta", {{"title", "Theirs"}}}});
    const auto title = [&](const nlohmann::json& arguments) {
        return program.json("document_properties", arguments)["title"];
    };
    // With an id the properties come from the open document, even once the file is gone; with only
    // a path they come from the disk.
    EXPECT_EQ(title({{"path", pdf}, {"documentId", id}}), "Mine");
    EXPECT_EQ(title({{"path", pdf}}), "Theirs");
    std::filesystem::remove(pdf);
    EXPECT_EQ(title({{"path", pdf}, {"documentId", id}}), "Mine");
}

TEST_F(DocumentCommands, WhoeverHasGivenThePasswordReadsTheProperties) {
    // Object 4 holds the title and author; the trailer entry given last makes it the document's
    // information.
    const auto document = pdfobj::Document::open(share(
        build_pdf({"<</Type/Catalog/Pages 2 0 R>>", "<</Type/Pages/Kids[3 0 R]/Count 1>>",
                   "<</Type/Page/Parent 2 0 R/MediaBox[0 0 9 9]>>", "<</Title(Will)/Author(Ana)>>"},
                  "/Info 4 0 R")));
    const auto protection = pdfobj::Protection::create("sesame", "owner", {});
    write_file(pdf, pdfobj::write_document(document, {.protection = &protection}));
    // The password is given only here. The later question refers to the opened document by id and
    // needs none.
    const nlohmann::json opened =
        program.json("open_pdf", {{"path", pdf}, {"opId", "1"}, {"password", "sesame"}});
    const nlohmann::json told =
        program.json("document_properties", {{"path", pdf}, {"documentId", opened["id"]}});
    EXPECT_EQ(told["title"], "Will");
    EXPECT_EQ(told["author"], "Ana");
    // The size is that of the encrypted file on disk, not of the document built above.
    EXPECT_EQ(told["sizeBytes"], read("a.pdf").size());
    // Without the id nobody has given a password, so the title is null, but the command does not
    // fail.
    EXPECT_EQ(program.json("document_properties", {{"path", pdf}})["title"], nullptr);
}

TEST_F(DocumentCommands, FileSizes) {
    write_file(folder / "ten", to_bytes("0123456789"));
    // A missing file and a folder both give null in their place, so the answers stay in step with
    // the paths.
    EXPECT_EQ(
        program.text("file_sizes", {{"paths", {folder / "none", folder.path(), folder / "ten"}}}),
        "[null,null,10]");
}

TEST_F(DocumentCommands, PagesRenderAtTheAskedScale) {
    const std::string id = program.open(pdf);
    const auto size_at = [&](double scale) {
        const Reply reply =
            program.call("render_page", {{"documentId", id}, {"index", 0}, {"scale", scale}});
        const Image image = decode_image(std::get<Bytes>(reply));
        EXPECT_EQ(image.channels, 3U);
        return std::to_string(image.width) + "x" + std::to_string(image.height);
    };
    // At scale 1 a point is a pixel: 612 * 1.5 = 918 and 792 * 1.5 = 1188.
    EXPECT_EQ(size_at(1.5), "918x1188");
    // Scales are held between 0.1 and 8: 612 * 0.1 = 61.2 gives 61 pixels, and 612 * 8 = 4896.
    EXPECT_EQ(size_at(-3), "61x79");
    EXPECT_EQ(size_at(20), "4896x6336");
    // Indices begin at 0, so 3 is the first one past the end of three pages.
    EXPECT_EQ(program.text("render_page", {{"documentId", id}, {"index", 3}, {"scale", 1}}),
              "error: That page does not exist.");
}

TEST_F(DocumentCommands, TextExportSeparatesPages) {
    const std::string id = program.open(pdf);
    const std::string path = folder / "a.txt";
    EXPECT_EQ(program.text("export_document_text", {{"documentId", id}, {"outputPath", path}}),
              "null");
    // A form feed on a line of its own stands between pages; the last page ends with a line break
    // only.
    EXPECT_EQ(read("a.txt"), "First\n\f\nSecond (2)\n\f\nThird\n");
}

TEST_F(DocumentCommands, ExportedTextKeepsTheHyphensOfBrokenWords) {
    // The text closes its own PDF string, moves 30 points down and opens another, so a single page
    // gets two lines with a word broken between them.
    write_file(pdf, text_pdf({"an exam-) Tj 0 -30 Td (ple"}));
    const std::string path = folder / "a.txt";
    program.text("export_document_text", {{"documentId", program.open(pdf)}, {"outputPath", path}});
    EXPECT_EQ(read("a.txt"), "an exam-\r\nple\n");
}

TEST_F(DocumentCommands, ImageExportNumbersByPlaceInTheList) {
    const std::string id = program.open(pdf);
    // Page index 2 comes first and is named scan-1; scan-2 is therefore the first page, 612 / 72 *
    // 36 = 306 pixels wide.
    nlohmann::json request = {
        {"documentId", id}, {"indices", {2, 0}},          {"format", "jpg"},
        {"dpi", 36},        {"outputDir", folder.path()}, {"baseName", "scan"}};
    EXPECT_EQ(program.json("export_pages_to_image", request),
              nlohmann::json({folder / "scan-1.jpg", folder / "scan-2.jpg"}));
    const Image image = decode_image(read_file(folder / "scan-2.jpg"));
    EXPECT_EQ(image.width, 306U);

    // Changes one entry in a copy, so each case below starts from the same valid request.
    const auto with = [&](const char* key, nlohmann::json value) {
        nlohmann::json changed = request;
        changed[key] = std::move(value);
        return program.text("export_pages_to_image", changed);
    };
    // With byPage the number is that of the page, index + 1, and the order of the list is kept.
    EXPECT_EQ(with("byPage", true),
              nlohmann::json({folder / "scan-3.jpg", folder / "scan-1.jpg"}).dump());
    EXPECT_EQ(with("indices", {0, 3}),
              "error: Page index 3 is out of bounds (document has 3 pages).");
    EXPECT_EQ(with("dpi", 0), "error: DPI must be greater than 0.");
    // The limit is checked on the fractional value, so half a dot above 1200 is already too much.
    EXPECT_EQ(with("dpi", 1200.5), "error: DPI must not exceed 1200.");
    // The output folder has to exist; it is not created.
    EXPECT_EQ(with("outputDir", folder / "none"),
              "error: Could not write image file: No such file or directory");
}

// The tool finds no library beside a copy of itself.
TEST(WithoutPdfium, CommandsSayWhatIsMissingOrDoWithout) {
    const TempFolder folder;
    const std::filesystem::path tool = folder / "orvanpdf-invoke";
    std::filesystem::copy_file(ORVAN_BUILD "/orvanpdf-invoke", tool);
    write_file(folder / "a.pdf", text_pdf({"one"}));
    const std::string path = (folder / "a.pdf").string();
    // The request stands between single quotes in the shell, so it must not contain one. Removing
    // the variable keeps the tool from finding the library by that way.
    const auto answer = [&](const std::string& request) {
        const ProcessOutput output = run_process(
            "/bin/sh",
            {"-c", "echo '" + request + "' | env -u ORVANPDF_PDFIUM_LIB " + tool.string()},
            std::chrono::seconds(60));
        return std::string(as_text(output.stdout_bytes));
    };
    EXPECT_NE(answer(R"({"command":"open_pdf","args":{"opId":"1","path":")" + path + R"("}})")
                  .find("The PDF engine (PDFium) could not be loaded."),
              std::string::npos);
    // Compression must manage without the engine. Its answer is ignored; what counts is that the
    // new file has the same pages as the old one.
    answer(R"({"command":"compress_document","args":{"request":{"inputPath":")" + path +
           R"(","outputPath":")" + path + R"(.small","level":"medium"}}})");
    EXPECT_EQ(pages_of(path + ".small"), pages_of(path));
}

}  // namespace
}  // namespace orvan::commands
