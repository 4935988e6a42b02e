/*
 * Runs the commands for comments on files of one page and checks both the threads they tell and
 * the annotations they write. The tests open a file, change it through mutate_comments, and then
 * look at the threads as a short line of text or at the saved file as qpdf and Poppler read it. A
 * comment is named by its position in the page's list of annotations, which also counts entries
 * that are no comments. Commands give places as parts of the page from the top left, whereas PDF
 * counts points from the bottom left, so expected heights are often 792 minus something.
 */
#include <gtest/gtest.h>

#include <set>

#include "support/open_file.h"
#include "support/pdf_builder.h"
#include "support/pdf_reading.h"

namespace orvan::commands {
namespace {

using nlohmann::json;

class CommentCommands : public OpenFile {
  protected:
    // One page whose annotations are the objects from 4 on.
    void open(const std::vector<std::string>& annotations, const std::string& page_entries = "") {
        // Annotation i becomes object i + 4, while the commands call it i.
        std::string list;
        for (std::size_t i = 0; i < annotations.size(); ++i)
            list += std::to_string(i + 4) + " 0 R ";
        std::vector<std::string> objects = {
            "<</Type/Catalog/Pages 2 0 R>>",
            "<</Type/Pages/Kids[3 0 R]/Count 1/MediaBox[0 0 612 792]>>",
            "<</Type/Page/Parent 2 0 R/Annots[" + list + "]" + page_entries + ">>"};
        objects.insert(objects.end(), annotations.begin(), annotations.end());
        OpenFile::open(build_pdf(objects));
    }
    // The threads after the change.
    json change(json op) {
        // An error comes back as a JSON string that can be compared with a message, before the
        // checks of a successful change. After a success the summary has to equal what
        // list_comments tells.
        op["page"] = 0;
        const std::string answer = text("mutate_comments", {{"op", op}});
        if (answer.starts_with("error")) return answer;
        const json result = json::parse(answer);
        EXPECT_EQ(result["affectedPages"], json({0}));
        EXPECT_EQ(result["summary"], threads());
        return result["summary"]["threads"];
    }
    json threads() { return answer("list_comments"); }

    // "a(b c)!" is a thread with two answers that is done.
    std::string outline() {
        std::string all;
        // Kept in a variable because the loop runs over a part of it, which would be gone together
        // with a temporary.
        const json summary = threads();
        for (const json& thread : summary["threads"]) {
            if (!all.empty()) all += ' ';
            all += thread["root"]["contents"].get<std::string>();
            std::string replies;
            for (const json& reply : thread["replies"])
                replies += (replies.empty() ? "" : " ") + reply["contents"].get<std::string>();
            if (!replies.empty()) all += "(" + replies + ")";
            if (thread["resolved"]) all += "!";
        }
        return all;
    }

