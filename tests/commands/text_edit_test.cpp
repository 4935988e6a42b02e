/*
 * Edits text on small PDF pages through the program's commands and judges the saved result with
 * outside tools. A test writes a page, opens it, takes a block's id and object ids from the layout
 * and sends new runs for them. Then it compares the places of words, pixels or the raw file. The
 * second fixture adds searching, whose matches are handed on to the replacing commands. Places are
 * measured from the upper left corner of a freshly saved file. Many expected numbers follow from
 * Helvetica's letter widths and from new lines at 1.2 times the font size.
 */
#include <gtest/gtest.h>

#include <algorithm>
#include <cstring>
#include <sstream>
#include <utility>

#include "base/file.h"
#include "base/fonts/outline_font.h"
#include "base/text_order.h"
#include "base/unicode.h"
#include "edit/typing.h"
#include "support/command_caller.h"
#include "support/pdf_builder.h"
#include "support/pdf_reading.h"

namespace orvan::commands {
namespace {

using nlohmann::json;

// The baselines are at 250 and 190, far more than a line of 14 points apart, so the texts are read
// as two blocks. They are numbered 0 and 1, and blocks that an edit creates count on from 2.
constexpr const char* two_paragraphs =
    "BT /F1 14 Tf 50 250 Td (Hello nice world) Tj 0 -60 Td (Next) Tj ET";

// A small page with this content. /F1 is Helvetica, /F2 its bold face, /F3 the font that is given,
// object 5 a form field that the page shows when its entries say so.
Bytes page_pdf(const std::string& content, const std::string& page_entries = "",
               const std::string& font3 = "null") {
    const auto font = [](const std::string& name) {
        return "<</Type/Font/Subtype/Type1/Encoding/WinAnsiEncoding/BaseFont/" + name + ">>";
    };
    // Objects are numbered by their place in this list: 3 is the page, 4 its content, 5 the field
    // and 6 the font behind /F3. Entries such as /Annots[5 0 R] rely on that order. By default
    // object 6 is null, so content that uses /F3 has to bring a font.
    return build_pdf({"<</Type/Catalog/Pages 2 0 R>>",
                      "<</Type/Pages/Kids[3 0 R]/Count 1/MediaBox[0 0 400 300]>>",
                      "<</Type/Page/Parent 2 0 R/Contents 4 0 R/Resources<</Font<</F1 " +
                          font("Helvetica") + "/F2 " + font("Helvetica-Bold") + "/F3 6 0 R>>>>" +
                          page_entries + ">>",
                      stream_object(content),
                      "<</Type/Annot/Subtype/Widget/FT/Tx/T(name)/Rect[100 145 200 165]>>", font3});
}

// A page with a font that says of one letter, by its code, what it stands for.
Bytes page_with_letter(const std::string& content, const std::string& code,
                       const std::string& text) {
    // The code is a byte and the text UTF-16, both in hexadecimal: 58 with FB02 makes the byte of
    // X stand for one ligature. Courier's letters are 600 units wide, or 6 points at the size 10,
    // and expected places are computed from that.
    return build_pdf({"<</Type/Catalog/Pages 2 0 R>>",
                      "<</Type/Pages/Kids[3 0 R]/Count 1/MediaBox[0 0 400 300]>>",
                      "<</Type/Page/Parent 2 0 R/Contents 4 0 R/Resources<</Font<</F1<<"
                      "/Type/Font/Subtype/Type1/BaseFont/Courier/ToUnicode 5 0 R>>>>>>>>",
                      stream_object(content),
                      stream_object("1 begincodespacerange <00> <FF> endcodespacerange 1 "
                                    "beginbfchar <" +
                                    code + "> <" + text + "> endbfchar")});
}

class TextEdits : public testing::Test {
  protected:
    // What can be written must not depend on the fonts of this computer.
    void hide_system_fonts() {
        // A configuration without folders gives fontconfig nothing to find, so letters that the
        // page's font lacks have to come from elsewhere than the computer's fonts.
        write_file(folder / "fonts.conf", as_bytes("<fontconfig/>"));
        ::setenv("FONTCONFIG_FILE", (folder / "fonts.conf").c_str(), 1);
    }

    void open(const std::string& content, const std::string& page_entries = "",
              const std::string& font3 = "null") {
        // The name is used again by each call, and id then belongs to the new page. Edits are
        // saved to b.pdf, so a.pdf can serve as the picture from before the edit.
        write_file(folder / "a.pdf", page_pdf(content, page_entries, font3));
        id = program.open(folder / "a.pdf");
    }

    json blocks() {
        return program.json("extract_text_layout", {{"documentId", id}, {"page", 0}})["blocks"];
    }

    std::string apply(const json& runs, const json& alignment = nullptr) {
        // Takes the first block as it is now, with all its object ids, so a second call edits the
        // result of the first. The answer is returned as plain text, because errors are no JSON.
        const json block = blocks()[0];
        const json edit = {{"blockId", block["id"]},
                           {"objectIds", block["objectIds"]},
                           {"newRuns", runs},
                           {"alignment", alignment}};
        return program.text("apply_text_edit", {{"documentId", id}, {"page", 0}, {"edit", edit}});
    }

    // In place of the paragraphs whose first text is this.
    void write_over(const std::string& first, const std::string& text) {
        // The blocks are read once, so ids from before the first edit serve for later matches too.
        // When no block begins with this text nothing is sent, and the page stays as it was drawn.
        for (const json& block : blocks()) {
            if (block["runs"][0]["text"] != first) continue;
            const json edit = {{"blockId", block["id"]},
                               {"objectIds", block["objectIds"]},
                               {"newRuns", {{{"text", text}}}}};
            program.text("apply_text_edit", {{"documentId", id}, {"page", 0}, {"edit", edit}});
        }
    }

    std::string saved() {
        // Each call writes b.pdf again and returns the same path, so a picture for a later
        // comparison has to be taken before the next edit is saved.
        program.text("save_document",
                     {{"documentId", id}, {"outputPath", folder / "b.pdf"}, {"meta", nullptr}});
        return folder / "b.pdf";
    }

    // The words with the left and lower edges of their boxes, from the top of the page.
    std::string places() {
        std::string out;
        // yMax is the lower edge, measured from the top. Text of 14 points on the baseline 250 of
        // a page 300 high has its baseline at 50, and the descent adds about 2.9, which gives 53.
        // A blank ends each entry, so a search that includes it cannot match a longer number.
        const std::string boxes = output_of("pdftotext", {"-bbox", saved(), "-"});
        for (std::size_t at = 0; (at = boxes.find("<word ", at)) != std::string::npos; ++at) {
            double left = 0, top = 0, right = 0, bottom = 0;
            std::sscanf(boxes.c_str() + at,
                        "<word xMin=\"%lf\" yMin=\"%lf\" xMax=\"%lf\" yMax=\"%lf", &left, &top,
                        &right, &bottom);
            const std::size_t word = boxes.find('>', at) + 1;
            out += boxes.substr(word, boxes.find('<', word) - word) + "@" +
                   std::to_string(std::lround(left)) + "," + std::to_string(std::lround(bottom)) +
                   " ";
        }
        return out;
    }

