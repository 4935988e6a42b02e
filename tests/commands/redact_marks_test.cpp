/*
 * Sends the commands for redaction marks to small generated PDFs and checks how marks are listed,
 * added, cleared, deleted, saved and moved by edits. One fixture has two pages and hand-written
 * marks of unusual shape; the other has a few words, with marks over a name in them. A test opens
 * its document first, since the commands after that go to the document opened last. Areas are
 * fractions of the page from its top left, while the PDF source counts points from the bottom
 * left.
 */
#include <gtest/gtest.h>

#include <sstream>

#include "support/open_file.h"
#include "support/pdf_builder.h"
#include "support/pdf_reading.h"

namespace orvan::commands {
namespace {

using nlohmann::json;

const char* const unapplied =
    "error: This document still has redaction marks that have not been applied. The content under "
    "them is "
    "still in the file, so it cannot be signed, printed or exported yet. Apply the marks, or clear "
    "them, first.";
const char* const foreign =
    "error: This redaction mark was created in another app, so OrvanPDF can't change it. Remove it "
    "in the "
    "app that made it.";

class RedactionMarks : public OpenFile {
  protected:
    // Objects are numbered in list order, so 5, 6 and 7 are the marks and a test picks among them
    // by reference. Mark 5 has two quads on a page of 600 by 800: 0 to 60 and 720 to 800 give x 0,
    // y 0 and a size of 0.1 both ways; the other quad starts at its right corner and gives y 0.9.
    // Mark 6 has a string among its Rect numbers, mark 7 a number too few.
    void open(const std::string& annotations, const std::string& page_entries = "") {
        OpenFile::open(build_pdf(
            {"<</Type/Catalog/Pages 2 0 R>>",
             "<</Type/Pages/Kids[3 0 R 4 0 R]/Count 2"
             "/MediaBox[0 0 600 800]>>",
             "<</Type/Page/Parent 2 0 R" + page_entries + "/Annots[" + annotations + "]>>",
             "<</Type/Page/Parent 2 0 R>>",
             "<</Subtype/Redact/NM(X)/IC[0 0 1 0.5]/QuadPoints"
             "[0 800 60 800 0 720 60 720 60 80 0 80 60 0 0 0]>>",
             "<</Subtype/Redact/Rect[0 0 600 (no)800]/RO 1 0 R/IC[1 0 0]>>",
             "<</Subtype/Redact/Rect[0 0 600]>>"}));
    }

