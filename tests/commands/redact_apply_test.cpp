#include <gtest/gtest.h>

#include "base/image.h"
#include "support/command_caller.h"
#include "support/pdf_builder.h"
#include "support/pdf_reading.h"

namespace orvan::commands {
namespace {

using nlohmann::json;

const std::string font = "<</Type/Font/Subtype/Type1/BaseFont/Courier/Encoding/WinAnsiEncoding>>";

class ApplyRedactions : public testing::Test {
  protected:
    // Two pages of 600 x 800 points that share their resources; objects from 7 on are the test's.
    void open(const std::string& content, const std::vector<std::string>& more = {},
              const std::string& page_entries = "", const std::string& catalog_entries = "") {
        std::vector<std::string> objects = {
            "<</Type/Catalog/Pages 2 0 R" + catalog_entries + ">>",
            "<</Type/Pages/Kids[3 0 R 4 0 R]/Count 2/MediaBox[0 0 600 800]/Resources 6 0 R>>",
            "<</Type/Page/Parent 2 0 R/Contents 5 0 R" + page_entries + ">>",
            "<</Type/Page/Parent 2 0 R>>",
            stream_object(content),
            "<</Font<</F1 " + font + ">>/XObject<</X 7 0 R>>>>"};
        objects.insert(objects.end(), more.begin(), more.end());
        write_file(pdf, build_pdf(objects));
        id = program.open(pdf);
    }
    // An area in points from the page's lower left corner.
    std::string apply(double left, double bottom, double right, double top) {
        const json rect = {{"x", left / 600},
                           {"y", 1 - top / 800},
                           {"width", (right - left) / 600},
                           {"height", (top - bottom) / 800}};
        const std::string answer =
            program.text("apply_redactions",
                         {{"documentId", id}, {"redactions", {{{"page", 0}, {"rect", rect}}}}});
        return answer.starts_with("error: ") ? answer : "done";
    }
    // The saved file with everything in it unpacked.
    std::string saved() {
        program.text("save_document", {{"documentId", id}, {"outputPath", out}});
        return output_of("qpdf", {"--qdf", "--no-original-object-ids", out, "-"});
    }

