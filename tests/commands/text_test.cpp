/*
 * Runs the commands that read, search and type text against small PDFs built in memory, and checks
 * the JSON they answer. Most tests write a content stream by hand, which lettered_page wraps into
 * a one-page file; open stores that file and keeps the id the program gives it, and layout and
 * find send the id along, so open has to come first. Places come back as fractions of the page as
 * it is shown, counted from its top left corner, while content streams count points from the
 * bottom left. Many expected places follow from Helvetica's widths and the page's 600 by 800
 * points.
 */
#include <gtest/gtest.h>

#include "base/file.h"
#include "base/fonts/dejavu.h"
#include "edit/typing.h"
#include "support/command_caller.h"
#include "support/pdf_builder.h"
#include "support/temp_folder.h"

namespace orvan::commands {
namespace {

using nlohmann::json;

// A page with this content. /F1 is Helvetica, and so is /F2, but that its letters A to E stand for
// the first five of the Hebrew alphabet, F for one that is two letters, G for
// a Chinese one and I for "ti" as Ghostscript writes it; /X draws `form`.
Bytes lettered_page(const std::string& content, const std::string& page_entries = "",
                    const std::string& form = "") {
    // Both fonts share this dictionary and so the same widths: a letter takes the same room in /F1
    // and /F2, whatever character it stands for.
    const std::string helvetica =
        "/Type/Font/Subtype/Type1/BaseFont/Helvetica/Encoding/WinAnsiEncoding";
    const std::string fonts =
        "/Font<</F1<<" + helvetica + ">>/F2<<" + helvetica + "/ToUnicode 6 0 R>>>>";
    const std::string characters =
        "1 begincodespacerange <00> <FF> endcodespacerange 1 beginbfrange <41> <45> <05D0> "
        "endbfrange 4 beginbfchar <46> <01C6> <47> <4E2D> <48> <3000> <49> <74006900> endbfchar";
    // Objects are numbered from 1 in the order of this list, and references such as 4 0 R rely on
    // it: a new object belongs at the end. The MediaBox stands on the page tree, so the page
    // inherits it.
    return build_pdf(
        {"<</Type/Catalog/Pages 2 0 R>>",
         "<</Type/Pages/Kids[3 0 R]/Count 1/MediaBox[0 0 600 800]>>",
         "<</Type/Page/Parent 2 0 R/Contents 4 0 R/Resources<<" + fonts + "/XObject<</X 5 0 R>>>>" +
             page_entries + ">>",
         stream_object(content),
         stream_object(form,
                       "/Type/XObject/Subtype/Form/BBox[0 0 600 800]/Resources<<" + fonts + ">>"),
         stream_object(characters)});
}

// Joins the runs with nothing between them, so the blanks and line breaks a test expects must
// already be in the text of the runs.
std::string text_of(const json& block) {
    std::string text;
    for (const json& run : block["runs"])
        text += run["text"].get<std::string>();
    return text;
}

class TextCommands : public testing::Test {
  protected:
    // Every call writes the same a.pdf and replaces id, so a test that loops over cases asks about
    // the file it opened last.
    void open(const Bytes& file) {
        write_file(folder / "a.pdf", file);
        id = program.open(folder / "a.pdf");
    }

    json layout(std::size_t page = 0) {
        return program.json("extract_text_layout", {{"documentId", id}, {"page", page}});
    }

    json find(const std::string& query, bool match_case = false, bool whole_word = false) {
        return program.json("find_text", {{"documentId", id},
                                          {"query", query},
                                          {"matchCase", match_case},
                                          {"wholeWord", whole_word}});
    }