    // The saved page's annotations, as another program reads them.
    std::vector<json> saved() {
        // This also leaves the saved file at out, so tests call it before they hand out to another
        // program. The page's list has to consist of references, as each is looked up by its
        // number.
        const json objects = saved_objects();
        std::vector<json> annotations;
        for (const json& reference : objects["obj:3 0 R"]["value"]["/Annots"])
            annotations.push_back(objects["obj:" + reference.get<std::string>()]["value"]);
        return annotations;
    }
};

const std::string rectangle = "/Rect[0 0 9 9]";

TEST_F(CommentCommands, ThreadsAreBuiltFromWhatAnswersWhat) {
    // Left without its closing brackets, so that each case can add entries and close it.
    const std::string note = "<</Subtype/Text" + rectangle;
    const auto state = [&](const char* entries) {
        return note + "/StateModel(Review)" + entries + ">>";
    };
    // In the first case c answers b and b answers a, yet both are told as answers of a, by date of
    // creation and not by place in the file. For states too the date counts: Completed of 2025
    // wins over None of 2024, though it comes first. A state may answer an earlier state, and one
    // of the Marked model does not undo Completed. In the last case the answered ink is told
    // without words of its own, but the answered link is not.
    const struct {
        std::vector<std::string> annotations;
        const char* threads;
    } cases[] = {
        {{note + "/Contents(a)>>", note + "/Contents(c)/IRT 6 0 R/CreationDate(D:2025)>>",
          note + "/Contents(b)/IRT 4 0 R/CreationDate(D:2024)>>",
          "<</Subtype/Popup" + rectangle + ">>"},
         "a(b c)"},
        // In a ring each stands alone, and so does what leads into it.
        {{note + "/Contents(a)/IRT 5 0 R>>", note + "/Contents(b)/IRT 4 0 R>>",
          note + "/Contents(c)/IRT 4 0 R>>", note + "/Contents(d)/IRT 6 0 R>>"},
         "a b c d"},
        {{note + "/Contents(a)>>", state("/IRT 4 0 R/T(x)/State(Completed)/M(D:2025)"),
          state("/IRT 4 0 R/T(x)/State(None)/M(D:2024)")},
         "a!"},
        {{note + "/Contents(a)>>", state("/IRT 4 0 R/T(x)/State(Accepted)/M(D:2024)"),
          state("/IRT 5 0 R/T(x)/State(None)/M(D:2025)")},
         "a"},
        {{note + "/Contents(a)>>", state("/IRT 4 0 R/State(Completed)/M(D:2024)"),
          note + "/StateModel(Marked)/State(Unmarked)/M(D:2025)/IRT 4 0 R>>"},
         "a!"},
        // Drawings count when somebody says something about them.
        {{"<</Subtype/Square" + rectangle + ">>", "<</Subtype/Ink" + rectangle + ">>",
          note + "/Contents(b)/IRT 5 0 R>>", "<</Subtype/Link" + rectangle + ">>",
          note + "/Contents(c)/IRT 7 0 R>>"},
         "(b)"},
    };
    for (const auto& [annotations, expected] : cases) {
        open(annotations);
        EXPECT_EQ(outline(), expected);
    }
}

TEST_F(CommentCommands, TheWindowIsAlsoToldOfDrawingsWithoutWords) {
    // Flag 2 hides the ink, and a link is no drawing, so positions 0 to 2 are left. The line goes
    // from the top left corner to the middle of the page: 306 / 612 and (792 - 396) / 792 are both
    // 0.5.
    open({"<</Subtype/Text/Contents(a)" + rectangle + ">>", "<</Subtype/Square" + rectangle + ">>",
          "<</Subtype/Line/L[0 792 306 396]" + rectangle + ">>",
          "<</Subtype/Ink/F 2" + rectangle + ">>", "<</Subtype/Link" + rectangle + ">>"});
    EXPECT_EQ(outline(), "a");
    const json markup = answer("list_markup");
    std::vector<int> positions;
    for (const json& thread : markup["threads"])
        positions.push_back(thread["root"]["annotIndex"]);
    EXPECT_EQ(positions, (std::vector{0, 1, 2}));
    EXPECT_EQ(markup["threads"][1]["root"]["strokes"], json::array());
    EXPECT_EQ(markup["threads"][2]["root"]["strokes"], json({{0.0, 0.0, 0.5, 0.5}}));
}

// The rectangle around a slanted stamp is mostly empty paper.
TEST_F(CommentCommands, ATurnedStampIsWhereItsCornersAre) {
    // The second object is no annotation. It stands in the list because that makes it object 5,
    // which the stamp names as its look.
    open({"<</Subtype/Stamp" + rectangle + "/AP<</N 5 0 R>>>>",
          "<</Type/XObject/Subtype/Form/BBox[0 0 10 10]/Matrix[1 1 -1 1 0 0]/Length 0>>stream\n\n"
          "endstream",
          "<</Subtype/Circle" + rectangle + ">>"});
    const json markup = answer("list_markup");
    const json& place = markup["threads"][0]["root"]["rect"];
    const auto at = [&](double across, double down) {
        return std::pair(place["x"].get<double>() + across * place["width"].get<double>(),
                         place["y"].get<double>() + down * place["height"].get<double>());
    };
    // The matrix takes the corners of the 10 by 10 box to (0, 0), (10, 10), (0, 20) and (-10, 10).
    // The square around them is 20 wide, and they are the middles of its sides, the first at the
    // bottom. down counts from the top, hence at(0.5, 1). The first corner comes again to close
    // the outline.
    const std::vector corners{at(0.5, 1), at(1, 0.5), at(0.5, 0), at(0, 0.5), at(0.5, 1)};
    const json& told = markup["threads"][0]["root"]["strokes"][0];
    ASSERT_EQ(told.size(), 2 * corners.size());
    // The points are told as one flat list, x and y in turn.
    for (std::size_t i = 0; i < corners.size(); ++i) {
        EXPECT_NEAR(told[2 * i].get<double>(), corners[i].first, 1e-4);
        EXPECT_NEAR(told[2 * i + 1].get<double>(), corners[i].second, 1e-4);
    }
}

TEST_F(CommentCommands, WhatSomebodyHasSignedIsToldWithoutWhatCameLater) {
    const auto note = [](const std::string& words) {
        return "<</Subtype/Text/Contents(" + words + ")" + rectangle + ">>";
    };
    Bytes file = build_pdf({"<</Type/Catalog/Pages 2 0 R>>",
                            "<</Type/Pages/Kids[3 0 R]/Count 1/MediaBox[0 0 612 792]>>",
                            "<</Type/Page/Parent 2 0 R/Annots[4 0 R]>>", note("EUR 500")});
    // Taken before anything is added, so it marks where the signed part ends.
    const std::size_t length = file.size();
    // A second object 4 takes the place of the first for whoever reads the whole file. Read up to
    // length, the file still has the old words.
    append(file, "4 0 obj " + note("EUR 900") +
                     " endobj\ntrailer <</Root 1 0 R>>\nstartxref\n0\n%%EOF\n");
    OpenFile::open(file);
    EXPECT_EQ(outline(), "EUR 900");
    const json signed_markup = answer("list_signed_markup", {{"signedLength", length}});
    EXPECT_EQ(signed_markup["threads"][0]["root"]["contents"], "EUR 500");
}

TEST_F(CommentCommands, AnItemTellsWhatTheFileHolds) {
    // The corners of /Rect come in reverse order, and the quad has a ninth number that belongs to
    // no point. The words are UTF-16 with its mark in front, where 01 61 is š.
    open({"<</Subtype/Highlight/Rect[150 220 100 200]/QuadPoints[100 220 150 220 100 200 150 200 7]"
          "/Contents(\xFE\xFF\x01\x61)/C[1 0.82 0]/M(D:20240301140509+01'00')/CreationDate(D:20x)"
          "/AP<</N 3 0 R>>>>"},
         "/Rotate 90");
    // Turned by 90 degrees, the page is 792 wide and 612 high. What was up is now to the right, so
    // x comes from the old height 200 and y from the old 100, and width and height change places
    // too.
    const json rect = {
        {"x", 200 / 792.f}, {"y", 100 / 612.f}, {"width", 20 / 792.f}, {"height", 50 / 612.f}};
    const json root = threads()["threads"][0]["root"];
    for (const auto& [side, value] : rect.items()) {
        EXPECT_NEAR(root["rect"][side].get<float>(), value.get<float>(), 1e-6);
        EXPECT_EQ(root["quads"][0][side], root["rect"][side]);
    }
    EXPECT_EQ(root["id"], "p0i0");
    EXPECT_EQ(root["contents"], "š");
    // 0.82 * 255 is 209.1, told as 209.
    EXPECT_EQ(root["color"], json({255, 209, 0}));
    EXPECT_EQ(root["modified"], "2024-03-01T14:05:09+01:00");
    // D:20x cannot be read as a date, so null is told and the rest of the comment is unharmed.
    EXPECT_EQ(root["created"], nullptr);
    EXPECT_EQ(root["author"], nullptr);
    EXPECT_EQ(root["hasAppearance"], true);
}

TEST_F(CommentCommands, NotesAreAnsweredSettledAndDeleted) {
    open({});
    change({{"kind", "addNote"}, {"x", 0.5}, {"y", 0.25}, {"text", "Реч 😀"}, {"author", "Ана"}});
    change({{"kind", "reply"}, {"annotIndex", 0}, {"text", "b"}, {"author", "B"}});
    const json settle = {
        {"kind", "setStatus"}, {"annotIndex", 0}, {"resolved", true}, {"author", "B"}};
    // Sent twice: settling what is settled already must not add a second state, which the count of
    // four below would show.
    change(settle);
    change(settle);
    EXPECT_EQ(outline(), "Реч 😀(b)!");
    const std::vector<json> annotations = saved();
    ASSERT_EQ(annotations.size(), 4u);  // the note, its window, the answer and one state
    // The given point is the upper left corner: 0.5 * 612 = 306 and 792 - 0.25 * 792 = 594. From
    // there the note is 20 wide and 18 high.
    EXPECT_EQ(annotations[0]["/Rect"], json({306, 576, 326, 594}));
    // qpdf puts u: in front of text in its JSON.
    EXPECT_EQ(annotations[0]["/Contents"], "u:Реч 😀");
    EXPECT_EQ(annotations[1]["/Rect"], json({350, 504, 550, 604}));
    for (const std::size_t unseen : {2, 3})
        EXPECT_TRUE(annotations[unseen].contains("/AP"));

    change({{"kind", "edit"}, {"annotIndex", 0}, {"text", "c"}});
    EXPECT_EQ(outline(), "c(b)!");
    // Deleting the first note takes its window, the answer and the state along. The search in
    // qpdf's plain form would also find a note that something other than the page still refers to.
    change({{"kind", "delete"}, {"annotIndex", 0}});
    EXPECT_TRUE(saved().empty());
    EXPECT_EQ(output_of("qpdf", {"--qdf", out, "-"}).find("/Text"), std::string::npos);
}

TEST_F(CommentCommands, CommentsMoveWithAllTheirPoints) {
    open(
        {"<</Subtype/Ink/Rect[100 100 150 120]/InkList[[100 100 150 120][110 110 120 120]]"
         "/Contents(a)>>"});
    // The box keeps its size of 50 by 20, so with its top at 792 the lower edge is 772. All points
    // shift by -100 and 672 alike: 110 110 becomes 10 782.
    change({{"kind", "move"}, {"annotIndex", 0}, {"x", 0}, {"y", 0}});
    const json ink = saved()[0];
    EXPECT_EQ(ink["/Rect"], json({0, 772, 50, 792}));
    EXPECT_EQ(ink["/InkList"], json({{0, 772, 50, 792}, {10, 782, 20, 792}}));
}

TEST_F(CommentCommands, AHighlightIsTheSameInEveryViewer) {
    open({});
    // x, y, width and height as parts of the page: 0.25 * 612 = 153 is the left side, 792 - 396 =
    // 396 the top, and 0.125 * 792 = 99 below it lies the bottom, 297. The points are written
    // upper left, upper right, lower left, lower right.
    const json quads = {{0.25, 0.5, 0.25, 0.125}};
    change({{"kind", "addHighlight"}, {"quads", quads}, {"text", "a"}, {"author", ""}});
    EXPECT_EQ(saved()[0]["/QuadPoints"], json({153, 396, 306, 396, 153, 297, 306, 297}));
    // 40 % of the yellow on white.
    const std::string picture =
        output_of("pdftoppm", {"-r", "72", "-x", "200", "-y", "440", "-W", "1", "-H", "1", out});
    // The picture ends with its pixels, so the last three bytes are red, green and blue of the one
    // that was asked for. It lies 792 - 440 = 352 above the lower edge of the page, inside the
    // highlight. Blue falls to 0.6 * 255 = 153.
    const std::string pixel = picture.substr(picture.size() - 3);
    EXPECT_EQ(static_cast<unsigned char>(pixel[0]), 255);
    EXPECT_NEAR(static_cast<unsigned char>(pixel[1]), 237, 1);
    EXPECT_NEAR(static_cast<unsigned char>(pixel[2]), 153, 1);
}

TEST_F(CommentCommands, EditedTextBoxesShowTheirNewWords) {
    for (const char* rotation : {"0", "90", "180", "270"}) {
        open({"<</Subtype/FreeText/Rect[100 100 200 160]/DA(/Helv 12 Tf 1 0 0 rg)/RC(old)"
              "/Contents(old)>>"},
             std::string("/Rotate ") + rotation);
        change({{"kind", "edit"}, {"annotIndex", 0}, {"text", "ново\nand words that need lines"}});
        // The rich text in /RC still held the old words and would contradict the new ones.
        EXPECT_FALSE(saved()[0].contains("/RC"));
        std::string words = output_of("pdftotext", {out, "-"});
        // Where the lines break is left open: breaks become spaces, and two in a row end the text.
        std::ranges::replace(words, '\n', ' ');
        EXPECT_EQ(words.substr(0, words.find("  ")), "ново and words that need lines") << rotation;
    }
}

// Other programs may state the colour of the frame, or none at all.
TEST_F(CommentCommands, EditedTextBoxesKeepTheirLook) {
    // /DA asks for red, but the drawing has a green ground and blue words of size 20. The drawing
    // has to win, so red may not turn up after an edit.
    OpenFile::open(build_pdf(
        {"<</Type/Catalog/Pages 2 0 R>>",
         "<</Type/Pages/Kids[3 0 R]/Count 1/MediaBox[0 0 612 792]>>",
         "<</Type/Page/Parent 2 0 R/Annots[4 0 R]>>",
         "<</Subtype/FreeText/Rect[100 100 200 160]/DA(/Helv 12 Tf 1 0 0 rg)/Contents(old)"
         "/AP<</N 5 0 R>>>>",
         stream_object("0 1 0 rg 0 0 100 60 re f 0 0 1 rg BT /F 20 Tf 5 30 Td (old) Tj ET",
                       "/Subtype/Form/BBox[0 0 100 60]/Resources<</Font<</F<</Type/Font"
                       "/Subtype/Type1/BaseFont/Helvetica>>>>>>")}));
    // The second round edits a look that the first one made, so the colours have to survive that
    // as well.
    for (const std::string words : {"new", "newer"}) {
        change({{"kind", "edit"}, {"annotIndex", 0}, {"text", words}});
        // Called for the file it writes, not for what it returns.
        saved();
        EXPECT_EQ(output_of("pdftotext", {out, "-"}).substr(0, words.size() + 1), words + "\n");
        // At 72 dpi the cut is the box itself: its upper edge lies 792 - 160 = 632 below the top.
        const std::string picture = output_of(
            "pdftoppm", {"-r", "72", "-x", "100", "-y", "632", "-W", "100", "-H", "60", out});
        std::set<std::string> colors;
        // Counted from the end, the pixels are the last 3 * 100 * 60 bytes, whatever the length of
        // the header before them.
        for (std::size_t i = picture.size() - 3 * 100 * 60; i < picture.size(); i += 3)
            colors.insert(picture.substr(i, 3));
        // The length is stated because a zero byte would otherwise end the string.
        EXPECT_TRUE(colors.contains({"\0\xff\0", 3}));
        EXPECT_TRUE(colors.contains({"\0\0\xff", 3}));
        EXPECT_FALSE(colors.contains({"\xff\0\0", 3}));
    }
}

TEST_F(CommentCommands, CommentsWrittenIntoThePageItselfCount) {
    // Written without open, which would make the annotations references. Here the list holds the
    // number 5 and then the note itself. The number is no annotation but keeps its position, so
    // the note is 1.
    write_file(pdf,
               build_pdf({"<</Type/Catalog/Pages 2 0 R>>", "<</Type/Pages/Kids[3 0 R]/Count 1>>",
                          "<</Type/Page/Parent 2 0 R/Annots[5<</Subtype/Text/Contents(a)" +
                              rectangle + ">>]>>"}));
    // Later calls go to the document that id names.
    id = program.open(pdf);
    change({{"kind", "reply"}, {"annotIndex", 1}, {"text", "b"}, {"author", "B"}});
    EXPECT_EQ(outline(), "a(b)");
}

TEST_F(CommentCommands, RefusalsLeaveTheDocumentAsItWas) {
    // Position 0 is a form field, 1 a note without a rectangle, 2 no annotation at all, and 3 lies
    // behind the end.
    open({"<</Subtype/Widget" + rectangle + ">>", "<</Subtype/Text/Contents(a)>>",
          "<</Type/Pages>>"});
    const std::string gone = "That comment no longer exists.";
    const std::string blank = "Comment text can't be empty.";
    // The first case has blank words and no quads, and the words are what is complained of. The
    // last one fails while the arguments are read, so its message names the key and the command.
    const struct {
        json op;
        std::string message;
    } cases[] = {
        {{{"kind", "addHighlight"}, {"quads", json::array()}, {"text", " "}, {"author", ""}},
         blank},
        {{{"kind", "addHighlight"}, {"quads", json::array()}, {"text", "a"}, {"author", ""}},
         "Nothing to highlight."},
        {{{"kind", "edit"}, {"annotIndex", 3}, {"text", "a"}}, gone},
        {{{"kind", "delete"}, {"annotIndex", 2}}, gone},
        {{{"kind", "delete"}, {"annotIndex", 0}}, gone},
        {{{"kind", "reply"}, {"annotIndex", 1}, {"text", "a"}, {"author", ""}}, gone},
        {{{"kind", "move"}, {"annotIndex", 1}, {"x", 0}, {"y", 0}},
         "This file appears to be damaged or is not a valid PDF."},
        {{{"kind", "addNote"}, {"x", 0}, {"y", 0}, {"text", "a"}},
         "invalid args `op` for command `mutate_comments`: missing field `author`"},
    };
    for (const auto& [op, message] : cases)
        EXPECT_EQ(change(op), "error: " + message);
    // All the cases ran on one open document, so a change left behind by any of the refusals would
    // show here.
    EXPECT_EQ(text("is_document_dirty"), "false");
}

}  // namespace
}  // namespace orvan::commands