    // Four different numbers, so that mixed-up axes or sides show in the result.
    const json area = {{"x", 0.1}, {"y", 0.2}, {"width", 0.3}, {"height", 0.4}};
};

TEST_F(RedactionMarks, OfOtherProgramsAreListedAndLeftAlone) {
    // Object 99 doesn't exist and yields no entry. Each quad is listed as a mark, with its index
    // behind the name. The CMYK colour 0 0 1 0.5 becomes RGB 0.5, 0.5, 0 by (1 - ink) * (1 -
    // black). Mark 6 has no NM and gets an id that begins with its object number; it has an RO
    // entry, and its red IC is listed as black.
    open("5 0 R 6 0 R 99 0 R");
    EXPECT_EQ(text("list_redact_marks"),
              R"([{"id":"X#q0","page":0,"rect":{"x":0.0,"y":-0.0,"width":0.1,"height":0.1},)"
              R"("fill":[0.5,0.5,0.0],"owned":false},)"
              R"({"id":"X#q1","page":0,"rect":{"x":0.0,"y":0.9,"width":0.1,"height":0.1},)"
              R"("fill":[0.5,0.5,0.0],"owned":false},)"
              R"({"id":"6-0","page":0,"rect":{"x":0.0,"y":-0.0,"width":1.0,"height":1.0},)"
              R"("fill":[0.0,0.0,0.0],"owned":false}])");
    EXPECT_EQ(text("clear_redact_marks"), foreign);
    EXPECT_EQ(text("delete_redact_mark", {{"markId", "6-0"}}), foreign);
    EXPECT_EQ(text("export_document_text", {{"outputPath", out}}), "null");
    // With a mark of its own to remove, clearing succeeds: four entries go back to the three of
    // the other program.
    const json added = answer("add_redact_marks", {{"marks", {json::array({1, area})}}});
    EXPECT_EQ(added.size(), 4u);
    EXPECT_EQ(answer("clear_redact_marks").size(), 3u);
}

TEST_F(RedactionMarks, FollowTheirPagesAndAreWrittenWithTheFile) {
    open("", "/CropBox[100 100 500 700]");
    // One bad index fails the whole request: page 0 keeps no mark and the document stays
    // unmodified.
    EXPECT_EQ(text("add_redact_page_marks", {{"pages", {0, 2}}}),
              "error: Page index 2 is out of range.");
    EXPECT_EQ(text("list_redact_marks"), "[]");
    EXPECT_EQ(text("is_document_dirty"), "false");
    const json first = answer("add_redact_mark", {{"page", 0}, {"rect", area}})[0];
    EXPECT_EQ(text("is_document_dirty"), "true");
    EXPECT_EQ(text("export_document_text", {{"outputPath", out}}), unapplied);

    text("rotate_pages", {{"indices", {0}}, {"delta", 90}});
    const json turned = answer("list_redact_marks")[0];
    EXPECT_EQ(turned["id"], first["id"]);
    // A quarter turn clockwise makes the old top the right side. The new x is 1 - (0.2 + 0.4) =
    // 0.4, and the new y is the old x, 0.1.
    EXPECT_NEAR(turned["rect"]["x"].get<double>(), 0.4, 1e-5);
    EXPECT_NEAR(turned["rect"]["y"].get<double>(), 0.1, 1e-5);

    const std::string file = unpacked();
    output_of("qpdf", {"--check", out});
    EXPECT_NE(file.find("/QuadPoints ["), std::string::npos);
    EXPECT_NE(file.find(first["id"].get<std::string>()), std::string::npos);

    EXPECT_EQ(text("delete_redact_mark", {{"markId", first["id"]}}), "[]");
    // Deleting twice is an error, although the first call answered with an empty list.
    EXPECT_EQ(text("delete_redact_mark", {{"markId", first["id"]}}),
              "error: That redaction mark is no longer on this document.");
    EXPECT_EQ(unpacked().find("/Redact"), std::string::npos);
}

TEST_F(RedactionMarks, OfCopiedPagesAreOthers) {
    // Marks page 0 of a fresh document and saves before the command runs. insert_pages_from_file
    // reads the file at out, so without the save there would be no second marked page to insert.
    const auto ids_after = [&](const std::string& command, const json& arguments) {
        open("");
        answer("add_redact_mark", {{"page", 0}, {"rect", area}});
        save();
        text(command, arguments);
        std::vector<std::string> ids;
        for (const json& mark : answer("list_redact_marks"))
            ids.push_back(mark["id"]);
        return ids;
    };
    const std::pair<std::string, json> copying[] = {
        {"duplicate_pages", {{"indices", {0}}}},
        {"insert_pages_from_file", {{"atIndex", 1}, {"path", out}}},
    };
    for (const auto& [command, arguments] : copying) {
        const std::vector<std::string> ids = ids_after(command, arguments);
        ASSERT_EQ(ids.size(), 2U) << command;
        EXPECT_NE(ids[0], ids[1]) << command;
        EXPECT_EQ(answer("delete_redact_mark", {{"markId", ids[0]}}).size(), 1U) << command;
    }
    // Files that were made otherwise may have one name twice.
    const char* const mark = "<</Subtype/Redact/NM(orvanpdf-redact-1)/Rect[0 0 9 9]>>";
    write_file(pdf, build_pdf({"<</Type/Catalog/Pages 2 0 R>>",
                               "<</Type/Pages/Kids[3 0 R]/Count 1/MediaBox[0 0 600 800]>>",
                               "<</Type/Page/Parent 2 0 R/Annots[4 0 R 5 0 R]>>", mark, mark}));
    // The document was written without the fixture's open(), so its id has to be stored here for
    // the commands that follow. Deleting by the shared name must take one mark and leave the
    // other.
    id = program.open(pdf);
    EXPECT_EQ(answer("delete_redact_mark", {{"markId", "orvanpdf-redact-1"}}).size(), 1U);
}

TEST_F(RedactionMarks, ThatCannotBeReadCountAsThere) {
    // Three numbers make no Rect. Listing fails as a whole instead of skipping the mark, and the
    // export is refused, though it passed with the readable marks of the other program.
    open("7 0 R");
    EXPECT_EQ(
        text("list_redact_marks"),
        "error: A redaction mark in this document has no readable area, so the marks could not be "
        "listed.");
    EXPECT_EQ(text("export_document_text", {{"outputPath", out}}), unapplied);
}

// Tests look for these words at the start of the reason or within the answer, so the rest of the
// message is free to change.
const char* const marked_here = "Words here are marked to be blacked out";

// Black out "Ana Kos" in these words after an edit of the first paragraph, or of all places.
class MarkedWords : public OpenFile {
  protected:
    // In Helvetica at 12 points "We paid " is about 47 points wide, so the first "Ana Kos" stands
    // from 97 to 142, which is the Rect of object 5. That mark is on the page only if annotations
    // names it. With a page width of 225 points, longer replacements soon need another line.
    void open(const std::string& drawn = "", const std::string& annotations = "") {
        const std::string words =
            "BT /F1 12 Tf 50 250 Td (We paid Ana Kos in May and) Tj 0 -15 Td (June) Tj "
            "0 -45 Td (Sincerely, Ana Kos and others) Tj ET ";
        write_file(pdf,
                   build_pdf({"<</Type/Catalog/Pages 2 0 R>>",
                              "<</Type/Pages/Kids[3 0 R]/Count 1/MediaBox[0 0 225 300]>>",
                              "<</Type/Page/Parent 2 0 R/Contents 4 0 R/Annots[" + annotations +
                                  "]/Resources<</Font<</F1<</Type/Font/Subtype/Type1"
                                  "/BaseFont/Helvetica/Encoding/WinAnsiEncoding>>>>>>>>",
                              stream_object(words + drawn),
                              "<</Type/Annot/Subtype/Redact/Rect[97 247 142 260]>>"}));
        id = program.open(pdf);
    }
    // Takes the areas from a search, so marks and letters agree without fixed numbers. A failed
    // ASSERT_EQ leaves this function alone, which is why it returns void; the calling test goes
    // on.
    void mark_words() {
        const json query = {{"kind", "phrases"}, {"value", json::array({"Ana Kos"})}};
        const json spec = {{"query", query}, {"wholeWord", false}, {"caseSensitive", false}};
        json areas = json::array();
        const json found = answer("redact_search", {{"spec", spec}});
        for (const json& hit : found["hits"])
            areas.push_back({{"page", hit["page"]}, {"rect", hit["rect"]}});
        ASSERT_EQ(areas.size(), 2U);
        answer("add_redact_marks", {{"marks", areas}});
    }
    std::string change(const std::string& words, const std::string& replacement) {
        return text("replace_all", {{"query", words},
                                    {"replacement", replacement},
                                    {"matchCase", true},
                                    {"wholeWord", false},
                                    {"withReason", true}});
    }
    std::string saved() {
        save();
        return out;
    }
    // An empty list still applies the marks on the document, so the marked names are missing from
    // what pdftotext reads. Joining the words with single blanks makes line breaks and gaps
    // irrelevant. The stream hides the method text(), so the command has to come before it.
    std::string words_left() {
        text("apply_redactions", {{"redactions", json::array()}});
        std::istringstream text(output_of("pdftotext", {"-layout", saved(), "-"}));
        std::string left, word;
        while (text >> word)
            left += (left.empty() ? "" : " ") + word;
        return left;
    }
};

TEST_F(MarkedWords, AreBlackedOutWhereverEditsMoveThem) {
    // If a mark stayed behind while its words moved, parts of "Ana Kos" would remain and other
    // words would be gone.
    const struct {
        const char* words;
        const char* replacement;
        const char* left;
        bool is_reopened = false;
    } cases[] = {
        {"We", "They", "They paid in May and June Sincerely, and others"},
        // "Kos" goes on in the next line, and what is below moves down.
        {"We paid", "All of us have paid",
         "All of us have paid in May and June Sincerely, and others", true},
        {"We", "All of us and many others who were there",
         "All of us and many others who were there paid in May and June Sincerely, and others"},
        {" in May", ", in May", "We paid , in May and June Sincerely, and others"},
    };
    for (const auto& [words, replacement, left, is_reopened] : cases) {
        open();
        mark_words();
        if (is_reopened) id = program.open(saved());
        EXPECT_EQ(json::parse(change(words, replacement))["left"], 0) << words;
        EXPECT_EQ(words_left(), left) << words;
    }
}

TEST_F(MarkedWords, AreChangedByNobody) {
    // Each search text takes in a marked name or part of it, even where the replacement would keep
    // the name or merely move it.
    const std::pair<const char*, const char*> changes[] = {
        {"Kos in", "Petrov in"},
        {"Ana Kos in", "in"},
        {"Kos in", "Koss in"},
        {"paid Ana", "paid 9.9Ana"},
        {"We paid Ana Kos", "Ana Kos. We paid"},
    };
    for (const auto& [words, replacement] : changes) {
        open();
        mark_words();
        const json answer = json::parse(change(words, replacement));
        EXPECT_EQ(answer["left"], 1) << replacement;
        EXPECT_TRUE(answer["reason"].get<std::string>().starts_with(marked_here)) << answer;
        EXPECT_EQ(words_left(), "We paid in May and June Sincerely, and others") << replacement;
    }
}

// Of several places on a page only the marked one is left as it is.
TEST_F(MarkedWords, LetOthersBeChanged) {
    open();
    // The area spans 72 to 92 of 225 points, over "paid". Its "a" stays, the others become "e",
    // and applying the mark then removes "paid".
    answer("add_redact_mark", {{"page", 0}, {"rect", {0.32, 0.13, 0.09, 0.05}}});
    EXPECT_EQ(json::parse(change("a", "e"))["left"], 1);
    EXPECT_EQ(words_left(), "We Ane Kos in Mey end June Sincerely, Ane Kos end others");
    open();
    answer("add_redact_mark", {{"page", 0}, {"rect", {0.43, 0.13, 0.2, 0.05}}});
    const json answer = json::parse(change("Ana Kos", "Eva Kos"));
    EXPECT_EQ(answer["replaced"], 1);
    EXPECT_EQ(words_left(), "We paid in May and June Sincerely, Eva Kos and others");
}

TEST_F(MarkedWords, MarksStayOnPicturesThatStay) {
    // It begins above the paragraph that grows, and the mark below.
    open("q 40 0 0 200 180 90 cm BI /W 1/H 1/BPC 8/CS/G ID 0 EI Q");
    // The picture reaches from 90 to 290 points up, and the mark lies on it at 135 to 150, below
    // the paragraph that grows. Moving it along with the text would uncover the picture.
    const json mark = {{"x", 0.82}, {"y", 0.5}, {"width", 0.1}, {"height", 0.05}};
    answer("add_redact_mark", {{"page", 0}, {"rect", mark}});
    change("June", "June and all the months that came after it");
    const json now = answer("list_redact_marks", json::object())[0]["rect"];
    EXPECT_NEAR(now["y"].get<double>(), 0.5, 1e-4);
}

TEST_F(MarkedWords, StayWhereMarksCannotFollow) {
    const auto expect_refusal = [&] {
        const std::string answer = change("We", "All of us and many others");
        EXPECT_NE(answer.find(marked_here), std::string::npos) << answer;
    };
    // The mark of another program, and one on a picture as well.
    open("", "5 0 R");
    expect_refusal();
    // The picture begins at 130, within the marked words, and the mark ends at 153. It would have
    // to follow the words and stay on the picture at once.
    open("q 30 0 0 30 130 240 cm BI /W 1/H 1/BPC 8/CS/G ID 0 EI Q");
    answer("add_redact_mark", {{"page", 0}, {"rect", {0.43, 0.13, 0.25, 0.05}}});
    expect_refusal();
    EXPECT_NE(output_of("pdftotext", {saved(), "-"}).find("We paid Ana Kos"), std::string::npos);
}

}  // namespace
}  // namespace orvan::commands