    // The order matters: members are destroyed from last to first, so the program is gone before
    // the folder that holds its files.
    TempFolder folder;
    CommandCaller program;
    std::string id;
};

TEST_F(TextCommands, LayoutHasParagraphsInReadingOrder) {
    // A "\n" in an expected block is a line break within a paragraph, while separate entries are
    // separate blocks. Td moves from the start of the last line, not from the end of the text: in
    // the first case "one" is 20 points wide and ends at 92, so "two" at 96 leaves a gap of 4,
    // about a blank. In the case with a sign in the gap, "it costs 12" ends at 126, the -1500
    // opens 18 points up to 144, and the X at 130 lies inside them.
    const struct {
        const char* what;
        std::string content;
        std::vector<std::string> blocks;
    } cases[] = {
        {"words placed one by one, on two lines",
         "BT /F1 12 Tf 72 700 Td (one) Tj 24 0 Td (two) Tj -24 -14 Td (three) Tj 34 0 Td (four) Tj "
         "ET",
         {"one two\nthree four"}},
        {"a word that is broken at the end of its line",
         "BT /F1 12 Tf 72 700 Td (most popu-) Tj 0 -14 Td (lar) Tj ET",
         {"most popu-\nlar"}},
        {"two columns below a heading, drawn line by line",
         "BT /F1 20 Tf 72 750 Td (A heading over all of it, from left to right) Tj /F1 12 Tf "
         "0 -50 Td (left column is) Tj 250 0 Td (right column is) Tj "
         "-250 -14 Td (read at first,) Tj 250 0 Td (read after it,) Tj "
         "-250 -14 Td (down to here) Tj 250 0 Td (down to there) Tj ET",
         {"A heading over all of it, from left to right",
          "left column is\nread at first,\ndown to here",
          "right column is\nread after it,\ndown to there"}},
        {"labels and their values",
         "BT /F1 12 Tf 72 700 Td (Name) Tj 200 0 Td (Ana) Tj -200 -40 Td (City) Tj 200 0 Td (Nis) "
         "Tj ET",
         {"Name", "Ana", "City", "Nis"}},
        {"a ruled table, whose cells keep apart what stands close",
         "60 700 200 .5 re 60 670 200 .5 re 60 640 200 .5 re 60 640 .5 60 re 160 640 .5 60 re "
         "260 640 .5 60 re f BT /F1 12 Tf 65 680 Td (long first cell) Tj 98 0 Td (second) Tj "
         "-98 -30 Td (third) Tj 98 0 Td (fourth) Tj ET",
         {"long first cell", "second", "third", "fourth"}},
        {"a frame with a line to write on, and text above a table",
         "60 400 300 1 re 60 300 300 1 re 60 300 1 100 re 360 300 1 101 re 65 350 60 1 re "
         "60 100 300 1 re 60 80 300 1 re 60 80 1 20 re 100 80 1 20 re 360 80 1 20 re f "
         "BT /F1 12 Tf 72 370 Td (court) Tj 31 0 Td (for) Tj 20 0 Td (the) Tj "
         "-51 -170 Td (above) Tj 35 0 Td (all) Tj 18 0 Td (columns) Tj ET",
         {"court for the", "above all columns"}},
        {"a list",
         "BT /F1 12 Tf 72 700 Td (\\225 one) Tj 0 -14 Td (\\225 two) Tj ET",
         {"\u2022 one", "\u2022 two"}},
        {"a list whose columns are parted by wide blanks",
         "BT /F2 12 Tf 72 700 Td (GGHHHGG) Tj ET",
         {"\u4E2D\u4E2D", "\u4E2D\u4E2D"}},
        {"a sign from another font, in a gap of the line",
         "BT /F1 12 Tf 72 700 Td [(it costs 12)-1500(only today)] TJ /F2 12 Tf 58 0 Td (X) Tj ET",
         {"it costs 12 X only today"}},
        {"a ligature with its bytes swapped", "BT /F2 12 Tf 72 700 Td (Imes) Tj ET", {"times"}},
        {"text that is turned",
         "BT /F1 12 Tf 0 1 -1 0 300 300 Tm (going) Tj 0 1 -1 0 314 300 Tm (up) Tj ET",
         {"going\nup"}},
        {"nothing but white space", "BT /F1 12 Tf 72 700 Td (  ) Tj ET", {}},
    };
    for (const auto& test : cases) {
        open(lettered_page(test.content));
        std::vector<std::string> blocks;
        // The answer needs a name: a loop straight over layout()["blocks"] would refer into a
        // temporary that is destroyed before the first pass.
        const json answer = layout();
        for (const json& block : answer["blocks"])
            blocks.push_back(text_of(block));
        EXPECT_EQ(blocks, test.blocks) << test.what;
    }
}

// Some browsers draw Hebrew as it is read, and step back before each letter.
TEST_F(TextCommands, HebrewKeepsItsPlaceHoweverItIsDrawn) {
    // The numbers in the array are thousandths of the font size and pull back. A starts at 250 and
    // ends at 256.67; 13.34 back puts B at 243.33, and in the same way C lands at 236.11 and D at
    // 228.89. The word thus spans 228.9 to 256.7 and reads from right to left.
    open(lettered_page("BT /F2 10 Tf 1 0 0 1 250 700 Tm [(A) 1334 (B) 1389 (C) 1444 (D)] TJ ET"));
    const json block = layout()["blocks"][0];
    ASSERT_EQ(text_of(block), "\u05D0\u05D1\u05D2\u05D3");
    // The edit adds a fifth letter at the logical end of the word, which is its left end on the
    // page.
    json run = {{"text", text_of(block) + "\u05D4"}};
    for (const char* look : {"color", "fontSize", "fontFlags", "fontFamily"})
        run[look] = nullptr;
    program.json("apply_text_edit", {{"documentId", id},
                                     {"page", 0},
                                     {"edit",
                                      {{"blockId", block["id"]},
                                       {"objectIds", block["objectIds"]},
                                       {"alignment", nullptr},
                                       {"newRuns", {run}}}}});
    // The right edge must stay at 256.7 and the word grow to the left: a letter as wide as E takes
    // 6.67 points, and 228.89 less 6.67 is 222.2. The fractions are multiplied by the page width
    // to get points again.
    const json place = layout()["blocks"][0]["bbox"];
    const double left = 600 * place["x"].get<double>();
    EXPECT_NEAR(left, 222.2, 1);
    EXPECT_NEAR(left + 600 * place["width"].get<double>(), 256.7, 1);
}

// Most of its cells are numbers, which run to the right.
TEST_F(TextCommands, TablesOfHebrewPagesBeginAtTheRight) {
    // One line of Hebrew above a table of three rows, each with a Hebrew cell at x 400 and numbers
    // at 300, 200 and 100. Each number's text is also its x, which the checks below make use of.
    std::string content = "BT /F2 12 Tf 1 0 0 1 300 740 Tm (ABCD) Tj ";
    for (const char* y : {"700", "680", "660"}) {
        content += "/F2 12 Tf 1 0 0 1 400 " + std::string(y) + " Tm (EDCBA) Tj /F1 12 Tf ";
        for (const char* number : {"300", "200", "100"})
            content += "1 0 0 1 " + std::string(number) + " " + y + " Tm (" + number + ") Tj ";
    }
    open(lettered_page(content + "ET"));
    const json blocks = program.json("extract_text_layout",
                                     {{"documentId", id}, {"page", 0}, {"places", true}})["blocks"];
    // One heading and three rows of four cells.
    ASSERT_EQ(blocks.size(), 13u);
    // blocks[1] is the Hebrew cell of the first row, and blocks[2] to blocks[4] must be 300, 200
    // and 100, going left. Their column numbers have to rise in that order, so columns are counted
    // from the right.
    for (std::size_t column = 1; column < 4; ++column) {
        EXPECT_EQ(text_of(blocks[1 + column]), std::to_string(400 - 100 * column));
        EXPECT_GT(blocks[1 + column]["inTable"]["columns"][0],
                  blocks[column]["inTable"]["columns"][0]);
    }
}

TEST_F(TextCommands, ParagraphsBeginWhereReadersSeeThem) {
    // One drawn line: indent is added to the left edge at 72, drop is the distance down from the
    // line before, and bold switches from /F1 to /F2. With begins set the line opens a new
    // expected paragraph, otherwise it joins the last one, so the first line of each case must
    // have it set.
    struct Line {
        int indent = 0;
        int drop = 14;
        bool bold = false;
        bool begins = false;
        const char* text = "";
    };
    // Lines of nearly the same width that differ in how they start: this one goes on in small
    // letters, while the next starts with a capital. The third is short, so that a paragraph
    // visibly ends there.
    const char* const full = "these words fill a line of text up to its edge";
    const char* const first = "The words fill a line of text up to its edge as";
    const char* const last = "and end early.";
    const struct {
        const char* what;
        std::vector<Line> lines;
    } cases[] = {
        {"first lines further in",
         {{15, 14, false, true, "The first fills its line up to the edge as"},
          {0, 14, false, false, full},
          {0, 14, false, false, full},
          {15, 14, false, true, "The first fills its line up to the edge as"},
          {0, 14, false, false, full},
          {0, 14, false, false, last}}},
        {"lines that end early",
         {{0, 14, false, true, first},
          {0, 14, false, false, full},
          {0, 14, false, false, last},
          {0, 14, false, true, first},
          {0, 14, false, false, full},
          {0, 14, false, false, last}}},
        {"room between them, though their last lines are full",
         {{0, 14, false, true, first},
          {0, 14, false, false, full},
          {0, 14, false, false, "these words fill a whole line up to the edge."},
          {0, 20, false, true, first},
          {0, 14, false, false, full},
          {0, 14, false, false, full}}},
        {"a heading in bold letters",
         {{0, 14, true, true, "What follows"},
          {0, 14, false, true, first},
          {0, 14, false, false, full},
          {0, 14, false, false, last}}},
        {"numbered items, though their last lines are full",
         {{0, 14, false, true, "1. These words fill a line of text to its edge"},
          {0, 14, false, false, "these words fill a whole line up to the edge."},
          {0, 14, false, true, "2. These words fill a line of text to its edge"},
          {0, 14, false, false, full}}},
        {"an address, which nothing flows through",
         {{0, 14, false, true, "Ana Petrovic"},
          {0, 14, false, false, "Main Street 5"},
          {0, 14, false, false, "Nis"}}},
    };
    for (const auto& test : cases) {
        std::string content = "BT";
        std::vector<std::string> paragraphs;
        int y = 700;
        for (const Line& line : test.lines) {
            // The drop is taken off before the line is drawn, so the first one stands at 686. In
            // the case about room the baselines are 686, 672, 658 and then 638: the step of 20
            // instead of 14 is what parts the paragraphs.
            y -= line.drop;
            // Tm sets the place anew for each line, so an indent of 15 puts one line at 87 and
            // does not carry over to the next.
            content += std::string(line.bold ? " /F2" : " /F1") + " 12 Tf 1 0 0 1 " +
                       std::to_string(72 + line.indent) + " " + std::to_string(y) + " Tm (" +
                       line.text + ") Tj";
            if (line.begins) {
                paragraphs.emplace_back(line.text);
            } else {
                paragraphs.back() += std::string("\n") + line.text;
            }
        }
        open(lettered_page(content + " ET"));
        std::vector<std::string> blocks;
        const json answer = layout();
        for (const json& block : answer["blocks"])
            blocks.push_back(text_of(block));
        EXPECT_EQ(blocks, paragraphs) << test.what;
    }
}

TEST_F(TextCommands, NumbersOfLinesAreNoPartOfThem) {
    std::string content = "BT /F1 12 Tf";
    std::string numbers, words;
    // Numbers stand at x 50 and words at 72, from y 716 down to 260. Even "20" ends at 63.3, so a
    // narrow gap runs down the page between the two.
    for (int line = 1; line <= 20; ++line) {
        const std::string y = std::to_string(740 - 24 * line);
        const std::string number = std::to_string(line);
        content += " 1 0 0 1 50 " + y + " Tm (" + number + ") Tj 1 0 0 1 72 " + y +
                   " Tm (these words fill a line of text up to its edge) Tj";
        numbers += (line > 1 ? "\n" : "") + number;
        words +=
            std::string(line > 1 ? "\n" : "") + "these words fill a line of text up to its edge";
    }
    open(lettered_page(content + " ET"));
    const json blocks = layout()["blocks"];
    ASSERT_EQ(blocks.size(), 2u);
    // The words come first, although the numbers are drawn before them and stand further left.
    EXPECT_EQ(text_of(blocks[0]), words);
    EXPECT_EQ(text_of(blocks[1]), numbers);
}

TEST_F(TextCommands, LayoutTellsWhatTextsLookLikeAndWhere) {
    // The visible box is inherited; the page is shown turned to the right.
    open(lettered_page(
        "BT /F1 12 Tf 1 0 0 rg 0 700 Td (ab ) Tj ET BT /F1 6 Tf 3 Tr 0 2 -2 0 500 100 Tm "
        "(scan) Tj ET",
        "/Rotate 90"));
    // Turned by 90 degrees, the page is shown 800 wide and 600 high: a point's height in the file
    // becomes its distance from the left, and its x the distance from the top. The text at 0, 700
    // therefore starts at 700/800 across and 0 down, and its letters follow each other downwards.
    const json blocks = layout()["blocks"];
    ASSERT_EQ(blocks.size(), 2u);
    const json& run = blocks[0]["runs"][0];
    EXPECT_EQ(run["fontName"], "Helvetica");
    EXPECT_EQ(run["fontResourceId"], nullptr);
    EXPECT_EQ(run["size"], 12.0);
    EXPECT_EQ(run["color"], json::parse(R"({"r":255,"g":0,"b":0,"a":255})"));
    EXPECT_EQ(run["renderMode"], "fill");
    // The blank after "ab" has a box of its own.
    ASSERT_EQ(run["charBoxes"].size(), 3u);
    EXPECT_NEAR(run["charBoxes"][0]["x"].get<double>(), 700.0 / 800, 0.01);
    EXPECT_NEAR(run["charBoxes"][0]["y"].get<double>(), 0, 0.01);
    EXPECT_GT(run["charBoxes"][1]["y"], run["charBoxes"][0]["y"]);
    EXPECT_FALSE(blocks[0]["overImage"]);

    // No image is drawn here: text in the invisible mode, which 3 Tr sets, is expected to count as
    // lying over one.
    EXPECT_TRUE(blocks[1]["overImage"]);
    EXPECT_EQ(blocks[1]["runs"][0]["renderMode"], "invisible");
    // The font is set at 6, but the text matrix doubles it, and the size told is the one seen on
    // the page.
    EXPECT_EQ(blocks[1]["runs"][0]["size"], 12.0);
}

TEST_F(TextCommands, FindsWordsHoweverTheyStandOnThePage) {
    // In WinAnsi \351 is an e with an acute accent and \205 a single sign for three dots, so
    // "Cafe" must be found without its accent and "one..." by three full stops.
    const std::string lines =
        "BT /F1 12 Tf 72 700 Td (The most popu-) Tj 0 -14 Td (lar Caf\\351, a well-) Tj "
        "0 -14 Td (known one\\205) Tj ET ";
    // Here the glyphs run from left to right as they look on the page, so CBA reads A, B, C from
    // the right. The next string draws them in reading order instead, stepping left by 8 each
    // time. Its last step of 14 puts D at 70, where it ends at 78.7, and the 5.3 points up to C at
    // 84 make the blank of the query.
    const std::string visual = "BT /F2 12 Tf 72 500 Td (CBA) Tj ET ";
    const std::string logical =
        "BT /F2 12 Tf 100 500 Td (A) Tj -8 0 Td (B) Tj -8 0 Td (C) Tj -14 0 Td (D) Tj ET ";
    // A match has one rectangle for each line it touches: "popular" is found in "popu-" and "lar"
    // and gives two, with or without the hyphen in the query. A query may also start inside a
    // character that stands for two letters, but not when whole words are asked for.
    const struct {
        const char* query;
        std::string content;
        std::size_t lines;  // of the one match; 0 when there is none
        bool match_case = false;
        bool whole_word = false;
    } cases[] = {
        {"popular", lines, 2},
        {"popu- lar", lines, 2},
        {"popular", lines, 2, true, true},
        {"well-known", lines, 2},
        {"WELL- known", lines, 2},
        {"cafe, a", lines, 1},
        {"Cafe", lines, 1, true},
        {"CAFE", lines, 0, true},
        {"lar", lines, 1},
        {"know", lines, 0, false, true},
        {"one...", lines, 1},
        {"\u0301", lines, 0},
        {"D\u017Eep", "BT /F2 12 Tf 72 500 Td (Fep) Tj ET", 1},
        {"\u017Eep", "BT /F2 12 Tf 72 500 Td (Fep) Tj ET", 1},
        {"\u017Eep", "BT /F2 12 Tf 72 500 Td (Fep) Tj ET", 0, false, true},
        {"\u4E2D\u4E2D", "BT /F2 12 Tf 72 500 Td (G) Tj 18 0 Td (G) Tj ET", 1},
        {"\u05D0\u05D1\u05D2", visual, 1},
        {"\u05D0\u05D1\u05D2 \u05D3", logical, 1},
        // Figures stand a little apart from such characters.
        {"3\u4E2D", "BT /F1 12 Tf 72 500 Td (3) Tj /F2 12 Tf 9.6 0 Td (G) Tj ET", 1},
        {"\u05D0\u05D1\u05D2 Al Co",
         "BT /F1 12 Tf 72 500 Td (Al Co) Tj /F2 12 Tf 36 0 Td (CBA) Tj 30 0 Td (EDE) Tj ET", 1},
        {"\u05D0\u05D1\u05D2 \u05D3\u05D4",
         "BT /F1 12 Tf 72 500 Td (They pay for it) Tj /F2 12 Tf 200 0 Td [(ED)-500(CBA)] TJ ET", 1},
        {"(6 \u05D0\u05D1)", "BT /F2 12 Tf 72 500 Td (\\(BA 6\\)) Tj ET", 1},
        {"going up", "BT /F1 12 Tf 0 1 -1 0 300 300 Tm (going up) Tj ET", 1},
    };
    for (const auto& test : cases) {
        open(lettered_page(test.content));
        const json matches = find(test.query, test.match_case, test.whole_word);
        // Names the query in any failure below, since the checks themselves show just counts.
        SCOPED_TRACE(test.query);
        ASSERT_EQ(matches.size(), test.lines > 0 ? 1u : 0u);
        for (const json& match : matches)
            EXPECT_EQ(match["rects"].size(), test.lines);
    }
}

TEST_F(TextCommands, MatchesTellTheirPlace) {
    open(lettered_page("BT /F2 12 Tf 60 700 Td (a Fep) Tj /F1 12 Tf 40 0 Td (names) Tj ET"));
    // The match starts at the second half of the character drawn by F, the third one of the run,
    // so charStart is 2 and the half left out comes back as the prefix "d". It runs over F, e, p,
    // the blank and "name", 8 characters; the blank is not drawn but follows from the gap between
    // 90.7 and 100.
    const json match = find("zep name").at(0);
    EXPECT_EQ(match["page"], 0);
    EXPECT_EQ(match["blockId"], 0);
    EXPECT_EQ(match["runIndex"], 0);
    EXPECT_EQ(match["charStart"], 2);
    EXPECT_EQ(match["charLen"], 8);
    EXPECT_EQ(match["prefix"], "d");
    EXPECT_EQ(match["suffix"], "");
    // The baseline is 100 points below the top, and the box reaches about 9 above it.
    EXPECT_NEAR(match["rect"]["y"].get<double>(), 91.0 / 800, 0.01);

    open(text_pdf({"one", "none", "two"}));
    // "none" holds the second match, one character in, and "two" has none.
    const json matches = find("ONE");
    ASSERT_EQ(matches.size(), 2u);
    EXPECT_EQ(matches[1]["page"], 1);
    EXPECT_EQ(matches[1]["charStart"], 1);
    EXPECT_EQ(find(""), json::array());
}

TEST_F(TextCommands, TextInFormsIsReadLikeAnyOther) {
    open(lettered_page("q .5 0 0 .5 0 0 cm /X Do Q BT /F1 12 Tf 72 700 Td (own) Tj ET", "",
                       "0 0 9 9 re f BT /F1 24 Tf 144 800 Td (stamp) Tj ET"));
    // The form is drawn at half size, so its text at 144, 800 in 24 points appears at 72, 400 in
    // 12. The ids fit the order of drawing, with the form's content counted in: the square is 0,
    // "stamp" 1 and "own" 2, while the blocks go by their place on the page.
    const json blocks = layout()["blocks"];
    ASSERT_EQ(blocks.size(), 2u);
    EXPECT_EQ(text_of(blocks[0]), "own");
    EXPECT_EQ(blocks[0]["id"], 2);
    EXPECT_EQ(text_of(blocks[1]), "stamp");
    EXPECT_EQ(blocks[1]["id"], 1);
    EXPECT_EQ(blocks[1]["runs"][0]["size"], 12.0);
    EXPECT_NEAR(blocks[1]["bbox"]["x"].get<double>(), 72.0 / 600, 0.01);
    EXPECT_NEAR(blocks[1]["bbox"]["y"].get<double>(), 392.0 / 800, 0.01);
}

TEST_F(TextCommands, LayoutFollowsChangesAndRefusesPagesThatAreGone) {
    open(text_pdf({"one", "two"}));
    EXPECT_EQ(text_of(layout(1)["blocks"][0]), "two");
    // "two" moves from index 1 to 0, so a layout kept from before the change would still say "one"
    // there, and index 1 no longer exists.
    program.json("delete_pages", {{"documentId", id}, {"indices", {0}}});
    EXPECT_EQ(text_of(layout(0)["blocks"][0]), "two");
    const json gone = {{"documentId", id}, {"page", 1}};
    EXPECT_EQ(program.text("extract_text_layout", gone), "error: That page does not exist.");
}

// The page reads a hundred thousand places much faster so.
TEST_F(TextCommands, FoundPlacesAlsoComeInColumns) {
    open(lettered_page("BT /F1 12 Tf 72 700 Td (a word and a) Tj 0 -14 Td (word) Tj ET"));
    json arguments = {
        {"documentId", id}, {"query", "a word"}, {"matchCase", false}, {"wholeWord", false}};
    const json matches = program.json("find_text", arguments);
    arguments["columns"] = true;
    const json columns = program.json("find_text", arguments);
    ASSERT_EQ(matches.size(), 2);
    // The second match runs over a line break, so it has two rectangles. In columns all rectangles
    // lie in one flat list of four numbers each, and the counts in "lines" tell which belong to
    // which match: here the first 4 numbers, then 8.
    EXPECT_EQ(columns["lines"], json({1, 2}));
    json rects = json::array();
    for (std::size_t index = 0; index < matches.size(); ++index) {
        for (const char* name : {"page", "blockId", "runIndex", "charStart", "charLen"})
            EXPECT_EQ(columns[name][index], matches[index][name]) << name;
        for (const json& line : matches[index]["rects"])
            for (const char* side : {"x", "y", "width", "height"})
                rects.push_back(line[side]);
    }
    EXPECT_EQ(columns["rects"], rects);
}

// Two texts in an embedded font, with others between them.
TEST_F(TextCommands, LayoutBringsEmbeddedFontsAlong) {
    open(build_pdf(
        {"<</Type/Catalog/Pages 2 0 R>>",
         "<</Type/Pages/Kids[3 0 R]/Count 1/MediaBox[0 0 600 800]>>",
         "<</Type/Page/Parent 2 0 R/Contents 4 0 R/Resources<</Font<</F 5 0 R/H<</Type/Font"
         "/Subtype/Type1/BaseFont/Helvetica>>>>>>>>",
         stream_object("BT /F 12 Tf 50 700 Td (one) Tj /H 12 Tf 0 -100 Td (two) Tj /F 12 Tf "
                       "0 -100 Td (three) Tj ET"),
         "<</Type/Font/Subtype/TrueType/BaseFont/Serif/Encoding/WinAnsiEncoding"
         "/FontDescriptor 6 0 R>>",
         "<</Type/FontDescriptor/FontName/Serif/Flags 32/FontBBox[0 -300 999 999]/ItalicAngle 0"
         "/Ascent 900/Descent -200/CapHeight 700/StemV 80/FontFile2 7 0 R>>",
         stream_object(std::string(as_text(fonts::dejavu_serif())))}));
    const json page = layout();
    // The font is sent once although two blocks use it, and its data is the whole embedded file.
    // Blocks refer to it by id; Helvetica is not embedded, so its block has null.
    ASSERT_EQ(page["fonts"].size(), 1u);
    EXPECT_EQ(page["fonts"][0]["dataBase64"], base64_encode(fonts::dejavu_serif()));
    const json font = page["fonts"][0]["id"];
    ASSERT_EQ(page["blocks"].size(), 3u);
    EXPECT_EQ(page["blocks"][0]["runs"][0]["fontResourceId"], font);
    EXPECT_EQ(page["blocks"][1]["runs"][0]["fontResourceId"], nullptr);
    EXPECT_EQ(page["blocks"][2]["runs"][0]["fontResourceId"], font);
}

// The standard fonts are in no document; what is typed in them must be drawn all the same.
TEST_F(TextCommands, FontsForTypingHaveTheLettersOfTheDocuments) {
    open(lettered_page("BT /F1 12 Tf 72 700 Td (one) Tj 0 -100 Td (two) Tj ET"));
    // Asks the engine directly, without a command. The list holds the page's two text objects, and
    // as both use the same font they must share one entry.
    const json fonts =
        json::parse(edit::typing_fonts(program.state().engine, id, 0, {0, 1}))["fonts"];
    ASSERT_EQ(fonts.size(), 1);
    EXPECT_EQ(fonts[0]["objects"], json({0, 1}));
    const std::string letters = fonts[0]["letters"];
    // The font's encoding is WinAnsi, which has U+0161 but not U+0111, so the second must not be
    // offered for typing.
    EXPECT_TRUE(letters.find("abcdefg") != std::string::npos &&
                letters.find("\u0161") != std::string::npos);
    EXPECT_EQ(letters.find("\u0111"), std::string::npos);
    // The page has just two objects, so 7 names none.
    EXPECT_THROW(edit::typing_fonts(program.state().engine, id, 0, {7}), AppError);
}

}  // namespace
}  // namespace orvan::commands
