/*
 * Sends the commands that put drawings on an open PDF and checks the files that come out. A test
 * opens a small PDF, describes drawings as JSON, has them written by one of the commands and then
 * measures the drawn area or lets tools such as qpdf and pdfsig read the file. The fixture keeps
 * the id of the open document, which has to be set before drawings can be applied. With
 * lay_drawings they become part of that document, while the other ways are checked to leave it
 * without them.
 */
#include <gtest/gtest.h>

#include <fstream>

#include "annotate/annotated_copy.h"
#include "base/image.h"
#include "support/drawn_box.h"
#include "support/key_files.h"
#include "support/open_file.h"
#include "support/pdf_builder.h"

namespace orvan::commands {
namespace {

using nlohmann::json;

// Two by two gray pixels of three bytes each, which makes rows of 6 bytes.
std::string picture() {
    const Bytes pixels(2 * 2 * 3, 0x40);
    return base64_encode(encode_png(ImageView{2, 2, 3, 6, pixels.data()}));
}

// Members that are passed replace the defaults of the same name, so {"page", 1} moves a drawing to
// the second page. There is no default place: without "rect" or "points" a drawing has none.
json drawing(const std::string& kind, const json& members = json::object()) {
    json all = {
        {"kind", kind}, {"page", 0}, {"color", {0, 0, 255}}, {"opacity", 1}, {"strokeWidth", 2}};
    all.update(members);
    return all;
}

// Shares of the page as it is shown, counted from its top left corner. On a page of 612 by 792
// points this reaches from 153 to 459 across and from 396 to 594 down. Several tests rely on that:
// a drawn area that ends below 500 has the drawing, as the text near the top ends above it.
const json place = {0, 0.25, 0.5, 0.5, 0.25};  // page, x, y, width, height

class Drawings : public OpenFile {
  protected:
    // Replaces the id, so that later commands go to the protected document. "u" is the user
    // password with which the tests encrypt.
    void open_with_password(const std::string& path) {
        id = program.json("open_pdf", {{"path", path}, {"opId", "x"}, {"password", "u"}})["id"];
    }
    std::string apply(const std::vector<json>& drawings, const std::string& path) {
        // The request is a list, so the order of its three members matters.
        return program.text("apply_annotations", {{"request", {id, drawings, path}}});
    }
    std::string copy_with(const json& drawn) {
        return answer("copy_with_drawings", {{"drawings", {drawn}}});
    }
    std::string written(std::size_t count) {
        // Gives {"outputPath":"...","count":1}. The path goes through dump() to be quoted and
        // escaped like the answer, which is compared as text.
        return json(out).dump().insert(0, "{\"outputPath\":") +
               ",\"count\":" + std::to_string(count) + "}";
    }
};

// Each covers the same area of the page as it is shown.
TEST_F(Drawings, StandWhereTheyWereDrawnOnPagesOfEveryRotation) {
    const json points = {{"points", {0.25, 0.5, 0.75, 0.75}}};
    // All reach over the area of `place`. The points of the second highlight do so together, from
    // 0.25 to 0.75 across and from 0.5 to 0.75 down. One point is too few for a line, so the last
    // line has to take its ends from the rectangle. Half a turn leaves the area of the signature
    // as it is.
    const json drawings[] = {
        drawing("rectangle", {{"rect", place}}),
        drawing("ellipse", {{"rect", place}}),
        drawing("highlight", {{"rect", place}}),
        drawing("highlight",
                {{"rect", place}, {"points", {0.5, 0.5, 0.75, 0.6, 0.25, 0.6, 0.7, 0.75}}}),
        drawing("ink", points),
        drawing("line", points),
        drawing("line", {{"rect", place}, {"points", {1, 1}}}),
        drawing("image", {{"rect", place}, {"imageBase64", picture()}}),
        drawing("signature", {{"rect", place}, {"imageBase64", picture()}, {"rotation", -180}}),
    };
    for (const int rotation : {0, 90, 180, 270}) {
        // The crop box is 200 by 400 and does not start at the origin, so a drawing placed without
        // regard to its corner would be off by 50 and 60 points.
        open(build_pdf({"<</Type/Catalog/Pages 2 0 R>>", "<</Type/Pages/Kids[3 0 R]/Count 1>>",
                        "<</Type/Page/Parent 2 0 R/MediaBox[0 0 400 500]/CropBox[50 60 250 460]"
                        "/Rotate " +
                            std::to_string(rotation) + ">>"}));
        // A quarter turn swaps the sides of the shown page. With 90 degrees it is 400 by 200, and
        // the drawing has to reach from 100 to 300 across and from 100 to 150 down.
        const bool is_sideways = rotation % 180 == 90;
        const int width = is_sideways ? 400 : 200, height = is_sideways ? 200 : 400;
        for (const json& drawing : drawings) {
            SCOPED_TRACE(drawing["kind"].get<std::string>() + std::to_string(rotation));
            ASSERT_EQ(apply({drawing}, out), written(1));
            const Box box = drawn_box(out);
            // The tolerance of 2 covers the stroke, which reaches half its width of 2 beyond the
            // outline.
            EXPECT_NEAR(box.left, width / 4, 2);
            EXPECT_NEAR(box.right, width * 3 / 4, 2);
            EXPECT_NEAR(box.top, height / 2, 2);
            EXPECT_NEAR(box.bottom, height * 3 / 4, 2);
        }
    }
}

TEST_F(Drawings, ATurnedPictureIsWhole) {
    open(text_pdf({""}));
    const json area = {0, 0.25, 0.5, 0.5, 0.1};  // 306 by 79.2 points
    apply({drawing("image", {{"rect", area}, {"imageBase64", picture()}, {"rotation", 90}})}, out);
    const Box box = drawn_box(out);
    // A quarter turn swaps the sides. A picture cut to its unturned area would be no more than 79
    // points high.
    EXPECT_NEAR(box.right - box.left, 79, 2);
    EXPECT_NEAR(box.bottom - box.top, 306, 2);
}

TEST_F(Drawings, WhatCannotBeDrawnIsLeftOut) {
    open(text_pdf({"Contract"}));
    const json rect = {{"rect", place}};
    // The document has one page, so page 1 does not exist. Kinds are compared with their case,
    // three numbers make a point and a half, and "AAAA" decodes to three zero bytes, which are no
    // picture. In the last one every number fits into a float, but y and height add up to 6e38,
    // which does not.
    const std::vector<json> drawings = {
        drawing("rectangle", {{"rect", place}, {"page", 1}}),
        drawing("Rectangle", rect),
        drawing("rectangle"),
        drawing("ink", {{"points", {0.1, 0.1, 0.2}}}),
        drawing("line", {{"points", {0.1, 0.1, 0.2}}}),
        drawing("text", {{"rect", place}, {"text", "   "}}),
        drawing("image", rect),
        drawing("image", {{"rect", place}, {"imageBase64", "data:image/png;base64,AAAA"}}),
        drawing("image", {{"rect", place}, {"imageBase64", "AAAA"}}),
        drawing("highlight", rect),
        drawing("rectangle", {{"rect", {0, -3e38, 3e38, 3e38, 3e38}}}),
    };
    // A drawing that cannot be drawn does not fail the command. It is just missing from the count,
    // which tells the caller how many got in.
    EXPECT_EQ(apply(drawings, out), written(2));
    EXPECT_EQ(pages_of(out), "Contract|");
    // With nothing to draw the file is still written.
    EXPECT_EQ(apply({}, out), written(0));
    EXPECT_EQ(pages_of(out), "Contract|");
}

TEST_F(Drawings, CommentsSayWhoMadeThemAndWhen) {
    open(text_pdf({"Contract"}));
    // The time is in seconds since 1970 in UTC: 1,700,000,000 is the evening of 14 November 2023,
    // as expected below.
    const json origin = {{"rect", place}, {"created", 1'700'000'000}, {"author", "Ana"}};
    json words = origin;
    words["text"] = "Why?";
    apply({drawing("highlight", origin), drawing("text", words)}, out);
    // Opens the written file, so the list comes from what is stored there and not from the
    // request.
    open(read_file(out));
    const json threads = answer("list_markup")["threads"];
    ASSERT_EQ(threads.size(), 2);
    for (const json& thread : threads) {
        EXPECT_EQ(thread["root"]["created"], "2023-11-14T22:13:20+00:00");
        EXPECT_EQ(thread["root"]["author"], "Ana");
    }
}

TEST_F(Drawings, TextIsWholeAndReadsAsTyped) {
    open(text_pdf({""}));
    const std::string words = " Ћао 😀\nдруги ред ";
    // About 6 by 8 points, far too small for the text, which therefore has to grow beyond it.
    const json small = {0, 0.5, 0.5, 0.01, 0.01};
    apply({drawing("text", {{"rect", small}, {"text", words}, {"fontSize", 20}})}, out);
    // The second item of "qpdf" holds the objects, under keys such as "obj:4 0 R". A reference
    // reads "7 0 R", so with "obj:" in front it is the key of the annotation.
    const json objects =
        json::parse(output_of("qpdf", {"--json=2", "--json-key=qpdf", out}))["qpdf"][1];
    const std::string reference = objects["obj:4 0 R"]["value"]["/Annots"][0];
    const json annotation = objects["obj:" + reference]["value"];
    // qpdf marks text strings with "u:". The spaces at both ends, the line break and the letters
    // beyond Latin have to be kept.
    EXPECT_EQ(annotation["/Contents"], "u:" + words);
    // The blue of 255 becomes 1.000, as PDF colors go from 0 to 1.
    EXPECT_EQ(annotation["/DA"], "u:/F1 20.0 Tf 0.000 0.000 1.000 rg");
    const Box box = drawn_box(out);
    EXPECT_GT(box.bottom - box.top, 35) << "two lines";
    // The area ends at 0.51 of the height, about 404 points down, so the text has to grow upwards
    // from there.
    EXPECT_NEAR(box.bottom, 0.51 * 792 - 5, 5) << "the last one where it was typed";
    EXPECT_GT(box.right - box.left, 90);
}

TEST_F(Drawings, TextIsSeenOnATinyPage) {
    // With a unit of 72 points this is a page of 612 by 792 points, whose lengths are written in
    // inches. A font size in points has to be converted, or the letters would be larger than the
    // page.
    open(build_pdf({"<</Type/Catalog/Pages 2 0 R>>", "<</Type/Pages/Kids[3 0 R]/Count 1>>",
                    "<</Type/Page/Parent 2 0 R/MediaBox[0 0 8.5 11]/UserUnit 72>>"}));
    apply({drawing("text", {{"rect", {0, 0.2, 0.5, 0.1, 0.1}}, {"text", "Hello"}})}, out);
    const Box box = drawn_box(out);
    EXPECT_GE(box.right - box.left, 3);
    // Still within the page, which is 8.5 units wide.
    EXPECT_LT(box.right, 8);
}

// As pictures do, so that it stays on its place of the paper when the page is turned.
TEST_F(Drawings, TextsTurnByQuarters) {
    const std::vector<json> text = {drawing("text", {{"rect", {0, 0.2, 0.5, 0.5, 0.05}},
                                                     {"text", "Turned text"},
                                                     {"fontSize", 20},
                                                     {"rotation", 90}})};
    // The page is square, so the same numbers hold for both rotations. They are measured on the
    // page as shown, where the text has to look alike.
    for (const char* rotation : {"0", "90"}) {
        open(build_pdf({"<</Type/Catalog/Pages 2 0 R>>", "<</Type/Pages/Kids[3 0 R]/Count 1>>",
                        std::string("<</Type/Page/Parent 2 0 R/MediaBox[0 0 400 400]/Rotate ") +
                            rotation + ">>"}));
        apply(text, out);
        const Box box = drawn_box(out);
        // From 80 to 280 across before it is turned about the middle at 180, 210.
        EXPECT_NEAR((box.left + box.right) / 2, 180, 8);
        // Across there is now the height of a line, and down the length of the text.
        EXPECT_LT(box.right - box.left, 30);
        EXPECT_GT(box.bottom - box.top, 90);
        // The middle at 210 plus half of the 200 points of length.
        EXPECT_NEAR(box.bottom, 310, 8) << "it begins at the bottom";
    }
}

TEST_F(Drawings, TextsThatWereCroppedAwayStayAway) {
    open(text_pdf({""}));
    // At 1.2 of the height the text starts below the page. It must not be moved up into view, nor
    // be found as text.
    apply({drawing("text", {{"rect", {0, 0.2, 1.2, 0.5, 0.05}}, {"text", "Hidden"}})}, out);
    EXPECT_EQ(pages_of(out), "|");
    EXPECT_EQ(drawn_box(out).bottom, drawn_box(pdf).bottom);
}

TEST_F(Drawings, TheOpenDocumentKeepsItsUnsavedWork) {
    open(text_pdf({"A", "B"}));
    // Not saved, so the file still has both pages while the open document has just "B".
    text("delete_pages", {{"indices", {0}}});
    const std::vector<json> drawings = {drawing("highlight", {{"rect", place}})};
    EXPECT_EQ(apply(drawings, folder / "none" / "out.pdf"),
              "error: Could not save the annotated PDF: No such file or directory");
    // Writes over the file from which the document was opened. The copy has the deletion in it,
    // but the document still counts as unsaved, since the user has not saved it.
    apply(drawings, pdf);
    EXPECT_EQ(pages_of(pdf), "B|");
    EXPECT_EQ(text("is_document_dirty"), "true");
    // The program itself has just changed this file, which must not be taken for a change by
    // someone else, or the save would be refused.
    EXPECT_EQ(text("save_document", {{"outputPath", pdf}, {"onlyIfUnchanged", true}}), "null");
}

TEST_F(Drawings, ACopyIsProtectedUnlessItIsPrinted) {
    write_file(pdf, text_pdf({"Secret"}));
    output_of("qpdf", {"--encrypt", "u", "o", "256", "--", pdf, folder / "locked.pdf"});
    open_with_password(folder / "locked.pdf");
    EXPECT_EQ(apply({drawing("rectangle", {{"rect", place}})}, out), written(1));
    // Both passwords have to open the copy as they open the original. Each is offered in both
    // roles, so that it is tried whichever one it is.
    for (const char* password : {"u", "o"})
        EXPECT_EQ(output_of("pdftotext", {"-opw", password, "-upw", password, out, "-"}),
                  "Secret\n\n\f");
    EXPECT_TRUE(pdfobj::is_encrypted(share(read_file(out))));
    // No password is given to read the printable copy, so its text comes out only if none is
    // needed.
    write_file(out, *annotate::printable_copy(program.state().engine, id, {}));
    EXPECT_EQ(pages_of(out), "Secret|");
}

TEST_F(Drawings, FilesAreMadeFromACopyThatHasThem) {
    write_file(pdf, text_pdf({"Secret", "Second"}));
    output_of("qpdf", {"--encrypt", "u", "o", "256", "--", pdf, folder / "locked.pdf"});
    open_with_password(folder / "locked.pdf");
    const std::string copy = copy_with(drawing("rectangle", {{"rect", place}, {"page", 1}}));
    // Writes the second page to `out` and removes the protection that the new file takes over from
    // its source, so that drawn_box can measure it. The answer is taken before that and tells
    // whether the command worked.
    const auto extract = [&](const std::string& from) {
        const std::string answer = program.text(
            "extract_pages", {{"documentId", from}, {"indices", {1}}, {"outputPath", out}});
        output_of("qpdf", {"--password=u", "--decrypt", "--replace-input", out});
        return answer;
    };
    EXPECT_EQ(extract(copy), "null");
    EXPECT_GT(drawn_box(out).bottom, 500);
    // The same page from the document overwrites the one from the copy, so each measurement has to
    // follow its own extraction.
    EXPECT_EQ(extract(id), "null");
    EXPECT_LT(drawn_box(out).bottom, 500) << "the document itself is without it";
    EXPECT_EQ(text("is_document_dirty"), "false");

    program.text("save_document", {{"documentId", copy}, {"outputPath", out}});
    EXPECT_TRUE(pdfobj::is_encrypted(share(read_file(out))));
    program.text("close_pdf", {{"documentId", copy}});
    // A closed copy is gone, while the document it was made from stays open.
    EXPECT_NE(extract(copy), "null");
    EXPECT_EQ(extract(id), "null");
}

// What is refused for the document is refused for the copy.
TEST_F(Drawings, TheCopyHasUnappliedRedactionMarks) {
    open(text_pdf({"Secret"}));
    // The mark is set on the document alone. That the copy is refused shows that the mark went
    // along.
    text("add_redact_mark", {{"page", 0}, {"rect", {0.1, 0.1, 0.5, 0.2}}});
    EXPECT_EQ(program.text("protect_document",
                           {{"documentId", copy_with(drawing("rectangle", {{"rect", place}}))},
                            {"userPassword", "u"},
                            {"outputPath", out}}),
              "error: " + std::string(AppError(AppError::UnappliedRedactionMarks).what()));
}

TEST_F(Drawings, TheyCanBecomePartOfTheDocument) {
    open(text_pdf({"Contract"}));
    // Taken before anything is drawn and handed back unchanged below, to show that drawings laid
    // into the document can be undone.
    const json before = answer("snapshot_document");
    // Saves on each call, because drawn_box measures a file and not the open document.
    const auto saved_bottom = [&] {
        save();
        return drawn_box(out).bottom;
    };
    answer("lay_drawings", {{"drawings", {drawing("rectangle", {{"rect", place}})}}});
    EXPECT_GT(saved_bottom(), 500);
    text("restore_document_from_bytes", {{"bytes", before}});
    EXPECT_LT(saved_bottom(), 500);
}

TEST_F(Drawings, SignaturesStayGood) {
    test::make_key_file(folder.path(), "Ana");
    open(text_pdf({"Contract"}));
    const std::string key = program.json(
        "load_certificate", {{"path", folder / "Ana.p12"}, {"password", "secret"}})["id"];
    const std::string signed_path = folder / "signed.pdf";
    program.json("sign_pdf", {{"request",
                               {{"documentId", id},
                                {"certificateId", key},
                                {"appearance", "invisible"},
                                {"outputPath", signed_path},
                                {"embedLtv", false}}}});
    // What is left of something that was cut off refers to numbers that are not used again.
    std::ofstream(signed_path, std::ios::app) << "[99 0 R]\n";
    id = program.open(signed_path);
    // The ink has no points and is left out, so the count is 1.
    EXPECT_EQ(apply({drawing("rectangle", {{"rect", place}}), drawing("ink")}, out), written(1));
    EXPECT_NE(output_of("qpdf", {"--check", out}).find("No syntax"), std::string::npos);
    EXPECT_EQ(pages_of(out), "Contract|");
    EXPECT_GT(drawn_box(out).bottom, 500);
    // The signature covers the bytes of the signed file, so the drawing has to be appended behind
    // them. Writing the file anew would make it invalid. The certificate is not checked, since the
    // key was made for the test.
    EXPECT_NE(output_of("pdfsig", {"-nocert", out}).find("Signature is Valid."), std::string::npos);
    answer("lay_drawings", {{"drawings", {drawing("ellipse", {{"rect", place}})}}});
    save();
    EXPECT_GT(drawn_box(out).bottom, 500);
    EXPECT_NE(output_of("pdfsig", {"-nocert", out}).find("Signature is Valid."), std::string::npos);

    const std::string locked = folder / "locked.pdf";
    output_of("qpdf", {"--encrypt", "u", "o", "256", "--", signed_path, locked});
    open_with_password(locked);
    // Refused even with nothing to draw, because the document is both signed and protected.
    EXPECT_EQ(apply({}, out),
              "error: " + std::string(AppError(AppError::SignedDocumentReadOnly).what()));
    // Its pages can go into a file of their own.
    const std::string copy = copy_with(drawing("rectangle", {{"rect", place}}));
    program.text("extract_pages", {{"documentId", copy}, {"indices", {0}}, {"outputPath", out}});
    output_of("qpdf", {"--password=u", "--decrypt", "--replace-input", out});
    EXPECT_EQ(pages_of(out), "Contract|");
    EXPECT_GT(drawn_box(out).bottom, 500);
}

TEST_F(Drawings, OnlyTheSavedFileHasThem) {
    open(text_pdf({""}));
    const json drawn = {drawing("rectangle", {{"rect", place}})};
    const json arguments = {{"documentId", id}, {"outputPath", out}, {"drawings", drawn}};
    EXPECT_EQ(program.text("save_document", arguments), "null");
    // The left edge of `place` on a page 612 points wide.
    EXPECT_NEAR(drawn_box(out).left, 612 / 4, 3);
    EXPECT_EQ(text("is_document_dirty"), "false");
    save();
    // Saving once more writes the file without them. The search for "/Annot" finds "/Annots" too,
    // so neither an annotation nor a list of them may be left.
    EXPECT_EQ(output_of("qpdf", {"--json=2", "--json-key=qpdf", out}).find("/Annot"),
              std::string::npos);
}

TEST_F(Drawings, PlacedPhotosTakeNoMoreRoomThanTheirFiles) {
    constexpr std::uint32_t width = 400, height = 300;
    Bytes pixels(width * height * 4, 255);
    std::uint32_t noise = 1;
    for (std::size_t i = 0; i < pixels.size(); ++i) {
        noise = noise * 1664525 + 1013904223;
        // A slope from 0 to 199 with noise from 0 to 7, the top three bits, so the sum fits into a
        // byte and the picture compresses like a photo. Every fourth byte stays 255, which makes
        // it opaque.
        if (i % 4 < 3) pixels[i] = static_cast<std::uint8_t>(i / 4 % width / 2 + (noise >> 29));
    }
    const ImageView opaque{width, height, 4, width * 4, pixels.data()};
    for (const Bytes& file : {encode_jpeg(opaque, 85), encode_png(opaque)}) {
        open(text_pdf({""}));
        const json rect = {{"rect", place}, {"imageBase64", base64_encode(file)}};
        json half = drawing("image", rect);
        half["opacity"] = 0.5;
        EXPECT_EQ(apply({half}, out), written(1));
        // Allows 5 percent and 3000 bytes more than the picture's own file. Half opacity must not
        // lead to the pixels being stored again in a larger form.
        EXPECT_LT(std::filesystem::file_size(out), file.size() * 21 / 20 + 3000);
        EXPECT_NEAR(drawn_box(out).right, 612 * 3 / 4, 3);
    }
}

}  // namespace
}  // namespace orvan::commands