    TempFolder folder;
    CommandCaller program;
    std::string id;
};

TEST_F(TextEdits, WriteWhatIsTyped) {
    hide_system_fonts();
    const auto run = [](const char* text) { return json{{{"text", text}}}; };
    // exact means that the page's own fonts were enough, reembedded that another font was put in.
    // Accented letters take their word out of the line and so create a block, while the Cyrillic
    // text changes its font as a whole and creates none. \r\n counts as one line break and \r as
    // another, so three lines need two new blocks.
    const struct {
        const char* what;
        json runs;
        std::string answer;
        std::string text;
    } cases[] = {
        {"other words", run("Hello new world"), R"({"fidelity":"exact","createdBlockIds":[]})",
         "Hello new worldNext|"},
        {"letters that the font lacks", run("Hello \u0160e\u0107er"),
         R"({"fidelity":"reembedded","createdBlockIds":[2]})", "Hello \u0160e\u0107erNext|"},
        {"Cyrillic", run("\u0402\u043E\u0440\u0452\u0435"),
         R"({"fidelity":"reembedded","createdBlockIds":[]})",
         "\u0402\u043E\u0440\u0452\u0435Next|"},
        {"several lines", run("one\r\ntwo\rthree"),
         R"({"fidelity":"exact","createdBlockIds":[2,3]})", "onetwothreeNext|"},
        {"nothing", run(""), R"({"fidelity":"exact","createdBlockIds":[]})", "Next|"},
        {"letters that no font has", run("Hello \u6F22"),
         "error: No font on this computer has the letter \u201C\u6F22\u201D, so nothing was "
         "changed.",
         "Hello nice worldNext|"},
        {"pieces that look different",
         json::parse(R"([{"text":"Hello "},{"text":"red","color":{"r":255,"g":0,"b":0,"a":255}}])"),
         R"({"fidelity":"exact","createdBlockIds":[2]})", "Hello redNext|"},
    };
    // Each case starts from a fresh page, since the numbers of created blocks count on from its
    // two texts. pages_of gives the words without line breaks and a bar at the end of the page.
    for (const auto& test : cases) {
        open(two_paragraphs);
        EXPECT_EQ(apply(test.runs), test.answer) << test.what;
        EXPECT_EQ(pages_of(saved()), test.text) << test.what;
    }
}

// The program's own font is wider than most.
TEST_F(TextEdits, LettersOfAnotherFontDoNotStandOut) {
    hide_system_fonts();
    open("BT /F1 20 Tf 50 250 Td (Mr Jones signs) Tj ET");
    // In Helvetica the name would be 58.9 points wide and the last word would begin at 143.3: 50 +
    // 23.3 + 5.56 + 58.9 + 5.56. The expected 145 allows the other font less than two points more.
    apply({{{"text", "Mr Nikoli\u0107 signs"}}});
    EXPECT_EQ(places(), "Mr@50,54 Nikoli\u0107@79,55 signs@145,54 ");
}

// However often it is edited.
TEST_F(TextEdits, AWordIsWrittenInOneFont) {
    open("BT /F1 20 Tf 50 250 Td (Mr Jones signs) Tj 0 -60 Td (Next) Tj ET");
    const auto texts = [&] {
        std::vector<std::string> runs;
        const json block = blocks()[0];
        for (const json& run : block["runs"])
            runs.push_back(run["text"]);
        return runs;
    };
    // One accented letter takes its whole word into the other font. When the last edit needs no
    // such letter any more, the name has to join the plain words before it again.
    const struct {
        const char* text;
        std::vector<std::string> runs;
    } edits[] = {
        {"Mr Nikoli\u0107 signs", {"Mr ", "Nikoli\u0107", " signs"}},
        {"Mr Nikoli\u0107ev signs", {"Mr ", "Nikoli\u0107ev", " signs"}},
        {"Mr Nikolic signs", {"Mr Nikolic", " signs"}},
    };
    // The name is cut out below by bytes: 3 for the first word and its blank, and 9 in all with
    // the 6 of the last word and its blank. Letters of two bytes do no harm, as both cuts lie
    // beside plain ones.
    for (const auto& edit : edits) {
        apply({{{"text", edit.text}}});
        EXPECT_EQ(texts(), edit.runs);
        // Many viewers read texts in the order in which they are painted.
        const std::string word =
            std::string(edit.text).substr(3, std::string(edit.text).size() - 9);
        const std::string painted = output_of("pdftotext", {"-raw", saved(), "-"});
        EXPECT_NE(painted.find(word), std::string::npos) << painted;
    }
}

TEST_F(TextEdits, WhatStandsBehindADateKeepsItsPlaceThoughTheFontLacksADigit) {
    // Code 56 is the digit 8, which Differences takes out of this font. The new year needs it from
    // elsewhere, perhaps with another width, and the typed line has one blank where the page has
    // five. The word behind must keep its left edge all the same.
    open("BT /F3 10 Tf 50 250 Td (Filed: 09/20/2017     Page: 1) Tj ET", "",
         "<</Type/Font/Subtype/Type1/BaseFont/Helvetica/Encoding<</Type/Encoding"
         "/BaseEncoding/WinAnsiEncoding/Differences[56/.notdef]>>>>");
    const std::string before = places();
    apply({{{"text", "Filed: 09/20/2018 Page: 1"}}});
    EXPECT_EQ(places().substr(places().find("Page")), before.substr(before.find("Page")));
}

TEST_F(TextEdits, ArabicReadsAsTyped) {
    open(two_paragraphs);
    // The letters are typed in reading order, but the page shows them from right to left in joined
    // shapes. Reading the block back has to return what was typed, as the next edit starts from
    // it.
    const std::string words = "\u0627\u0644\u0633\u0644\u0627\u0645 \u0639\u0644\u064A\u0643\u0645";
    apply({{{"text", words}}});
    EXPECT_EQ(blocks()[0]["runs"][0]["text"], words);
}

TEST_F(TextEdits, ArabicWordsThatStayKeepTheirFont) {
    open(two_paragraphs);
    const std::string greeting = "\u0627\u0644\u0633\u0644\u0627\u0645 ";
    // The first edit brings another font onto the page, and the second changes the last word
    // alone. The greeting has to come back as a run of its own, with its blank, so it was not
    // written anew together with the word.
    apply({{{"text", greeting + "\u0639\u0644\u064A\u0643\u0645"}}});
    apply({{{"text", greeting + "\u062E\u064A\u0631"}}});
    const json runs = blocks()[0]["runs"];
    ASSERT_EQ(runs.size(), 2u);
    EXPECT_EQ(runs[0]["text"], greeting);
}

TEST_F(TextEdits, HebrewReadsAsTyped) {
    open(two_paragraphs);
    const std::string words = "\u05E9\u05DC\u05D5\u05DD \u05E2\u05D5\u05DC\u05DD";
    apply({{{"text", words}}});
    // Checked in the saved file and in the program's own reading, since the two could disagree
    // about the direction.
    EXPECT_NE(pages_of(saved()).find(words), std::string::npos);
    EXPECT_EQ(blocks()[0]["runs"][0]["text"], words);
}

// Most of the words decide which way the line is read, not the first.
TEST_F(TextEdits, LinesMayBeginWithAForeignWord) {
    open(two_paragraphs);
    const std::string hebrew = "\u05E9\u05DC\u05D5\u05DD";
    const std::string words = hebrew + " is a word.";
    // The place searched below ends inside a number: the Hebrew word begins at 50 and the next one
    // somewhere from 80 to 89. So the line runs from left to right although its first word does
    // not.
    apply({{{"text", words}}});
    // How wide it is depends on the fonts of the computer.
    EXPECT_NE(places().find("@50,53 is@8"), std::string::npos) << places();
    const json block = blocks()[0];
    EXPECT_EQ(block["direction"], "ltr");
    std::string text;
    for (const json& run : block["runs"])
        text += run["text"].get<std::string>();
    EXPECT_EQ(text, words);
}

// The page has a CMYK colour, a clip, blanks widened by 3 points, a kerned array and an inline
// picture. Content that was rebuilt from the words alone would lose them. The edit takes in both
// texts of the first line, the second of which begins where the first one ends.
TEST_F(TextEdits, LeaveTheRestOfThePageAlone) {
    // Things that get lost where page content is written anew, and a text that begins where the
    // edited one ends.
    open(
        "q 0 0 0 1 k 0 0 400 300 re W n BT /F1 14 Tf 3 Tw 50 250 Td [(Hel) -20 (lo nice)] TJ ( "
        "end) "
        "Tj 0 -60 Td (Next) Tj ET 0 1 0 0 k 50 50 40 40 re f q 40 0 0 40 200 50 cm "
        "BI /W 2 /H 1 /BPC 8 /CS /G ID \x10\xC0 EI Q Q");
    // At 72 dots per inch a pixel is a point. The edited baseline is 50 points from the top, so a
    // picture that starts at 60 leaves that line out.
    const auto draw = [](const std::string& file, const char* x, const char* y) {
        return output_of("pdftoppm",
                         {"-r", "72", "-x", x, "-y", y, "-W", "400", "-H", "300", file});
    };
    const std::string before = folder / "a.pdf";
    apply({{{"text", "Hello fine end"}}});
    EXPECT_EQ(draw(saved(), "0", "60"), draw(before, "0", "60"));  // below the line
    EXPECT_NE(draw(saved(), "0", "0"), draw(before, "0", "0"));
    // Typing the old words again has to give back the picture of the untouched page, kerning and
    // wide blanks included.
    apply({{{"text", "Hello nice end"}}});
    EXPECT_EQ(draw(saved(), "0", "0"), draw(before, "0", "0"));
}

TEST_F(TextEdits, NegativeSizesTurnLettersRound) {
    // The size is -10 and the page is turned by 180 degrees, so readers see upright text. For them
    // the start at (350, 50) is 50 points from the left and from the top, and the step of -40
    // leads to the right.
    open("BT /F1 -10 Tf 350 50 Td (One two) Tj -40 0 Td ( and three) Tj ET", "/Rotate 180");
    EXPECT_EQ(blocks()[0]["runs"][0]["size"], 10);
    EXPECT_EQ(places(), "One@50,52 two@72,52 and@93,52 three@112,52 ");
    ASSERT_EQ(apply({{{"text", "One more and three"}}}).find("Error"), std::string::npos);
    // The first word is 18.9 points wide and a blank 2.8, so the new one begins at 71.7. The words
    // behind it go on by 7 points, to the right as readers see it.
    EXPECT_EQ(places(), "One@50,52 more@72,52 and@100,52 three@119,52 ");
}

TEST_F(TextEdits, ALineGrowsAsFarAsItsPageHasRoom) {
    // The lines below it are short because their author ended them.
    open(
        "BT /F1 12 Tf 50 250 Td (Short) Tj 0 -40 Td (Some more) Tj 0 -14 Td (w) Tj 0 -14 Td (w) Tj"
        " 0 -14 Td (w) Tj ET");
    // This text stands 40 points above the others, whose lines are 14 apart, so it is no part of
    // their paragraph. Its five words have to stay in one line, at the height 52.
    ASSERT_EQ(apply({{{"text", "Short but with more words"}}}).find("Error"), std::string::npos);
    EXPECT_TRUE(
        places().starts_with("Short@50,52 but@82,52 with@102,52 more@127,52 words@157,52 "));
}

TEST_F(TextEdits, LettersDrawnTwiceStayBold) {
    // Two copies .3 points apart make a word look bold, and an edit has to change both. A picture
    // shows this, while a list of words may count the two as one. At 144 dots per inch the step is
    // .6 of a pixel.
    const auto twice = [](const std::string& word) {
        return "BT /F1 14 Tf 50 250 Td (" + word + ") Tj ET BT /F1 14 Tf 50.3 250 Td (" + word +
               ") Tj ET";
    };
    const auto draw = [](const std::string& file) {
        return output_of("pdftoppm", {"-r", "144", file});
    };
    open(twice("thick"));
    apply({{{"text", "new"}}});
    const std::string changed = draw(saved());
    write_file(folder / "a.pdf", page_pdf(twice("new")));
    EXPECT_TRUE(changed == draw(folder / "a.pdf"));
}

TEST_F(TextEdits, StyleAndPlace) {
    const json text = {{"text", "Hello nice world"}};
    const auto with = [&](const char* key, json value) {
        json run = text;
        run[key] = std::move(value);
        return json{run};
    };
    open(two_paragraphs);
    apply(with("fontSize", 28));
    EXPECT_EQ(blocks()[0]["runs"][0]["size"], 28.0);
    apply(with("fontSize", 0));  // as if none was given
    EXPECT_EQ(blocks()[0]["runs"][0]["size"], 28.0);
    apply(with("color", {{"r", 0}, {"g", 128}, {"b", 255}, {"a", 255}}));
    EXPECT_EQ(blocks()[0]["runs"][0]["color"]["g"], 128);

    // An alpha of 51 is a fifth of 255. The second paragraph is checked too, because transparency
    // is a state that goes on until it is set again and would fade what is drawn next.
    apply(with("color", {{"r", 0}, {"g", 128}, {"b", 255}, {"a", 51}}));
    EXPECT_EQ(blocks()[0]["runs"][0]["color"]["a"], 51);
    EXPECT_EQ(blocks()[1]["runs"][0]["color"]["a"], 255);

    // The second round proves the way back from the bold italic face to the plain one.
    for (const bool wanted : {true, false}) {
        apply(with("fontFlags",
                   {{"bold", wanted}, {"italic", wanted}, {"serif", false}, {"monospace", false}}));
        const json flags = blocks()[0]["runs"][0]["fontFlags"];
        EXPECT_EQ(flags["bold"], wanted);
        EXPECT_EQ(flags["italic"], wanted);
    }

    open(two_paragraphs);
    const std::string before = places();
    EXPECT_EQ(before, "Hello@50,53 nice@86,53 world@115,53 Next@50,113 ");
    // The old line begins at 50 and is 98.8 points wide, so it ends at 148.8. The new word is 13.2
    // wide and has to begin at 135.6 to end there. The edge is that of the replaced text and not
    // that of the page.
    apply({{{"text", "Hi"}}}, "right");
    EXPECT_EQ(places(), "Hi@136,53 Next@50,113 ");
}

TEST_F(TextEdits, AlignedLinesGoBackToTheLeft) {
    open("BT /F1 12 Tf 50 250 Td (The first line) Tj 0 -14 Td (is long) Tj ET");
    const std::string before = places();
    const json same = {{{"text", "The first line\nis long"}}};
    apply(same, "center");
    const std::string centred = places();
    EXPECT_NE(centred, before);
    apply(same, "left");  // as it is
    EXPECT_EQ(places(), centred);
    // Unlike the value above, this one moves lines. The first places come out again, so centring
    // and going back lose nothing.
    apply(same, "leftEdge");
    EXPECT_EQ(places(), before);
}

// A line alone has no edges of its own that it could be moved to.
TEST_F(TextEdits, ALineIsAlignedInItsColumnAndKnownToStandSo) {
    open(
        "BT /F1 12 Tf 50 250 Td (Heading) Tj 0 -40 Td (Most of these lines reach as far as the "
        "first) "
        "Tj 0 -14 Td (one does, and so they tell where the) Tj 0 -14 Td (column ends) Tj ET");
    // Boxes are parts of the page, so the two functions below multiply them by its width of 400
    // points. The blocks are read again by each call, as the heading moves.
    const auto frame = [&](std::size_t block) { return blocks()[block]["bbox"]; };
    const auto left = [](const json& box) { return box["x"].get<double>() * 400; };
    const auto right = [&](const json& box) {
        return left(box) + box["width"].get<double>() * 400;
    };
    for (const char* alignment : {"rightEdge", "middle", "leftEdge"}) {
        apply({{{"text", "Heading"}}}, alignment);
        const json heading = frame(0), column = frame(1);
        const double before = left(heading) - left(column), behind = right(column) - right(heading);
        // The distance that is left to the wanted place. In the middle the gaps on both sides are
        // equal and their difference is 0, at the right edge no gap is left behind the heading,
        // and at the left edge none before it. std::string makes this a comparison of letters and
        // not of addresses.
        const double off = alignment == std::string("middle")      ? before - behind
                           : alignment == std::string("rightEdge") ? behind
                                                                   : before;
        EXPECT_NEAR(off, 0, 1.5) << alignment;
        const json ids = blocks()[0]["objectIds"];
        // No alignment is passed here. The engine has to recognise it from where the heading
        // stands above its column.
        const json typing = json::parse(edit::typing_fonts(program.state().engine, id, 0, ids));
        EXPECT_EQ(typing["alignment"], alignment);
    }
}

// What people see while they type is what the page shows afterwards.
TEST_F(TextEdits, TypedLinesAreThoseThatAreWritten) {
    const std::string sentence =
        "BT /F1 12 Tf 50 250 Td (Most of these lines reach as far as the first one) Tj 0 -14 Td "
        "(does, and the last of them goes on until here) Tj 0 -14 Td (and ends.) Tj ET";
    // Two columns of three lines: T* goes down 11 points twice, and the step of 170 and 22 leads
    // up again to the first line of the second column. Words without room in the first column have
    // to appear in the other one.
    const std::string story =
        "BT /F1 9 Tf 11 TL 40 250 Td (The people of the town came to see) Tj T* (the bridge that "
        "was built over the) Tj T* (river in the year of the flood, and) Tj 170 22 Td (they said "
        "that the council would) Tj T* (have to mend it before anybody) Tj T* (could go over it "
        "again.) Tj ET";
    const struct {
        const char* what;
        std::string content;
        const char* text;
        const char* alignment;
    } cases[] = {
        {"words go on in the next line", sentence,
         "Most of these long lines reach as far as the first one\ndoes, and the last of them goes "
         "on until here\nand ends.",
         nullptr},
        {"and come back", sentence,
         "Most lines reach as far as the first one\ndoes, and the last of them goes on until "
         "here\nand ends.",
         nullptr},
        {"an amount grows to the left",
         "BT /F1 12 Tf 300 250 Td (100.00) Tj 0 -14 Td (200.00) Tj 6.67 -14 Td (30.00) Tj ET",
         "1100.00", nullptr},
        {"another edge", sentence, "Most of these lines\nreach as far", "rightEdge"},
        {"words go on in the next column", story,
         "The people of the small town in the hills came to see\nthe bridge that was built over "
         "the\nriver in "
         "the year of the flood, and",
         nullptr},
        {"and come back", story,
         "The people came to see\nthe bridge that was built over the\nriver in the year of the "
         "flood, and",
         nullptr},
    };
    // The amounts share their right edge: 100.00 begins at 300 and is 36.7 points wide, 30.00
    // begins at 306.67 and is 30.0 wide, so both end at 336.7. The longer amount has to begin
    // further left, and the comparison of line starts below covers that.
    for (const auto& [what, content, text, alignment] : cases) {
        open(content);
        const json runs = {{{"text", text}}};
        const json aligned = alignment ? json(alignment) : json();
        const json block = blocks()[0];
        // Asked before the edit is applied, because the foretold lines and the written ones have
        // to start from the same page.
        const json typed = program.json("typed_lines", {{"documentId", id},
                                                        {"page", 0},
                                                        {"edit",
                                                         {{"blockId", block["id"]},
                                                          {"objectIds", block["objectIds"]},
                                                          {"newRuns", runs},
                                                          {"alignment", aligned}}}});
        apply(runs, aligned);
        // "word@left,bottom" for each word of the page.
        std::istringstream words(places());
        long top = 0;
        json lines = typed["columns"][0];
        // Lines of a second column are put behind those of the first, which is the order of the
        // words in places(). Just the text in two columns may have such a second list.
        if (typed["columns"].size() > 1)
            lines.insert(lines.end(), typed["columns"][1].begin(), typed["columns"][1].end());
        EXPECT_EQ(typed["columns"].size() > 1, content == story) << what;
        for (const json& line : lines) {
            std::string typed_words;
            for (const json& part : line["texts"])
                typed_words += part["text"].get<std::string>();
            std::istringstream own(typed_words);
            bool is_first = true;
            // The typed word is read first. When a line has no more of them the condition ends
            // there, and no word of the page is taken, so the next line still finds its own first
            // word.
            for (std::string word, found; own >> word && words >> found;) {
                EXPECT_EQ(found.substr(0, found.find('@')), word) << what;
                // Words behind the first of a line are compared by their letters and not by their
                // place.
                if (!std::exchange(is_first, false)) continue;
                long left = 0, bottom = 0;
                std::sscanf(found.c_str() + found.find('@'), "@%ld,%ld", &left, &bottom);
                const double origin = typed["origin"]["x"].get<double>() * 400;
                EXPECT_NEAR(left, origin + line["texts"][0]["start"].get<double>(), 1) << what;
                // The first line gives the zero for heights, since baselines are told relative to
                // it.
                if (top == 0) top = bottom;
                EXPECT_NEAR(bottom - top, line["baseline"].get<double>(), 1) << what;
            }
        }
    }
}

TEST_F(TextEdits, LargerLettersGetLargerLines) {
    open("BT /F1 12 Tf 50 250 Td (First line) Tj 0 -14 Td (Second one) Tj ET");
    const std::string before = places();
    apply({{{"text", "First line\nSecond one"}, {"fontSize", 12}}});
    EXPECT_EQ(places(), before);
    // Lines of 12 points stood 14 apart. At twice the size they have to be 28 apart, so the
    // distance grows in proportion. Heights are parts of the page and are multiplied by 300.
    apply({{{"text", "First line\nSecond one"}, {"fontSize", 24}}});
    const json runs = blocks()[0]["runs"];
    const double first = runs[0]["charBoxes"][0]["y"];
    const double second = runs[1]["charBoxes"][0]["y"];
    EXPECT_NEAR((second - first) * 300, 28, 1);
}

TEST_F(TextEdits, LongLinesGoOnBelow) {
    open(two_paragraphs);
    // The one new line is block 2. It stands 16.8 points below the first, 1.2 times 14, so its
    // lower edge is at 69.7, and the paragraph below goes from 112.9 to 129.7.
    EXPECT_EQ(apply({{{"text", "Hello nice world that goes on and on beyond the page's margin"}}}),
              R"({"fidelity":"exact","createdBlockIds":[2]})");
    const std::string words = places();
    EXPECT_NE(words.find(" margin@95,70 "), std::string::npos) << words;
    EXPECT_NE(words.find(" Next@50,130 "), std::string::npos) << words;
}

// As others copy, search and read aloud what is on the page.
TEST_F(TextEdits, OtherProgramsReadTheWordsInTheirOrder) {
    open(
        "BT /F1 14 Tf 50 250 Td (The tenant pays the rent for the whole house on the) Tj "
        "0 -16 Td (first day of the month, and the landlord keeps all of it) Tj "
        "0 -16 Td (in good repair.) Tj 0 -60 Td (Next) Tj 0 -100 Td (Page 1) Tj ET");
    const json before = blocks();
    ASSERT_EQ(before.size(), 3);
    const auto write = [&](const json& block, const char* text) {
        const json edit = {{"blockId", block["id"]},
                           {"objectIds", block["objectIds"]},
                           {"newRuns", {{{"text", text}}}}};
        program.text("apply_text_edit", {{"documentId", id}, {"page", 0}, {"edit", edit}});
    };
    const auto read = [&] {
        // -raw gives the words in the order in which the content draws them. A new line must
        // therefore be put in behind its paragraph's first one and not after the page number. Line
        // breaks become blanks, so it does not matter where lines end.
        std::string text = output_of("pdftotext", {"-raw", saved(), "-"});
        std::ranges::replace(text, '\n', ' ');
        return text;
    };
    const std::string longer =
        "The tenant and everybody who lives there pays the rent for the whole house on the first "
        "day of the month, and the landlord keeps all of it in good repair.";
    write(before[0], longer.c_str());
    EXPECT_EQ(read(), longer + " Next Page 1 \f");
    // Whoever read the page before still names the other texts rightly.
    write(before[1], "Last");
    EXPECT_EQ(read(), longer + " Last Page 1 \f");
}

TEST_F(TextEdits, FormFieldsFollowTheirLabels) {
    open("BT /F1 14 Tf 50 250 Td (Hello) Tj 0 -50 Td (Fill in) Tj 0 -50 Td (Name) Tj ET",
         "/Annots[5 0 R]");
    // The new line takes 16.8 points. The label's lower edge goes from 152.9 to 169.7 and the
    // field's from 145 to 128.2, so they stay beside each other. places() has to come before qpdf,
    // as it saves the b.pdf that qpdf reads.
    apply({{{"text", "Hello\nyou"}}});
    const std::string words = places();
    EXPECT_NE(words.find("Name@50,170 "), std::string::npos) << words;
    const std::string field = output_of("qpdf", {"--show-object=5", folder / "b.pdf"});
    EXPECT_NE(field.find("/Rect [ 100 128."), std::string::npos) << field;
}

TEST_F(TextEdits, WordsFlowIntoTheSecondLineAndTextsOnOneLineStayTogether) {
    open(
        "BT /F1 12 Tf 50 250 Td (These words reach the edge of) Tj 0 -14 Td (it all) Tj "
        "0 -40 Td (below) Tj 148 0 Td (beside) Tj ET");
    const std::string more =
        "These words and others that are new reach far beyond the edge and "
        "take another line of it";
    // The second run begins with a line break, but the line before it was full, so its words go on
    // right behind the new ones. The paragraph gets two more lines of 14 points, and both texts
    // below go from 106 to 134.
    apply({{{"text", more}}, {{"text", "\nit all"}}});
    const std::string words = places();
    EXPECT_NE(words.find("line@173,80 of@195,80 it@209,80 it@50,94 all@59,94 "), std::string::npos)
        << words;
    EXPECT_NE(words.find("below@50,134 "), std::string::npos) << words;
    EXPECT_NE(words.find("beside@198,134 "), std::string::npos) << words;
}

TEST_F(TextEdits, ClosingsAndAddressesKeepTheirLines) {
    const std::string letter =
        " 0 -40 Td (The contract can be signed as it stands, once the) Tj "
        "0 -14 Td (annexes have been added to it by your office.) Tj ET";
    // In the first three cases the break was made by the writer and has to stay, however long the
    // line before it gets. The last case is running text, where a word goes over to the next line
    // instead. The third one closes and reopens a text inside its second entry to get three lines.
    const struct {
        const char* first;
        const char* rest;
        const char* typed;
        const char* text;
    } cases[] = {
        {"With kind regards,", "Peter Lindqvist", "With very kind regards,\nPeter Lindqvist",
         "With very kind regards,\nPeter Lindqvist\n"},
        {"S postovanjem,", "direktor Petar", "S velikim postovanjem,\ndirektor Petar",
         "S velikim postovanjem,\ndirektor Petar\n"},
        {"Ana Kovacs Ltd", "Long Street 12) Tj 0 -14 Td (1051 Budapest",
         "Ana Kovacs Ltd\nVery Long Street 12\n1051 Budapest",
         "Ana Kovacs Ltd\nVery Long Street 12\n1051 Budapest\n"},
        {"The contract can be signed as it stands, once all", "annexes have been added.",
         "The contract can be signed just as it stands, once all\nannexes have been added.",
         "stands,\nonce all annexes have been added.\n"},
    };
    for (const auto& test : cases) {
        open(std::string("BT /F1 12 Tf 50 250 Td (") + test.first + ") Tj 0 -14 Td (" + test.rest +
             ") Tj" + letter);
        apply({{{"text", test.typed}}});
        const std::string words = output_of("pdftotext", {saved(), "-"});
        EXPECT_NE(words.find(test.text), std::string::npos) << words;
    }
}

TEST_F(TextEdits, WhatIsDrawnWithTheTextBelowFollowsIt) {
    open(
        "BT /F1 12 Tf 50 280 Td (top) Tj 0 -40 Td (link) Tj 0 -40 Td (cell) Tj 160 0 Td (far) Tj "
        "ET "
        "50 238 20 .5 re f 42 242 4 4 re f "                        // under the link, and its dot
        "45 215 200 .5 re f 45 195 200 .5 re f 45 195 .5 20 re f "  // a table with two cells
        "145 195 .5 20 re f 245 195 .5 20 re f "
        "300 100 50 50 re f");  // something else
    apply({{{"text", "top\nmore"}}});
    const std::string words = places();
    EXPECT_NE(words.find("far@210,117 "), std::string::npos) << words;
    // The page below its first lines is as it was, only 14.4 points further down.
    const auto rows = [&](const std::string& file, int top) {
        return output_of("pdftoppm", {"-r", "360", "-gray", "-y", std::to_string(top), "-x", "0",
                                      "-W", "1400", "-H", "350", file});
    };
    // The new line is 14.4 points high, which is 72 rows at 360 dots per inch, so pixels can be
    // compared one by one. The picture starts 45 points from the top and is 280 points wide, which
    // leaves out the square at 300.
    EXPECT_TRUE(rows(folder / "a.pdf", 225) == rows(saved(), 225 + 72));
}

TEST_F(TextEdits, TableRowsGrow) {
    const auto rule = [](const char* path) { return std::string(path) + " l S "; };
    // Two rows of 40 points, with the edited cell in the upper left one. The lower row goes down
    // by 14.4 points, from 82.5 to 96.9, and so does the text at 285, which stands outside the
    // table but level with that row.
    open(rule("40 280 m 240 280") + rule("40 240 m 240 240") + rule("40 200 m 240 200") +
         rule("40 200 m 40 280") + rule("140 200 m 140 280") + rule("240 200 m 240 280") +
         "BT /F1 12 Tf 45 260 Td (one) Tj 100 0 Td (two) Tj -100 -40 Td (below) Tj 240 0 Td "
         "(beside) Tj ET");
    EXPECT_EQ(apply({{{"text", "one\nmore"}}}).substr(0, 19), R"({"fidelity":"exact")");
    const std::string words = places();
    EXPECT_NE(words.find("two@145,42 "), std::string::npos) << words;
    EXPECT_NE(words.find("below@45,97 "), std::string::npos) << words;
    EXPECT_NE(words.find("beside@285,97 "), std::string::npos) << words;
}

// Of a page that is a picture, with a grey bar in it.
TEST_F(TextEdits, WordsStayOnTheBarThatIsPaintedBehindThem) {
    // The picture is 1 by 10 pixels on a page 300 points high, so a pixel is 30 points high. The
    // fourth, grey in the first round, lies from 90 to 120 below the top, and the second text
    // stands on it at 110. One line more above would push that text to 124.4 and off its bar.
    for (const bool has_bar : {true, false}) {
        open("q 400 0 0 300 0 0 cm BI /W 1 /H 10 /BPC 8 /CS /G ID \xFF\xFF\xFF" +
             std::string(has_bar ? "\x80" : "\xFF") +
             "\xFF\xFF\xFF\xFF\xFF\xFF EI Q "
             "BT /F1 12 Tf 50 250 Td (Terms) Tj 0 -60 Td (Amount) Tj ET");
        const std::string answer = apply({{{"text", "Terms\nof the sale"}}});
        EXPECT_EQ(answer.find("would no longer fit") != answer.npos, has_bar) << answer;
    }
}

// The first column has its words in the middle, the others at the top.
TEST_F(TextEdits, WordsInTheMiddleOfTheirRowStayThereWhenItGrows) {
    std::string table;
    for (const char* y : {"280", "240", "216", "176"})
        table += "40 " + std::string(y) + " m 340 " + y + " l S ";
    for (const char* x : {"40", "100", "220", "340"})
        table += std::string(x) + " 176 m " + x + " 280 l S ";
    // The amounts stand at 256, 224 and 192 in rows that reach down to 240, 216 and 176. The texts
    // beside them begin at 264, 224 and 200, so the amount of the middle row is level with its
    // neighbours.
    table +=
        "BT /F1 12 Tf 45 256 Td (8.00) Tj 0 -32 Td (9.00) Tj 0 -32 Td (10.00) Tj "
        "60 72 Td (Ann) Tj 0 -14 Td (Dale) Tj 120 14 Td (Bob) Tj -120 -40 Td (Eve) Tj 120 0 Td "
        "(Joe) Tj -120 -24 Td (Sue) Tj 0 -14 Td (Ray) Tj 120 14 Td (Tom) Tj ET";
    open(table);
    // Writing the first line alone takes the second one away. The row keeps its height all the
    // same, so nothing below moves up.
    write_over("Ann", "Ann");
    EXPECT_NE(places().find("9.00@45,78 Eve@105,78"), std::string::npos) << "8.00 is in the middle";
    open(table);
    write_over("Eve", "Eve\nand Max");
    EXPECT_EQ(places(),
              "8.00@45,46 9.00@45,78 10.00@45,125 Ann@105,38 Dale@105,52 Bob@225,38 Eve@105,78 "
              "and@105,93 Max@128,93 Joe@225,78 Sue@105,117 Ray@105,131 Tom@225,117 ")
        << "9.00 is read with Eve";
    // The first row gets a third line of 14 points. Its amount is in the middle and goes down by
    // half of that, from 46.5 to 53.5.
    write_over("Ann", "Ann\nDale\nand Bo");
    EXPECT_TRUE(places().starts_with("8.00@45,53 ")) << places();
}

// High letters below a table reach up to its last line.
TEST_F(TextEdits, TheLineAboveTheLastRowStays) {
    open(
        "40 279 200 1 re f 40 259 200 1 re f 40 239 200 1 re f 40 239 1 41 re f 240 239 1 41 re f "
        "BT /F1 12 Tf 45 266 Td (Net) Tj 0 -20 Td (Total) Tj -5 -16 Td (Pay within two weeks) Tj "
        "ET");
    write_over("Total", "Total\nmore");
    EXPECT_NE(places().find("more@"), std::string::npos) << places();
    // The pixel lies on the line at 259, which is 40 points below the top, between the first row
    // and the one that grows. It has to be dark still, so the line was not taken along with the
    // row under it.
    const std::string line = output_of(
        "pdftoppm", {"-r", "72", "-gray", "-x", "200", "-y", "40", "-W", "1", "-H", "1", saved()});
    EXPECT_LT(static_cast<unsigned char>(line.back()), 100);
}

TEST_F(TextEdits, ACellThatReachesOverRowsGrowsWithTheLastOfThem) {
    const auto edited = [&](const std::string& first_word, const char* text) {
        open(
            "40 280 m 240 280 l S 40 260 m 140 260 l S 40 240 m 240 240 l S 40 240 m 40 280 l S "
            "140 240 m 140 280 l S 240 240 m 240 280 l S BT /F1 12 Tf 45 265 Td (one) Tj 0 -20 Td "
            "(two) Tj 100 19 Td (wide) Tj 0 -14 Td (cell) Tj -100 -50 Td (below) Tj ET");
        write_over(first_word, text);
        return places();
    };
    // No block begins with this word, so nothing is edited and the places are those of the drawn
    // page.
    const std::string before = edited("none", "");
    const auto is_where_it_was = [&](const std::string& words, const std::string& word) {
        const std::size_t at = before.find(word + "@");
        return words.find(before.substr(at, before.find(' ', at) - at + 1)) != words.npos;
    };
    // The cell on the right reaches over both rows on the left. One line more in the upper left
    // row moves the lower one, but not the words of the wide cell. One line more in the wide cell
    // enlarges the last of its rows, so the lower left text stays. What is below the table moves
    // in both cases.
    const std::string above = edited("one", "one\nmore");
    EXPECT_TRUE(is_where_it_was(above, "cell")) << above;
    EXPECT_FALSE(is_where_it_was(above, "two")) << above;
    EXPECT_FALSE(is_where_it_was(above, "below")) << above;
    const std::string beside = edited("wide", "wide\ncell\nmore");
    EXPECT_TRUE(is_where_it_was(beside, "two")) << beside;
    EXPECT_FALSE(is_where_it_was(beside, "below")) << beside;
}

TEST_F(TextEdits, AColouredCellGrowsWithAllItsRows) {
    open(
        "0.9 g 40 260 59 20 re f 100 260 59 20 re f 160 260 60 20 re f 40 240 59 19 re f 40 220 59 "
        "19 re f 40 200 59 19 re f 100 240 59 19 re f 100 220 59 19 re f 100 200 120 19 re f 0.5 g "
        "160 220 60 39 re f 0 g BT /F1 10 Tf 45 266 Td (Day) Tj 60 0 Td (Mon) Tj 60 0 Td (Tue) Tj "
        "-120 -20 Td (8.00) Tj 60 0 Td (one) Tj 60 0 Td (tall) Tj -120 -20 Td (9.00) Tj 60 0 Td "
        "(two) Tj -60 -20 Td (10.00) Tj 60 0 Td (last) Tj ET");
    write_over("one", "one\nmore");
    EXPECT_NE(places().find("more@"), std::string::npos) << places();
    // From below the tall cell's text down to where the last row begins now.
    const std::string column = output_of(
        "pdftoppm", {"-r", "72", "-gray", "-x", "210", "-y", "45", "-W", "1", "-H", "44", saved()});
    // The edited row grows by 12 points, so the tall ground has to end 92 points below the top
    // instead of 80. The picture takes the rows 45 to 88, which are of one grey when it has grown
    // as a whole. The last 44 bytes are the pixels, behind the header.
    EXPECT_EQ(column.substr(column.size() - 44), std::string(44, column.back()));
}

TEST_F(TextEdits, ACellThatReachesOverRowsIsFilledBeforeItGrows) {
    const auto edited = [&](const char* text) {
        open(
            "40 280 m 240 280 l S 40 260 m 140 260 l S 40 240 m 240 240 l S 40 240 m 40 280 l S "
            "140 240 m 140 280 l S 240 240 m 240 280 l S BT /F1 12 Tf 45 264.3 Td (one) Tj 0 -20 "
            "Td (two) Tj 0 -50 Td (below) Tj 100 70 Td (wide) Tj ET");
        write_over("wide", text);
        return places();
    };
    const std::string before = edited("wide");
    const std::string below = before.substr(before.find("below@"), 13);
    // The cell ends at 240. A second line on the baseline 249.9 still fits, so the text below
    // stays at 108. A third one would stand at 235.5, and the cell grows by what is lacking: the
    // text goes to 117, which is less than a line of 14.4.
    EXPECT_NE(edited("wide\nmore").find(below), std::string::npos) << places();
    EXPECT_NE(edited("wide\nmore\nmost").find("below@45,117 "), std::string::npos) << places();
}

// The page ends much further down, so nothing is lost.
TEST_F(TextEdits, SmallPrintWithWhiteBelowFollowsTheText) {
    const auto small_print_at = [&](int y) {
        open(
            "BT /F1 10 Tf 50 280 Td (The roof of the house was inspected in March by Mr Harrow.) "
            "Tj /F1 7 Tf 1 0 0 1 50 " +
            std::to_string(y) + " Tm (Lost keys can be reported at any hour.) Tj ET");
        apply({{{"text", "The roof of the house was inspected\nin March by Mr Harrow."}}});
        const std::string words = places();
        return words.substr(words.find("Lost@"), words.find(" keys") - words.find("Lost@"));
    };
    // The sentence gets a second line of 12 points. Small print on the baseline 80 follows it,
    // from 221.4 to 233.4. On the baseline 30 it stands at the foot of the page and keeps its
    // place at 271.
    EXPECT_EQ(small_print_at(80), "Lost@50,233");
    EXPECT_EQ(small_print_at(30), "Lost@50,271");
}

// The frame is drawn as four lines, and so is each cell of the table in it.
TEST_F(TextEdits, ATableInAFrameMovesWhatIsBelowItThere) {
    std::string lines =
        "30 130 m 370 130 l S 30 290 m 370 290 l S 30 130 m 30 290 l S "
        "370 130 m 370 290 l S ";
    for (const char* y : {"250", "230", "210"})
        lines += "40 " + std::string(y) + " m 360 " + y + " l S ";
    for (const char* x : {"40", "200", "360"})
        lines += std::string(x) + " 210 m " + x + " 250 l S ";
    const std::string texts =
        "BT /F1 10 Tf 45 270 Td (Guarantee) Tj 0 -33 Td (Mower) Tj 160 0 Td "
        "(12 May) Tj -160 -20 Td (Buyer) Tj 160 0 Td (Ann Dale) Tj -160 -27 "
        "Td (Not for) Tj 0 -20 Td (wheels) Tj ET";
    open(lines + texts);
    write_over("Buyer", "Buyer\nand friend");
    EXPECT_EQ(places(),
              "Guarantee@45,32 Mower@45,65 12@205,65 May@219,65 Buyer@45,85 and@45,97 friend@64,97 "
              "Ann@205,85 Dale@226,85 Not@45,124 for@63,124 wheels@45,144 ");
    // The last lines of the table and of the frame.
    const std::string column = output_of("pdftoppm", {"-r", "72", "-gray", "-x", "300", "-y", "92",
                                                      "-W", "1", "-H", "100", saved()});
    // The picture begins 92 points below the top. The table's last line went from 90 to 102 and is
    // the eleventh pixel, the frame's lower edge went from 170 to 182 and is the ninety-first. So
    // both are 12 points lower.
    EXPECT_EQ(
        column.substr(column.size() - 100),
        std::string(10, '\xFF') + '\0' + std::string(79, '\xFF') + '\0' + std::string(9, '\xFF'));
}

// A sheet that was printed with its lines: a frame, and in it rows that are empty on one side.
TEST_F(TextEdits, TwoListsInOneGridGrowTogether) {
    std::string lines = "50 180 300 100 re S ";
    for (const char* y : {"260", "240", "220", "200"})
        lines += "50 " + std::string(y) + " m 350 " + y + " l S ";
    for (const char* x : {"190", "210"})
        lines += std::string(x) + " 180 m " + x + " 280 l S ";
    open(lines +
         "BT /F1 10 Tf 52 266 Td (Wages) Tj 160 0 Td (Rent) Tj -160 -20 Td (Grants) Tj 160 "
         "0 Td (Food) Tj 0 -20 Td (Bus) Tj 0 -20 Td (Car) Tj -160 -20 Td (Sum) Tj 160 0 Td "
         "(Total) Tj ET");
    // The lists share the lines of the grid. The edited row gets 12 points more, and from the next
    // row on both sides go down, the last texts from 116 to 128. The text on the left of the
    // edited row stays at 56.
    write_over("Food", "Food\nand drink");
    EXPECT_EQ(places(),
              "Wages@52,36 Rent@212,36 Grants@52,56 Food@212,56 and@212,68 drink@231,68 Bus@212,88 "
              "Car@212,108 Sum@52,128 Total@212,128 ");
}

// The text beside it ends higher, and that in the next column lower.
TEST_F(TextEdits, BoxesKeepTheWhiteBelowTheirTexts) {
    const auto edited = [&](const char* first, const char* text) {
        open(
            ".9 g 40 200 120 80 re f 0 g BT /F1 10 Tf 50 260 Td (Loan 117) Tj 0 -40 Td (5 years) "
            "Tj "
            "160 45 Td (Ann Dale) Tj 0 -50 Td (Wells) Tj -160 -50 Td (Dear Ann,) Tj ET");
        write_over(first, text);
        const std::string column = output_of("pdftoppm", {"-r", "72", "-gray", "-x", "150", "-y",
                                                          "0", "-W", "1", "-H", "150", saved()});
        // Counts the pixels that are not white. The picture's header has no byte FF and so does
        // not disturb this: a box of 80 points leaves 70 white pixels, and 150 - 70 is 80.
        return 150 - std::ranges::count(column, '\xFF');
    };
    // The first text stands at the bottom of the box, which becomes 12 points higher to keep the
    // white under the new line. The second one is in the next column, outside the box, and the box
    // stays at 80.
    EXPECT_EQ(edited("5 years", "5 years\nfixed"), 92);
    EXPECT_EQ(edited("Wells", "Wells\nNorfolk"), 80);
}

// A clip as large as the page leaves room for it.
TEST_F(TextEdits, FramesKeepTheGapForTheHeadingInTheirLine) {
    // The clip is the whole page with a small rectangle in it. By the even-odd rule that rectangle
    // is left out, and the frame's upper line has a gap there for its heading. Clip, frame and
    // words have to go down together by 12 points, or the line would run through the heading.
    open(
        "BT /F1 10 Tf 50 270 Td (Name) Tj 12 -73 Td (Terms) Tj 0 -22 Td (None) Tj ET "
        "q 0 0 400 300 re 60 195 34 12 re W* n 50 150 300 50 re S Q");
    const auto drawn = [](const std::string& file, int top) {
        return output_of("pdftoppm", {"-r", "72", "-y", std::to_string(top), "-H", "70", file});
    };
    apply({{{"text", "Name\nand street"}}});
    EXPECT_TRUE(drawn(saved(), 90 + 12) == drawn(folder / "a.pdf", 90));
}

TEST_F(TextEdits, ALineDrawnDotByDotStaysWhole) {
    // 75 squares, two points from one to the next, make one dotted line. Its row of pixels at 52
    // has to be found unchanged 12 lower, which fails if just the dots under the words move.
    std::string dots;
    for (int x = 50; x < 200; x += 2)
        dots += std::to_string(x) + " 246.5 1 1 re f ";
    open("BT /F1 10 Tf 50 250 Td (Hill Street) Tj 0 -40 Td (Town) Tj ET " + dots);
    const auto line = [](const std::string& file, int top) {
        return output_of("pdftoppm", {"-r", "72", "-y", std::to_string(top), "-H", "1", file});
    };
    apply({{{"text", "Hill Street\nSuite 4"}}});
    EXPECT_TRUE(line(saved(), 52 + 12) == line(folder / "a.pdf", 52));
}

TEST_F(TextEdits, ANewEntryOfAListStandsAsFarBelowAsTheOthers) {
    open("BT /F1 10 Tf 50 280 Td (Flour) Tj 0 -20 Td (Salt) Tj 0 -20 Td (Water) Tj ET");
    // The entries are 20 points apart, more than the 12 of a usual line at this size. The new one
    // takes over their distance and stands at 42, and the entries below move by 20.
    apply({{{"text", "Flour\nYeast"}}});
    EXPECT_EQ(places(), "Flour@50,22 Yeast@50,42 Salt@50,62 Water@50,82 ");
}

TEST_F(TextEdits, WordsEndBeforeABarAlongThePaper) {
    // The bar begins at 240 and goes down the whole page, so it is an edge for the text. The last
    // word has to go to a new line at 30, 12 points lower.
    open(".8 g 240 0 160 300 re f 0 g BT /F1 10 Tf 30 250 Td (Lamps for concerts) Tj ET");
    apply({{{"text", "Lamps for concerts and repairs of old dimmers"}}});
    EXPECT_NE(places().find("old@182,52 dimmers@30,64 "), std::string::npos) << places();
}

// The longest of its columns says how high it is.
TEST_F(TextEdits, AFooterStaysWhenOneOfItsColumnsGetsShorter) {
    open(
        "50 48 290 .5 re f BT /F1 10 Tf 50 280 Td (The roof of the house was inspected in March by "
        "Mr Harrow.) Tj /F1 7 Tf 0 -252 Td (Harbour Mutual Insurance) Tj 0 -16 Td (Quay Street 4) "
        "Tj 130 16 Td 8 TL (Phone: +47 555 123 00) Tj T* (Fax: +47 555 124 00) Tj T* "
        "(office@harbour.example) Tj "
        "ET");
    // The right column loses its third line while the left one still has its two. The footer stays
    // as high as it was and its first line at 273, so its height is not taken from the edited
    // column alone.
    write_over("Phone: +47 555 123 00", "Phone: +47 555 123 00\nFax: +47 555 124 00");
    EXPECT_EQ(places().find("office"), std::string::npos) << places();
    EXPECT_NE(places().find("Harbour@50,273 "), std::string::npos) << places();
}

// Their lines are near to each other by chance.
TEST_F(TextEdits, AColumnOfShortLinesLeavesTheTextBesideItWhole) {
    struct Line {
        double y;
        int size;
        const char* text;
    };
    // Some baselines of the two columns differ by just .3 points, such as 161.3 and 161.6, while
    // others lie in between. Such pairs must not be taken for the rows of a table.
    const Line side[] = {{258.3, 13, "Contact"},
                         {161.3, 10, "Drones"},
                         {243.3, 10, "Hill Road 9"},
                         {228.8, 10, "5019 Bergen"},
                         {214.3, 10, "ingrid@mail.example"},
                         {190.8, 13, "Skills"},
                         {175.8, 10, "Surveying"},
                         {146.8, 10, "Norwegian"},
                         {123.2, 13, "Hobbies"},
                         {108.2, 10, "Climbing"}};
    const Line text[] = {{258, 16, "Ingrid Solheim"},
                         {241, 10, "Land surveyor"},
                         {217.5, 13, "Experience"},
                         {202.4, 10, "2020 to today"},
                         {187.9, 10, "Surveys for roads and harbours on the long west"},
                         {176.2, 10, "coast, with a crew of four."},
                         {161.6, 10, "2016 to 2020"},
                         {147.1, 10, "Kept the register of plots of the town and drew"},
                         {135.5, 10, "new boundaries with their owners."},
                         {111.9, 13, "Education"},
                         {96.8, 10, "2011 to 2016"}};
    std::string content = "BT ";
    const auto add = [&](int x, const Line& line) {
        content += "/F1 " + std::to_string(line.size) + " Tf 1 0 0 1 " + std::to_string(x) + " " +
                   std::to_string(line.y) + " Tm (" + line.text + ") Tj ";
    };
    for (const Line& line : side)
        add(300, line);
    for (const Line& line : text)
        add(30, line);
    open(content + "ET");
    // The words of the wide column are those between these two headings. The capital letter
    // matters, as the other column has a mail address that begins with the same name in small
    // letters.
    const auto text_beside = [&] {
        const std::string words = places();
        return words.substr(words.find("Ingrid@"), words.find("Contact@") - words.find("Ingrid@"));
    };
    const std::string before = text_beside();
    const json all = blocks();
    // Looked up by its text, since the order of the blocks is the program's. The result is read
    // without a check, so this text has to be a block of its own.
    const json& drones = *std::ranges::find_if(
        all, [](const json& block) { return block["runs"][0]["text"] == "Drones"; });
    const json edit = {{"blockId", drones["id"]},
                       {"objectIds", drones["objectIds"]},
                       {"newRuns", {{{"text", "Drones\nand boats"}}}}};
    program.text("apply_text_edit", {{"documentId", id}, {"page", 0}, {"edit", edit}});
    EXPECT_NE(places().find("boats@"), std::string::npos);
    EXPECT_EQ(text_beside(), before);
}

TEST_F(TextEdits, ATableThatGrowsLeavesTheOtherColumnOfThePage) {
    open(
        "40 280 m 180 280 l S 40 260 m 180 260 l S 40 240 m 180 240 l S 40 220 m 180 220 l S "
        "40 220 m 40 280 l S 180 220 m 180 280 l S BT /F1 10 Tf 45 246 Td (Barley) Tj 0 20 Td "
        "(Crop) Tj 0 -40 Td (Rape) Tj 165 44 Td (The wooden bridge over the river) Tj 0 -12 Td "
        "(is closed from Monday on as the) Tj 0 -12 Td (town replaces forty planks.) Tj "
        "0 -20 Td (Whoever would like to help may) Tj 0 -12 Td (ask for the mayor, who knows of) "
        "Tj "
        "0 -12 Td (many other things to do.) Tj ET");
    apply({{{"text", "Crop"}}});
    const std::string right = places().substr(places().find("The@"));
    const json barley = blocks()[1];
    const json edit = {{"blockId", barley["id"]},
                       {"objectIds", barley["objectIds"]},
                       {"newRuns", {{{"text", "Barley\nof the\nnorth"}}}}};
    // Two lines of 12 points are added, and the row below goes from 76 to 100. The sentences on
    // the right begin at 210, beyond the table's edge at 180. Their places are compared as one
    // string, so no word among them may move.
    program.text("apply_text_edit", {{"documentId", id}, {"page", 0}, {"edit", edit}});
    EXPECT_NE(places().find("Rape@45,100 "), std::string::npos) << places();
    EXPECT_EQ(places().substr(places().find("The@")), right);
}

// As presentations draw them: with a ground for each cell and small marks in front of the texts.
TEST_F(TextEdits, RowsWithoutLinesGrowWithAllTheirGrounds) {
    const struct {
        const char *ground, *name, *answer, *amount, *indent;
    } rows[] = {{"0.5", "Iron", "True", "12.50", "35"},
                {"0.8", "Zinc", "False", "7.25", "42.8"},
                {"0.5", "Tin", "Open", "108.00", "27.2"}};
    std::string grounds, texts;
    int bottom = 230;
    for (const auto& row : rows) {
        // Collects grounds and texts apart, so that the page paints the grounds first and the
        // texts over them. The caller leaves the last string of its text open, and the bracket is
        // closed here.
        const auto cell = [&](const std::string& x, const std::string& text) {
            const std::string place = x + " " + std::to_string(bottom);
            grounds += std::string(row.ground) + " g " + place + " 80 24 re f ";
            texts += "BT 1 0 0 1 " + place + " Tm " + text + ") Tj ET ";
        };
        const std::string mark = "/F1 6 Tf 5 9 Td (\225) Tj /F1 14 Tf 10 -2 Td (";
        cell("50", mark + row.name);
        cell("130", mark + row.answer);
        cell("210", "/F1 14 Tf " + std::string(row.indent) + " 7 Td (" + row.amount);
        bottom -= 24;
    }
    open(grounds + "0 g " + texts);
    // With three cells in a row, number 4 is the middle one of the second row, counted from 0.
    const json block = blocks().at(4);
    program.text("apply_text_edit", {{"documentId", id},
                                     {"page", 0},
                                     {"edit",
                                      {{"blockId", block["id"]},
                                       {"objectIds", block["objectIds"]},
                                       {"newRuns", json{{{"text", "\u2022 False and no more"}}}},
                                       {"alignment", nullptr}}}});
    EXPECT_NE(places().find(" more@145,107 "), std::string::npos) << places();
    const std::string file = saved();
    const auto pixel = [&](int x, int y) {
        const std::string picture =
            output_of("pdftoppm", {"-r", "72", "-gray", "-x", std::to_string(x), "-y",
                                   std::to_string(y), "-W", "1", "-H", "1", file});
        return static_cast<unsigned char>(picture.back());
    };
    // The second row gets a line of 16.8 points and ends at 110.8 instead of 94. So the pixels at
    // 106, which were part of the third row, must now have the second one's grey, .8 times 255,
    // and those at 116 the .5 of the third. The columns lie in each of the three cells and near
    // the right edge.
    for (const int x : {52, 132, 212, 288}) {
        EXPECT_EQ(pixel(x, 106), 204) << "the second row is as high everywhere";
        EXPECT_EQ(pixel(x, 116), 128) << "and the third one below it";
    }
}

TEST_F(TextEdits, DrawnBulletsGoWithTheirItems) {
    const std::string bullets = "40 253 4 4 re f 40 241 4 4 re f ";
    const struct {
        std::string content, text;
    } cases[] = {
        {"BT /F1 10 Tf 50 250 Td (Books are handed out at the first lesson.) Tj 0 -12 Td (Who "
         "stays "
         "away gets no certificate.) Tj ET",
         "Books are handed out at the first lesson, and whoever comes later fetches them from the "
         "office.\nWho stays away gets no certificate."},
        {"BT /F1 10 Tf 50 250 Td (Books) Tj 0 -12 Td (Maps) Tj ET", "Books\nPens\nMaps"},
    };
    for (const auto& [content, text] : cases) {
        open(bullets + content);
        apply({{{"text", text}}});
        const std::string picture = output_of("pdftoppm", {"-r", "72", "-gray", "-x", "42", "-y",
                                                           "0", "-W", "1", "-H", "300", saved()});
        const std::string column = picture.substr(picture.size() - 300);
        // The bullets cover the pixels 45 and 57 at first. Both cases put one line of 12 points
        // between the items, once by wrapping and once by typing, so the second bullet has to be
        // at 69 and nothing may be left at 57. The last 300 bytes of the picture are its pixels.
        const auto is_drawn = [&](int y) { return static_cast<unsigned char>(column[y]) < 100; };
        EXPECT_TRUE(is_drawn(45));
        EXPECT_FALSE(is_drawn(57)) << "a line between the items";
        EXPECT_TRUE(is_drawn(69)) << places();
    }
}

// Two tables below each other, with running text beside them and more below both.
TEST_F(TextEdits, TheLinesOfATableBelowGoWithItsText) {
    // Draws lines as thin rectangles at the top and 20 and 40 points below it, and two rows of
    // text 14 and 34 below it. So the table at 280 ends at 240, and the one at 210 ends at 170.
    const auto table = [](int top) {
        std::string lines;
        for (const int y : {top, top - 20, top - 40})
            lines += "40 " + std::to_string(y) + " 140 1 re f ";
        for (const int x : {40, 110, 179})
            lines += std::to_string(x) + " " + std::to_string(top - 40) + " 1 41 re f ";
        const std::string first = std::to_string(top - 14), second = std::to_string(top - 34);
        return lines + "BT /F1 10 Tf 45 " + first + " Td (Cut) Tj 70 0 Td (12.00) Tj ET BT 45 " +
               second + " Td (Dye) Tj 70 0 Td (34.00) Tj ET ";
    };
    open(table(280) + table(210) +
         "BT /F1 10 Tf 200 268 Td (Prices hold from the first of April) Tj 0 -12 Td (on, and "
         "pupils pay a little less on) Tj 0 -12 Td (weekdays before noon, as do those) Tj 0 -12 Td "
         "(who come in threes or more.) Tj ET BT 40 100 Td (Open from Monday to Friday, nine to "
         "eight, and on Saturday, nine to four) Tj ET");
    apply({{{"text", "Cut\nand\nmore"}}});
    const std::string file = saved();
    // Looks at two pixels, one below the other. The last line of the lower table was 129 points
    // from the top and goes down by two lines of 12, to 153, so the pair at 152 meets it.
    const auto is_drawn = [&](int y) {
        const std::string picture =
            output_of("pdftoppm", {"-r", "72", "-gray", "-x", "100", "-y", std::to_string(y), "-W",
                                   "1", "-H", "2", file});
        return static_cast<unsigned char>(picture.back()) < 100 ||
               static_cast<unsigned char>(picture[picture.size() - 2]) < 100;
    };
    EXPECT_NE(places().find("Dye@45,150 "), std::string::npos) << places();
    EXPECT_TRUE(is_drawn(152)) << "the line below the last row";
    EXPECT_FALSE(is_drawn(129)) << "is not where it was";
}

TEST_F(TextEdits, TableRowsOfFramedCellsGrowOneAfterTheOther) {
    open(
        "40 260 120 20 re S 160 260 90 20 re S 40 240 120 20 re S 160 240 90 20 re S "
        "BT /F1 12 Tf 45 265 Td (First) Tj 120 0 Td (click it) Tj "
        "-120 -20 Td (Second) Tj 120 0 Td (click it) Tj -120 -45 Td (below) Tj ET");
    // Both rows have the word and get a second line, so the second row is edited on a page that
    // the first edit has already changed. The text below goes down twice, from 102.5 to 131.3.
    program.text("replace_all", {{"documentId", id},
                                 {"query", "it"},
                                 {"replacement", "or write something"},
                                 {"matchCase", true},
                                 {"wholeWord", true}});
    const std::string words = places();
    // Each row has a second line, 14.4 points high.
    EXPECT_NE(words.find("Second@45,72 "), std::string::npos) << words;
    EXPECT_NE(words.find("below@45,131 "), std::string::npos) << words;
    // The table's lower edge was 60 points from the top, or 300 rows at 360 dots per inch, and
    // twice 14.4 points are 144 rows. b.pdf is the file that places() has just saved.
    const auto rows = [&](const std::string& file, int top) {
        return output_of("pdftoppm", {"-r", "360", "-gray", "-y", std::to_string(top), "-x", "0",
                                      "-W", "1400", "-H", "12", file});
    };
    EXPECT_TRUE(rows(folder / "a.pdf", 294) == rows(folder / "b.pdf", 294 + 144));  // the last edge
}

TEST_F(TextEdits, JustifiedItemsKeepTheirLeftEdge) {
    // The first two lines end together.
    open(
        "BT /F1 10 Tf 100 250 Td (-) Tj 15 0 Td (Anyone can open it, all that) Tj 0 -12 Td "
        "1.2067 Tw (you need is a reader for it) Tj 0 Tw 0 -12 Td (and some time.) Tj ET");
    const std::string before = places();
    // The second line was stretched by wider blanks to end where the first does. The dash stands
    // at 100 and the item's text at 115. The longer second line has to begin at 115 again, and the
    // dash must not move.
    apply({{{"text",
             "- Anyone can open it, all that\nyou need is a good reader for it\nand some time."}}});
    const std::string words = places();
    EXPECT_EQ(words.substr(0, words.find(' ')), before.substr(0, before.find(' ')));
    EXPECT_NE(words.find(" you@115,"), std::string::npos) << words;
}

// Whatever becomes of the blanks behind it.
TEST_F(TextEdits, TheTextOfAnItemStaysWhereItBegins) {
    // The number is 8.34 points wide and the step behind it 6.7, so the text begins at 115.04, as
    // the second line does. The typed text has a plain blank of 2.78 there, and its first word
    // still has to stand at 115.
    open(
        "BT /F1 10 Tf 100 250 Td [(2.) -670 (Anyone can open it, all that)] TJ 15.04 -12 Td "
        "1.2067 Tw (you need is a reader for it) Tj 0 Tw 0 -12 Td (and some time.) Tj ET");
    apply({{{"text",
             "2. Anybody can open it, all that\nyou need is a reader for it\nand some time."}}});
    EXPECT_NE(places().find("Anybody@115,"), std::string::npos) << places();
}

TEST_F(TextEdits, TypedItemsStandAsTheOthersDo) {
    open(
        "BT /F1 10 Tf 60 280 Td (1.) Tj 15 0 Td (The tenant pays for all that was broken by those "
        "who) Tj 0 -12 Td (live there.) Tj -15 -18 Td (2.) Tj 15 0 Td (The landlord pays for all "
        "that broke by itself or was) Tj 0 -12 Td (old.) Tj -15 -40 Td (Novi Sad, in May) Tj ET");
    const json block = blocks()[1];
    // The third item is new. Its number goes to 60 under the others and its text to 75, 18 points
    // below the line before, the distance between the items. Words that go over to another line
    // stand at 75 too, 12 points further down.
    const std::string text =
        "2. The landlord pays for all that broke by itself or was\nold.\n3. Nobody pays for what "
        "the rain, the wind or the river has taken with it.";
    program.text("apply_text_edit", {{"documentId", id},
                                     {"page", 0},
                                     {"edit",
                                      {{"blockId", block["id"]},
                                       {"objectIds", block["objectIds"]},
                                       {"newRuns", json{{{"text", text}}}},
                                       {"alignment", nullptr}}}});
    const std::string words = places();
    EXPECT_NE(words.find("old.@75,64 3.@60,82 Nobody@75,82 "), std::string::npos) << words;
    EXPECT_NE(words.find("@75,94 "), std::string::npos) << words;
}

TEST_F(TextEdits, WordsBehindTheNumberOfAFootnoteFindTheNextLine) {
    // The number stands 4 points higher, and the note's second line begins under it at 50, not
    // under the words at 56. A word that goes over has to land at 50, in front of the old second
    // line.
    open(
        "BT /F1 6 Tf 50 254 Td (2) Tj /F1 10 Tf 6 -4 Td (This amount and the table say it) Tj "
        "-6 -12 Td (or not.) Tj ET");
    apply({{{"text", "2 This amount and the table say it again\nor not."}}});
    const std::string words = places();
    EXPECT_NE(words.find(" again@50,64 or@"), std::string::npos) << words;
    EXPECT_NE(words.find(",64 not."), std::string::npos) << words;
}

// Each of its short lines was ended by who wrote it, and the last one has all of the cell.
TEST_F(TextEdits, LinesOfACellAreAsLongAsItIsWide) {
    open(
        "40 250 240 .5 re f 40 290 240 .5 re f 40 250 .5 40 re f 280 250 .5 40 re f "
        "BT /F1 10 Tf 45 278 Td (Windows below) Tj 0 -12 Td (in and out) Tj 0 -12 Td "
        "(with frames) Tj ET");
    // The lines are much shorter than the cell, which reaches from 40 to 280. They must not be
    // taken for its width, and the longer last line stays whole at the height 48.
    apply({{{"text", "Windows below\nin and out\nwith frames and sills and blinds"}}});
    EXPECT_NE(places().find("blinds@157,48 "), std::string::npos) << places();
}

// Some programs lead to a cell with a step in front of its first letter.
TEST_F(TextEdits, WordsInTheMiddleStayThereBehindAStep) {
    open(
        "40 250 240 .5 re f 40 290 240 .5 re f 40 250 .5 40 re f 280 250 .5 40 re f "
        "BT /F1 10 Tf 45 278 Td [-10916 (for)] TJ 0 -12 Td [-9193 (against 10)] TJ "
        "0 -12 Td [-10388 (none)] TJ ET");
    // The step puts the first word at 154.16. With its 11.67 points its middle is at 160, that of
    // the cell from 40 to 280. The new word is 19.45 wide and so begins at 150.3.
    apply({{{"text", "forty\nagainst 10\nnone"}}});
    EXPECT_NE(places().find("forty@150,"), std::string::npos) << places();
}

TEST_F(TextEdits, NotesStayInTheirColumnOfACell) {
    open(
        "40 290 300 .5 re f 40 150 300 .5 re f 40 150 .5 140 re f 340 150 .5 140 re f "
        "40 100 300 .5 re f 40 100 .5 50 re f 340 100 .5 50 re f "
        "BT /F1 10 Tf 45 270 Td (Write the name) Tj 0 -12 Td (that stands on) Tj 0 -12 Td "
        "(your passport) Tj 115 24 Td (First name) Tj 0 -36 Td (Suffix) Tj ET "
        "160 232 150 1 re f");
    // The cell is 300 points wide, but its right part has texts that begin at 160. The longer line
    // has to wrap before them, which pushes the last word to the left edge at 45.
    apply({{{"text", "Write the full name\nthat stands on\nyour passport"}}});
    const std::string words = places();
    EXPECT_NE(words.find("First@160,32 "), std::string::npos) << words;
    EXPECT_NE(words.find("passport@45,"), std::string::npos) << words;
}

// Three lines of each column, and a page number below.
std::string two_columns() {
    // Tm sets absolute places: lines at 250, 240 and 230 in columns at 50 and 220, a word at 60
    // below the left one and the page number at 20. Both columns have the same words, so tests
    // tell them apart by their left edges.
    std::string content = "BT /F1 8 Tf 1 0 0 1 50 60 Tm (below) Tj 1 0 0 1 190 20 Tm (7) Tj ";
    for (const char* x : {"50", "220"}) {
        int y = 250;
        for (const char* line : {"these are the first of some words",
                                 "and these are the second words", "and here is the end of it"}) {
            content +=
                "1 0 0 1 " + std::string(x) + " " + std::to_string(y) + " Tm (" + line + ") Tj ";
            y -= 10;
        }
    }
    return content + "ET";
}

TEST_F(TextEdits, ColumnsAndPageNumbersStayWhereTheyAre) {
    open(two_columns());
    const std::string before = places();
    const std::size_t beside = before.find("these@220,");
    const std::string more = " and many more words that were not there";
    // The second column, up to the word below, has to be found again as one unbroken piece, and
    // the page number at 282. The word below stood at 242 and must have left that place.
    apply({{{"text", "these are the first of some words" + more +
                         "\nand these are the second words\nand here is the end of it"}}});
    const std::string after = places();
    EXPECT_NE(after.find(before.substr(beside, before.find("below@") - beside)), std::string::npos)
        << after;
    EXPECT_NE(after.find("7@190,282 "), std::string::npos) << after;
    EXPECT_EQ(after.find("below@50,242 "), std::string::npos) << after;
}

TEST_F(TextEdits, WhatIsShownToMakeWayIsWhatMoves) {
    open(two_columns());
    const json before = blocks();
    const json runs = {{{"text",
                         "these are the first of some words and of many others\nand these "
                         "are the second words\nand here is the end of it"}}};
    // Asked before the edit, as the answer foretells what will move. Its places are parts of the
    // page and its shifts are points.
    const json typed = json::parse(edit::typed_lines(
        program.state().engine, id, 0,
        json{{"blockId", before[0]["id"]}, {"objectIds", before[0]["objectIds"]}, {"newRuns", runs}}
            .dump()));
    apply(runs);
    const json after = blocks();
    ASSERT_EQ(after.size(), before.size());
    int moved = 0;
    // Block 0 is the edited one. For the others the expected shift is that of the part in which
    // the middle of their old box lies, or 0 if there is none. It has to agree with the real move
    // within a tenth of a point.
    for (std::size_t i = 1; i < before.size(); ++i) {
        const json &from = before[i]["bbox"], &to = after[i]["bbox"];
        double shift = 0;
        for (const json& part : typed["moved"]) {
            const json& place = part["place"];
            const auto is_in = [&](const char* edge, const char* length) {
                const double middle = from[edge].get<double>() + from[length].get<double>() / 2;
                return middle > place[edge] &&
                       middle < place[edge].get<double>() + place[length].get<double>();
            };
            if (is_in("x", "width") && is_in("y", "height")) shift = part["shift"];
        }
        moved += shift != 0;
        EXPECT_NEAR((to["y"].get<double>() - from["y"].get<double>()) * 300, shift, 0.1)
            << before[i]["runs"][0]["text"];
    }
    EXPECT_EQ(moved, 1) << "the words below, and neither the other column nor the page's number";
}

// People see where they are about to write.
TEST_F(TextEdits, ABegunLineHasTheRoomOfAWrittenOne) {
    open(two_columns());
    const json block = blocks()[0];
    const auto typed = [&](const std::string& more) {
        // The three questions differ in their ends alone, and nothing is applied between them, so
        // their answers can be compared.
        std::string text;
        for (const json& run : block["runs"])
            text += run["text"].get<std::string>();
        return program.json("typed_lines", {{"documentId", id},
                                            {"page", 0},
                                            {"edit",
                                             {{"blockId", block["id"]},
                                              {"objectIds", block["objectIds"]},
                                              {"newRuns", {{{"text", text + more}}}}}}});
    };
    const json before = typed(""), begun = typed("\n"), written = typed("\nI");
    // A line break with nothing behind it has to make room already, as much as a line with a
    // letter in it. The empty line also says where that letter would stand.
    EXPECT_NE(begun["moved"], before["moved"]);
    EXPECT_EQ(begun["moved"], written["moved"]);
    const json &line = begun["columns"][0].back(), &other = written["columns"][0].back();
    EXPECT_EQ(line["baseline"], other["baseline"]);
    EXPECT_EQ(line["texts"][0]["start"], other["texts"][0]["start"]);
}

// All letters are as wide as each other, so that lines with as many of them end together.
std::string even_font(const std::string& name) {
    // 91 widths of 600 for the codes 32 to 122. At the size 10 a line is 6 points wide for each of
    // its letters. The name is the caller's, so the same widths can go with a typewriter's font or
    // another one.
    std::string widths;
    for (int code = ' '; code <= 'z'; ++code)
        widths += " 600";
    return "<</Type/Font/Subtype/Type1/BaseFont/" + name + "/FirstChar 32/LastChar 122/Widths[" +
           widths + "]>>";
}

TEST_F(TextEdits, LinesBesideABoxGoOnAsLongAsTheyWere) {
    // The first four lines have 20 letters and are 120 points wide. In the fourth, wider blanks
    // and closer letters cancel out: 4 times 1.5 against 20 times .3. The fifth line is below the
    // box and has 40 letters, so the paragraph has two widths.
    open(
        "BT /F3 10 Tf 50 250 Td (we bought a new boat) Tj 0 -12 Td (built by Al in yards) Tj "
        "0 -12 Td (and it was taken far) Tj 0 -12 Td 1.5 Tw -.3 Tc "
        "(over the sea to here) Tj 0 Tw 0 Tc 0 -12 Td "
        "(where it is now and where all members go) Tj 0 -12 Td (to row.) Tj "
        "1 0 0 1 200 250 Tm (Dates) Tj 0 -12 Td (May) Tj 0 -12 Td (June) Tj 0 -12 Td (July) Tj ET",
        "", even_font("Helvetica"));
    apply({{{"text",
             "we bought a new boat\nbuilt by Albert Holm in yards\nand it was taken far\n"
             "over the sea to here\nwhere it is now and where all members go\nto row."}}});
    const std::string words = places();
    // These words begin the third to the sixth line. The longer second line hands words on, and
    // each line after it passes its own last ones down, as far as the last.
    for (const char* first : {" in@50,76 ", " taken@50,88 ", " sea@50,100 ", " all@50,112 "})
        EXPECT_NE(words.find(first), std::string::npos) << words;
}

TEST_F(TextEdits, TypewrittenLinesAreNotStretched) {
    open(
        "BT /F3 10 Tf 50 250 Td (The remedy is simple and the way) Tj 0 -12 Td "
        "(to it is to read the old letters) Tj 0 -12 Td (and the new ones of this) Tj 0 -12 Td "
        "(year.) Tj ET",
        "", even_font("Courier"));
    apply({{{"text",
             "The remedy is good and the way\nto it is to read the old letters\n"
             "and the new ones of this\nyear."}}});
    // With 6 points for a letter the words begin after 14, 19, 23 and 27 of them: 50 + 84 is 134,
    // and then 164, 188 and 212. So each blank is one letter wide, and the shorter line was not
    // drawn out.
    EXPECT_NE(places().find("good@134,52 and@164,52 the@188,52 way@212,52 "), std::string::npos)
        << places();
}

TEST_F(TextEdits, ThreeBlanksOfATypewriterPartNoSentence) {
    // Three blanks are 18 points here, wide enough to look like a gap between cells. The line has
    // to stay one block with one run.
    open("BT /F3 10 Tf 50 250 Td (The remedy is   simple) Tj ET", "", even_font("Courier"));
    ASSERT_EQ(blocks().size(), 1u);
    EXPECT_EQ(blocks()[0]["runs"].size(), 1u);
}

// Also when what follows below all columns moves.
TEST_F(TextEdits, ARuleInAnotherColumnStays) {
    // The second column has a rule at 215 and a note of two lines under it. The edited text is in
    // the first column, and the long line at 40 stands below both.
    open(two_columns() +
         " BT /F1 8 Tf 1 0 0 1 50 200 Tm (More words) Tj 1 0 0 1 220 220 Tm (with more words.) Tj "
         "1 0 0 1 220 206 Tm (A note) Tj 1 0 0 1 220 196 Tm (of two lines) Tj 1 0 0 1 50 40 Tm "
         "(These words stand below both of the columns, and they are long) Tj ET "
         "220 215 40 .5 re f");
    apply({{{"text",
             "these are the first of some words and of many more\nand these are the second words\n"
             "and here is the end of it"}}});
    // The picture takes 150 by 80 points from (210, 40), which covers the second column with its
    // rule and note. It has to be the same before and after.
    const auto note = [](const std::string& file) {
        return output_of("pdftoppm", {"-r", "72", "-gray", "-x", "210", "-y", "40", "-W", "150",
                                      "-H", "80", file});
    };
    EXPECT_TRUE(note(folder / "a.pdf") == note(saved()));
}

TEST_F(TextEdits, ShorterLinesTakeUpWordsOfTheNext) {
    open(
        "BT /F1 12 Tf 50 250 Td (the first of these lines is as long as ac-) Tj 0 -14 Td "
        "(tual lines -- and this one that goes on) Tj 0 -14 Td (to its end) Tj "
        "0 -40 Td (below actual) Tj ET");
    // The shorter first line has room for words of the next. The hyphen that broke its last word
    // goes, as the word stands whole further down the page, while the two dashes behind it are no
    // break and stay.
    apply({{{"text",
             "the first is as long as ac-\ntual lines -- and this one that goes on\n"
             "to its end"}}});
    const std::string words = output_of("pdftotext", {"-layout", saved(), "-"});
    EXPECT_NE(words.find("the first is as long as actual lines --\nand this one "),
              std::string::npos)
        << words;
    EXPECT_NE(places().find("below@50,"), std::string::npos);
}

TEST_F(TextEdits, NothingIsPushedOffThePage) {
    // The lines stand 40 and 26 points above the lower edge, so three more have no room. The
    // refusal must leave both where they were.
    open("BT /F1 12 Tf 50 40 Td (one) Tj 0 -14 Td (two) Tj ET");
    const std::string before = places();
    EXPECT_NE(apply({{{"text", "one\nand\nmany\nmore\ntwo"}}}).find("no room left on this page"),
              std::string::npos);
    EXPECT_EQ(places(), before);
}

// A caller may change one text of a paragraph alone. The paragraph's other lines make way.
TEST_F(TextEdits, APartOfAParagraphMayGrow) {
    const std::string lines =
        "BT /F1 12 Tf 50 250 Td (the first of these lines goes on in the) Tj 0 -14 Td "
        "(second one, and that one in the third of) Tj 0 -14 Td (the lines, to its end) Tj ET";
    // Names one text and an empty list of objects, unlike apply, which passes those of the whole
    // block. The other two lines of the paragraph are not part of the edit and keep their words.
    const auto edit = [&](const char* text) {
        return program.text("apply_text_edit", {{"documentId", id},
                                                {"page", 0},
                                                {"edit",
                                                 {{"blockId", 0},
                                                  {"objectIds", json::array()},
                                                  {"newRuns", {{{"text", text}}}},
                                                  {"alignment", nullptr}}}});
    };
    open(lines);
    ASSERT_EQ(blocks()[0]["objectIds"].size(), 3);
    EXPECT_EQ(edit("the first of these lines goes on\nand on in the").find("error"),
              std::string::npos);
    // The typed break adds a line at this paragraph's own distance of 14 points, so the second
    // line goes from 66 to 80. The edit after it keeps the number of lines and creates nothing.
    EXPECT_NE(places().find("second@50,80 "), std::string::npos) << places();
    open(lines);
    EXPECT_EQ(edit("the last of these lines goes on in the"),
              R"({"fidelity":"exact","createdBlockIds":[]})");
    EXPECT_NE(places().find("last@"), std::string::npos);
}

TEST_F(TextEdits, TheFooterStaysHoweverMuchIsAdded) {
    std::string content =
        "BT /F1 8 Tf 150 20 Td (Agreement - Page 1 of 2) Tj ET BT /F1 10 Tf 50 280 Td";
    // Seven clauses, 32 points from one to the next, reach from 280 down to 76. The footer stands
    // at 20, so little room is left between.
    for (int clause = 1; clause <= 7; ++clause) {
        content += " (" + std::to_string(clause) +
                   ". The parties agree on everything that is written down in this clause) Tj "
                   "0 -12 Td (and in those that follow it.) Tj 0 -20 Td";
    }
    open(content + " ET");
    std::string answer;
    // Each round adds a sentence to the first clause as the last round left it. The footer is
    // checked in each round, before and after the page is full, and the last answer has to be the
    // refusal.
    for (int more = 0; more < 8; ++more) {
        const json text = blocks()[0]["runs"];
        std::string words;
        for (const json& run : text)
            words += run["text"];
        answer = apply({{{"text", words + " They agree on whatever else may be said about it by "
                                          "anybody in the years that are to come."}}});
        EXPECT_NE(places().find("Agreement@150,282 "), std::string::npos) << places();
    }
    EXPECT_EQ(answer.find("error: There is no room left on this page"), 0U) << answer;
}

// Nothing draws the blank behind the number, until other words are parted by it.
TEST_F(TextEdits, BlanksBetweenTextsAreWrittenWhereTheyAreNeeded) {
    open("BT /F1 12 Tf 50 250 Td (4.2) Tj 28 0 Td (Any damage is told) Tj ET");
    const json block = blocks()[0];
    // An entry of replaced holds the old begin and end and the new begin and end, counted in
    // letters. The first puts a blank in at 3, the second replaces the old 3 to 22 by the new 4 to
    // 18. The page has a step of 28 points there and no blank, so one has to be written.
    const json edit = {{"blockId", block["id"]},
                       {"objectIds", block["objectIds"]},
                       {"newRuns", {{{"text", "4.2 Damage is told"}}}},
                       {"replaced", {{3, 3, 3, 4}, {3, 22, 4, 18}}}};
    program.text("apply_text_edit", {{"documentId", id}, {"page", 0}, {"edit", edit}});
    EXPECT_EQ(output_of("pdftotext", {saved(), "-"}).substr(0, 18), "4.2 Damage is told");
}

TEST_F(TextEdits, UnderlinesAndLinksFollowTheirWords) {
    const auto objects = [&](const char* text) {
        // The first two words and their blanks take 46.7 points, so the third begins at 96.7. The
        // underline starts right there, and the link lies around the same word.
        open(
            "BT /F1 12 Tf 50 250 Td (We owe them money) Tj ET 96.7 248 27 .8 re f "
            "BT /F1 12 Tf 50 200 Td (Yours) Tj ET",
            "/Annots[<</Type/Annot/Subtype/Link/Rect[96 248 124 262]>>]");
        apply({{{"text", text}}});
        return output_of("qpdf", {"--qdf", "--object-streams=disable", saved(), "-"});
    };
    // "must " takes 29.34 points.
    const std::string moved = objects("We must owe them money");
    // The underline is moved by a matrix and keeps its own numbers, and the link's left edge goes
    // from 96 to 125.34. --qdf unpacks the content, so its operators can be searched.
    EXPECT_NE(moved.find("q 1 0 0 1 29.34 0 cm 96.7 248 27 .8 re f"), std::string::npos) << moved;
    EXPECT_NE(moved.find("/Rect [\n        125.3"), std::string::npos) << moved;
    const std::string gone = objects("We owe money");
    EXPECT_EQ(gone.find("96.7 248"), std::string::npos) << gone;
}

TEST_F(TextEdits, DrawingsOfTheWindowFollowTheirWords) {
    open(
        "BT /F1 12 Tf 50 250 Td (We owe them a lot of money and they know it) Tj "
        "0 -40 Td (Next) Tj ET");
    // Uses the search for redactions for its rectangles alone. at(0) throws when the words are not
    // found, so a lost word ends the test.
    const auto place_of = [&](const char* words) {
        const json query = {{"kind", "phrases"}, {"value", json::array({words})}};
        const json spec = {{"query", query}, {"wholeWord", false}, {"caseSensitive", false}};
        const json found = program.json("redact_search", {{"documentId", id}, {"spec", spec}});
        return found["hits"].at(0)["rect"];
    };
    // These marks are passed along with the replacement and are not part of the file. Without new
    // places in the answer they would stay where the words had been.
    const json drawings = {
        {{"page", 0}, {"isHighlight", true}, {"places", {place_of("they know")}}},
        {{"page", 0}, {"isHighlight", false}, {"places", {place_of("Next")}}},
        {{"page", 0},
         {"isHighlight", true},
         {"places", {place_of("they know"), place_of("Next")}}}};
    // The highlighted words go on in a new line, and what is below makes room for it.
    const json changed = program.json(
        "replace_all", {{"documentId", id},
                        {"query", "We owe"},
                        {"replacement", "All of us and many others who were there still owe"},
                        {"matchCase", true},
                        {"wholeWord", false},
                        {"drawings", drawings}});
    EXPECT_EQ(changed["answer"], 1);
    const char* const words[] = {"they know", "Next"};
    // The places in the answer have to agree with those that a new search finds, and to lie lower
    // than before. These two drawings have one place each; the third has two, and its second is
    // checked below.
    for (std::size_t i = 0; i < std::size(words); ++i) {
        const json now = place_of(words[i]);
        EXPECT_GT(now["y"], drawings[i]["places"][0]["y"]) << words[i];
        for (const char* side : {"x", "y", "width"}) {
            EXPECT_NEAR(changed["drawings"][i][0][side].get<double>(), now[side].get<double>(),
                        2e-3)
                << words[i] << side;
        }
    }
    // Of one on two paragraphs, each part goes with its own.
    EXPECT_NEAR(changed["drawings"][2][1]["y"].get<double>(), place_of("Next")["y"], 2e-3);
    EXPECT_EQ(output_of("qpdf", {"--qdf", saved(), "-"}).find("/Annots"), std::string::npos);
}

TEST_F(TextEdits, NothingIsTypedUnderABar) {
    constexpr const char* refused =
        "error: Nobody would see some of these words: they would lie under a black bar or another "
        "shape, or have the colour of what is behind them. So nothing was changed. Write about as "
        "many letters as there were, or change another paragraph.";
    const std::string words = "BT /F1 12 Tf 50 250 Td (We owe them) Tj ET ";
    const struct {
        std::string content;
        bool is_hidden;
    } cases[] = {
        {"0 g 125 246 200 14 re f " + words, true},
        // They go on below, where they are seen.
        {words + "0 g 125 246 200 14 re f", false},
        {words + "1 g 125 246 200 14 re f", false},
        {"0 0 1 rg 45 200 75 100 re f 1 g " + words, true},
        {".9 g 40 240 300 30 re f 0 g " + words, false},
        {words + "q 125 200 200 14 re W n 0 g 125 200 200 60 re f Q", false},
    };
    // The old words end at 123.4, so longer ones reach the bars that begin at 125. Black letters
    // on a black bar and white ones beyond a blue ground cannot be seen. Where the bar is painted
    // over the line's end, the words go on below instead. The last rectangle is cut by its clip to
    // the heights 200 to 214, under the line.
    for (const auto& [content, is_hidden] : cases) {
        open(content);
        const std::string before = places();
        const std::string answer = apply({{{"text", "We owe them a lot of money"}}});
        EXPECT_EQ(answer == refused, is_hidden) << content << answer;
        EXPECT_EQ(places() == before, is_hidden) << content;
        EXPECT_EQ(apply({{{"text", "We owe him"}}}).find("error"), std::string::npos) << content;
    }
}

// Word processors shade the lines of a paragraph one by one, each right before its text.
TEST_F(TextEdits, WordsThatGoDownALineAreSeenOnItsGround) {
    // Each ground is painted right before its line. Words that go from the first line to the
    // second have to be drawn behind the second ground, or it would be painted over them.
    open(
        ".8 g 50 246 190 14 re f 0 g BT /F1 12 Tf 50 250 Td (We owe them a lot of money and) Tj ET "
        ".8 g 50 232 190 14 re f 0 g BT /F1 12 Tf .01 Tc 50 236 Td (they know it since last "
        "summer) Tj ET .8 g 50 218 190 14 re f 0 g BT /F1 12 Tf 50 222 Td (but have not said so.) "
        "Tj ET");
    const std::string answer =
        apply({{{"text",
                 "We all owe them a lot of money and they know it since last summer but "
                 "have not said so."}}});
    EXPECT_EQ(answer.find("error"), std::string::npos) << answer;
    EXPECT_NE(places().find(" and@50,"), std::string::npos) << places();
}

TEST_F(TextEdits, LettersOfAnotherFontAreSeenOnTheGroundOfTheirLine) {
    open(
        ".8 g 50 246 190 14 re f 0 g BT /F1 12 Tf 50 250 Td (We know since last summer that they) "
        "Tj ET .8 g 50 232 190 14 re f 0 g BT /F1 12 Tf 50 236 Td (owe us money.) Tj ET");
    // The font lacks the first letter of the second line, so another font is needed there. What is
    // written in it has to come behind that line's ground in the content, or the ground would
    // cover it.
    const std::string answer =
        apply({{{"text", "We know since last summer that they\n\u0151we us money."}}});
    EXPECT_EQ(answer.find("error"), std::string::npos) << answer;
}

TEST_F(TextEdits, FramesStayAroundTheirPictures) {
    const std::string picture = " cm BI /W 2 /H 1 /BPC 8 /CS /G ID \x10\xC0 EI Q ";
    // Each frame of 70 by 80 points has a picture of 60 by 60 in it. The new line under the left
    // label takes 12 points, and both frames have to go down with their pictures by just that.
    open(
        "BT /F1 10 Tf 95 250 Td (Left wall) Tj 110 0 Td (Right wall) Tj ET 1 w 90 160 70 80 re S "
        "200 160 70 80 re S q 60 0 0 60 95 170" +
        picture + "q 60 0 0 60 205 170" + picture);
    const auto drawn = [](const std::string& file, int top) {
        return output_of("pdftoppm", {"-r", "72", "-y", std::to_string(top), "-H", "90", file});
    };
    apply({{{"text", "Left wall\nin the cellar"}}});
    EXPECT_TRUE(drawn(saved(), 56 + 12) == drawn(folder / "a.pdf", 56));
}

TEST_F(TextEdits, ALineAlongTheEdgeOfThePaperStaysOne) {
    open("BT /F1 12 Tf 0 1 -1 0 30 90 Tm (Received on 21 June 2021) Tj ET");
    apply({{{"text", "Received on 121 June 2021"}}});
    const std::string words = places();
    // The text is turned by 90 degrees, so its words stand above each other and share a left edge.
    // The first word and its @ are 9 characters, and what follows up to the comma is that edge.
    // The last word has it too unless the longer line was wrapped.
    EXPECT_NE(words.find("2021@" + words.substr(9, words.find(',') - 9) + ","), std::string::npos)
        << words;
}

// Its first line is drawn with the label, and its place is rounded when the page is read.
TEST_F(TextEdits, ANarrowCellHoldsAnyNumberOfWords) {
    std::string widths;
    for (int code = 32; code < 127; ++code)
        widths += "500.45 ";
    // Letters are 5.0045 points wide. In the first row 13 of them and the step of 139.94 make 205,
    // so the words behind begin at 255, where the next line of their cell stands. In the row
    // below, 30.03 and 174.97 lead to the same place.
    open(
        "BT /F3 10 Tf 50 280 Td [(Opening hours) -13994 (by van,)] TJ 205 -12 Td (Thursday) Tj "
        "-205 -14 Td [(Terms:) -17497 (01723 555)] TJ 205 -12 Td (018) Tj -205 -14 Td "
        "[(Delivery:) -15996 (Mon to Fri,)] TJ 205 -12 Td (9 to 5) Tj -205 -14 Td "
        "[(Order date:) -14995 (within 14)] TJ 205 -12 Td (days) Tj -205 -14 Td "
        "[(Place:) -17497 (4417 8802)] TJ ET",
        "",
        "<</Type/Font/Subtype/Type1/BaseFont/Helvetica/FirstChar 32/LastChar 126/Widths[" + widths +
            "]>>");
    write_over("by van,", "by van,\nThursday undeveloped, Thursday");
    // The long word and the one behind it get lines of their own at 255, 12 points apart, instead
    // of the edit being refused for want of width.
    EXPECT_NE(places().find("undeveloped,@255,46 Thursday@255,58 "), std::string::npos) << places();
}

// Its row in the table is read as two cells.
TEST_F(TextEdits, ANameStaysWholeThatStandsInATableAsWell) {
    // The steps put the second names at 82, for example 26.68 and 5.32 points behind 50, and in
    // the list they form a column. The last name stands again at the end of a sentence. It goes
    // down by 12 points, from 142 to 154, with both its words at one height.
    open(
        "BT /F1 10 Tf 50 280 Td (Members) Tj 0 -20 Td [(Anna) -865 (Berg)] TJ 0 -12 Td "
        "[(Peter) -810 (Lund)] TJ 0 -12 Td [(Karen) -532 (Holm)] TJ 0 -12 Td [(Jo) -2144 (Moe)] TJ "
        "0 -40 Td (The letter goes to all members of the club and to the two) Tj 0 -12 Td "
        "(who will go on with the work:) Tj 0 -12 Td [(Karen) -532 (Holm)] TJ ET");
    write_over("Members", "Members\nand friends");
    EXPECT_TRUE(places().ends_with("Karen@50,154 Holm@82,154 ")) << places();
}

// Browsers cut off what leaves a row of boxes.
TEST_F(TextEdits, ARowOfTextsIsSeenAsAWholeWhenOneGetsLonger) {
    const auto drawn = [&](const std::string& clip) {
        // Two texts of two lines side by side, once through a clip whose lower edge is 59 points
        // from the top. The longer text ends at 84, far below that edge, and must look as it does
        // without a clip.
        open("q " + clip +
             "BT /F1 12 Tf 50 260 Td (Ann) Tj 0 -14 Td (Dale) Tj 150 14 Td (Bob) Tj 0 -14 Td "
             "(Hill) Tj ET Q BT /F1 12 Tf 50 200 Td (below) Tj ET");
        write_over("Ann", "Ann\nDale\nEast Hill\nYork");
        EXPECT_NE(places().find("York@50,84 "), std::string::npos) << places();
        return output_of("pdftoppm", {"-r", "72", saved()});
    };
    EXPECT_TRUE(drawn("40 241 300 33 re W n ") == drawn(""));
}

// Many programs draw one as a part of a larger area, cut out.
TEST_F(TextEdits, BadgesGrowWithTheirWords) {
    // The same badge, cut out of a larger area, drawn as a plain rectangle, and with a second one
    // that touches it. The old word ends at 84 and the new one at 109.3, beyond the badge's edge
    // at 92.
    const std::string cut = "q 42 246 50 14 re W n 0 0 1 rg 0 0 600 400 re f Q ";
    const std::string drawn = "0 0 1 rg 42 246 50 14 re f ";
    const std::string cells = "0 0 1 rg 42 246 50 14 re f 92 246 50 14 re f ";
    for (const std::string& ground : {cut, drawn, cells}) {
        open(ground + "1 g BT /F1 12 Tf 50 250 Td (OPEN) Tj ET");
        const std::string answer = apply({{{"text", "OVERDUE"}}});
        EXPECT_EQ(answer.find("error"), std::string::npos) << answer;
        const std::string content =
            output_of("qpdf", {"--qdf", "--object-streams=disable", saved(), "-"});
        // The first two grounds have to be changed. In the third case the neighbour has the same
        // colour and reaches to 142, so the word lies on blue anyway and the grounds stay as they
        // are.
        const bool is_as_it_was = content.find(ground) != std::string::npos;
        EXPECT_EQ(is_as_it_was, ground == cells) << content;
    }
}

TEST_F(TextEdits, DotsOfFormsGiveWayToLongerWords) {
    const auto row = [](const std::string& words, int y) {
        std::string text = "BT /F1 10 Tf 20 " + std::to_string(y) + " Td (" + words + ") Tj";
        for (int i = 0; i < 5; ++i)
            text += i == 0 ? " 80 0 Td (.) Tj" : " 12 0 Td (.) Tj";
        return text + " 17 0 Td (7) Tj ET ";
    };
    open(row("Tax credits", 250) + row("Other credits", 230) + row("All of these", 210) +
         "160 200 1 60 re 180 200 1 60 re f");
    // The dots begin at 100 and stand 12 apart. The longer label ends at about 126, so the first
    // three go. Those at 136 and 148 and the number at 165 stay, although the typed text still has
    // five dots.
    apply({{{"text", "Foreign state tax credits . . . . . 7"}}});
    EXPECT_EQ(places().substr(0, places().find("Other")),
              "Foreign@20,52 state@57,52 tax@81,52 credits@97,52 .@136,52 .@148,52 7@165,52 ");
}

TEST_F(TextEdits, WordsStayOnTheGroundOfTheirColumn) {
    // The ground reaches from 10 to 110, and words behind that would leave it. So lines are broken
    // at the blanks and also behind the hyphen.
    open(".8 g 10 100 100 180 re f 0 g BT /F1 10 Tf 20 250 Td (Lea Hoffmann) Tj ET");
    apply({{{"text", "Lea Maria Hoffmann-Steinberger"}}});
    EXPECT_EQ(places(), "Lea@20,52 Maria@39,52 Hoffmann-@20,64 Steinberger@20,76 ");
}

// What is drawn or filled in beside the words of a form keeps its place, and so do the rows below.
TEST_F(TextEdits, NothingOfAFormMakesWay) {
    const std::string words =
        "BT /F1 10 Tf 20 150 Td (Was it sold?) Tj ET 120 148 8 8 re S "
        "BT /F1 10 Tf 132 150 Td (Yes) Tj 0 -14 Td (Next) Tj ET ";
    const struct {
        const char* what;
        const char* text;
        const char* field;  // its left edge
        bool is_refused;
    } cases[] = {
        {"beside a tick box", "Was it ever sold?", "300", false},
        {"up to a tick box, and below", "Was it ever sold or given away?", "300", false},
        {"up to a field", "Was it ever sold?", "100", false},
        {"under a field", "Was it ever sold?", "80", true},
    };
    // The shorter of the new questions ends at 96.7. That is just before the field at 100 but
    // under the one at 80, which is the one case to be refused. The longer question has to go on
    // below, while the box at 120 and the word at 132 stay.
    for (const auto& test : cases) {
        open(words, "/Annots[<</Type/Annot/Subtype/Widget/FT/Tx/T(a)/Rect[" +
                        std::string(test.field) + " 145 380 165]>>]");
        const std::string answer = apply({{{"text", test.text}}});
        EXPECT_EQ(answer.find("There is no room") != answer.npos, test.is_refused)
            << test.what << answer;
        EXPECT_NE(places().find("Yes@132,"), std::string::npos) << test.what << places();
        const std::string drawn = output_of("qpdf", {"--qdf", saved(), "-"});
        EXPECT_NE(drawn.find("120 148 8 8 re"), std::string::npos) << test.what;
    }
}

// A blank left in place of one would part the number for whoever searches it.
TEST_F(TextEdits, NumbersStayWholeWhoseDigitsAreDrawnAlone) {
    // Each digit is a text of its own. The new number has to be read as one word that begins at
    // 50, so no gap may be left between the pieces.
    open("BT /F1 20 Tf 50 250 Td (7) Tj (0) Tj (5) Tj (3) Tj ET");
    apply({{{"text", "7503"}}});
    EXPECT_EQ(places(), "7503@50,54 ");
}

// The font does not say how wide its letters are, and has one for "fi".
TEST_F(TextEdits, WordsStandBehindLigatures) {
    // The new word begins with two letters for which the font has a single shape. What follows has
    // to stand behind the shape that is really drawn, and a wrong width there would move the last
    // word away from 161.
    open("BT /F3 20 Tf 50 250 Td (We have 9 ) Tj (aims) Tj ET", "",
         "<</Type/Font/Subtype/Type1/BaseFont/Times-Roman>>");
    apply({{{"text", "We have five aims"}}});
    EXPECT_EQ(places(), "We@50,54 have@83,54 five@126,54 aims@161,54 ");
}

// Other pages go on drawing the form. The old words must not stay behind in the file.
TEST_F(TextEdits, ChangeTextsThatThePageDrawsThroughAForm) {
    // Both pages share the content and the form in it. The form is drawn at twice its size, so its
    // text of 7 points at (25, 125) is seen with 14 points at (50, 250).
    const std::string page = "<</Type/Page/Parent 2 0 R/Contents 5 0 R/Resources 6 0 R>>";
    const auto file = [&](const std::string& kids, const std::string& count) {
        return build_pdf(
            {"<</Type/Catalog/Pages 2 0 R>>",
             "<</Type/Pages/Kids[" + kids + "]/Count " + count + "/MediaBox[0 0 400 300]>>", page,
             page, stream_object("BT /F1 14 Tf 50 100 Td (own) Tj ET q 2 0 0 2 0 0 cm /X Do Q"),
             "<</Font<</F1 8 0 R>>/XObject<</X 7 0 R>>>>",
             stream_object("0 0 9 9 re f BT /F1 7 Tf 25 125 Td (Dear Anna) Tj 0 -30 Td (Next) Tj "
                           "ET",
                           "/Type/XObject/Subtype/Form/BBox[0 0 200 150]/Resources 6 0 R"),
             "<</Type/Font/Subtype/Type1/Encoding/WinAnsiEncoding/BaseFont/Helvetica>>"});
    };
    write_file(folder / "a.pdf", file("3 0 R 4 0 R", "2"));
    id = program.open(folder / "a.pdf");
    const json before = blocks();
    // Three edits in a row, the first with the words that are there already. None may create a
    // block, and the ids stay the same, so a caller can go on with what it read before the first
    // one.
    EXPECT_EQ(apply({{{"text", "Dear Anna"}}}), R"({"fidelity":"exact","createdBlockIds":[]})");
    EXPECT_EQ(apply({{{"text", "Dear Otto"}}}), R"({"fidelity":"exact","createdBlockIds":[]})");
    EXPECT_EQ(apply({{{"text", "Dear Hannah"}}}), R"({"fidelity":"exact","createdBlockIds":[]})");
    const json after = blocks();
    for (std::size_t i = 0; i < before.size(); ++i)
        EXPECT_EQ(after[i]["id"], before[i]["id"]);
    // The first page has the new name and the second still the old one, so the change was not
    // written into what both of them draw.
    EXPECT_EQ(places(),
              "Dear@50,53 Hannah@84,53 Next@50,113 own@50,203 Dear@50,53 Anna@84,53 "
              "Next@50,113 own@50,203 ");
    write_file(folder / "a.pdf", file("3 0 R", "1"));
    id = program.open(folder / "a.pdf");
    apply({{{"text", "Dear Otto"}}});
    // With one page nothing else needs the old form. qpdf unpacks the streams, so the old name
    // would be found if the form were still in the file.
    output_of("qpdf", {"--qdf", saved(), folder / "c.pdf"});
    EXPECT_EQ(as_text(read_file(folder / "c.pdf")).find("Anna"), std::string_view::npos);
}

TEST_F(TextEdits, RefuseWhatIsNoText) {
    open("0 0 9 9 re f BT /F1 14 Tf 50 250 Td (a) Tj ET");
    const auto edit = [&](std::size_t page, std::uint64_t block) {
        return program.text(
            "apply_text_edit",
            {{"documentId", id},
             {"page", page},
             {"edit",
              {{"blockId", block}, {"newRuns", {{{"text", "b"}}}}, {"alignment", nullptr}}}});
    };
    // Object 0 is the rectangle and 1 the text, so there is no 2. The number 2 to the power of 33
    // would become 0 if it were cut to 32 bits, and then the answer would speak of the rectangle.
    EXPECT_EQ(edit(0, 0), "error: That object is not editable text.");
    EXPECT_EQ(edit(0, 2), "error: That text was not found on the page.");
    EXPECT_EQ(edit(0, std::uint64_t{1} << 33), "error: That text was not found on the page.");
    EXPECT_EQ(edit(9, 1), "error: That page does not exist.");
    // Letters of mode 7 are not painted but added to the clip, and what is drawn next is seen
    // through them.
    open("BT /F1 14 Tf 7 Tr 50 250 Td (a) Tj ET 0 0 400 300 re f");
    EXPECT_EQ(edit(0, 0), "error: Could not redraw the page after editing.");
    // The content ends inside an array that is not closed.
    open("BT /F1 14 Tf 50 250 Td (a) Tj ET [ /cut");
    EXPECT_EQ(edit(0, 0),
              "error: Part of this page is damaged, so its text cannot be changed without harm.");
    EXPECT_EQ(program.text("is_document_dirty", {{"documentId", id}}), "false");
}

// Their codes have several lengths, and no font of the program has such letters.
constexpr const char* codes_of_several_lengths =
    "<</Type/Font/Subtype/Type0/BaseFont/HeiseiMin-W3/Encoding/90ms-RKSJ-H"
    "/DescendantFonts[<</Type/Font/Subtype/CIDFontType0/BaseFont/HeiseiMin-W3"
    "/CIDSystemInfo<</Registry(Adobe)/Ordering(Japan1)/Supplement 2>>>>]>>";

TEST_F(TextEdits, KeepLettersThatNobodyCanWriteAnew) {
    open("BT /F3 14 Tf 50 250 Td <93FA967B8CEA> Tj ET", "", codes_of_several_lengths);
    const std::string words = blocks()[0]["runs"][0]["text"];
    EXPECT_EQ(apply({{{"text", words + " x"}}}),
              "error: The font of this text does not allow it to be changed.");
    EXPECT_EQ(blocks()[0]["runs"][0]["text"], words);
}

class Replacing : public TextEdits {
  protected:
    // One entry of the list that comes back is handed to replace() as it is. It describes the page
    // as it was when it was searched, so tests search again after an edit.
    json find(const std::string& query) {
        return program.json(
            "find_text",
            {{"documentId", id}, {"query", query}, {"matchCase", false}, {"wholeWord", false}});
    }
    std::string replace(const json& match, const std::string& replacement) {
        return program.text("replace_match",
                            {{"documentId", id}, {"m", match}, {"replacement", replacement}});
    }
    std::string replace_all(const std::string& query, const std::string& replacement) {
        return program.text("replace_all", {{"documentId", id},
                                            {"query", query},
                                            {"replacement", replacement},
                                            {"matchCase", false},
                                            {"wholeWord", false}});
    }
};

TEST_F(Replacing, OneMatch) {
    open(two_paragraphs);
    const json match = find("nice")[0];
    EXPECT_EQ(replace(match, "old"), R"({"fidelity":"exact","createdBlockIds":[]})");
    EXPECT_EQ(pages_of(saved()), "Hello old worldNext|");
    // This match is used twice. The first time the word is deleted, and the second time the
    // command has to notice that the page no longer has it. A block number that the page does not
    // have gets the same answer.
    const json last = find("world")[0];
    EXPECT_EQ(replace(last, ""), R"({"fidelity":"exact","createdBlockIds":[]})");
    constexpr const char* gone = "error: That match is no longer on the page.";
    EXPECT_EQ(replace(last, "x"), gone);
    json elsewhere = match;
    elsewhere["blockId"] = 77;
    EXPECT_EQ(replace(elsewhere, "x"), gone);
}

TEST_F(Replacing, NewWordsLookLikeThoseThatTheyReplace) {
    const struct {
        const char* old_words;
        const char* new_words;
        const char* bold;
    } cases[] = {
        {"Helen Marlowe", "Helen Margaret Marlowe-Jenkins", "Helen Margaret Marlowe-Jenkins"},
        {"Marlowe", "Marlowe and sons", "Helen Marlowe and sons"},
        {"Helen", "old aunt Helen", "old aunt Helen Marlowe"},
        {"born", "Marlowe, born", "Helen Marlowe"},
    };
    // The name is bold and the words on both sides are plain. New words take the look of those
    // that they replace, even if the same word stands near by in the other look. The bold runs are
    // joined, so their number does not matter.
    for (const auto& test : cases) {
        open(
            "BT /F1 10 Tf 50 250 Td (I, ) Tj /F2 10 Tf (Helen Marlowe) Tj /F1 10 Tf (, born in "
            "York) Tj ET");
        replace(find(test.old_words)[0], test.new_words);
        std::string bold;
        const json block = blocks()[0];
        for (const json& run : block["runs"]) {
            if (run["fontFlags"]["bold"]) bold += run["text"].get<std::string>();
        }
        EXPECT_EQ(bold, test.bold);
    }
}

// People typed "Mrs " behind the plain words, and a name in place of the bold one.
TEST_F(TextEdits, LettersLookLikeThoseInWhosePlaceTheyWereTyped) {
    open("BT /F1 10 Tf 50 250 Td (By ) Tj /F2 10 Tf (Helen) Tj /F1 10 Tf (, born in York) Tj ET");
    const json block = blocks()[0];
    // Old begin and end, then new begin and end: letters 3 to 7 of the new text are put in at 3,
    // and the old 3 to 8 becomes the new 7 to 11. Position 3 is the border between plain and bold,
    // and what is put in there has to be plain.
    const json edit = {{"blockId", block["id"]},
                       {"objectIds", block["objectIds"]},
                       {"newRuns", json::array({{{"text", "By Mrs Mary, born in York"}}})},
                       {"replaced", {{3, 3, 3, 7}, {3, 8, 7, 11}}}};
    program.json("apply_text_edit", {{"documentId", id}, {"page", 0}, {"edit", edit}});
    const json runs = blocks()[0]["runs"];
    EXPECT_EQ(runs[1]["text"], "Mary");
    EXPECT_TRUE(runs[1]["fontFlags"]["bold"]);
}

// The first font has no "m", and the other one is much lighter.
TEST_F(Replacing, NoLetterComesFromAThinnerFaceOfTheFont) {
    const auto answer_beside = [&](double stroke) {
        // A box 700 units high stands for a letter, and its width is the stroke: .1 gives 100
        // units and .04 gives 40. The 400 agrees with the width DW in the font's dictionary.
        const auto letter = [](char32_t character, double width) {
            const double left = 100, right = 100 + 1000 * width;
            const fonts::GlyphOutline box({{{left, 0}, {right, 0}, {right, 700}, {left, 700}}});
            return fonts::LetterOutline{character, {400, box}};
        };
        const auto font = [](const std::string& name, int program) {
            return "<</Type/Font/Subtype/Type0/Encoding/Identity-H/ToUnicode 7 0 R/BaseFont/" +
                   name +
                   "/DescendantFonts[<</Type/Font/Subtype/CIDFontType2/DW 400/CIDToGIDMap/Identity"
                   "/CIDSystemInfo<</Registry(Adobe)/Ordering(Identity)/Supplement 0>>/BaseFont/" +
                   name + "/FontDescriptor<</Type/FontDescriptor/Flags 32/FontName/" + name +
                   "/FontFile3 " + std::to_string(program) + " 0 R>>>>]>>";
        };
        const auto program_of = [](const std::vector<fonts::LetterOutline>& letters) {
            return stream_object(std::string(as_text(fonts::make_font(letters))),
                                 "/Subtype/OpenType");
        };
        write_file(
            folder / "a.pdf",
            build_pdf({"<</Type/Catalog/Pages 2 0 R>>",
                       "<</Type/Pages/Kids[3 0 R]/Count 1/MediaBox[0 0 400 300]>>",
                       "<</Type/Page/Parent 2 0 R/Contents 4 0 R/Resources<</Font<</F1 " +
                           font("AAAAAA+Plain", 5) + "/F2 " + font("BBBBBB+Plain", 6) + ">>>>>>",
                       stream_object("BT /F1 14 Tf 50 250 Td <00010001> Tj 0 -60 Td /F2 14 Tf "
                                     "<00010002> Tj ET"),
                       program_of({letter('l', 0.1)}),
                       program_of({letter('l', stroke), letter('m', stroke)}),
                       stream_object("1 begincodespacerange <0000> <FFFF> endcodespacerange 2 "
                                     "beginbfchar <0001> <006C> <0002> <006D> endbfchar")}));
        id = program.open(folder / "a.pdf");
        return replace(find("ll")[0], "lml").substr(0, 20);
    };
    // With equal strokes the m can be taken from the page's other font, and the answer is exact.
    // With 40 units against 100 it would look thin beside its neighbours, so another font is put
    // in. The first 20 characters tell the two answers apart.
    EXPECT_EQ(answer_beside(0.1), R"({"fidelity":"exact",)");
    EXPECT_EQ(answer_beside(0.04), R"({"fidelity":"reembed)");
}

// The dots first, and then the letter below them.
TEST_F(Replacing, AccentsStayWithTheirLetters) {
    // The words before the dots are 29.55 points wide. The step to 31.1 is therefore the same as
    // the 111 thousandths of 14 points in the other way of drawing, 1.55. Both look alike, but one
    // has three texts and the other a single one.
    const std::string apart = "(Mr B) Tj 31.1 -1 Td (\\250) Tj -1.6 1 Td (ottcher wrote) Tj";
    for (const std::string& drawn :
         {apart, std::string("[(Mr B) -111 (\\250) 444 (ottcher wrote)] TJ")}) {
        // One edit repeats the accented word, one is beside it, and one replaces it by a word
        // without dots. The page's text is composed before it is compared, because a reader may
        // give a letter and its dots as two characters.
        for (const auto& [old_words, new_words, text] :
             {std::tuple("Böttcher wrote", "Böttcher writes", "Mr Böttcher writes"),
              std::tuple("Mr", "Dr Uwe", "Dr Uwe Böttcher wrote"),
              std::tuple("Böttcher", "Botts", "Mr Botts wrote")}) {
            open("BT /F1 14 Tf 50 250 Td " + drawn + " ET");
            ASSERT_EQ(find(old_words).size(), 1);
            EXPECT_EQ(replace(find(old_words)[0], new_words).substr(0, 20),
                      R"({"fidelity":"exact",)")
                << new_words;
            EXPECT_EQ(composed(code_points(output_of("pdftotext", {saved(), "-"}))),
                      code_points(std::string(text) + "\n\n\f"));
        }
    }
}

// Each letter is drawn alone, from the top down and from the right to the left.
// Some programs take the width of a blank back, to set two letters a little apart.
TEST_F(Replacing, NewWordsGetBlanksWhereThoseOfTheTextHaveNoWidth) {
    // A blank is 3.34 points wide here, and -3.2 takes nearly all of it back, so a word with a
    // blank in it is read as one. The new words stand in the same place and need a blank of full
    // width, or they would run together too.
    open("BT /F1 12 Tf 50 250 Td (the ) Tj -3.2 Tw (nor thern) Tj 0 Tw ( path) Tj ET");
    replace(find("northern")[0], "far southern");
    EXPECT_EQ(find("the far southern path").size(), 1);
    EXPECT_NE(pages_of(saved()).find("the far southern path"), std::string::npos)
        << pages_of(saved());
}

TEST_F(Replacing, ColumnsOfJapaneseStayColumns) {
    std::string content = "BT /F1 10 Tf ";
    for (const auto& [x, letters] : {std::pair(200, "abcdabcdab"), std::pair(184, "dcba")}) {
        // One text for each letter, 10 points from one to the next. The codes a to d are mapped to
        // four characters from 4E00 on, so the right column has the four twice and then the first
        // two again.
        for (int y = 250; const char letter : std::string(letters)) {
            content += "1 0 0 1 " + std::to_string(x) + " " + std::to_string(y) + " Tm (" + letter +
                       ") Tj ";
            y -= 10;
        }
    }
    write_file(folder / "a.pdf",
               build_pdf({"<</Type/Catalog/Pages 2 0 R>>",
                          "<</Type/Pages/Kids[3 0 R]/Count 1/MediaBox[0 0 400 300]>>",
                          "<</Type/Page/Parent 2 0 R/Contents 4 0 R/Resources<</Font<</F1<<"
                          "/Type/Font/Subtype/Type1/BaseFont/Kaisho/FirstChar 97/LastChar 100"
                          "/Widths[1000 1000 1000 1000]/ToUnicode 5 0 R>>>>>>>>",
                          stream_object(content + "ET"),
                          stream_object("1 begincodespacerange <00> <FF> endcodespacerange 1 "
                                        "beginbfrange <61> <64> <4E00> endbfrange")}));
    id = program.open(folder / "a.pdf");
    // Columns are read from the top down and the right one first, so a match may begin at the foot
    // of one and end at the top of the next.
    EXPECT_EQ(find("一丁丂七").size(), 2);
    EXPECT_EQ(find("一丁七丂").size(), 1) << "from one column to the next";
    // The left column gets one character more. What follows in it goes down by 10 points, the last
    // from 84 to 94, and the other column keeps its places.
    EXPECT_EQ(replace(find("七丂丁")[0], "七丁丂丁").substr(0, 20), R"({"fidelity":"exact",)");
    EXPECT_EQ(places(),
              "七@184,54 一@200,54 丁@184,64 丁@200,64 丂@184,74 丂@200,74 丁@184,84 七@200,84 "
              "一@184,94 一@200,94 丁@200,104 丂@200,114 七@200,124 一@200,134 丁@200,144 ");
}

// However far apart the paragraphs are.
TEST_F(Replacing, ANewLineStandsCloseToItsSentence) {
    const std::string notice =
        "BT /F1 10 Tf 50 250 Td (The caretaker, Mr Novak, has the keys to the cellar.) Tj 0 -18 Td "
        "(With kind regards) Tj 0 -18 Td (Housing Office) Tj ET ";
    const std::string others =
        "BT /F1 10 Tf 50 150 Td (Please keep some water ready on that day, as none will come from) "
        "Tj 0 -14 Td (the taps until the pipes in the cellar have been renewed.) Tj ET";
    for (const auto& [text, lower] : {std::pair(notice, 12), std::pair(notice + others, 14)}) {
        open(text);
        const auto bottom_of = [&](const std::string& word) {
            const std::string words = places();
            return std::stoi(words.substr(words.find(',', words.find(word + "@")) + 1));
        };
        const int line = bottom_of("The");
        replace(find("Mr Novak")[0], "Mrs Abramowitsch-Featherstone of Ludwigshafen");
        EXPECT_EQ(bottom_of("cellar.") - line, lower);
        EXPECT_EQ(bottom_of("With") - line, lower + 18);
    }
}

// Further paragraphs of the column have headings above them.
TEST_F(TextEdits, ALineTypedBelowAParagraphFollowsIt) {
    open(
        "BT /F1 10 Tf 50 280 Td (The new pump at the gate works since Easter and brings) Tj 0 -12 "
        "Td (forty litres a minute.) Tj /F2 10 Tf 0 -18 Td (Fees) Tj /F1 10 Tf 0 -18 Td (The fee "
        "for a full plot rises to 68 pounds a year from) Tj 0 -12 Td (October on.) Tj ET");
    // The typed line belongs to the paragraph, so it stands 12 points below its last line, at 46,
    // and not 18 as the headings do. The heading below goes down by the same 12, from 52 to 64.
    apply({{{"text",
             "The new pump at the gate works since Easter and brings\nforty litres a "
             "minute.\nThanks."}}});
    EXPECT_NE(places().find("Thanks.@50,46 Fees@50,64 "), std::string::npos) << places();
}

// Who leaves a line empty between paragraphs has typed that one as well.
TEST_F(TextEdits, ALineTypedAboveAnEmptyOneFollowsItsParagraph) {
    open(
        "BT /F1 10 Tf 50 280 Td (The offer is good until the end of January, and half of it is) "
        "Tj 0 -12 Td (paid at the start.) Tj 0 -24 Td (With kind regards) Tj ET");
    // The next text is 24 points below the paragraph. The new line must not take that distance,
    // which would put it at 58, but the 12 points of its own lines.
    apply({{{"text",
             "The offer is good until the end of January, and half of it is\npaid at the start.\n"
             "We begin in May."}}});
    EXPECT_NE(places().find("We@50,46 "), std::string::npos) << places();
}

TEST_F(TextEdits, AHyphenGoesThatBrokeAWordOfAStretchedLine) {
    open(
        "BT /F1 12 Tf 50 250 Td 4.938 Tw (The town has put money into shelves for) Tj 0 -14 Td "
        "2.569 Tw (the old maps of the harbour, and many gui-) Tj 0 -14 Td "
        "0 Tw (debooks are new.) Tj ET");
    // The first two lines have wider blanks and end at one edge, so they were filled and not ended
    // by their writer. The second gets shorter and has room for the rest of the broken word, whose
    // hyphen has to go then.
    apply(
        {{{"text",
           "The town has put money into shelves for\nthe maps, and many gui-\ndebooks are new."}}});
    EXPECT_NE(places().find("guidebooks@"), std::string::npos) << places();
}

// The document says so itself: no other word tells.
TEST_F(TextEdits, ASoftHyphenGoesWhenItsWordIsWhole) {
    // Differences gives the code 45 the name of the soft hyphen. So the font itself says that the
    // sign at the line's end is no part of the word.
    open(
        "BT /F3 12 Tf 50 250 Td (We put the money into new shelves for the) Tj 0 -14 Td "
        "(maps of the old town, and for the many gui-) Tj 0 -14 Td (debooks.) Tj ET",
        "",
        "<</Type/Font/Subtype/Type1/BaseFont/Helvetica/Encoding<</BaseEncoding/WinAnsiEncoding"
        "/Differences[45/uni00AD]>>>>");
    apply({{{"text",
             "We put the money into new shelves for the\nmaps, and for the many gui-\ndebooks."}}});
    EXPECT_NE(places().find("guidebooks.@"), std::string::npos) << places();
}

TEST_F(Replacing, ASentenceInTheMiddleOfThePageStaysThere) {
    open(
        "BT /F1 12 Tf 50 280 Td (Ceremony in the town hall at two) Tj 0 -20 Td (Coffee) Tj ET BT "
        "/F1 12 Tf 133.65 200 Td (Taxis wait from midnight.) Tj ET");
    // The sentence is 132.7 points wide and begins at 133.65, so its middle is at 200, that of the
    // page. The longer one has to grow to both sides, and its beginning goes left to somewhere
    // between 30 and 60.
    replace(find("midnight")[0], "midnight or even from one or two in the morning on");
    const std::string words = places();
    const auto left_of = [&](const std::string& word) {
        return std::stoi(words.substr(words.find(word + "@") + word.size() + 1));
    };
    EXPECT_LT(left_of("Taxis"), 60) << words;
    EXPECT_GT(left_of("Taxis"), 30) << words;
}

// People would see at once which clause was changed if those below it alone moved closer.
TEST_F(Replacing, AFullPageGivesRoomFromAllItsGaps) {
    std::string content = "BT /F1 8 Tf 200 20 Td (7) Tj ET BT /F1 10 Tf 50 280 Td";
    // Eight clauses, 32 points from one to the next, reach down to 44, and the page number stands
    // at 20. There is no room for one more line unless the gaps become smaller.
    for (int clause = 1; clause <= 8; ++clause) {
        content += " (" + std::to_string(clause) +
                   ". The parties agree on everything that is written down in this clause) Tj "
                   "0 -12 Td (and in those that follow it.) Tj 0 -20 Td";
    }
    open(content + " ET");
    const json clause = find("follow it.")[4];
    replace(clause,
            "follow it, and on whatever else may be said about it by anybody in all the "
            "years that are to come.");
    const std::string words = places();
    const auto heights = [&](const std::string& word) {
        std::vector<int> found;
        for (std::size_t at = 0; (at = words.find(word, at)) != std::string::npos; ++at)
            found.push_back(std::stoi(words.substr(words.find(',', at) + 1)));
        return found;
    };
    std::vector<int> ends = heights(" those@");
    const std::vector<int> begins = heights(" The@");
    ASSERT_EQ(begins.size(), 8u) << words;
    // One line of 12 points now follows the one with this word in the fifth clause, so that clause
    // ends lower. The seven gaps of 20 give about 1.7 each, and so all of them are within 1 of 19.
    ends[4] += 12;
    for (std::size_t i = 1; i < begins.size(); ++i)
        EXPECT_NEAR(begins[i] - ends[i - 1], 19, 1) << words;
    EXPECT_NE(words.find("7@200,282 "), std::string::npos) << words;
}

TEST_F(Replacing, NotesAtTheFootGrowUpwards) {
    open(
        "BT /F1 10 Tf 50 280 Td (The roof of the house was inspected in March by Mr Harrow, who) "
        "Tj "
        "0 -12 Td (found that about forty of its tiles are cracked and that the lead has) Tj "
        "0 -12 Td (come loose. The owners are asked to say by the end of the month) Tj "
        "0 -12 Td (whether they agree.) Tj ET 50 52 80 .5 re f "
        "BT /F1 7 Tf 50 40 Td (1 Member of the guild of roofers.) Tj "
        "0 -9 Td (2 Policy number 77, Harbour Mutual; the own share is 250 pounds.) Tj ET");
    const std::string before = places();
    // The notes are 9 points apart and stand near the lower edge. The new last line takes the
    // lowest place at 270, and the two notes go up by 9, to 253 and 262.
    replace(find("250 pounds")[0],
            "250 pounds for each of the claims that are made in one and the same year of it");
    const std::string after = places();
    EXPECT_NE(before.find("2@50,270 "), std::string::npos) << before;
    EXPECT_NE(after.find("1@50,253 Member"), std::string::npos) << after;
    EXPECT_NE(after.find("2@50,262 Policy"), std::string::npos) << after;
    EXPECT_NE(after.find("it.@158,270 "), std::string::npos) << after;
}

// Its last words go where the sentence goes on, and come back when they have room.
TEST_F(Replacing, AFullPageHandsWordsToTheNext) {
    const auto page = [](const std::string& lines) {
        return stream_object("BT /F3 10 Tf 12 TL 50 120 Td " + lines + " ET");
    };
    const std::string entries =
        "<</Type/Page/Parent 2 0 R/Resources<</Font<</F3 7 0 R>>>>/Contents ";
    write_file(folder / "a.pdf",
               build_pdf({"<</Type/Catalog/Pages 2 0 R>>",
                          "<</Type/Pages/Kids[3 0 R 4 0 R]/Count 2/MediaBox[0 0 400 160]>>",
                          entries + "5 0 R>>", entries + "6 0 R>>",
                          page("(the people of the town came to look at the bridge) Tj T* "
                               "(that was built over the river in the year of 1893) Tj T* "
                               "(and they saw that it had cracks in two of its legs) Tj T* "
                               "(and said that the council would have to mend these) Tj"),
                          page("(before anybody could go over it again.) Tj 0 -30 Td "
                               "(Nobody knows when that will be.) Tj"),
                          even_font("Helvetica")}));
    id = program.open(folder / "a.pdf");
    const json block = blocks()[0];
    std::string text;
    for (const json& run : block["runs"])
        text += run["text"].get<std::string>();
    // Three letters are exchanged for a longer piece, which gives the same text as the replacement
    // further down. So the foretold lines can be held against the written ones.
    text.replace(text.find("the council"), 3, "the town");
    const json typed = program.json("typed_lines", {{"documentId", id},
                                                    {"page", 0},
                                                    {"edit",
                                                     {{"blockId", block["id"]},
                                                      {"objectIds", block["objectIds"]},
                                                      {"newRuns", {{{"text", text}}}}}}});
    // Of the five lines that the text needs now, four have room on this page, and the fifth goes
    // to the next one.
    EXPECT_EQ(typed["here"], 4);
    EXPECT_EQ(typed["columns"][0].size(), 5);
    replace(find("the council")[0], "the town council");
    // The word that left the first page stands before the rest of its sentence. The 47 characters
    // are that line and the breaks behind it, so nothing else may have joined it.
    EXPECT_EQ(output_of("pdftotext", {"-layout", "-f", "2", saved(), "-"}).substr(0, 47),
              "these before anybody could go over it again.\n\n\n")
        << places();
    // The shorter words make room again, and the word comes back. With 6 points for a letter the
    // one before it begins after 40 letters, at 290, and the word itself at 320.
    replace(find("the town council")[0], "the council");
    EXPECT_NE(places().find("mend@290,78 these@320,78 before@50,"), std::string::npos) << places();
}

// What has no room any more goes on in the next line; the last one is where it was.
TEST_F(Replacing, AWordOverTwoLines) {
    open(
        "BT /F1 14 Tf 50 250 Td (It is most popu-) Tj 0 -17 Td (lar with everyone) Tj 0 -17 Td "
        "(here) Tj ET");
    // The match goes over the end of a line, and the page has a hyphen in it that the search has
    // not. The new word takes the place of both halves and fits in the first line.
    replace(find("popular")[0], "loved");
    EXPECT_EQ(places(),
              "It@50,53 is@62,53 most@76,53 loved@110,53 with@50,70 everyone@79,70 here@50,87 ");
    // This word does not fit and goes down, which pushes another one into the third line. No line
    // is added, so the third one stays at 87.
    replace(find("loved")[0], "beloved");
    EXPECT_EQ(places(),
              "It@50,53 is@62,53 most@76,53 beloved@50,70 with@103,70 everyone@50,87 here@111,87 ");
}

TEST_F(Replacing, HyphensGoThatOnlyBrokeAWord) {
    const struct {
        const char* end;
        const char* next;
        const char* elsewhere;  // what tells
        const char* word;
    } cases[] = {
        {"al-", "ternative", "Alternative ways", " alternative@"},
        {"al-", "ternative", "all the alternatives", " alternative@"},
        {"well-", "known", "well-known things", " well-@107,70 known@50,87"},
        {"evidence-", "based", "nothing", " evidence-based@50,70"},
        // Also where other words are broken.
        {"evidence-", "based", "based on a plea-) Tj 0 -17 Td (sant thing",
         " evidence-based@50,70"},
        {"gar-", "dening", "words of a plea-) Tj 0 -17 Td (sant thing", " gardening@50,87"},
        {"A-", "flat", "Aflat", " A-@107,70 flat@50,87"},
        {"by-and-", "by", "nothing", " by-and-@107,70 by@50,87"}};
    // The longer words in front move the broken one, and then its hyphen has to be judged. In the
    // first three cases a form elsewhere on the page tells. Without one the hyphen stays, unless
    // the page breaks another word and the second half does not occur by itself. A single letter
    // or another hyphen before the break keeps it as well.
    for (const auto& test : cases) {
        open("BT /F1 14 Tf 50 250 Td (it is a nice " + std::string(test.end) + ") Tj 0 -17 Td (" +
             test.next + " to all) Tj 0 -17 Td (here) Tj 0 -80 Td (" + test.elsewhere + ") Tj ET");
        replace(find("nice")[0], "most pleasant");
        const std::string words = places();
        EXPECT_NE(words.find(test.word), std::string::npos) << words;
    }
}

// Those of a page, in its margin.
TEST_F(Replacing, NumbersFollowTheLinesThatTheyCount) {
    open(
        "BT /F1 12 Tf 50 250 Td (The roof of the hall will be mended in May, when) Tj 0 -14 Td "
        "(the rain is gone for good.) Tj 0 -24 Td (Then we shall meet there again, and all of you) "
        "Tj 0 -14 Td (bring a chair.) Tj -25 52 Td (1) Tj 0 -14 Td (2) Tj 0 -24 Td (3) Tj 0 -14 Td "
        "(4) Tj ET");
    const auto gap = [&](const std::string& upper, const std::string& lower) {
        const std::string words = places();
        const auto height = [&](const std::string& number) {
            // A number is found together with its left edge of 25, so digits in the text do not
            // count. Behind it the four characters of the @, the edge and the comma are skipped to
            // reach the height.
            const std::size_t place = words.find(number + "@25,");
            EXPECT_NE(place, words.npos) << words;
            return std::stoi(words.substr(place + number.size() + 4));
        };
        return height(lower) - height(upper);
    };
    EXPECT_EQ(gap("2", "3"), 24);
    // The first paragraph gets a third line. Number 3 now stands beside it, 14 points below 2, and
    // 4 beside the first line of the next paragraph. So the numbers stay in order and go with the
    // places of the lines.
    replace(find("rain")[0], "heavy rain of April and the snow that the north wind brought");
    EXPECT_EQ(gap("1", "2"), 14);
    EXPECT_EQ(gap("2", "3"), 14);
    EXPECT_EQ(gap("3", "4"), 24);
}

// Korean has blanks between its words, and its lines end anywhere.
TEST_F(Replacing, KoreanWordsAreJoinedAgain) {
    write_file(
        folder / "a.pdf",
        build_pdf({"<</Type/Catalog/Pages 2 0 R>>",
                   "<</Type/Pages/Kids[3 0 R]/Count 1/MediaBox[0 0 300 300]>>",
                   "<</Type/Page/Parent 2 0 R/Contents 4 0 R/Resources<</Font<</F1<<"
                   "/Type/Font/Subtype/Type1/BaseFont/Batang/FirstChar 32/LastChar 122"
                   "/Widths[" +
                       [] {
                           std::string widths = "300";
                           for (int i = 33; i <= 122; ++i)
                               widths += " 1000";
                           return widths;
                       }() +
                       "]/ToUnicode 5 0 R>>>>>>>>",
                   stream_object("BT /F1 10 Tf 50 250 Td (abc def ghi jkl mnop uvw q) Tj 0 -14 Td "
                                 "(rs tuv abc def ghi jk lmno) Tj 0 -14 Td (tuv abc.) Tj "
                                 "0 -60 Td (qrs) Tj ET"),
                   stream_object("1 begincodespacerange <00> <FF> endcodespacerange 2 "
                                 "beginbfrange <20> <2E> <0020> <61> <7A> <AC00> "
                                 "endbfrange")}));
    id = program.open(folder / "a.pdf");
    // Turns small letters into the syllables that the font's map gives them, a into AC00 and so
    // on, and leaves blanks alone. So words can be written here as they stand in the content.
    const auto hangul = [](const std::string& letters) {
        std::u32string text;
        for (const char c : letters)
            text += c < 'a' ? char32_t(c) : U'\uAC00' + char32_t(c - 'a');
        return utf8_of(text);
    };
    // The first line ends with one syllable of a word whose other two begin the next line, and no
    // hyphen says so. When the first word gets shorter the lines are filled anew, and the three
    // have to be joined without a blank.
    replace(find(hangul("abc"))[0], hangul("a"));
    EXPECT_EQ(find(hangul("uvw qrs tuv")).size(), 1);
}

// Only one line tells how long they may be.
TEST_F(Replacing, AShorterSentenceDrawsUpItsSecondLine) {
    open(
        "BT /F1 12 Tf 50 250 Td (The roof of the hall will be mended in the spring) Tj 0 -14 Td "
        "(holidays, at a cost of 18,400.) Tj ET");
    replace(find("of the hall ")[0], "");
    EXPECT_EQ(output_of("pdftotext", {"-layout", saved(), "-"}),
              "The roof will be mended in the spring holidays,\nat a cost of 18,400.\n\f");
}

TEST_F(Replacing, TheLastLineOfAStretchedParagraphHasBlanksOfTheirOwnWidth) {
    open(
        "BT /F3 10 Tf 1.714 Tw 50 250 Td (The next meeting begins at nine in the) Tj 0 -12 Td "
        ".857 Tw (evening, as it does every month, in the) Tj 0 -12 Td 6 Tw (big hall behind the "
        "village school.) Tj 0 Tw 0 -12 Td (Bring a chair.) Tj ET",
        "", "<</Type/Font/Subtype/Type1/BaseFont/Courier>>");
    // The line goes, and the third one is now the last of its paragraph. Its blanks had 6 points
    // more, which a last line must not have: after three letters and a blank of 6 points each, the
    // second word begins at 74. The line above keeps its wider blanks, as its last word at 272
    // shows.
    replace(find("Bring a chair.")[0], "");
    EXPECT_TRUE(places().ends_with(
        "the@272,64 big@50,76 hall@74,76 behind@104,76 the@146,76 village@170,76 school.@218,76 "))
        << places();
}

// Narrow columns stretch some lines so far that their words stand like cells.
TEST_F(Replacing, WordsOfAStretchedLineKeepTheirOrder) {
    // Two steps of 9.75 points and a blank of 2.78 part the words of the second line, eight times
    // a usual blank. Read as cells they would not be found in one sentence with the lines above
    // and below.
    open(
        "BT /F1 10 Tf 50 250 Td (one wheelbarrow is still) Tj 0 -12 Td "
        "[(missing,) -975 ( ) -975 (and) -975 ( ) -975 (nobody)] TJ 0 -12 Td "
        "(remembers who has got it) Tj 0 -12 Td (or when.) Tj ET");
    EXPECT_EQ(find("still missing, and nobody remembers").size(), 1);
    replace(find("missing,")[0], "missing since March,");
    EXPECT_EQ(find("still missing since March, and nobody remembers who has got it or").size(), 1);
    const std::string text = output_of("pdftotext", {saved(), "-"});
    EXPECT_LT(text.find("March,"), text.find("and"));
    EXPECT_LT(text.find("and"), text.find("nobody"));
}

TEST_F(Replacing, AllMatches) {
    open("BT /F1 14 Tf 50 250 Td (a nose, a nose) Tj 0 -17 Td (A nose) Tj 0 -60 Td (Nose) Tj ET");
    // Four places in three lines, with and without a capital. The new word is written as it was
    // given, so it has no capital where the old one had it.
    EXPECT_EQ(replace_all("nose", "dog"), "4");
    EXPECT_EQ(pages_of(saved()), "a dog, a dogA dogdog|");
    // Saving over the opened file leaves no changes behind. A search without a match and an empty
    // query must not mark the document as changed.
    program.text("save_document",
                 {{"documentId", id}, {"outputPath", folder / "a.pdf"}, {"meta", nullptr}});
    EXPECT_EQ(replace_all("nose", "dog"), "0");
    EXPECT_EQ(replace_all("", "dog"), "0");
    EXPECT_EQ(program.text("is_document_dirty", {{"documentId", id}}), "false");
}

// Their font does not say what its letters are, and has no others.
TEST_F(Replacing, LettersWithoutNamesStay) {
    // The codes have two bytes, and the file has neither a map of their meaning nor the font
    // itself. The first new word uses the letters of the old one. The second needs a letter that
    // the text has not, and the words around it must still be read as before.
    open("BT /F3 14 Tf 50 250 Td <006100200074006F006E0065002000660072006F006D> Tj ET", "",
         "<</Type/Font/Subtype/Type0/BaseFont/Arial/Encoding/Identity-H/DescendantFonts[<</Type"
         "/Font/Subtype/CIDFontType2/BaseFont/Arial/DW 500"
         "/CIDSystemInfo<</Registry(Adobe)/Ordering(Identity)/Supplement 0>>>>]>>");
    ASSERT_EQ(blocks()[0]["runs"][0]["text"], "a tone from");
    replace(find("tone")[0], "note");
    EXPECT_EQ(blocks()[0]["runs"][0]["text"], "a note from");
    replace(find("note")[0], "\u0161um");
    EXPECT_EQ(pages_of(saved()), "a \u0161um from|");
}

// Browsers draw letter by letter, and don't tell what those are that a language writes otherwise.
TEST_F(Replacing, LettersThatNobodyCanReadGoWithTheirLine) {
    // Draws a word, a letter without a meaning and the rest, each at its own place. Courier's
    // letters are 6 points wide, so 9 of them end at 54 and 16 at 96. The second file is therefore
    // the page that the edit has to lead to, with the unknown letter moved as it is.
    const auto write = [&](const char* name, const std::string& words, int width) {
        const std::string content = "BT /F1 10 Tf 50 250 Td (" + words + ") Tj " +
                                    std::to_string(width) + " 0 Td (X) Tj 6 0 Td (le) Tj ET";
        write_file(folder / name, page_with_letter(content, "58", "0000"));
        return folder / name;
    };
    id = program.open(write("a.pdf", "A long ta", 54));
    EXPECT_EQ(blocks()[0]["runs"][1]["text"], "\uFFFD");
    replace(find("long")[0], "rather long");
    const auto picture = [](const std::string& path) { return output_of("pdftoppm", {path}); };
    EXPECT_TRUE(picture(saved()) == picture(write("c.pdf", "A rather long ta", 96)));
}

// Some programs lead from word to word with the spacing of letters, and to the next column with
// that of blanks.
TEST_F(Replacing, NewWordsAreSetAsTheLineLooks) {
    // The first word is 31.13 points wide. Then 2.78 points between letters, the width of a blank,
    // make what looks like separate words, and the one real blank leads with 98 more to the number
    // at 210. New words need spacing of the usual kind, and the number must stay in its column.
    open(
        "BT /F1 10 Tf 50 250 Td (Ladder) Tj 2.78 Tc 98 Tw 31.13 0 Td (,8m 12) Tj 0 Tc 0 Tw "
        "-31.13 -12 Td (Trailer) Tj ET");
    replace(find("8 m")[0], "8 m long");
    EXPECT_EQ(places(), "Ladder,@50,52 8@87,52 m@95,52 long@106,52 Trailer@50,64 12@210,52 ");
}

TEST_F(Replacing, CellsOfARowMayHaveLigatures) {
    write_file(
        folder / "a.pdf",
        page_with_letter("BT /F1 10 Tf 50 250 Td [(Payroll)-8000(Xuent)] TJ ET", "58", "FB02"));
    id = program.open(folder / "a.pdf");
    // Seven letters of 6 points and a step of 80 put the second cell at 172. It begins with a
    // ligature and must not move when the first cell gets shorter.
    replace(find("Payroll")[0], "Wages");
    EXPECT_EQ(places(), "Wages@50,52 \uFB02uent@172,52 ");
}

// As a common maker names them in all of its fonts.
TEST_F(Replacing, BlanksThatAreNamedTabsPartWords) {
    // The map calls the code of the blank a tab. It still has to part words in the search, and
    // typed blanks have to be read as blanks.
    write_file(folder / "a.pdf",
               page_with_letter("BT /F1 10 Tf 50 250 Td (New keel) Tj ET", "20", "0009"));
    id = program.open(folder / "a.pdf");
    replace(find("New")[0], "New keel and new");
    EXPECT_EQ(blocks()[0]["runs"][0]["text"], "New keel and new keel");
}

// Where every letter is drawn alone, the blank may stand before one that goes.
TEST_F(Replacing, ABlankStaysWithoutTheLetterThatItLedTo) {
    open(
        "BT /F1 10 Tf 50 250 Td (N) Tj 7.22 0 Td (o) Tj 5.56 0 Td ( ) Tj 2.78 0 Td (2) Tj 5.56 0 "
        "Td "
        "(/) Tj 2.78 0 Td (3) Tj ET");
    // Each letter is a text of its own. Two of them go and the blank before them stays, so the
    // last digit begins at 50 + 12.78 + 2.78, where the first of the two had been.
    replace(find("2/")[0], "");
    EXPECT_EQ(places(), "No@50,52 3@66,52 ");
}

TEST_F(Replacing, APlaceThatCannotChangeStopsNoOthers) {
    open("BT /F1 14 Tf 50 250 Td (one nose) Tj 0 -80 Td /F3 14 Tf (nose) Tj ET", "",
         codes_of_several_lengths);
    // The second place is in a font that cannot be written. withReason turns the plain number of
    // the answer into an object, which also tells how many places were left, why, and on which
    // pages, counted from 0.
    EXPECT_EQ(program.text("replace_all", {{"documentId", id},
                                           {"query", "nose"},
                                           {"replacement", "dog"},
                                           {"matchCase", false},
                                           {"wholeWord", false},
                                           {"withReason", true}}),
              R"({"replaced":1,"left":1,"reason":)"
              R"("The font of this text does not allow it to be changed.","leftOn":[0]})");
    EXPECT_EQ(pages_of(saved()), "one dognose|");
}

TEST_F(Replacing, LinesKeepTheEdgeThatTheyStandBy) {
    const auto amounts =
        "BT /F1 12 Tf 50 280 Td (Paper) Tj 205.3 0 Td (75.00) Tj -205.3 -20 Td (Ink) Tj 198.6 0 Td "
        "(210.00) Tj -198.6 -20 Td (Pens) Tj 188.7 0 Td (1,300.00) Tj ET ";
    open(amounts);
    // The amounts end together at 285.3: 75.00 is 30 points wide and 210.00 is 36.7. The new one
    // has 53.4 and so begins at 232.
    replace(find("210")[0], "12,210");
    EXPECT_EQ(places(),
              "Paper@50,22 75.00@255,22 Ink@50,42 12,210.00@232,42 Pens@50,62 1,300.00@239,62 ");
    // Those near by are as wide and tell nothing.
    std::string prices = "BT /F1 12 Tf 238.6 280 Td (210.00) Tj 6.7 0 Td ";
    // Twelve equal amounts share their left edge as well as their right one. The wider amount
    // twelve rows above the last tells that they end together, at 275.3, so the new one has to
    // begin at 238.6.
    for (int row = 0; row < 12; ++row)
        prices += "0 -18 Td (75.00) Tj ";
    open(prices + "ET");
    replace(find("75.00")[11], "175.00");
    EXPECT_NE(places().find("175.00@239,"), std::string::npos) << places();
    open("BT /F1 12 Tf 185 250 Td (A title) Tj -19.35 -60 Td (of something) Tj ET");
    const json title = find("title")[0];
    // The two lines share their middle. The new word and its blank are 26 points wide, so the line
    // has to begin 13 further left, at 172.
    replace(title, "long title");
    const std::string words = places();
    EXPECT_NE(words.find("A@172,"), std::string::npos) << words;
}

TEST_F(Replacing, AmountsOfNarrowColumnsGrowToTheLeft) {
    std::string rows = "BT /F1 10 Tf ";
    const char* const amounts[][3] = {{"20", "520,00", "10.400,00"},
                                      {"2", "6.900,00", "13.800,00"},
                                      {"15", "85,00", "1.275,00"},
                                      {"10", "310,00", "3.100,00"}};
    const double ends[] = {107, 150, 204};
    // Amounts are placed by their right edges. A digit is 5.56 points wide and a comma or point
    // 2.78, so 520,00 is 30.58 wide and begins at 119.4.
    for (int row = 0; row < 4; ++row) {
        for (int column = 0; column < 3; ++column) {
            const std::string amount = amounts[row][column];
            double width = 0;
            for (const char sign : amount)
                width += sign == ',' || sign == '.' ? 2.78 : 5.56;
            rows += "1 0 0 1 " + std::to_string(ends[column] - width) + " " +
                    std::to_string(250 - 15 * row) + " Tm (" + amount + ") Tj ";
        }
    }
    open(rows + "ET");
    const std::string before = places();
    EXPECT_NE(before.find("520,00@119,"), std::string::npos) << before;
    // The longer amount begins at 111.1, just 4 points behind the end of the first column. The two
    // must still be read as separate amounts, each with its own right edge.
    replace(find("520,00")[0], "5.520,00");
    EXPECT_NE(places().find("20@96,52 5.520,00@111,52 10.400,00@"), std::string::npos) << places();
}

// Those of a form end where the paper does, but they are no sentence.
TEST_F(Replacing, LinesToWriteOnDoNotFlow) {
    const std::string rule(40, '_');
    // 40 underscores are 267 points wide, so these lines reach as far to the right as full lines
    // of text. As a paragraph they would be filled anew, and the second label would be drawn up
    // behind the first.
    open("BT /F1 12 Tf 50 250 Td (Surname: " + rule + ") Tj 0 -20 Td (First name: " + rule +
         ") Tj 0 -20 Td (Street and number: " + rule + ") Tj ET");
    const std::string before = places();
    replace(find("Surname")[0], "Name");
    EXPECT_EQ(places().substr(places().find("First")), before.substr(before.find("First")));
}

TEST_F(Replacing, WhatFollowsTheNumberOfANoteIsText) {
    open(
        "BT /F1 12 Tf 50 250 Td (Nobody objected.) Tj /F1 7 Tf 4 Ts (2) Tj 0 Ts /F1 12 Tf 0 -60 Td "
        "(Next) Tj ET");
    // The number is smaller and raised by 4 points. The words typed behind it must not take over
    // its look, so their lower edge has to be that of the sentence.
    apply({{{"text", "Nobody objected.2 They wait."}}});
    const std::string words = places();
    const auto height_of = [&](const std::string& word) {
        const std::size_t comma = words.find(',', words.find(word + "@"));
        return words.substr(comma, words.find(' ', comma) - comma);
    };
    EXPECT_EQ(height_of("They"), height_of("Nobody")) << words;
}

TEST_F(Replacing, ClausesGoOnWhereTheirNeighboursDo) {
    open(
        "BT /F1 12 Tf 50 250 Td (1. The lease ends in May, or as soon) Tj 0 -14 Td (as both of "
        "them "
        "agree.) Tj 0 -20 Td (2. The deposit stays.) Tj ET");
    // The first clause shows where lines end, and the second has to be broken there too. The loop
    // below counts the lines that begin at 50, two for each clause.
    replace(find("stays")[0], "stays until all of the rooms are clean");
    const std::string words = places();
    std::size_t begins = 0;
    for (std::size_t at = words.find("@50,"); at != words.npos; at = words.find("@50,", at + 1))
        ++begins;
    EXPECT_EQ(begins, 4U) << words;
}

// They would touch the next column, or end beside the other amounts.
TEST_F(Replacing, AmountsWithoutRoomAreRefused) {
    open(
        "BT /F1 12 Tf 50 250 Td (Article) Tj ET BT /F1 12 Tf 145 250 Td (Unit) Tj ET "
        "BT /F1 12 Tf 185 250 Td (Price) Tj ET BT /F1 12 Tf 50 230 Td (Certified copy) Tj ET "
        "BT /F1 12 Tf 145 230 Td (page) Tj ET BT /F1 12 Tf 191.7 230 Td (4.00) Tj ET "
        "BT /F1 12 Tf 50 210 Td (Power) Tj ET BT /F1 12 Tf 145 210 Td (piece) Tj ET "
        "BT /F1 12 Tf 185 210 Td (60.00) Tj ET BT /F1 12 Tf 50 190 Td (Storage) Tj ET "
        "BT /F1 12 Tf 145 190 Td (year) Tj ET BT /F1 12 Tf 191.7 190 Td (3.50) Tj ET");
    // The amounts end at 215. The new one is 46.7 points wide and would begin at 168.3, but the
    // word in the column before it ends at 173.7.
    EXPECT_EQ(replace(find("60.00")[0], "1,160.00"),
              "error: There is no room beside this text for so many letters, so nothing was "
              "changed. Write fewer.");
}

// Its digits come closer, and it comes nearer to the lines of its cell.
TEST_F(Replacing, ALongerAmountStaysInItsNarrowCell) {
    open(
        "50 200 50 50 re 100 200 54 50 re 50 225 104 0 re S BT /F1 12 Tf 52 235 Td (Name) Tj "
        "50 0 Td (Amount) Tj -50 -25 Td (Ana) Tj 50 0 Td (1.234,50) Tj ET");
    // The cell reaches from 100 to 154. At its usual width the new amount has 53.4 points and
    // would end at 155.4. It still has to begin at 102, so its digits are set closer.
    replace(find("1.234,50")[0], "11.234,50");
    EXPECT_NE(places().find("11.234,50@102,"), std::string::npos) << places();
}

// Some programs step back there, and place the next text by it.
TEST_F(Replacing, NewWordsStandBehindTheLastLetter) {
    const auto after = [&](const std::string& shown) {
        open("BT /F1 12 Tf 50 250 Td " + shown + " TJ 0 -60 Td (Next) Tj ET");
        replace(find("house")[0], "house and garden");
        return places();
    };
    // The step behind the last letter goes back by 6.67 points. It is no part of the words, so the
    // result must be the same with it and without.
    EXPECT_EQ(after("[(In the house) 556]"), after("[(In the house)]"));
}

TEST_F(Replacing, ATitleBesideThePageNumberStaysInItsLine) {
    open(
        "BT /F1 10 Tf 50 250 Td (A text that is as wide as the page lets it be, and that goes on) "
        "Tj 0 -12 Td (in a second line.) Tj 0 -212 Td (7) Tj 200 0 Td (Survey of rice, 2011-12) Tj "
        "ET");
    const std::string before = places();
    replace(find("2011-12")[0], "of the years 2011-12");
    const std::string words = places();
    // The part before the title has to stay as it was, the page number included. The last five
    // characters are the comma, the lower edge of the last word and a blank, so the longer title
    // was not wrapped.
    EXPECT_EQ(words.substr(0, words.find("Survey")), before.substr(0, before.find("Survey")));
    EXPECT_EQ(words.substr(words.size() - 5), before.substr(before.size() - 5));
}

TEST_F(Replacing, AmountsKeepTheirDecimalSignBelowTheOthers) {
    open(
        "BT /F1 12 Tf 50 250 Td (Paper) Tj 193.33 0 Td (54.5) Tj -193.33 -14 Td (Toner) Tj "
        "200 0 Td (8.125) Tj -200 -14 Td (Folders) Tj 193.33 0 Td (28.5) Tj "
        "-193.33 -14 Td (Staples) Tj 200 0 Td (7.25) Tj ET");
    // The decimal signs stand at 256.7, which is two digits of 6.67 behind 243.33 or one behind
    // 250. The new amount has three digits before its sign and so begins at 236.7, however many
    // stand behind it.
    replace(find("28.5")[0], "128.505");
    EXPECT_NE(places().find("128.505@237,"), std::string::npos) << places();
}

TEST_F(Replacing, NumbersRunToTheRightAmongHebrewWords) {
    std::string widths;
    for (int code = ' '; code <= 'd'; ++code)
        widths += " 600";
    const std::string whole = "(500) Tj";
    // So browsers draw what is read from right to left.
    const std::string by_letters = "(5) Tj 6 0 Td (0) Tj 6 0 Td (0) Tj";
    for (const auto& [drawn, number] : {std::pair(whole, "1500"),
                                        {whole, "1,500"},
                                        {whole, "14.3.2026"},
                                        {whole, "509"},
                                        {by_letters, "1500"},
                                        {by_letters, "2025"},
                                        {by_letters, "14.3.2026"},
                                        {by_letters, "50"}}) {
        // The number ends at 250, where the words begin. They are read from the right, so the
        // number comes after them. Its right edge has to stay, whether its digits were drawn as
        // one text or one by one.
        open("BT /F3 10 Tf 250 250 Td ( dcba dcba) Tj -18 0 Td " + drawn + " ET", "",
             "<</Type/Font/Subtype/Type1/BaseFont/Helvetica/FirstChar 32/LastChar 100/Widths[" +
                 widths +
                 "]/Encoding<</BaseEncoding/WinAnsiEncoding"
                 "/Differences[97/uni05D0/uni05D1/uni05D2/uni05D3]>>>>");
        const std::string answer = replace(find("500")[0], number);
        // The left edge that follows from an end at 250: 1500 has four signs of 6 points and
        // begins at 226.
        const std::string place = "@" + std::to_string(250 - 6 * std::strlen(number)) + ",";
        EXPECT_NE(places().find(number + place), std::string::npos) << answer << places();
    }
}

TEST_F(Replacing, NothingIsCutOffByTheClipAroundIt) {
    // The clip is 33 points wide and the new amount 36.7, so it cannot be seen whole at any place
    // in it. The first comparison has the amount alone in its clip, and the page has to look as if
    // there were none.
    const auto drawn = [&](const std::string& clip, const std::string& behind) {
        open(clip + "BT /F1 12 Tf 50.1 250.1 Td (37.96) Tj ET " + behind);
        replace(find("37.96")[0], "137.96");
        return output_of("pdftoppm", {"-r", "72", saved()});
    };
    const std::string other = "BT /F1 12 Tf 50 230 Td (12) Tj ET";
    const std::string open_amount = drawn("q ", "Q " + other);
    EXPECT_TRUE(drawn("q 49 240 33 20 re W n ", "Q " + other) == open_amount);
    // This one is around other texts as well.
    EXPECT_FALSE(drawn("q 49 220 33 40 re W n ", other + " Q") == open_amount);
    // The old amount is still there, so this edit was refused and not drawn cut off.
    EXPECT_EQ(places(), "37.96@50,52 12@50,72 ");
}

// Spreadsheets cut each cell to the letters that it had, and some begin a little behind the first.
TEST_F(TextEdits, TypedWordsAreSeen) {
    const std::string others =
        "BT /F1 12 Tf 110 250.1 Td (Total) Tj -60 -20 Td (12) Tj 60 0 Td (9) Tj ET";
    const auto drawn = [&](const std::string& clip) {
        // The first clip used here ends at 74.7 on the right and at 250 below, so the new line
        // lies outside it. The picture has to be that of the same edit without a clip.
        open("q " + clip + "BT /F1 12 Tf 50.1 250.1 Td (Sum) Tj ET Q " + others);
        EXPECT_FALSE(apply({{{"text", "Sum\nnot paid yet"}}}).starts_with("error")) << clip;
        return output_of("pdftoppm", {"-r", "72", saved()});
    };
    EXPECT_TRUE(drawn("50.7 250 24 9 re W n ") == drawn(""));
    // Letters that were set closer leave an empty text, which begins beside this one.
    open("q 50.01 240 200 20 re W n BT /F1 12 Tf 50 250 Td [(T) 69 (ell all. Ann rings.)] TJ ET Q");
    EXPECT_FALSE(apply({{{"text", "Ann rings."}}}).starts_with("error"));
    // This one is around the whole page, and ends a hair before the first text does.
    open("q 49 20 127.4 250 re W n BT /F1 12 Tf 150 250 Td (Total) Tj -100 -20 Td (12) Tj ET Q");
    EXPECT_FALSE(apply({{{"text", "Total\nof all"}}}).starts_with("error"));
    // This one is around other texts as well, and has to leave the new line to be seen.
    const auto second_line = [&](const std::string& clip) {
        open("q " + clip + "BT /F1 12 Tf 50 250 Td (Sum) Tj 60 0 Td (Total) Tj ET Q");
        EXPECT_FALSE(apply({{{"text", "Sum\nof all"}}}).starts_with("error")) << clip;
        return output_of("pdftoppm", {"-r", "72", saved()});
    };
    EXPECT_TRUE(second_line("49 246 200 15 re W n ") == second_line(""));
}

TEST_F(Replacing, WhatStandsBehindAWordKeepsItsPlace) {
    const std::string line(40, '_');
    open("BT /F1 10 Tf 20 250 Td (Name: " + line + ") Tj 0 -20 Td (Town: " + line + ") Tj ET");
    // The line ends at 274.6: 20 for the margin, 32.2 for the label and 222.4 for the 40
    // underscores. This end has to stay for a longer label and for a shorter one. undo brings the
    // old label back for the next round.
    for (const char* name : {"Family name", "N"}) {
        replace(find("Name")[0], name);
        const std::string words = output_of("pdftotext", {"-bbox", saved(), "-"});
        EXPECT_NE(words.substr(0, words.find("Town")).find("xMax=\"274.6"), words.npos) << words;
        program.text("undo", {{"documentId", id}});
    }
    // The day gets shorter and its month comes closer, to 20 + 5.56 + 2.78 = 28.3. The cells
    // behind stay at 60 and 106.
    open("BT /F1 10 Tf 20 250 Td (14 May) Tj 40 0 Td (12 June) Tj 46 0 Td (27.8) Tj ET");
    replace(find("14")[0], "4");
    replace(find("12")[0], "9");
    EXPECT_EQ(places(), "4@20,52 May@28,52 9@60,52 June@68,52 27.8@106,52 ");
}

// Some spreadsheets draw every sign through a clip of its own.
TEST_F(Replacing, AnAmountGrowsAwayFromASignWithoutRoom) {
    const std::string sign = " 4.4 16 re W n BT /F1 12 Tf 176.7 ";
    open("BT /F1 12 Tf 150 250 Td (2.85) Tj ET q 176.5 245" + sign +
         "250 Td (-) Tj ET Q BT /F1 12 Tf 143.3 230 Td (13.07) Tj ET q 176.5 225" + sign +
         "230 Td (-) Tj ET Q");
    // The sign begins right where the amount ends, in a clip 4.4 points wide. So the amount has to
    // grow to the left, from 150 to 143.3, which is where the one below begins.
    replace(find("2.85")[0], "12.85");
    EXPECT_EQ(places(), "12.85@143,52 -@177,52 13.07@143,72 -@177,72 ");
}

// Some programs draw the row of a table as one text with wide gaps.
TEST_F(Replacing, CellsOfOneTextStayWhereTheyAre) {
    // Steps of 24 and 108 points part three cells inside one text. The longer first cell has to
    // take its 6.67 points from the step behind it, so the other two stay.
    open("BT /F1 12 Tf 50 250 Td [(12) -2000 (Harbour) -9000 (5436173)] TJ ET");
    std::string expected = places();
    expected.replace(0, 2, "112");
    replace(find("12")[0], "112");
    EXPECT_EQ(places(), expected);
    // Numbers stand below each other by their right edges.
    replace(find("5436173")[0], "15436173");
    EXPECT_EQ(places(), "112@50,52 Harbour@87,52 15436173@232,52 ");
    // Others draw the end of one cell and the beginning of the next with the way between them.
    open("BT /F1 12 Tf 50 250 Td (Hose) Tj 100 0 Td 30 Tc (41) Tj 0 Tc 43.34 0 Td (2.50) Tj ET");
    EXPECT_EQ(places(), "Hose@50,52 4@150,52 12.50@187,52 ");
    // The spacing of 30 points puts the 1 at 186.7, right before the next text at 193.3, so the
    // two are read as one amount. It must not move when the cell before it gets a second digit.
    replace(find("4")[0], "53");
    EXPECT_EQ(places(), "Hose@50,52 53@150,52 12.50@187,52 ");
}

// As in forms and tables of contents.
TEST_F(Replacing, DotsGiveWayToWordsAndTheNumberBehindThemStays) {
    open("BT /F1 12 Tf 50 250 Td (Wages and tips . . . . . . . . . . . . . . . 7) Tj ET");
    const std::string before = places();
    const std::string number = before.substr(before.rfind("7@"));
    // The longer label takes the place of some dots, and the short one after it leaves room for
    // more. The last entry, which is the number with its place, has to be the same after both.
    replace(find("tips")[0], "all the tips");
    EXPECT_TRUE(places().ends_with(number)) << places();
    replace(find("all the tips")[0], "x");
    EXPECT_TRUE(places().ends_with(number)) << places();
}

TEST_F(Replacing, OfSeveralLeadersTheOneBehindTheWordsGivesWay) {
    open(
        "BT /F1 12 Tf 50 250 Td (Approved by: ............................ Date: ............) Tj "
        "ET");
    const std::string before = places();
    // Two leaders stand in one text. The one behind the changed words has to make up for the
    // difference, in this edit and in the longer one below, so the second label stays where it
    // was.
    replace(find("Approved")[0], "Seen");
    const std::string after = places();
    EXPECT_EQ(after.substr(after.find("Date")), before.substr(before.find("Date")));
    EXPECT_NE(replace(find("by")[0], "and paid by"), "");
    EXPECT_EQ(places().substr(places().find("Date")), before.substr(before.find("Date")));
}

TEST_F(Replacing, ALongEntryOfContentsHasTwoLines) {
    open(
        "BT /F1 12 Tf 50 250 Td (Limits . . . . . . . . . . . . . . . . . . . . . . . . . 4) Tj "
        "0 -16 Td (Aims . . . . . . . . . . . . . . . . . . . . . . . . . . 9) Tj ET");
    const auto number = [&] {
        const std::string words = places();
        // Five characters are the number, the @ and the three digits of its left edge. The height
        // is not compared, so the number may go down with the second line.
        return words.substr(words.find("4@"), 5);
    };
    const std::string before = number();
    replace(find("Limits")[0], "Limits of what we know, and of what we want");
    EXPECT_EQ(number(), before);
    EXPECT_NE(places().find("want@50,67 .@85,67"), std::string::npos) << places();
}

TEST_F(Replacing, DrawnDotsGiveWayToo) {
    open(
        "BT /F1 12 Tf 50 250 Td (Soup) Tj 250 0 Td (7.50) Tj ET "
        "100 249 1 1 re 150 249 1 1 re 200 249 1 1 re 250 249 1 1 re f");
    // The new words are 94 points wide and end at 144. So the dot at 100 goes, and the three from
    // 150 on stay together in their path.
    replace(find("Soup")[0], "Soup of tomatoes");
    const std::string drawn = output_of("qpdf", {"--qdf", saved(), "-"});
    EXPECT_EQ(drawn.find("100 249"), std::string::npos) << drawn;
    EXPECT_NE(drawn.find("150 249 1 1 re 200 249 1 1 re 250 249"), std::string::npos) << drawn;
}

TEST_F(Replacing, ATitleGoesOnBelowInTheMiddle) {
    open(
        "BT /F2 18 Tf 153.48 270 Td (The village) Tj /F1 10 Tf -103.48 -40 Td "
        "(A text that is as wide as the page lets it be, and that goes on) Tj 0 -12 Td "
        "(in a second line.) Tj ET");
    // The second line stands 21.6 points below the first, 1.2 times 18. Both are set around the
    // middle of the page at 200, so the short one begins at 157.
    replace(find("village")[0], "village and all that is new in its streets");
    EXPECT_EQ(places().substr(0, places().find("A@")),
              "The@63,34 village@100,34 and@161,34 all@198,34 that@223,34 is@261,34 new@281,34 "
              "in@321,34 its@157,55 streets@183,55 ");
}

// Widths are rounded when the page is read, and the second cell of a text stands elsewhere then.
TEST_F(Replacing, ALongRowGoesDownAsAWhole) {
    std::string widths;
    for (int code = 32; code < 127; ++code)
        widths += "500.45 ";
    open(
        "BT /F1 10 Tf 50 250 Td (A text that is as wide as the page lets it be, and that goes on) "
        "Tj 0 -12 Td (in a second line.) Tj /F3 10 Tf 0 -60 Td "
        "[(Place: ........................................) -2000 (Name: ..........)] TJ ET",
        "",
        "<</Type/Font/Subtype/Type1/BaseFont/Helvetica/FirstChar 32/LastChar 126/Widths[" + widths +
            "]>>");
    // The paragraph gets a third line of 12 points, and the row below goes from 124 to 136. The
    // row is a single text with two parts, which have to go down together.
    replace(find("second")[0], "second line, and in a third one that has all that is left of the");
    EXPECT_NE(places().find("Place:@50,136 "), std::string::npos) << places();
}

TEST_F(Replacing, TypedDotsGoWithTheirWord) {
    open("BT /F1 12 Tf 50 250 Td (To be continued with Anna...) Tj ET");
    replace(find("Anna")[0], "Anna and Peter");
    EXPECT_EQ(output_of("pdftotext", {"-layout", saved(), "-"}),
              "To be continued with Anna and Peter...\n\f");
}

TEST_F(Replacing, ALabelBesideOthersGoesOnBelow) {
    open(
        "50 200 .5 80 re f 148 200 .5 80 re f "
        "BT /F1 12 Tf 52 250 Td (Filing status) Tj 108 0 Td (Single) Tj 60 0 Td (Married) Tj "
        "-168 -14 Td (Check one) Tj ET");
    // The label has the cell from 50 to 148, and the words at 160 and 220 belong to others. So it
    // is broken inside its cell, 14 points lower as the lines there are, and the second label goes
    // from 66 to 80.
    replace(find("status")[0], "status of this year");
    EXPECT_EQ(places(),
              "Filing@52,52 status@84,52 of@119,52 this@52,66 year@74,66 Check@52,80 one@89,80 "
              "Single@160,52 Married@220,52 ");
}

// Unlike the head of a column that stands by its right edge.
TEST_F(Replacing, AHeadOfAmountsStaysInItsLine) {
    open(
        "BT /F1 12 Tf 50 250 Td (Goods) Tj 176.68 0 Td (Hours) Tj 81.33 0 Td (Rate) Tj "
        "-258 -14 Td (Paper) Tj 196.65 0 Td (24) Tj 74.67 0 Td (8.00) Tj "
        "-271.33 -14 Td (Ink) Tj 203.33 0 Td (6) Tj 68 0 Td (9.50) Tj ET");
    const std::string before = places();
    // The word stands above amounts and ends where they do. Further lines would push into the rows
    // of amounts, so the edit is refused and the places stay the same.
    EXPECT_NE(
        replace(find("Rate")[0], "Rate for members of the club and their families and friends")
            .find("There is no room beside"),
        std::string::npos);
    EXPECT_EQ(places(), before);
}

// What is typed there stands like the other cells of its column, and the row grows with it.
TEST_F(TextEdits, EmptyCellsCanBeFilled) {
    const std::string table =
        "50 200 100 30 re S 150 200 60 30 re S 50 170 100 30 re S 150 170 60 30 re S "
        "BT /F1 12 Tf 55 210 Td (Lamp) Tj 0 -30 Td (Chair) Tj ET "
        // Some programs draw each cell through a clip of its own.
        "q 150 200 60 30 re W n 1 0 0 rg BT /F2 12 Tf 178.31 210 Td (4.50) Tj ET";
    const struct {
        const char* typed;
        const char* places;
    } cases[] = {
        {"12.00", "Lamp@55,92 4.50@178,92 Chair@55,122 12.00@172,122 "},
        {"Ask for the price",
         "Lamp@55,92 4.50@178,92 Chair@55,122 Ask@160,122 for@186,122 the@184,137 price@173,151 "},
    };
    for (const auto& test : cases) {
        open(table);
        // An entry names the block whose look is to be taken over and the cell itself, and both go
        // back with the edit. objectIds is empty, as there is nothing to replace.
        const json cells = program.json("empty_cells", {{"documentId", id}, {"page", 0}});
        ASSERT_EQ(cells.size(), 1u);
        const json edit = {{"blockId", cells[0]["like"]},
                           {"objectIds", json::array()},
                           {"newRuns", {{{"text", test.typed}}}},
                           {"cell", cells[0]["cell"]}};
        program.text("apply_text_edit", {{"documentId", id}, {"page", 0}, {"edit", edit}});
        // The amount above ends at 201.7. In bold 12.00 is 30 points wide and begins at 171.6 to
        // end there too. The longer words are broken into three lines of 14.4 points, which have
        // the same right edge.
        EXPECT_EQ(places(), test.places);
        for (const json& block : blocks()) {
            if (block["runs"][0]["text"] == test.typed) {
                EXPECT_EQ(block["runs"][0]["color"]["r"], 255);
                EXPECT_TRUE(block["runs"][0]["fontFlags"]["bold"]);
            }
        }
    }
}

// Beside a cell that reaches over two rows. The page looks as if it had been drawn like this, and
// as before when the cell is emptied again.
TEST_F(TextEdits, RowsGrowWithWhatIsTypedIntoAnEmptyCell) {
    // Draws the table by hand, with what is below the first remark line lower by more, so that an
    // edited page can be compared with one that was never edited. With 0 and no remark it is the
    // page to start from.
    const auto table = [](int more, const std::string& remark) {
        const auto y = [more](int place) { return " " + std::to_string(place - more) + " "; };
        std::string content = "40 280 m 240 280 l 40 260 m 240 260 l 100" + y(240) + "m 240" +
                              y(240) + "l 40" + y(220) + "m 240" + y(220) + "l S ";
        for (const char* x : {"40", "100", "170", "240"})
            content += std::string(x) + " 280 m " + x + y(220) + "l S ";
        return content +
               "BT /F2 10 Tf 45 266 Td (Day) Tj 60 0 Td (Who) Tj 70 0 Td (Remark) Tj ET "
               "BT /F1 10 Tf 45 246 Td (Monday) Tj 60 0 Td (Anna) Tj ET BT /F1 10 Tf 105" +
               y(226) + "Td (Ben) Tj 70 0 Td (is late) Tj -130 -30 Td (Thank you.) Tj ET " +
               "BT /F1 10 Tf 175 246 Td 12 TL " + remark + " ET";
    };
    const auto picture = [](const std::string& file) {
        return output_of("pdftoppm", {"-r", "100", "-gray", file});
    };
    const auto edit = [&](const json& block, const char* text, const json& cell) {
        const json asked = {{"blockId", block["id"]},
                            {"objectIds", block["objectIds"]},
                            {"newRuns", {{{"text", text}}}},
                            {"cell", cell}};
        const json args = {{"documentId", id}, {"page", 0}, {"edit", asked}};
        const json moved = program.json("typed_lines", args)["moved"];
        program.text("apply_text_edit", args);
        return moved;
    };
    open(table(12, "(Ask her who) Tj T* (has the key.) Tj"));
    // Taken now, because the next call of open writes over a.pdf.
    const std::string expected = picture(folder / "a.pdf");
    open(table(0, ""));
    const json cells = program.json("empty_cells", {{"documentId", id}, {"page", 0}});
    ASSERT_EQ(cells.size(), 1u);
    const json moved = edit({{"id", cells[0]["like"]}, {"objectIds", json::array()}},
                            "Ask her who has the key.", cells[0]["cell"]);
    // The remark needs two lines and its row has room for one, so 12 points are missing. The cell
    // on the left reaches over both rows and has to grow as well, which the comparison of pictures
    // below covers.
    EXPECT_EQ(moved.at(0)["shift"], 12) << "while people type";
    EXPECT_TRUE(picture(saved()) == expected) << places();
    // Emptying the cell has to take back the 12 points. By now a.pdf is the table with the empty
    // cell.
    for (const json& block : blocks()) {
        if (block["runs"][0]["text"].get<std::string>().starts_with("Ask"))
            edit(block, "", nullptr);
    }
    EXPECT_TRUE(picture(saved()) == picture(folder / "a.pdf")) << places();
}

TEST_F(TextEdits, NothingIsTypedInTheLookOfATablesHead) {
    open(
        "0 0 .4 rg 40 260 200 20 re f 40 280 m 240 280 l 40 260 m 240 260 l 40 240 m 240 240 l 40 "
        "220 m 240 220 l 40 280 m 40 220 l 140 280 m 140 220 l 240 280 m 240 220 l S "
        "BT 1 g /F2 10 Tf 45 266 Td (Room) Tj 130 0 Td (State) Tj "
        "0 g /F1 10 Tf -130 -20 Td (Hall) Tj 0 -20 Td (Attic) Tj 100 0 Td (dry) Tj ET");
    const json cells = program.json("empty_cells", {{"documentId", id}, {"page", 0}});
    ASSERT_EQ(cells.size(), 1u);
    // The one model allowed is the plain text in the same column. The head above the empty cell is
    // white and would not be seen on the paper.
    for (const json& block : blocks())
        EXPECT_EQ(block["id"] == cells[0]["like"], block["runs"][0]["text"] == "dry");
}

TEST_F(Replacing, TheCellsOfAFormDoNotGrow) {
    const auto form =
        "120 170 60 -40 re S 120 130 60 -40 re S 180 170 60 -40 re S 180 130 60 -40 re S "
        "BT /F1 8 Tf 122 160 Td (Postal code) Tj 0 -40 Td (Country) Tj ET";
    // In the second round a field lies over the first cell, so the table is a form and its cells
    // keep their size. Without the field the same cell may grow. *fields is the first character,
    // which is 0 for an empty string.
    for (const char* fields : {"", "/Annots[5 0 R]"}) {
        open(form, fields);
        const std::string answer = replace(find("code")[0], "code of the town");
        EXPECT_EQ(answer.find("There is no room") != std::string::npos, *fields != 0) << answer;
    }
}

// What a longer or shorter text leaves where it is.
TEST_F(Replacing, ALongerTextMovesNoOther) {
    const struct {
        const char* what;
        const char* drawn;
        const char* old;
        const char* typed;
        const char* still;
    } cases[] = {
        {"values that are about as long, of rows without amounts",
         "50 250 Td (Date:) Tj 249 0 Td (Jan 1, 2022) Tj -249 -20 Td (Terms:) Tj 249 0 Td "
         "(Net 30 days) Tj -249 -20 Td (Due:) Tj 245 0 Td (Jan 31, 2022) Tj -245 -20 Td "
         "(Order:) Tj 241 0 Td (po_number_12) Tj",
         "Jan 1,", "Sep 21,", "Net"},
        {"a row that is one text, and the label below it",
         "50 250 Td [(Case) -2000 (CV17) -4000 (Date) -2000 (May 13, 2017)] TJ 0 -16 Td (Title) Tj",
         "May", "September", "Title"},
        {"a longer label in a row that is one text",
         "50 250 Td [(Public 4-year) -9000 (44.4) -2000 (31.2)] TJ", "4-year", "four-year schools",
         "44.4@"},
        {"columns parted by many blanks", "50 250 Td [(Air Ltd              )-129(7100 Drive)] TJ",
         "Air", "Airways", "7100"},
        {"a contents page, with a longer heading",
         "50 250 Td (1.2) Tj 30 0 Td (Limits . . . . . . . . . . . . . . . . .) Tj 160 0 Td (27) "
         "Tj",
         "Limits", "Limits and scope", "27@"},
        {"and with a shorter one",
         "50 250 Td (Foreword . . . . . . . . . . . . . . .) Tj 200 0 Td (27) Tj", "Foreword",
         "Note", "27@"},
        {"dots that touch each other and the heading",
         "50 250 Td (Preface) Tj (............................................) Tj 200 0 Td (27) "
         "Tj",
         "Preface", "Preface by the chairman", "27@"},
    };
    for (const auto& test : cases) {
        open(std::string("BT /F1 12 Tf ") + test.drawn + " ET");
        const std::string before = places();
        const std::string answer = replace(find(test.old)[0], test.typed);
        const std::string after = places();
        // Gives one word with its place. If the word is missing, begin is npos, and std::min turns
        // that into the end of the text, so the result is empty instead of substr throwing.
        const auto word = [&](const std::string& page) {
            const std::size_t begin = page.find(test.still);
            return page.substr(std::min(begin, page.size()), page.find(' ', begin) - begin);
        };
        EXPECT_FALSE(word(before).empty()) << test.what;
        EXPECT_EQ(word(after), word(before)) << test.what << answer;
        // A refused replacement would leave the word in its place too, so the page has to have
        // changed.
        EXPECT_NE(after, before) << test.what << answer;
    }
}

// Deeds are filled up with dashes, so that nothing can be put in.
TEST_F(Replacing, LinesThatDashesFillStayFull) {
    open(
        "BT /F3 10 Tf 50 250 Td (Today there came before me, a notary ---) Tj 0 -12 Td "
        "(of this town, Peter Smith, living in the) Tj 0 -12 Td "
        "(Long Lane ------------------------------) Tj 0 -12 Td "
        "(at number 4, who said what follows: ----) Tj ET",
        "", "<</Type/Font/Subtype/Type1/BaseFont/Courier>>");
    // Letters are 6 points wide and each line has 40 of them. The longer name pushes words into
    // the third line. One dash fills the second line then and 23 the third, so that all have 40
    // again.
    replace(find("Peter Smith")[0], "Peter Paul Smith");
    EXPECT_EQ(output_of("pdftotext", {"-layout", saved(), "-"}),
              "Today there came before me, a notary ---\n"
              "of this town, Peter Paul Smith, living -\n"
              "in the Long Lane -----------------------\n"
              "at number 4, who said what follows: ----\n\f");
}

// Where others of its column have several lines.
TEST_F(Replacing, ACellWithoutDrawnLinesGoesOnBelow) {
    open(
        "BT /F1 12 Tf 50 250 Td (2019) Tj 60 0 Td (Head of accounts at a) Tj 0 -14 Td "
        "(bank in the town) Tj 140 14 Td (120.00) Tj -200 -28 Td (2014) Tj 60 0 Td (Accountant) Tj "
        "140 0 Td (90.00) Tj -200 -14 Td (2012) Tj 60 0 Td (Trainee) Tj 140 0 Td (40.00) Tj ET");
    replace(find("Accountant")[0], "Accountant of the port of the city");
    const std::string after = places();
    EXPECT_TRUE(
        after.ends_with("90.00@250,80 the@110,94 city@130,94 Trainee@110,108 40.00@250,108 "))
        << after;
}

// Rows stand further apart than lines.
TEST_F(Replacing, AValueGoesOnInALineOfItsRow) {
    open(
        "BT /F2 10 Tf 40 260 Td (Access) Tj 0 -22 Td (Season) Tj 0 -22 Td (Dogs) Tj 0 -22 Td "
        "(Maps) Tj /F1 10 Tf 50 66 Td (road 12, then the car park at the bridge) Tj 0 -22 Td "
        "(May to October) Tj 0 -22 Td (on a lead, except in the nature reserve at the top of the "
        "old valley) Tj 0 -22 Td (at the baker) Tj ET");
    // Rows are 22 points apart, but the second line of a value stands 12 below its first, at 76
    // and not at 86.
    replace(find("October")[0], "October, as long as there is no snow on the road, and at Easter");
    const std::string after = places();
    EXPECT_NE(after.find("May@90,64 "), std::string::npos) << after;
    EXPECT_NE(after.find("@90,76 "), std::string::npos) << after;
}

// What is painted later would cover its end.
TEST_F(Replacing, ACellEndsWhereTheGroundOfTheNextOneBegins) {
    // Draws a ground and then its words. The ground of the next cell therefore comes later in the
    // content and would cover words that reach into it.
    const auto cell = [](int left, int width, int bottom, const char* text) {
        const std::string y = std::to_string(bottom);
        return "q .9 g " + std::to_string(left) + " " + y + " " + std::to_string(width) +
               " 20 re f Q BT /F1 12 Tf " + std::to_string(left + 5) + " " + y + " Td 0 6 Td (" +
               text + ") Tj ET ";
    };
    open(cell(45, 120, 240, "Station") + cell(165, 80, 240, "6:10") + cell(245, 80, 240, "7:25") +
         "BT /F1 12 Tf 50 226 Td (Market) Tj 120 0 Td (6:14) Tj 80 0 Td (7:30) Tj ET " +
         cell(45, 120, 200, "Hospital") + cell(165, 80, 200, "6:20") + cell(245, 80, 200, "7:36"));
    // The first cell ends at 165, where the next ground begins. The last word would go beyond that
    // and has to stand in a new line at 50.
    replace(find("Station")[0], "Station in the old town");
    EXPECT_NE(places().find("town@50,"), std::string::npos) << places();
}

// The row is as high as its highest cell.
TEST_F(Replacing, ACellThatWrapsLeavesTheOthersOfItsRow) {
    const std::string rules =
        "40 210 m 40 280 l S 140 210 m 140 280 l S 260 210 m 260 280 l S 340 210 m 340 280 l S "
        "40 280 m 340 280 l S 40 245 m 340 245 l S 40 210 m 340 210 l S ";
    const std::string shading = "q .8 g 40 245 300 35 re f Q ";
    const auto table =
        "BT /F1 12 Tf 45 267 Td (Extra address) Tj 100 0 Td (178.63.90.222) Tj 0 -14 Td (in May) "
        "Tj "
        "160 14 Td (0.84) Tj -260 -35 Td (Backup) Tj 100 0 Td (500 GB) Tj 0 -14 Td (in May) Tj "
        "160 14 Td (6.10) Tj ET";
    for (const std::string& drawn : {rules, shading, std::string()}) {
        open(drawn + table);
        std::string expected = places();
        const std::string words = "Extra@45,35 address@76,35 ";
        ASSERT_NE(expected.find(words), std::string::npos) << expected;
        expected.erase(expected.find(words), words.size());
        // The cell beside it has two lines already, so a second one fits into the row as it is.
        // The changed words are cut out of both lists, and the rest has to be the same string, so
        // no other text may have moved.
        replace(find("Extra")[0], "Additional IPv4");
        std::string after = places();
        for (const std::string word : {"Additional@45,35 ", "IPv4@101,35 ", "address@45,50 "}) {
            ASSERT_NE(after.find(word), std::string::npos) << drawn << after;
            after.erase(after.find(word), word.size());
        }
        EXPECT_EQ(after, expected) << drawn;
    }
}

TEST_F(Replacing, ShadingOfATableGoesOnBehindShorterWords) {
    const std::string shading = ".9 g 40 248 104 16 re f 40 232 104 16 re f ";
    // The bars are 104 points wide and belong to the table, not to the words on them. Shorter
    // words must leave their operators unchanged.
    open(shading +
         "0 g BT /F1 12 Tf 44 252 Td (Terms of payment) Tj 0 -16 Td (Date) Tj "
         "110 0 Td (5 May) Tj 0 16 Td (at once) Tj ET");
    replace(find(" of payment")[0], "");
    const std::string content =
        output_of("qpdf", {"--qdf", "--object-streams=disable", saved(), "-"});
    EXPECT_NE(content.find(shading), std::string::npos) << content;
}

// Their writer drew no lines around them, and they are no paragraph all the same.
TEST_F(Replacing, AnAmountChangesNothingButItself) {
    const auto amounts =
        "BT /F1 12 Tf 50 250 Td (Survey) Tj 300 0 Td (350.00) Tj -300 -14 Td (Drawings) Tj "
        "300 0 Td (180.00) Tj -300 -14 Td (Duty) Tj 300 0 Td (120.00) Tj "
        "-300 -14 Td (Payable within a fortnight) Tj ET";
    const struct {
        const char* old;
        const char* amount;
        const char* place;
    } cases[] = {{"180.00", "910.00", "910.00@350,66"}, {"180.00", "1,180.00", "1,180.00@340,66"}};
    // The expected list is the old one with a single entry exchanged. An amount of the same width
    // stays at 350. With a digit and a comma more it begins 10 points further left, so that it
    // ends where the others do.
    for (const auto& test : cases) {
        open(amounts);
        std::string expected = places();
        const std::string old_place = std::string(test.old) + "@350,66";
        ASSERT_NE(expected.find(old_place), std::string::npos) << expected;
        expected.replace(expected.find(old_place), old_place.size(), test.place);
        replace(find(test.old)[0], test.amount);
        EXPECT_EQ(places(), expected);
    }
}

TEST_F(Replacing, ANameOverALineEndTakesNoLineBreakAlong) {
    open(
        "BT /F1 12 Tf 50 250 Td (The offer was made by Mr Peter) Tj 0 -14 Td "
        "(Smith and it was taken up by all) Tj 0 -14 Td (of the others who had been there) Tj "
        "0 -14 Td (that day.) Tj ET");
    // The match has the end of a line in its middle. The shorter name fits into the first line,
    // and the break inside the old one must not come along. The second line then takes words from
    // the third.
    replace(find("Peter Smith")[0], "Jo Li");
    EXPECT_EQ(output_of("pdftotext", {"-layout", saved(), "-"}).substr(0, 65),
              "The offer was made by Mr Jo Li\nand it was taken up by all of the\n");
}

TEST_F(Replacing, WordsInAPictureAreNotSaidToBeReplaced) {
    // Text of mode 3 is not painted. It lies over the picture so that its words can be searched,
    // and changing it would not change what people see.
    open(
        "q 400 0 0 300 0 0 cm BI /W 1 /H 1 /BPC 8 /CS /G ID \xF0 EI Q "
        "BT 3 Tr /F1 14 Tf 50 250 Td (Hello nice world) Tj ET");
    const std::string reason =
        "These words stand in a picture, such as a scanned page, which would go on showing them, "
        "so they were not replaced.";
    EXPECT_EQ(replace(find("nice")[0], "old"), "error: " + reason);
    EXPECT_EQ(replace_all("nice", "old"), "0");
    EXPECT_EQ(pages_of(saved()), "Hello nice world|");
}

TEST_F(Replacing, CentredCellsStayCentred) {
    // "Garage" is in the middle of its cell too, but "Flat" begins with it.
    const auto table =
        "40 260 100 20 re S 140 260 100 20 re S 40 240 100 20 re S 140 240 100 20 re S "
        "BT /F1 12 Tf 70 265 Td (Flat) Tj 113.33 0 Td (12) Tj "
        "-113.33 -20 Td (Garage) Tj 116.66 0 Td (6) Tj ET";
    const std::array<const char*, 3> cases[] = {{"12", "1234567", "1234567@167,"},
                                                {"6", "634567", "634567@170,"},
                                                {"Garage", "Garages", "Garages@70,"}};
    // The cells on the right have their middle at 190. 1234567 is 46.7 points wide and so begins
    // at 166.7, and 634567 with its 40 points at 170. The text on the left has the same beginning
    // as the one above it and keeps it.
    for (const auto& [old, typed, place] : cases) {
        open(table);
        replace(find(old)[0], typed);
        EXPECT_NE(places().find(place), std::string::npos) << places();
    }
}

TEST_F(Replacing, AnExponentStaysRaised) {
    open("BT /F1 14 Tf 50 250 Td (a lot of 10) Tj /F1 7 Tf 5 Ts (2) Tj ET");
    // The edit is at another place of the same line. The raised number has to stay a run of its
    // own with its size of 7.
    replace(find("lot")[0], "lad");
    const json runs = blocks()[0]["runs"];
    EXPECT_EQ(runs[0]["text"], "a lad of 10");
    EXPECT_EQ(runs[1]["size"], 7.0);
}

TEST_F(Replacing, EverythingElseKeepsItsLook) {
    open("BT /F1 14 Tf 50 250 Td 1 0 0 rg (red) Tj 0 0 1 rg ( blue) Tj ET");
    // A colour holds until the next one is set. The longer word has to stay red, and the text
    // behind it must still be drawn in blue.
    replace(find("red")[0], "was red");
    const json runs = blocks()[0]["runs"];
    EXPECT_EQ(runs[0]["text"], "was red");
    EXPECT_EQ(runs[0]["color"]["r"], 255);
    EXPECT_EQ(runs[1]["color"]["b"], 255);
}

}  // namespace
}  // namespace orvan::commands