    TempFolder folder;
    const std::string pdf = folder / "a.pdf";
    const std::string out = folder / "out.pdf";
    CommandCaller program;
    std::string id;
};

TEST_F(ApplyRedactions, LettersGoAndTheirNeighboursStay) {
    // Courier: each letter is 6 points wide here. "topsecret" begins at 60 + 6 * 6.
    open("BT /F1 10 Tf 60 700 Td (Hello topsecret world) Tj (!) Tj 0 -20 Td (below) Tj ET");
    ASSERT_EQ(apply(97, 702, 149, 704), "done");
    const std::string file = saved();
    EXPECT_EQ(pages_of(out), "Hellobelowworld!||");
    EXPECT_EQ(file.find("secret"), std::string::npos);
    // One movement in place of nine letters: what follows stands where it stood.
    EXPECT_NE(file.find("-5400"), std::string::npos) << file;
}

TEST_F(ApplyRedactions, PathsAreCutAtTheMark) {
    open("1 0 0 rg 0 0 600 800 re f 10 400 m 500 400 l S 200 390 m 220 400 210 410 200 410 c f");
    ASSERT_EQ(apply(100, 300, 300, 500), "done");
    const std::string file = saved();
    EXPECT_EQ(file.find("210 410"), std::string::npos);
    EXPECT_EQ(file.find("0 0 600 800 re"), std::string::npos);
    output_of("pdftoppm", {"-r", "7.2", "-l", "1", "-singlefile", out, folder / "page"});
    const Bytes picture = read_file(folder / "page.ppm");
    const auto colour = [&](int x, int y) {  // of a picture of 60 x 80 points, from the top left
        const std::size_t at =
            picture.size() - 3 * (60 * 80 - static_cast<std::size_t>(60 * y + x));
        return std::vector<int>{picture[at], picture[at + 1], picture[at + 2]};
    };
    EXPECT_EQ(colour(5, 20), (std::vector{255, 0, 0}));
    EXPECT_EQ(colour(20, 40), (std::vector{0, 0, 0}));
    EXPECT_EQ(colour(31, 45), (std::vector{255, 0, 0}));
}

// An image of 4 x 2 white pixels over the whole page.
std::string white_image(const std::string& entries) {
    return stream_object(std::string(8, '\xFF'),
                         "/Type/XObject/Subtype/Image/Width 4/Height 2/BitsPerComponent 8"
                         "/ColorSpace/DeviceGray" +
                             entries);
}

TEST_F(ApplyRedactions, HostileContentsEndNothing) {
    for (const std::string path :
         {"h 10 10 l 20 20 l h 30 30 l f", "re h l f", "m l c h S", "W n"}) {
        open(path + " BT /F1 10 Tf 60 700 Td (secret) Tj ET");
        EXPECT_EQ(apply(0, 0, 600, 800), "done") << path;
    }
    // Each form lists the next one.
    std::vector<std::string> forms{white_image("")};
    for (int number = 8; number < 60'000; ++number) {
        forms.push_back(stream_object("",
                                      "/Type/XObject/Subtype/Form/BBox[0 0 1 1]/Resources"
                                      "<</XObject<</X " +
                                          std::to_string(number + 1) + " 0 R>>>>"));
    }
    open("q 600 0 0 800 0 0 cm /X Do Q", forms, "/Resources<</XObject<</X 7 0 R/Y 8 0 R>>>>");
    EXPECT_EQ(apply(160, 410, 290, 700), "done");
}

TEST_F(ApplyRedactions, FormsLoseOnlyWhatIsMarked) {
    open("q 1 0 0 1 50 0 cm /X Do Q",
         {stream_object("BT /F1 10 Tf 10 100 Td (public) Tj 0 50 Td (secret) Tj ET",
                        "/Type/XObject/Subtype/Form/BBox[0 0 300 300]")});
    ASSERT_EQ(apply(55, 145, 120, 165), "done");
    EXPECT_EQ(saved().find("secret"), std::string::npos);
    EXPECT_EQ(pages_of(out), "public||");
}

TEST_F(ApplyRedactions, ImagesAreBlackUnderTheMark) {
    const std::string draw = "q 600 0 0 800 0 0 cm /X Do Q";
    open(draw, {white_image("/Decode[0 1]")});
    ASSERT_EQ(apply(160, 410, 290, 700), "done");
    saved();
    output_of("pdfimages", {"-png", "-l", "1", out, folder / "image"});
    const Image image = decode_image(read_file(folder / "image-000.png"));
    Bytes first_channel;
    for (std::size_t i = 0; i < 8; ++i)
        first_channel.push_back(image.pixels[i * image.channels]);
    EXPECT_EQ(first_channel, (Bytes{255, 0, 255, 255, 255, 255, 255, 255}));

    open(draw, {white_image("/Decode[1 0]")});
    EXPECT_TRUE(apply(160, 410, 290, 700)
                    .starts_with("error: An image on this page carries a /Decode array that remaps "
                                 "its samples, so blanking one would paint white where black was "
                                 "meant. Redacting part of it would have meant removing the whole "
                                 "image, so this redaction was refused instead.\n\nThis page is a "
                                 "scan"));
    EXPECT_EQ(apply(0, 0, 600, 800), "done");  // all of it may go
}

TEST_F(ApplyRedactions, WhatAnotherPageStillShowsIsRefused) {
    write_file(pdf, build_pdf({"<</Type/Catalog/Pages 2 0 R>>",
                               "<</Type/Pages/Kids[3 0 R 4 0 R]/Count 2/MediaBox[0 0 600 800]"
                               "/Resources<</XObject<</X 6 0 R>>/Font<</F1 " +
                                   font + ">>>>>>",
                               "<</Type/Page/Parent 2 0 R/Contents 5 0 R>>",
                               "<</Type/Page/Parent 2 0 R/Contents 5 0 R>>", stream_object("/X Do"),
                               stream_object("BT /F1 10 Tf 10 100 Td (secret) Tj ET",
                                             "/Type/XObject/Subtype/Form/BBox[0 0 300 300]")}));
    id = program.open(pdf);
    EXPECT_TRUE(apply(0, 90, 100, 120)
                    .starts_with("error: An image or graphic on this page is "
                                 "shared with another page."));
    EXPECT_EQ(program.text("is_document_dirty", {{"documentId", id}}), "false");
}

TEST_F(ApplyRedactions, NothingElseSpellsTheWords) {
    const std::string map =
        "1 begincodespacerange <00> <FF> endcodespacerange 3 beginbfchar <01> <0053> <02> <0065> "
        "<03> <0058> endbfchar";
    write_file(pdf,
               build_pdf({"<</Type/Catalog/Pages 2 0 R/StructTreeRoot 7 0 R>>",
                          "<</Type/Pages/Kids[3 0 R]/Count 1/MediaBox[0 0 600 800]>>",
                          "<</Type/Page/Parent 2 0 R/Contents 4 0 R/StructParents 0/Resources"
                          "<</Font<</F1 5 0 R>>>>>>",
                          stream_object("/Span<</MCID 0/ActualText(Secret)>>BDC BT /F1 10 Tf "
                                        "10 700 Td <0102> Tj ET EMC BT 10 600 Td <03> Tj ET"),
                          "<</Type/Font/Subtype/Type1/BaseFont/Courier/ToUnicode 6 0 R/Encoding"
                          "<</Differences[1/S/e/X]>>>>",
                          stream_object(map),
                          "<</Type/StructTreeRoot/K 8 0 R/ParentTree<</Nums"
                          "[0[9 0 R]]>>>>",
                          "<</S/Sect/P 7 0 R/K 9 0 R/T(Secret title)>>",
                          "<</S/P/P 8 0 R/Pg 3 0 R/K 0/Alt(Secret words)>>"}));
    id = program.open(pdf);
    ASSERT_EQ(apply(0, 690, 600, 720), "done");
    const std::string file = saved();
    EXPECT_EQ(file.find("Secret"), std::string::npos);
    EXPECT_EQ(file.find("0053"), std::string::npos);
    EXPECT_EQ(file.find("/S\n      /e"), std::string::npos);
    EXPECT_EQ(pages_of(out), "X|");
}

TEST_F(ApplyRedactions, AnnotationsAndFieldsUnderMarksGoWithTheirValues) {
    open("",
         {"<</F 0>>", "<</Type/Annot/Subtype/Text/Contents(secret note)/Rect[110 510 130 530]>>",
          "<</Type/Annot/Subtype/Text/Contents(secret answer)/IRT 8 0 R/Rect[1 1 9 9]>>",
          "<</FT/Tx/T(name)/V(secret value)/Kids[11 0 R 12 0 R]>>",
          "<</Type/Annot/Subtype/Widget/Parent 10 0 R/Rect[110 550 180 570]>>",
          "<</Type/Annot/Subtype/Widget/Parent 10 0 R/Rect[10 10 180 30]/AP<</N 13 0 R>>>>",
          stream_object("BT (secret value) Tj ET", "/Type/XObject/Subtype/Form/BBox[0 0 9 9]"),
          "<</Type/Annot/Subtype/Link/Rect[300 500 400 520]/A<</S/URI/URI(http://a)>>>>",
          "<</Subtype/Popup/Parent 8 0 R/Contents(secret)/Rect[150 500 700 600]>>",
          "<</Subtype/Popup/Contents(secret of nobody)>>"},
         "/Annots[8 0 R 9 0 R 11 0 R 12 0 R 14 0 R 15 0 R 16 0 R"
         "<</Subtype/Text/Contents(secret too)/Rect[140 510 150 520]>>]",
         "/AcroForm<</Fields[10 0 R]/XFA(secret value)>>");
    EXPECT_TRUE(apply(100, 500, 350, 600)
                    .starts_with("error: A Link annotation on this page "
                                 "crosses the edge of a marked region."));
    ASSERT_EQ(apply(100, 500, 200, 600), "done");
    const std::string file = saved();
    EXPECT_EQ(file.find("secret"), std::string::npos);
    EXPECT_NE(file.find("http://a"), std::string::npos);
    EXPECT_NE(file.find("(name)"), std::string::npos);  // the other widget stays
}

TEST_F(ApplyRedactions, StoredMarksAreAppliedAndGo) {
    open("BT /F1 10 Tf 60 700 Td (Hello secret) Tj ET");
    program.text("add_redact_mark",
                 {{"documentId", id},
                  {"page", 0},
                  {"rect", {{"x", 0.16}, {"y", 0.1}, {"width", 0.1}, {"height", 0.05}}}});
    const json answer = json::parse(
        program.text("apply_redactions", {{"documentId", id}, {"redactions", json::array()}}));
    EXPECT_EQ(answer["changed"], true);
    EXPECT_EQ(program.text("list_redact_marks", {{"documentId", id}}), "[]");
    EXPECT_EQ(saved().find("secret"), std::string::npos);
    EXPECT_EQ(pages_of(out), "Hello||");
}

}  // namespace
}  // namespace orvan::commands
