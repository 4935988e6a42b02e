/*
 * Blacks out areas of small PDFs that are built by hand and looks at what the saved file still
 * holds. The fixture builds two pages, turns an area in points into the parts of a page that the
 * command expects, and returns either done or the error. After that, unpacked or save has to run
 * before anything reads the file at out, be it pages_of for its text or pdftoppm and pdfimages for
 * its pictures. The tests ask for two things: what lies under the mark is gone from wherever it
 * can be read or drawn, and what stands beside it stays in its place.
 */
#include <gtest/gtest.h>

#include <algorithm>
#include <cctype>
#include <set>

#include "base/deflate.h"
#include "base/file.h"
#include "base/fonts/dejavu.h"
#include "base/fonts/truetype.h"
#include "base/image.h"
#include "base/images/group4.h"
#include "pdf/handlers/opening.h"
#include "pdfobj/fonts/font_face.h"
#include "redact/apply.h"
#include "support/open_file.h"
#include "support/pdf_builder.h"
#include "support/pdf_reading.h"

namespace orvan::commands {
namespace {

using nlohmann::json;

// It has no embedded program and states no widths, but each letter of Courier is 600 units wide.
// At size 10 that makes 6 points, and many marks below are worked out from it: a word of six
// letters that begins at 60 ends at 96.
const std::string font = "<</Type/Font/Subtype/Type1/BaseFont/Courier/Encoding/WinAnsiEncoding>>";

// An image of 4 x 2 pixels over the whole page, which are white but for the second of each row.
std::string white_image(const std::string& entries) {
    return stream_object("\xFF\xA0\xFF\xFF\xFF\xA0\xFF\xFF",
                         "/Type/XObject/Subtype/Image/Width 4/Height 2/BitsPerComponent 8"
                         "/ColorSpace/DeviceGray" +
                             entries);
}

class ApplyRedactions : public OpenFile {
  protected:
    // Two pages of 600 x 800 points that share their resources; objects from 7 on are the test's.
    void open(const std::string& content, const std::vector<std::string>& more = {},
              const std::string& page_entries = "", const std::string& catalog_entries = "") {
        // Objects are numbered by their place in the list, so the entries in more become 7, 8 and
        // so on. The second page has no contents and adds only a bar to the end of the expected
        // text. Resources given in page_entries take the place of those that the page inherits, so
        // they must name /F1 again if the content uses it.
        std::vector<std::string> objects = {
            "<</Type/Catalog/Pages 2 0 R" + catalog_entries + ">>",
            "<</Type/Pages/Kids[3 0 R 4 0 R]/Count 2/MediaBox[0 0 600 800]/Resources 6 0 R>>",
            "<</Type/Page/Parent 2 0 R/Contents 5 0 R" + page_entries + ">>",
            "<</Type/Page/Parent 2 0 R>>",
            stream_object(content),
            "<</Font<</F1 " + font + ">>/XObject<</X 7 0 R>>>>"};
        objects.insert(objects.end(), more.begin(), more.end());
        OpenFile::open(build_pdf(objects));
    }
    // An area in points from the page's lower left corner.
    std::string apply(double left, double bottom, double right, double top) {
        // The command counts from the upper left corner in parts of the page. The area 97, 702,
        // 149, 704 becomes x = 97 / 600, y = 1 - 704 / 800 = 0.12, width = 52 / 600 and height = 2
        // / 800.
        const json rect = {{"x", left / 600},
                           {"y", 1 - top / 800},
                           {"width", (right - left) / 600},
                           {"height", (top - bottom) / 800}};
        const std::string answer =
            text("apply_redactions", {{"redactions", {{{"page", 0}, {"rect", rect}}}}});
        // An error comes back whole, so tests can compare its text; any other answer, whatever it
        // reports, counts as done.
        return answer.starts_with("error: ") ? answer : "done";
    }
};

// Ten forms, each drawing the next ten times: the engine has to stay free for other documents.
TEST(RedactionOfPages, WithoutEndIsRefused) {
    std::vector<std::string> objects = {
        "<</Type/Catalog/Pages 2 0 R>>", "<</Type/Pages/Kids[3 0 R]/Count 1/MediaBox[0 0 99 99]>>",
        "<</Type/Page/Parent 2 0 R/Contents 4 0 R/Resources<</XObject<</F 5 0 R>>>>>>",
        stream_object("/F Do")};
    // Object 5 is the first form and 15 the last, which is empty. Each of the forms 5 to 14 calls
    // for the next one ten times, so drawing it all would mean 10 to the power of 10 calls.
    for (int next = 6; next < 16; ++next) {
        objects.push_back(
            stream_object("/F Do /F Do /F Do /F Do /F Do /F Do /F Do /F Do /F Do /F Do",
                          "/Type/XObject/Subtype/Form/BBox[0 0 99 99]/Resources<</XObject<</F " +
                              std::to_string(next) + " 0 R>>>>"));
    }
    objects.push_back(stream_object("", "/Type/XObject/Subtype/Form/BBox[0 0 99 99]"));
    // The engine is given one second. The refusal has to come as an AppError, and the document
    // must have no unsaved work after it.
    pdf::Engine engine(std::chrono::seconds(1));
    pdf::engine_load_document(engine, "a", share(build_pdf(objects)), {});
    const auto apply = [](pdf::EngineDocument& document) {
        redact::apply_redactions(document, {{0, {0.1F, 0.1F, 0.5F, 0.5F}}});
    };
    EXPECT_THROW(engine.change_apart(pdf::RequestKind::ChangeContents, "a", apply), AppError);
    EXPECT_FALSE(engine.request(pdf::RequestKind::ReadDocument, "a",
                                [](auto& document) { return document.has_unsaved_work(); }));
}

TEST_F(ApplyRedactions, LettersGoAndTheirNeighboursStay) {
    // Courier: each letter is 6 points wide here. "topsecret" begins at 60 + 6 * 6.
    open("BT /F1 10 Tf 60 700 Td (Hello topsecret world) Tj (!) Tj 0 -20 Td (below) Tj ET");
    // The word reaches from 96 to 150 and up from the baseline at 700. The mark begins one point
    // inside and covers only a strip from 702 to 704, but a letter that is touched goes whole.
    ASSERT_EQ(apply(97, 702, 149, 704), "done");
    // The gap of nine letters is 9 * 600 = 5400 thousandths of the font size, written with a minus
    // because TJ subtracts its numbers.
    const std::string file = unpacked();
    EXPECT_EQ(pages_of(out), "Hellobelowworld!||");
    EXPECT_EQ(file.find("secret"), std::string::npos);
    // One movement in place of nine letters: what follows stands where it stood.
    EXPECT_NE(file.find("-5400"), std::string::npos) << file;
}

// Viewers bring this font along: the document tells nothing of its letters.
TEST_F(ApplyRedactions, WhatStandsCloseByStays) {
    const std::string helvetica =
        "/Resources<</Font<</F1<</Type/Font/Subtype/Type1/BaseFont/Helvetica"
        "/Encoding/WinAnsiEncoding>>>>>>";
    // In the first case the baselines lie at 700, 688 and 676. The mark from 685.4 to 697 misses
    // the tails of the line above and the tops of the line below by less than a point, and
    // sideways it covers just the name between the bracket and the comma.
    const struct {
        const char* content;
        Rect mark;
        const char* remains;
    } cases[] = {
        // Lines that nearly touch each other, and signs around the word.
        {"12 TL 60 700 Td (gypsy) Tj T* (\\(Taylor, jr.\\)) Tj T* (Tall) Tj",
         {64, 685.4, 97.4, 697},
         "gypsy(, jr.)Tall||"},
        // Italics lean over their neighbours.
        {"1 0 0.4 1 60 700 Tm (all) Tj (fit) Tj (all) Tj", {74, 697, 82.5, 709}, "all all||"},
        // The box around a slanting line is much larger than the line.
        {"0.7 0.7 -0.7 0.7 60 600 Tm (slanting) Tj", {60, 628, 75, 640}, "slanting||"}};
    for (const auto& [content, mark, remains] : cases) {
        open("BT /F1 12 Tf " + std::string(content) + " ET", {}, helvetica);
        ASSERT_EQ(apply(mark.left, mark.bottom, mark.right, mark.top), "done") << content;
        unpacked();
        EXPECT_EQ(pages_of(out), remains);
    }
}

// Viewers bring such a font along, and know its letters by no other codes.
TEST_F(ApplyRedactions, FontsThatAreNotEmbeddedKeepTheirCodes) {
    const std::string beginning = "/Type/Font/Subtype/TrueType/BaseFont/Arial";
    const std::string cases[][2] = {
        {"/Encoding/WinAnsiEncoding", "<31a0ad323334b5>"},   // a blank that holds words together
        {"/Encoding/MacRomanEncoding", "<4465de636974ca>"},  // "fi"
        {"/Encoding<</BaseEncoding/WinAnsiEncoding/Differences[1/ccaron]>>", "<41a0>"}};
    for (const auto& [encoding, text] : cases) {
        open("BT /F2 10 Tf 60 700 Td " + text + " Tj 0 -20 Td (secret) Tj ET", {},
             "/Resources<</Font<</F2<<" + beginning + encoding + ">>>>>>");
        // The mark lies on the second line alone. The first one must come back as the same
        // hexadecimal string: written in other codes, its special blank or its joined letters
        // would be lost for a viewer that supplies the font.
        ASSERT_EQ(apply(50, 675, 150, 692), "done") << encoding;
        const std::string file = unpacked();
        EXPECT_NE(file.find(text), std::string::npos) << encoding << file;
    }
}

// Every viewer puts what follows the word elsewhere, unless the font says how wide its letters are.
TEST_F(ApplyRedactions, FontsStateWidthsWhereLettersGo) {
    // The font dictionary gives no widths, so the file has to gain a /Widths array. The word goes
    // once as a part of a string and once as a string of its own.
    const std::string unknown =
        "/Resources<</Font<</F2<</Type/Font/Subtype/Type1/BaseFont/Monaco>>>>>>";
    for (const char* text : {"(secret word) Tj", "(secret) Tj ( word) Tj"}) {
        open("BT /F2 10 Tf 60 700 Td " + std::string(text) + " 0 -20 Td (below) Tj ET", {},
             unknown);
        ASSERT_EQ(apply(50, 695, 88, 709), "done") << text;
        EXPECT_NE(unpacked().find("/Widths"), std::string::npos);
        EXPECT_EQ(pages_of(out), "wordbelow||");
    }
}

// Without any text to show in it; readers complain.
TEST_F(ApplyRedactions, FontsThatPagesCallForStay) {
    // /F2 is chosen twice, the second time without showing anything. Once its word is gone nothing
    // needs the font any more, except for that second call.
    open("BT /F2 10 Tf 60 700 Td (secret) Tj ET BT /F2 10 Tf 60 600 Td /F1 10 Tf (kept) Tj ET",
         {"<</Type/Font/Subtype/Type1/BaseFont/Times-Roman/Secret 1>>"},
         "/Resources<</Font<</F1 " + font + "/F2 7 0 R>>>>");
    ASSERT_EQ(apply(50, 690, 150, 720), "done");
    const std::string file = unpacked();
    // Both or neither: a file that still selects /F2 must still list it, and one that has dropped
    // the call must have dropped the entry, too.
    EXPECT_EQ(file.find("/F2 10 Tf") == file.npos, file.find("/F2 7 0 R") == file.npos) << file;
    EXPECT_EQ(file.find("Secret"), file.npos);
}

// What a page calls for as a font can be a mere number: viewers then choose one.
TEST_F(ApplyRedactions, WhatIsNoFontStaysAsItIs) {
    // Object 7 is the number 19 and is listed as /F2. Taking the word in /F1 away must not turn it
    // into a font dictionary or lose it.
    open("BT /F2 10 Tf 60 700 Td (kept) Tj /F1 10 Tf 0 -50 Td (secret) Tj ET", {"19"},
         "/Resources<</Font<</F1 " + font + "/F2 7 0 R>>>>");
    ASSERT_EQ(apply(50, 640, 150, 670), "done");
    EXPECT_NE(unpacked().find("\n19\n"), std::string::npos);
}

TEST_F(ApplyRedactions, OfRepeatedPagesOnlyTheMarkedOneChanges) {
    // The three entries of /Kids are the same object. The expected text shows that the first page
    // received contents of its own, while the other two still show both words.
    OpenFile::open(
        build_pdf({"<</Type/Catalog/Pages 2 0 R>>",
                   "<</Type/Pages/Kids[3 0 R 3 0 R 3 0 R]/Count 3/MediaBox[0 0 600 800]>>",
                   "<</Type/Page/Parent 2 0 R/Contents 4 0 R/Resources<</Font<</F1 5 0 R>>>>>>",
                   stream_object("BT /F1 10 Tf 60 700 Td (word) Tj 0 -50 Td (kept) Tj ET"), font}));
    ASSERT_EQ(apply(50, 690, 150, 720), "done");
    unpacked();
    EXPECT_EQ(pages_of(out), "kept|wordkept|wordkept|");
}

// Codes of one and of two bytes, and letters below each other.
TEST_F(ApplyRedactions, NamedEncodingsAreReadAsTheyAreDrawn) {
    // Each letter is 10 points long here, as the font gives 1000 units to every one. In the
    // horizontal case the second letter lies from 70 to 80, in the vertical one from 690 down to
    // 680. The gap is -1000 in the first and 1000 in the second, because vertical writing advances
    // downwards, by negative amounts. The rest keeps its mixture of codes with one and two bytes.
    const struct {
        const char* encoding;
        Rect mark;
        const char* remains;
    } cases[] = {{"90ms-RKSJ-H", {71, 699, 79, 708}, "[<8abf>-1000 <414282a0>]"},
                 {"90ms-RKSJ-V", {56, 681, 64, 689}, "[<8abf>1000 <414282a0>]"}};
    for (const auto& [encoding, mark, remains] : cases) {
        open("BT /F2 10 Tf 60 700 Td <8ABF8E9A414282A0> Tj ET", {},
             "/Resources<</Font<</F2<</Type/Font/Subtype/Type0/BaseFont/A/Encoding/" +
                 std::string(encoding) +
                 "/DescendantFonts[<</Type/Font/Subtype/CIDFontType0/BaseFont/A/DW 1000"
                 "/CIDSystemInfo<</Registry(Adobe)/Ordering(Japan1)/Supplement 2>>>>]>>>>>>");
        ASSERT_EQ(apply(mark.left, mark.bottom, mark.right, mark.top), "done") << encoding;
        const std::string file = unpacked();
        EXPECT_NE(file.find(remains), std::string::npos) << file.substr(0, 2000);
    }
}

TEST_F(ApplyRedactions, TextBehindAMarkStaysInRareEncodings) {
    open("BT /F2 10 Tf 60 700 Td (secret) Tj 1 0 0 1 140 700 Tm (public) Tj ET",
         {white_image(""),
          stream_object("/WMode 0 def 2 begincodespacerange <00> <7F> <C280> <DFBF> "
                        "endcodespacerange 1 begincidrange <00> <7F> 0 endcidrange",
                        "/Type/CMap")},
         "/Resources<</Font<</F2<</Type/Font/Subtype/Type0/BaseFont/A/Encoding 8 0 R"
         "/DescendantFonts[<</Type/Font/Subtype/CIDFontType2/BaseFont/A/DW2[600 -1048]"
         "/CIDSystemInfo<</Registry(A)/Ordering(B)/Supplement 0>>>>]>>>>>>");
    // The letters count as 1000 units, the default, so the first word reaches from 60 to 120 and
    // the second starts at 140. Object 7 only fills its number; the encoding is object 8.
    ASSERT_EQ(apply(62, 702, 100, 705), "done");
    const std::string file = unpacked();
    EXPECT_EQ(file.find("secret"), std::string::npos);
    EXPECT_NE(file.find("public"), std::string::npos);
}

// The widths of letters tell which word fits.
TEST_F(ApplyRedactions, ColumnsBesideAMarkStay) {
    open(
        "BT /F2 10 Tf 100 700 Td <004100420043> Tj ET BT /F2 10 Tf 130 700 Td <004400450046> Tj ET",
        {},
        "/Resources<</Font<</F2<</Type/Font/Subtype/Type0/BaseFont/A/Encoding/Identity-V"
        "/DescendantFonts[<</Type/Font/Subtype/CIDFontType2/BaseFont/A/DW2[880 -1000]"
        "/CIDSystemInfo<</Registry(Adobe)/Ordering(Identity)/Supplement 0>>>>]>>>>>>");
    // Both columns run down from 700, one around x = 100 and one around 130. With letters 10
    // points wide they cover 95 to 105 and 125 to 135, so a mark from 120 on touches only the
    // second.
    ASSERT_EQ(apply(120, 660, 140, 690), "done");
    const std::string file = unpacked();
    EXPECT_NE(file.find("<004100420043>"), std::string::npos);
    EXPECT_EQ(file.find("<004400450046>"), std::string::npos);
}

TEST_F(ApplyRedactions, NoStepFromLetterToLetterStays) {
    // The steps 6.1, 6.2 and 6.3 play the part of the widths of letters. Each case puts them into
    // another operator, and none of these numbers, nor a position such as 66.1 or 72.2 that was
    // summed from them, may be found afterwards.
    const struct {
        const char* how;
        const char* secret;
    } cases[] = {
        {"moved", "(s) Tj 6.1 0 Td (e) Tj 6.2 0 Td (c) Tj 6.3 0 Td"},
        {"placed", "1 0 0 1 66.1 700 Tm (s) Tj 1 0 0 1 72.2 700 Tm (e) Tj"},
        {"spaced", "6.1 Tc (s) Tj 6.2 Tc (e) Tj 6.3 Tc (c) Tj 0 Tc"},
        {"with gaps", "[-61 (s) -62 (e)] TJ [-63 (c)] TJ"},
        {"apart", "ET q 1 0 0 1 6.1 0 cm BT 60 700 Td (s) Tj ET Q BT 66.2 700 Td (e) Tj ET BT"},
        {"told apart", "/Span<</A 6.1>>BDC (s) Tj EMC /Span<</A 6.2>>BDC (e) Tj EMC"},
        {"line by line", "6.1 TL T* (s) Tj 6.2 TL T* (e) Tj 14 TL"}};
    for (const auto& [how, secret] : cases) {
        open("BT /F1 10 Tf 20 700 Td (before) Tj 40 0 Td " + std::string(secret) +
             " 1 0 0 1 200 700 Tm (behind) Tj 0 -50 Td (below) Tj ET");
        ASSERT_EQ(apply(58, 680, 150, 710), "done") << how;
        const std::string file = unpacked();
        for (const char* step : {"6.1", "6.2", "6.3", "66.", "72.2", "-61", "-62", "-63"})
            EXPECT_EQ(file.find(step), std::string::npos) << how << ": " << step;
        EXPECT_EQ(pages_of(out), "beforebehindbelow||") << how;
        // The text after the secret was placed at 200 and has to be there still, although the
        // movements before it were taken out.
        const std::string places = output_of("pdftotext", {"-bbox", out, "-"});
        EXPECT_NE(places.find("xMin=\"200.0"), std::string::npos) << how << places;
    }
}

TEST_F(ApplyRedactions, PathsStayUnlessTheirInkIsMarked) {
    // A rounded frame, a slanted line and a disc around or beside the mark.
    const std::string paths =
        "50 40 m 540 40 l 550 40 550 50 550 50 c 550 750 l 550 760 540 760 540 760 c 50 760 l 40 "
        "760 "
        "40 750 40 750 c 40 50 l 40 40 50 40 50 40 c s\n"
        "60 100 m 520 740 l S\n0.9 g 300 700 m 580 700 580 780 300 780 c f";
    // The mark lies inside the frame and inside the box around the slanted line, but not on their
    // ink: at a height of 600 the line is at 60 + 500 / 640 * 460 = 419, far right of 200. The
    // disc begins at 300.
    open(paths + " BT 0 g /F1 10 Tf 100 600 Td (secret) Tj ET");
    ASSERT_EQ(apply(95, 595, 200, 610), "done");
    const std::string file = unpacked();
    for (const char* kept : {"540 760 c", "520 740 l", "580 780 300 780 c"})
        EXPECT_NE(file.find(kept), std::string::npos) << kept;
    EXPECT_EQ(pages_of(out), "||");
}

TEST_F(ApplyRedactions, PathsAreCutAtTheMark) {
    open("1 0 0 rg 0 0 600 800 re f 10 400 m 500 400 l S 200 390 m 220 400 210 410 200 410 c f");
    ASSERT_EQ(apply(100, 300, 300, 500), "done");
    const std::string file = unpacked();
    EXPECT_EQ(file.find("210 410"), std::string::npos);
    EXPECT_NE(file.find("0 0 600 800 re"), std::string::npos);  // to be seen all around
    // 7.2 dots per inch make one pixel out of 10 points, so the page of 600 x 800 becomes 60 x 80
    // pixels and the mark covers the columns 10 to 29 and the rows 30 to 49.
    output_of("pdftoppm", {"-r", "7.2", "-l", "1", "-singlefile", out, folder / "page"});
    const Bytes picture = read_file(folder / "page.ppm");
    const auto colour = [&](int x, int y) {  // of a picture of 60 x 80 points, from the top left
        // The header of a PPM file varies in length, so the place is counted back from the end,
        // where the 60 * 80 * 3 bytes of the picture stand.
        const std::size_t at =
            picture.size() - 3 * (60 * 80 - static_cast<std::size_t>(60 * y + x));
        return std::vector<int>{picture[at], picture[at + 1], picture[at + 2]};
    };
    EXPECT_EQ(colour(5, 20), (std::vector{255, 0, 0}));
    EXPECT_EQ(colour(20, 40), (std::vector{0, 0, 0}));
    EXPECT_EQ(colour(31, 45), (std::vector{255, 0, 0}));
}

// Viewers draw a rectangle that stands alone in another way than one of several.
TEST_F(ApplyRedactions, RectanglesKeepTheirEdges) {
    // The first mark cuts a corner off the large rectangle, the second one cuts into its right
    // edge and over the ends of the strips at 350. Both must go through without an error. The
    // document is opened afresh for the second mark, so each cut meets the whole path.
    for (const char* paths : {"446.76 200 140 440 re f",
                              "482 350 97 1.4 re f 1 g 482 350 97 0.03 re 580 350 1 0.03 re f"}) {
        open(paths);
        EXPECT_EQ(apply(366, 150, 500, 260), "done") << paths;
        open(paths);
        EXPECT_EQ(apply(550, 330, 590, 390), "done") << paths;
    }
}

// As corners, the short lines that come close to them would stick out of broad strokes.
TEST_F(ApplyRedactions, CurvesBesideAMarkStay) {
    // The first curve stays right of 346 even with half the line width of 8, so it must come back
    // as the same curve. The second one runs to 150, across the mark, and may not keep its control
    // points.
    open("8 w 350 380 m 350 440 420 440 420 380 c 420 300 200 400 150 400 c S");
    ASSERT_EQ(apply(100, 300, 300, 500), "done");
    const std::string file = unpacked();
    EXPECT_NE(file.find("350 440 420 440 420 380 c"), std::string::npos) << file;
    EXPECT_EQ(file.find("200 400"), std::string::npos) << file;
}

// A text that was made into outlines is a single path.
TEST_F(ApplyRedactions, OutlinesBesideAMarkStay) {
    // Three outlines in one path, filled by a single f. The mark from 75 to 95 and from 695 to 715
    // holds only the second; the others have to keep their curves to the digit.
    open(
        "60 700 m 70 700 l 65 710 66 710 67 710 c h 80 700 m 90 700 l 85 711 86 711 87 711 c h "
        "60 680 m 70 680 l 65 690 66 690 67 690 c f");
    ASSERT_EQ(apply(75, 695, 95, 715), "done");
    const std::string file = unpacked();
    EXPECT_NE(file.find("65 710 66 710 67 710 c"), std::string::npos) << file;
    EXPECT_NE(file.find("65 690 66 690 67 690 c"), std::string::npos) << file;
    EXPECT_EQ(file.find("85 711"), std::string::npos) << file;
}

TEST_F(ApplyRedactions, HostileContentsEndNothing) {
    // Operators without operands, a path that closes before it begins, and one that is only
    // clipped. Reading on has to be possible, and the answer must still be done.
    for (const std::string path :
         {"h 10 10 l 20 20 l h 30 30 l f", "re h l f", "m l c h S", "W n"}) {
        open(path + " BT /F1 10 Tf 60 700 Td (secret) Tj ET");
        EXPECT_EQ(apply(0, 0, 600, 800), "done") << path;
    }
    // Each form lists the next one.
    std::vector<std::string> forms{white_image("")};
    // Makes 59992 forms in a chain, objects 8 to 59999, each listing the next. Following them by a
    // call within a call would take a stack as deep as the chain. The last one names an object
    // that does not exist.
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
    // The form is drawn 50 points to the right, so its word at 10, 150 appears at 60, 150 on the
    // page. The mark is given in page coordinates and has to be carried back into those of the
    // form, where the line at 100 lies outside it.
    open("q 1 0 0 1 50 0 cm /X Do Q",
         {stream_object("BT /F1 10 Tf 10 100 Td (public) Tj 0 50 Td (secret) Tj ET",
                        "/Type/XObject/Subtype/Form/BBox[0 0 300 300]")});
    ASSERT_EQ(apply(55, 145, 120, 165), "done");
    EXPECT_EQ(unpacked().find("secret"), std::string::npos);
    EXPECT_EQ(pages_of(out), "public||");
}

// Viewers disagree on whether a form can draw what only its page lists.
TEST_F(ApplyRedactions, FormsDrawNothingThatTheyDidNot) {
    // Form 7 calls for /Z, which its own resources do not list but the page's do, and it uses the
    // page's font in the same way. After the word is cut out, the text behind /Z must still be
    // read as before.
    open("/X Do",
         {stream_object("BT /F1 10 Tf 60 700 Td (secret) Tj ET /Z Do",
                        "/Subtype/Form/BBox[0 0 600 800]/Resources<</XObject<</Y 8 0 R>>>>"),
          stream_object("BT /F1 10 Tf 60 600 Td (more) Tj ET", "/Subtype/Form/BBox[0 0 600 800]")},
         "/Resources<</Font<</F1 " + font + ">>/XObject<</X 7 0 R/Z 8 0 R>>>>");
    ASSERT_EQ(apply(50, 690, 150, 720), "done");
    EXPECT_EQ(unpacked().find("secret"), std::string::npos);
    EXPECT_EQ(pages_of(out), "more||");
}

TEST_F(ApplyRedactions, ImagesAreBlackUnderTheMark) {
    const std::string draw = "q 600 0 0 800 0 0 cm /X Do Q";
    open(draw, {white_image("/Decode[0 1]")});
    // Each pixel covers 150 x 400 points. The mark lies within the second pixel of the upper row
    // and covers only a part of it, yet the whole pixel turns black: A0 becomes 0 there and stays
    // in the row below.
    ASSERT_EQ(apply(160, 410, 290, 700), "done");
    unpacked();
    output_of("pdfimages", {"-png", "-l", "1", out, folder / "image"});
    const Image image = decode_image(read_file(folder / "image-000.png"));
    Bytes first_channel;
    for (std::size_t i = 0; i < 8; ++i)
        first_channel.push_back(image.pixels[i * image.channels]);
    EXPECT_EQ(first_channel, (Bytes{255, 0, 255, 255, 255, 0xA0, 255, 255}));

    // As scans are stored without loss: each row says how it follows from the one before.
    const std::string rows("\0\xFF\xA0\xFF\xFF\2\0\0\0\0", 10);
    // The second row is stored as the difference from the first, all zeros. If the first one were
    // blacked out in this form, the second would follow it; the result has to match that of the
    // unpacked image.
    open(draw, {stream_object(std::string(as_text(deflate(as_bytes(rows)))),
                              "/Type/XObject/Subtype/Image/Width 4/Height 2/BitsPerComponent 8"
                              "/ColorSpace/DeviceGray/Filter/FlateDecode"
                              "/DecodeParms<</Predictor 15/Columns 4>>")});
    ASSERT_EQ(apply(160, 410, 290, 700), "done");
    unpacked();
    output_of("pdfimages", {"-png", "-l", "1", out, folder / "image"});
    EXPECT_EQ(decode_image(read_file(folder / "image-000.png")).pixels, image.pixels);

    open(draw, {white_image("/Decode[1 0]")});
    EXPECT_EQ(apply(160, 410, 290, 700), "done");
    EXPECT_EQ(apply(0, 0, 600, 800), "done");  // all of it may go
}

// Photos are packed in squares of 16 pixels: those without a mark stay as they are.
TEST_F(ApplyRedactions, PhotosStayAsTheyAreBesideTheMark) {
    Image photo{64, 64, 3, Bytes(64 * 64 * 3)};
    // Red is 3 times the column, green adds the row and blue twice the row, cut to a byte: at
    // column 63 and row 63 blue is 189 + 126 = 315, which wraps to 59. The photo thus differs from
    // square to square.
    for (std::size_t i = 0; i < photo.pixels.size(); ++i)
        photo.pixels[i] = static_cast<std::uint8_t>(i / 3 % 64 * 3 + i / 192 * (i % 3));
    const Bytes jpeg = encode_jpeg({64, 64, 3, 192, photo.pixels.data()}, 40);
    const Image before = decode_image(jpeg);
    open("q 600 0 0 800 0 0 cm /X Do Q",
         {stream_object(std::string(as_text(jpeg)),
                        "/Type/XObject/Subtype/Image/Width 64/Height 64/BitsPerComponent 8"
                        "/ColorSpace/DeviceRGB/Filter/DCTDecode")});
    // 600 / 64 = 9.375 points per column and 800 / 64 = 12.5 per row: 150 to 300 gives the columns
    // 16 to 32, and 400 to 600 from below gives the rows 16 to 32 from above. The mark is exactly
    // one square of 16 pixels.
    ASSERT_EQ(apply(150, 400, 300, 600), "done");  // pixels 16 to 32
    unpacked();
    output_of("pdfimages", {"-j", "-l", "1", out, folder / "photo"});
    const Bytes changed = read_file(folder / "photo-000.jpg");
    EXPECT_LT(changed.size(), jpeg.size() * 11 / 10);
    const Image after = decode_image(changed);
    for (std::size_t y = 0; y < 64; ++y) {
        for (std::size_t x = 0; x < 64; ++x) {
            const std::size_t at = (y * 64 + x) * 3;
            const bool is_marked = x >= 16 && x < 32 && y >= 16 && y < 32;
            const bool is_near = x >= 15 && x <= 32 && y >= 15 && y <= 32;  // colours are smoothed
            if (is_marked) {
                EXPECT_LT(after.pixels[at], 24) << x << ' ' << y;
            } else if (!is_near) {
                // These must be equal and not only close, since unpacking and packing a square
                // again can change its values. Under the mark a little is allowed, as packed black
                // need not come out as exactly 0.
                ASSERT_EQ(after.pixels[at], before.pixels[at]) << x << ' ' << y;
            }
        }
    }
}

// Where it would harm the page more to take them away than to store them in another way.
TEST_F(ApplyRedactions, OfSmallPicturesOnlyWhatIsMarkedGoes) {
    const auto picture = [&](const std::string& file) {
        output_of("pdftoppm",
                  {"-png", "-r", "72", "-l", "1", "-singlefile", file, folder / "page"});
        return decode_image(read_file(folder / "page.png"));
    };
    const std::pair<const char*, const char*> photos[] = {
        {"rgb.jp2", "/Width 64/Height 64/ColorSpace/DeviceRGB/Filter/JPXDecode"},
        {"cmyk.jpg",
         "/Width 16/Height 8/ColorSpace/DeviceCMYK/BitsPerComponent 8/Filter/DCTDecode"}};
    for (const auto& [name, entries] : photos) {
        const Bytes file = read_file(std::string(ORVAN_FIXTURES "/images/") + name);
        open("q 200 0 0 200 100 100 cm /X Do Q",
             {stream_object(std::string(as_text(file)),
                            "/Type/XObject/Subtype/Image" + std::string(entries))});
        const Image before = picture(pdf);
        ASSERT_EQ(apply(200, 90, 310, 310), "done") << name;
        save();
        const Image after = picture(out);
        // At 72 dots per inch a pixel is a point. The picture reaches from 100 to 300 and the mark
        // starts at 200, so the columns up to 190 must look as before, within 12 steps since the
        // picture may be stored in another way. The second check makes sure that there was
        // something to see and not white paper.
        for (std::size_t x = 100; x < 190; ++x) {
            const std::size_t at = (600 * before.width + x) * before.channels;
            ASSERT_NEAR(after.pixels[at], before.pixels[at], 12) << name << ' ' << x;
            ASSERT_NE(before.pixels[at + 1], 255) << name << ' ' << x;
        }
    }
}

// Stripes of 64 x 64 pixels, as scanners store black and white: all else stays pixel for pixel.
TEST_F(ApplyRedactions, BlackAndWhiteScansAreBlackUnderTheMark) {
    // Eight bytes are a row of 64 pixels. Four rows with a bar of 48 pixels take turns with four
    // empty ones, and the first and last byte of a row are 0.
    Bytes rows;
    for (int y = 0; y < 64; ++y)
        append(rows, y % 8 < 4 ? Bytes{0, 0xFF, 0xFF, 0xFF, 0xFF, 0xFF, 0xFF, 0} : Bytes(8));
    const std::string plain(as_text(rows));
    const std::string fax(as_text(images::encode_group4(rows, 64, 64)));
    // A page of 64 x 64 pixels, and a region with the same lines as a fax.
    const std::string page("\0\0\0\0\x30\0\1\0\0\0\x13\0\0\0\x40\0\0\0\x40\0\0\0\0\0\0\0\0\0\0\0",
                           30);
    std::string region("\0\0\0\1\x26\0\1", 7);
    Bytes size;
    // The length counts the 18 bytes of the region's own header as well as the fax data that
    // follows them.
    append_big_endian(size, 18 + fax.size(), 4);
    region += std::string(as_text(size)) +
              std::string("\0\0\0\x40\0\0\0\x40\0\0\0\0\0\0\0\0\0\1", 18) + fax;
    const std::string grey = "/ColorSpace/DeviceGray/BitsPerComponent 1";
    // The dictionary is left open, so that a case can add an entry such as /BlackIs1 before it
    // closes it.
    const std::string fax_filter = "/Filter/CCITTFaxDecode/DecodeParms<</K -1/Columns 64/Rows 64";
    const struct {
        std::string name, entries, data;
    } scans[] = {
        {"plain", grey, plain},
        {"inverted", grey + "/Decode[1 0]", plain},
        {"fax", grey + fax_filter + ">>", fax},
        {"black is one", grey + fax_filter + "/BlackIs1 true>>", fax},
        {"JBIG2", grey + "/Filter/JBIG2Decode", page + region},
        {"stencil", "/ImageMask true" + fax_filter + ">>", fax},
        {"palette", "/ColorSpace[/Indexed/DeviceRGB 1<FF8080000000>]/BitsPerComponent 1", plain},
    };
    const auto picture = [&](const std::string& file) {
        output_of("pdftoppm",
                  {"-png", "-r", "72", "-l", "1", "-singlefile", file, folder / "page"});
        return decode_image(read_file(folder / "page.png"));
    };
    for (const auto& scan : scans) {
        open("q 576 0 0 768 0 0 cm /X Do Q",
             {stream_object(scan.data,
                            "/Type/XObject/Subtype/Image/Width 64/Height 64" + scan.entries)});
        const Image before = picture(pdf);
        // Drawn at 576 x 768, a pixel is 9 x 12 points. The mark from 91 to 179 and from 121 to
        // 239 touches the columns 10 to 19, which cover 90 to 180, and the rows that cover 120 to
        // 240, and these are blacked out whole.
        ASSERT_EQ(apply(91, 121, 179, 239), "done") << scan.name;  // whole pixels go
        save();
        const Image after = picture(out);
        ASSERT_EQ(before.pixels.size(), after.pixels.size());
        int differences = 0, light = 0;
        for (std::size_t i = 0; i < after.pixels.size(); ++i) {
            const std::size_t x = i / after.channels % after.width;
            const std::size_t y = after.height - 1 - i / after.channels / after.width;
            const bool is_marked = x >= 90 && x < 180 && y >= 120 && y < 240;
            if (is_marked) light += after.pixels[i] != 0;
            if (!is_marked) differences += after.pixels[i] != before.pixels[i];
        }
        EXPECT_EQ(differences, 0) << scan.name;
        EXPECT_EQ(light, 0) << scan.name;
        output_of("pdfimages", {"-png", "-l", "1", out, folder / "image"});
        const Image samples = decode_image(read_file(folder / "image-000.png"));
        std::set<int> marked;
        // The same pixels in the image's own rows, counted from above: 64 - 20 = 44 to 53. They
        // must all hold one value; with stripes left in them the black would be only a cover.
        for (std::size_t y = 44; y < 54; ++y)
            for (std::size_t x = 10; x < 20; ++x)
                marked.insert(samples.pixels[(y * 64 + x) * samples.channels]);
        EXPECT_EQ(marked.size(), 1U) << scan.name;  // nothing is left below the black
    }
}

// The dots of a chart: whoever blacks one out sees the others beside it.
TEST_F(ApplyRedactions, MarkersOfChartsGoOneByOne) {
    open("q 1 0 0 1 100 100 cm /X Do Q q 1 0 0 1 200 100 cm /X Do Q",
         {stream_object("0 0 10 10 re f", "/Type/XObject/Subtype/Form/BBox[0 0 10 10]")});
    // Both dots are one form, drawn at 100 and at 200. After the first call the other dot still
    // needs it, and the second call has to work on a document that was changed before. After both,
    // the drawing is gone from the file.
    EXPECT_EQ(apply(190, 90, 220, 120), "done");
    EXPECT_EQ(apply(90, 90, 120, 120), "done");
    EXPECT_EQ(unpacked().find("0 0 10 10 re"), std::string::npos);
}

// Pages share their letterhead. But what another one hides would stay in the file for nobody to
// see.
TEST_F(ApplyRedactions, WhatIsSharedGetsACopyForThePage) {
    const auto open_two = [&](const std::string& second_page) {
        write_file(pdf, build_pdf({"<</Type/Catalog/Pages 2 0 R>>",
                                   "<</Type/Pages/Kids[3 0 R 4 0 R]/Count 2/MediaBox[0 0 600 800]"
                                   "/Resources<</XObject<</X 6 0 R>>/Font<</F1 " +
                                       font + ">>>>>>",
                                   "<</Type/Page/Parent 2 0 R/Contents 5 0 R>>",
                                   "<</Type/Page/Parent 2 0 R/Contents 5 0 R" + second_page + ">>",
                                   stream_object("/X Do"),
                                   stream_object("BT /F1 10 Tf 10 100 Td (secret) Tj ET",
                                                 "/Type/XObject/Subtype/Form/BBox[0 0 300 300]")}));
        id = program.open(pdf);
        return apply(0, 90, 100, 120);
    };
    ASSERT_EQ(open_two(""), "done");
    unpacked();
    EXPECT_EQ(pages_of(out), "|secret|");

    // The second page now shows only what lies above 200, so its word at 100 is hidden. A copy for
    // the first page would leave that one in the file, so the request is refused, names page 2,
    // and changes nothing.
    const std::string answer = open_two("/CropBox[0 200 600 800]");
    EXPECT_TRUE(
        answer.starts_with("error: An image or graphic on this page is "
                           "shared with another page."));
    EXPECT_TRUE(answer.ends_with("Pages that show it: 2")) << answer;
    EXPECT_EQ(text("is_document_dirty"), "false");
}

TEST_F(ApplyRedactions, NothingElseSpellsTheWords) {
    // Code 1 reads as S, 2 as e and 3 as X. The shown codes 0102 go, and with them what gives them
    // a meaning: their entries in this map, the names in /Differences, and the word in
    // /ActualText, /Alt and the title of the section.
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
    const std::string file = unpacked();
    EXPECT_EQ(file.find("Secret"), std::string::npos);
    EXPECT_EQ(file.find("0053"), std::string::npos);
    EXPECT_EQ(file.find("/S\n      /e"), std::string::npos);
    EXPECT_EQ(pages_of(out), "X|");
}

// Also where the tree does not lead to what says it.
TEST_F(ApplyRedactions, NobodyTellsWhatAnAnnotationWas) {
    // The description hangs on the root either by /K or only by the table of parents. In both
    // cases its /OBJR points to the annotation under the mark, and the description must go with
    // it.
    for (const char* tree : {"/K 7 0 R", "/ParentTree<</Nums[0 7 0 R]>>"}) {
        write_file(pdf, build_pdf({"<</Type/Catalog/Pages 2 0 R/StructTreeRoot 6 0 R>>",
                                   "<</Type/Pages/Kids[3 0 R]/Count 1/MediaBox[0 0 600 800]>>",
                                   "<</Type/Page/Parent 2 0 R/Contents 4 0 R/Annots[5 0 R]>>",
                                   stream_object(""),
                                   "<</Subtype/Square/Rect[20 695 60 715]/StructParent 0>>",
                                   "<</Type/StructTreeRoot" + std::string(tree) + ">>",
                                   "<</S/Annot/P 6 0 R/Alt(Seal of Ann)/K<</Type/OBJR/Obj 5 0 R>>"
                                   ">>"}));
        id = program.open(pdf);
        ASSERT_EQ(apply(0, 690, 600, 720), "done");
        EXPECT_EQ(unpacked().find("Seal"), std::string::npos) << tree;
    }
}

std::string wide(std::string_view text) {
    // Puts a zero byte before each letter, which for plain ASCII input is UTF-16 with the high
    // byte first.
    std::string out;
    for (const char letter : text)
        out += {'\0', letter};
    return out;
}

// Whatever can draw or say the words in another way.
TEST_F(ApplyRedactions, NoHidingPlaceIsLeft) {
    const std::string form =
        "/Type/XObject/Subtype/Form/BBox[0 0 600 800]/Resources<</Font<</F1 " + font + ">>>>";
    const std::string shown = "BT /F1 10 Tf 60 700 Td (secret) Tj ET";
    const std::string xmp =
        "<x:xmpmeta xmlns:x='adobe:ns:meta/'><dc:title>The Secret plan</dc:title></x:xmpmeta>";
    // The mark below is the same for each case; what differs is the place that also holds the
    // word. Objects in more are numbered from 7. The entries for the page go into the first page's
    // dictionary, those for the catalog into the catalog, and what a case leaves out stays empty.
    const struct {
        const char* where;
        std::string content;
        std::vector<std::string> more = {};
        std::string page_entries = "";
        std::string catalog_entries = "";
    } cases[] = {
        {"a comment in the content", "% secret\n" + shown},
        {"a note in the content", shown + "/Note<</Text(secret)>>DP"},
        {"the properties of content", "/Span<</Note(secret)>>BDC " + shown + " EMC"},
        {"the old content", shown, {"<</Old 5 0 R>>"}, "/Private 7 0 R"},
        {"what the page lists", shown, {stream_object(shown, form)}},
        {"a mask",
         "/G gs 0 0 600 800 re f " + shown,
         {stream_object(shown, form + "/Group<</S/Transparency>>")},
         "/Resources<</Font<</F1 " + font + ">>/ExtGState<</G<</SMask<</S/Alpha/G 7 0 R>>>>>>>>"},
        {"a pattern",
         "/Pattern cs /P scn 0 0 600 800 re f " + shown,
         {stream_object(shown,
                        "/PatternType 1/PaintType 1/TilingType 1/BBox[0 0 600 800]"
                        "/XStep 600/YStep 800/Resources<</Font<</F1 " +
                            font + ">>>>")},
         "/Resources<</Font<</F1 " + font + ">>/Pattern<</P 7 0 R>>>>"},
        {"the page's metadata", shown, {stream_object("secret")}, "/Metadata 7 0 R"},
        {"the page's scripts", shown, {}, "/AA<</O<</S/JavaScript/JS(f\\(secret\\))>>>>"},
        {"the metadata",
         shown,
         {stream_object(xmp, "/Type/Metadata/Subtype/XML")},
         "",
         "/Metadata 7 0 R"},
        {"a bookmark",
         shown,
         {"<</First 8 0 R/Last 8 0 R>>", "<</Title(The SECRET)/Parent 7 0 R>>"},
         "",
         "/Outlines 7 0 R"},
        {"a place to go to",
         shown,
         {},
         "/Annots[<</Type/Annot/Subtype/Link/Rect[9 9 20 20]/Dest(Secret)>>]",
         "/Names<</Dests<</Names[(Secret)[3 0 R/Fit]]>>>>"},
        {"a layer",
         "/OC/L BDC " + shown + " EMC",
         {"<</Type/OCG/Name(Secret)>>"},
         "/Resources<</Font<</F1 " + font + ">>/Properties<</L 7 0 R>>>>",
         "/OCProperties<</OCGs[7 0 R]/D<<>>>>"},
        {"another form", shown, {}, "", "/AcroForm<</Fields[]/XFA(secret)>>"},
        {"the structure",
         "/P<</MCID 0>>BDC " + shown + " EMC",
         {"<</Type/StructTreeRoot/K 8 0 R>>",
          "<</S/Table/P 7 0 R/K 9 0 R/A<</O/Table/Summary(secret)"
          ">>>>",
          "<</S/P/P 8 0 R/Pg 3 0 R/K 0/Alt(secret)/A[<</O/UserProperties/P[<</N(a)/V(secret)>>]>>0]"
          ">>"},
         "",
         "/StructTreeRoot 7 0 R"},
        {"the address of a link",
         shown,
         {},
         "/Annots[<</Type/Annot/Subtype/Link/Rect[9 9 20 20]/A<</S/URI/URI(mailto:%73ecret@a.org)"
         ">>>>]"},
        {"the names of a field and of its state",
         shown,
         {"<</Type/Annot/Subtype/Widget/FT/Btn/T(Secret)/V/Secret/AS/Secret/Rect[9 9 20 20]/AP<</N"
          "<</Secret 8 0 R/Off 8 0 R>>>>>>",
          stream_object("", "/Type/XObject/Subtype/Form/BBox[0 0 9 9]")},
         "/Annots[7 0 R]",
         "/AcroForm<</Fields[7 0 R]>>"},
        {"a script among names",
         shown,
         {},
         "",
         "/Names<</JavaScript<</Names[(secret)<</S/JavaScript/JS(f\\('secret'\\))>>]>>>>"},
        {"the program's name",
         shown,
         {stream_object("<x:xmpmeta><pdf:Producer>Secret 1.0</pdf:Producer></x:xmpmeta>",
                        "/Type/Metadata/Subtype/XML")},
         "",
         "/Metadata 7 0 R"},
        {"a picture in the metadata",
         "BT /F1 10 Tf 60 700 Td (other) Tj ET",
         {stream_object("<x><xmp:Thumbnails><i>secret</i></xmp:Thumbnails></x>",
                        "/Type/Metadata/Subtype/XML")},
         "",
         "/Metadata 7 0 R"},
        {"a program's own data", shown, {stream_object("secret")}, "", "/Saved 7 0 R"},
        {"names in a program's own data", shown, {}, "", "/PieceInfo<</A<</Private/Secret>>>>"},
        {"a hidden page",
         shown,
         {"<</Type/Template/Contents 8 0 R/Resources 6 0 R>>", stream_object(shown)},
         "",
         "/Names<</Templates<</Names[(a)7 0 R]>>>>"},
        {"what fields can draw",
         shown,
         {stream_object(shown, form)},
         "",
         "/AcroForm<</Fields[]/DR<</XObject<</X 7 0 R>>>>>>"},
        {"a comment that was deleted",
         shown,
         {"<</Type/StructTreeRoot/K<</S/Annot/K<</Type/OBJR/Obj 8 0 R>>>>>>",
          "<</Subtype/FreeText/Rect[9 9 20 20]/Contents(secret)/AP<</N 9 0 R>>>>",
          stream_object(shown, form)},
         "",
         "/StructTreeRoot 7 0 R"},
        {"what a field says until somebody fills it in",
         shown,
         {"<</Subtype/Widget/FT/Tx/T(a)/V(other)/DV(secret)/Rect[9 9 20 20]>>"},
         "/Annots[7 0 R]",
         "/AcroForm<</Fields[7 0 R]>>"},
        {"a hidden field",
         shown,
         {"<</Subtype/Widget/FT/Tx/T(a)/V(secret)/F 2/Rect[9 9 20 20]/AP<</N 8 0 R>>>>",
          stream_object(shown, form)},
         "/Annots[7 0 R]",
         "/AcroForm<</Fields[7 0 R]>>"},
        {"what a picture elsewhere is called",
         shown + " /Figure<</MCID 0/Alt(Of a secret)>>BDC 9 9 9 9 re f EMC /X Do",
         {stream_object("% secret\n/Figure<</Alt(Secret)>>BDC 9 9 9 9 re f EMC", form)}},
        {"a form that shows nothing there",
         "/X Do",
         {stream_object(shown, "/Type/XObject/Subtype/Form/BBox[0 0 9 9]/Resources<</Font<</F1 " +
                                   font + ">>>>")}},
        {"text in the font that viewers choose", "BT 10 Tf 60 700 Td (secret) Tj ET"},
        {"what only printers draw",
         shown + " /X Do",
         {stream_object("(secret) show", "/Type/XObject/Subtype/PS")}},
        {"unused operands", shown + " (secret) 0 g (secret) unknown 1 % secret\n w 9 9 9 9 re f"},
        {"notes in a script",
         shown,
         {},
         "",
         "/OpenAction<</S/JavaScript/JS(// don't: secret\nf\\(\\); /* Secret */)>>"},
        {"metadata in two bytes a letter",
         shown,
         {stream_object(wide("<a>secret</a><!-- secret --><b><![CDATA[a secret]]></b>"
                             "<pdfx:Secret>1</pdfx:Secret>"),
                        "/Type/Metadata/Subtype/XML")},
         "",
         "/Metadata 7 0 R"}};
    for (const auto& [where, content, more, page_entries, catalog_entries] : cases) {
        open(content, more, page_entries, catalog_entries);
        ASSERT_EQ(apply(50, 690, 150, 720), "done") << where;
        std::string file = unpacked();
        std::ranges::transform(file, file.begin(), [](unsigned char c) { return std::tolower(c); });
        EXPECT_EQ(file.find("secret"), std::string::npos) << where;
        // The seven bytes s, 0, e, 0, c, 0, r occur in two-byte text whichever byte of a letter
        // comes first.
        EXPECT_EQ(file.find(std::string("s\0e\0c\0r", 7)), std::string::npos) << where;
    }
}

// As somebody would search for what was blacked out.
TEST_F(ApplyRedactions, WordsAreFoundInOtherSpellings) {
    // left holds the beginning of the expected title in two-byte characters, written as
    // hexadecimal digits: AB-7 turns Case AB-7 into the six characters 0043 0061 0073 0065 0020
    // 2588, and 2588 is the block that takes the place of the word. Two cases end in >, which also
    // demands that nothing follows the block.
    const struct {
        const char* text;  // in hexadecimal digits of WinAnsiEncoding
        const char* title;
        const char* left;
    } cases[] = {
        {"31322E30352E31393830", "Born 12.05.1980", "0042006f0072006e00202588"},
        {"41422D37", "Case AB-7", "00430061007300650020 2588"},
        {"4E67", "For Ng", "0046006f007200202588"},
        {"4D696C6F73", "For Милош", "0046006f007200202588"},
        {"506572E9", "For Pere\xCC\x81 of 2001", "0046006f0072002025880020006f0066"},
        {"3034343231203737203838", "Tel. 04421 77 88", "00540065006c002e00202588>"},
        {"416E61206465206C61204372757A", "For Ana de la Cruz", "0046006f007200202588>"},
    };
    for (const auto& [text, title, left] : cases) {
        open("BT /F1 10 Tf 60 700 Td <" + std::string(text) + "> Tj ET",
             {"<</First 8 0 R/Last 8 0 R>>",
              "<</Title(\xEF\xBB\xBF" + std::string(title) + ")/Parent 7 0 R>>"},
             "", "/Outlines 7 0 R");
        ASSERT_EQ(apply(50, 690, 200, 720), "done") << title;
        std::string expected = left;
        std::erase(expected, ' ');
        EXPECT_NE(unpacked().find("<feff" + expected), std::string::npos) << title;
    }
}

// As an office program keeps it, so that it can be edited again.
TEST_F(ApplyRedactions, TheWholeDocumentIsNotKeptBesides) {
    // The page itself shows another word, so the secret stands only in object 8. The trailer
    // refers to that by /AdditionalStreams, which is written in front of the last /Root of the
    // file.
    open("BT /F1 10 Tf 60 700 Td (other) Tj ET", {"null", stream_object("secret")});
    std::string file(as_text(read_file(pdf)));
    file.insert(file.rfind("/Root"), "/AdditionalStreams[/a 8 0 R]");
    write_file(pdf, as_bytes(file));
    id = program.open(pdf);
    ASSERT_EQ(apply(50, 690, 150, 720), "done");
    EXPECT_EQ(unpacked().find("secret"), std::string::npos);

    id = program.open(pdf);
    text("sanitize_document");
    EXPECT_EQ(unpacked().find("secret"), std::string::npos);
}

TEST_F(ApplyRedactions, AttachmentsThatHoldTheWordsAreRefused) {
    // The word is split between two pieces of text, and the file is packed with method 8, deflate,
    // so neither the bytes of the archive nor a single piece hold it whole.
    const std::string packed = folder / "a.docx", text = folder / "document.xml";
    write_file(text, as_bytes("<w:t>Sec</w:t><w:t>ret</w:t>"));
    output_of("python3", {"-c",
                          "import sys, zipfile; zipfile.ZipFile(sys.argv[1], 'w', 8)"
                          ".write(sys.argv[2], 'document.xml')",
                          packed, text});
    const Bytes inner = build_pdf(
        {"<</Type/Catalog/Pages 2 0 R>>", "<</Type/Pages/Kids[3 0 R]/Count 1>>",
         "<</Type/Page/Parent 2 0 R/MediaBox[0 0 600 800]/Contents 4 0 R/Resources<</Font<</F1 " +
             font + ">>>>>>",
         stream_object("BT /F1 10 Tf 60 700 Td <736563726574> Tj ET")});
    const char* const holds_words =
        "error: A file that is attached to this document also holds words";
    const auto mail = [](const std::string& packing, const std::string& body) {
        return "From: a@b.c\r\nContent-Type: multipart/mixed;\r\n boundary=\"x\"\r\n\r\n--x\r\n"
               "Content-Transfer-Encoding: " +
               packing + "\r\n\r\n" + body + "\r\n--x--\r\n";
    };
    // Some program counted wrong; the words can be read all the same.
    const auto with_wrong_sum = [](std::string archive) {
        // A zip archive keeps the checksum of a file twice: at byte 14 of the header before the
        // data and at byte 16 of the entry in the list at the end, which begins with PK and the
        // bytes 1 and 2. One bit is changed in both, so they still agree with each other but not
        // with the data.
        constexpr std::size_t sum = 14, sum_in_list = 16;
        archive[sum] ^= 1;
        archive[archive.rfind("PK\x01\x02") + sum_in_list] ^= 1;
        return archive;
    };
    const std::pair<std::string, const char*> cases[] = {
        {with_wrong_sum(std::string(as_text(read_file(packed)))), holds_words},
        {std::string(as_text(read_file(packed))),
         "error: A file that is attached to this document also holds words"},
        {std::string(as_text(inner)),
         "error: A file that is attached to this document also holds words"},
        {"PK\x03\x04 damaged", "error: A file that is attached to this document is protected"},
        {"<p class='secret'>other</p>", "done"},
        {"<p>S&eacute;c<b>r&#101;</b>t</p>", holds_words},
        {"{\\rtf1\\ansi S\\'e9c{\\b re\\u116 ?}}", holds_words},
        {"{\\rtf1\\ansi sec\\par ret}", "done"},
        {"Subject: =?utf-8?Q?S=C3=A9?=\r\n =?utf-8?B?Y3JldA==?=\r\n\r\nother", holds_words},
        {mail("quoted-printable", "It is a se=\r\ncr=65t."), holds_words},
        {"{\"name\":\"\\u0073ecret\"}", holds_words},
        {"SUMMARY:The sec\r\n ret", holds_words},
        {"photo:: b3RoZXIgc2VjcmV0cw==", holds_words},
        {mail("base64", "c2Vj\r\ncmV0"), holds_words},
        {mail("base64", "b3RoZXI="), "done"},
        {"token: H4tUabcd.", "done"},
        {std::string("\0\1", 2) + "the secret" + '\3', holds_words}};
    // An answer of done means that the attachment does not hold the word as text: it stands in an
    // attribute, say, or sec and ret belong to two paragraphs. Errors may go on after the expected
    // beginning, so only the start is compared.
    for (const auto& [data, expected] : cases) {
        open("BT /F1 10 Tf 60 700 Td (secret) Tj ET", {"null", stream_object(data)}, "",
             "/Names<</EmbeddedFiles<</Names[(a)<</Type/Filespec/F(a)/EF<</F 8 0 R>>>>]>>>>");
        EXPECT_TRUE(apply(50, 690, 150, 720).starts_with(expected)) << data;
    }
}

TEST_F(ApplyRedactions, AttachmentsInWhichNobodyCanSearchAreNamed) {
    const std::string files[] = {"a text", std::string("\x89PNG\r\n\x1A\n\0\0\0", 11),
                                 "PK\x03\x04 damaged"};
    std::vector<std::string> objects;
    std::string names;
    for (const std::string& data : files) {
        const std::string number = std::to_string(7 + objects.size());
        objects.push_back(stream_object(data));
        names +=
            "(" + number + ")<</Type/Filespec/F(" + number + ".x)/EF<</F " + number + " 0 R>>>>";
    }
    open("", objects, "", "/Names<</EmbeddedFiles<</Names[" + names + "]>>>>");
    EXPECT_EQ(text("unsearched_attachments"), R"(["8.x","9.x"])");
}

// The names of its members are words that people may black out, too.
TEST_F(ApplyRedactions, TheRecordOfHeadersKeepsItsForm) {
    open("BT /F1 10 Tf 60 700 Td (right pages start cent) Tj ET");
    // The spec has members called headerRight, pages and startNumber, and the words right, pages
    // and start are among those blacked out on the page. The list of headers has to give the same
    // answer before and after, so the names of its members may not be touched.
    json spec = {{"headerRight", "{page} of {pages}"},
                 {"fontSize", 10},
                 {"marginPts", 20},
                 {"pages", {0, 1}},
                 {"startNumber", 4}};
    spec["color"] = {{"r", 0}, {"g", 0}, {"b", 0}, {"a", 255}};
    text("apply_header_footer", {{"spec", spec}});
    const std::string before = text("list_header_footers");
    ASSERT_NE(before.find("headerRight"), std::string::npos) << before;
    ASSERT_EQ(apply(50, 690, 300, 720), "done");
    EXPECT_EQ(text("list_header_footers"), before);
}

// What shows a text and does nothing else loses only what is under the mark.
TEST_F(ApplyRedactions, TypedWordsAndStampsAreCutLikeThePage) {
    const std::string look = stream_object(
        "BT /F1 10 Tf 0 2 Td (kept secret) Tj ET",
        "/Type/XObject/Subtype/Form/BBox[0 0 600 10]/Resources<</Font<</F1 " + font + ">>>>");
    for (const char* kind : {"FreeText", "Stamp", "Watermark"}) {
        // The drawing begins at 0, 700, so kept and its blank reach to 30 and the secret begins
        // there. The mark starts at 29, inside the blank. /Contents repeats the word and has to
        // lose it, too.
        open("",
             {"<</Type/Annot/Subtype/" + std::string(kind) +
                  "/Contents(kept secret)/Rect[0 700 600 710]/AP<</N 8 0 R>>/Popup 9 0 R>>",
              look, "<</Type/Annot/Subtype/Popup/Parent 7 0 R/Rect[1 1 9 9]>>"},
             "/Annots[7 0 R 9 0 R]");
        ASSERT_EQ(apply(29, 695, 80, 715), "done") << kind;
        EXPECT_EQ(unpacked().find("secret"), std::string::npos) << kind;
        EXPECT_EQ(pages_of(out), "kept||") << kind;
    }
}

// One over several cells would stand in the way of blacking out any of them.
TEST_F(ApplyRedactions, OfHighlightsOnlyWhatIsUnderTheMarkGoes) {
    const std::string look = stream_object(
        "BT /F1 10 Tf 0 2 Td (kept secret) Tj ET",
        "/Type/XObject/Subtype/Form/BBox[0 0 600 10]/Resources<</Font<</F1 " + font + ">>>>");
    open("BT /F1 10 Tf 0 650 Td (and secret) Tj ET",
         {"<</Type/Annot/Subtype/Highlight/Rect[0 700 600 710]/AP<</N 8 0 R>>"
          "/QuadPoints[0 710 600 710 0 700 600 700]/Contents(Is secret true?)>>",
          look, "<</Type/Annot/Subtype/Text/IRT 7 0 R/Contents(Ask Ana)/Rect[1 1 9 9]>>"},
         "/Annots[7 0 R 9 0 R]");
    // The mark covers the secret in the drawing of the highlight, from 30 to 66, but not the text
    // of the page at 650. The highlight stays with what is left of its drawing, and the answer to
    // it stays as well.
    ASSERT_EQ(apply(29, 695, 80, 715), "done");
    const std::string file = unpacked();
    // First and last place are the same, so the word occurs at most once; the text of the pages
    // shows that it is the one at 650.
    EXPECT_EQ(file.find("secret"), file.rfind("secret"));  // on the page
    EXPECT_NE(file.find("<6B65707420>"), std::string::npos);
    EXPECT_NE(file.find("Ask Ana"), std::string::npos);
    EXPECT_EQ(pages_of(out), "keptand secret||");
    const std::string comments = text("list_comments");
    EXPECT_NE(comments.find("highlight"), std::string::npos) << comments;
}

// Many programs leave the drawing to viewers, some of which draw by the places alone.
TEST_F(ApplyRedactions, HighlightsAreCutAroundTheBlack) {
    open("BT /F1 10 Tf 60 700 Td (kept secret) Tj ET",
         {"<</Type/Annot/Subtype/Highlight/Rect[60 698 126 710]/C[1 1 0]"
          "/QuadPoints[60 710 126 710 60 698 126 698]/Contents(Check)>>"},
         "/Annots[7 0 R]");
    // The secret reaches from 90 to 126. The corners of the highlight ended at 126 and must be
    // moved back; the comment stays, and a drawing is added for viewers that need one.
    ASSERT_EQ(apply(89, 690, 130, 715), "done");
    const std::string file = unpacked();
    const std::size_t places = file.find("/QuadPoints");
    ASSERT_NE(places, std::string::npos) << file;
    EXPECT_EQ(file.substr(places, file.find(']', places) - places).find("126"), std::string::npos);
    EXPECT_NE(file.find("(Check)"), std::string::npos);
    EXPECT_NE(file.find("/AP"), std::string::npos);
}

// Only its drawing tells whether a note is in the way.
TEST_F(ApplyRedactions, WhatIsInTheWayIsTold) {
    const std::string look = stream_object(
        "BT /F1 10 Tf 0 2 Td (kept secret) Tj ET",
        "/Type/XObject/Subtype/Form/BBox[0 0 600 10]/Resources<</Font<</F1 " + font + ">>>>");
    open("", {"<</Type/Annot/Subtype/Text/Rect[0 700 600 710]/AP<</N 8 0 R>>>>", look},
         "/Annots[7 0 R]");
    // In points the mark reaches from 30 to 78 and from 680 to 720, over the secret in the note's
    // drawing. It is only stored, not applied; the question is what would be in its way.
    const json rect = {{"x", 0.05}, {"y", 0.1}, {"width", 0.08}, {"height", 0.05}};
    text("add_redact_marks", {{"marks", {{{"page", 0}, {"rect", rect}}}}});
    const json found = answer("redaction_obstacles");
    ASSERT_EQ(found.size(), 1U) << found;
    EXPECT_EQ(found[0]["kind"], "Text");
    EXPECT_EQ(found[0]["canGo"], true);
}

// Families share their names. Nobody sees the title on the page.
TEST_F(ApplyRedactions, TitlesThatStillTellAWordAreNamed) {
    open("BT /F1 10 Tf 60 700 Td (Milena Horvat) Tj 0 -50 Td (Dr. Milena Simic) Tj ET");
    const json titled = {{"title", "Report of Milena Horvat"}, {"subject", "Report"}};
    ASSERT_EQ(text("save_document", {{"outputPath", out}, {"meta", titled}}), "null");
    id = program.open(out);
    // The mark reaches from 54 to 96 and takes just the first name of six letters. That name still
    // stands in the line below, so the title, which has both names, is reported in full under
    // properties, while the subject is not.
    const json rect = {{"x", 0.09}, {"y", 0.1}, {"width", 0.07}, {"height", 0.04}};
    const json done = answer("apply_redactions", {{"redactions", {{{"page", 0}, {"rect", rect}}}}});
    EXPECT_EQ(done["properties"], json({"Report of Milena Horvat"}));
}

// Nothing in it has to change, but who blacks out a part hardly wants to tell whose photo it is.
TEST_F(ApplyRedactions, PhotosUnderMarksForgetTheirNotes) {
    const Image photo{64, 64, 3, Bytes(64 * 64 * 3, 90)};
    std::string file(as_text(encode_jpeg({64, 64, 3, 192, photo.pixels.data()}, 40)));
    const std::string noted = std::string("Exif\0\0", 6) + "Quentin's camera";
    // The notes go in after the first two bytes, the start of the JPEG. Their length is stored in
    // two bytes and counts itself: 6 + 16 + 2 = 24. The high byte is fixed at 0, so they must stay
    // shorter than 254 bytes.
    file.insert(2, "\xFF\xE1" + std::string{'\0', static_cast<char>(noted.size() + 2)} + noted);
    open("q 200 0 0 200 60 500 cm /X Do Q",
         {stream_object(file,
                        "/Type/XObject/Subtype/Image/Width 64/Height 64/BitsPerComponent 8"
                        "/ColorSpace/DeviceRGB/Filter/DCTDecode")},
         "/Resources<</XObject<</X 7 0 R>>>>");
    ASSERT_EQ(apply(100, 550, 150, 600), "done");
    EXPECT_EQ(unpacked().find("Quentin"), std::string::npos);
}

// Some programs draw their rules as pictures of one dot.
TEST_F(ApplyRedactions, RulesThatArePicturesStay) {
    // The rule is a single dot stretched to 500 x 1 points. The mark reaches only from 50 to 100,
    // and a picture of one pixel has no part that could be blacked out alone, so it has to stay
    // whole.
    open(
        "q 500 0 0 1 60 695 cm BI /W 1 /H 1 /IM true /D[1 0] ID \x80 EI Q "
        "BT /F1 10 Tf 60 700 Td (secret) Tj ET");
    ASSERT_EQ(apply(50, 690, 100, 720), "done");
    EXPECT_NE(unpacked().find("/IM true"), std::string::npos);
}

TEST_F(ApplyRedactions, MasksGoWithTheirImages) {
    // Eight rows of one byte each, so the eight letters are the pixels of the mask. The mask is
    // reached both from the image and from the page's own list as /M; it must be gone from both
    // once the image lies under the mark.
    const std::string mask = stream_object("secret..",
                                           "/Type/XObject/Subtype/Image/Width 8/Height 8"
                                           "/BitsPerComponent 1/ImageMask true");
    open("q 100 0 0 100 10 10 cm /X Do Q", {white_image("/Mask 8 0 R"), mask},
         "/Resources<</XObject<</X 7 0 R/M 8 0 R>>>>");
    ASSERT_EQ(apply(0, 0, 200, 200), "done");
    EXPECT_EQ(unpacked().find("secret"), std::string::npos);
}

// Some fonts draw their letters like forms, and what they draw can show the same font.
TEST_F(ApplyRedactions, DrawnLettersGoUnlessTheyAreStillShown) {
    // Objects 7 to 11 are the image, the font, its letter, a pattern and a form. The letter draws
    // the image and the pattern, and the pattern shows the letter again, so the references run in
    // a circle. Whoever looks for what is still used has to start from the pages and not from the
    // font.
    const std::string drawn_font =
        "<</Type/Font/Subtype/Type3/FontBBox[0 0 1 1]/FontMatrix[1 0 0 1 0 0]/FirstChar 97"
        "/LastChar 97/Widths[1]/Encoding<</Differences[97/a]>>/CharProcs<</a 9 0 R>>"
        "/Resources<</XObject<</X 7 0 R>>/Pattern<</P 10 0 R>>>>>>";
    const std::string letter = "1 0 d0 /X Do /Pattern cs /P scn 0 0 1 1 re f";
    const std::string uses_font = "/Resources<</Font<</F 8 0 R>>>>";
    // In the second round a stamp outside the mark shows the letter through object 11. Then letter
    // and image must stay; in the first round nothing shows them any more, and both must go.
    for (const bool is_shown_elsewhere : {false, true}) {
        open("BT /F 10 Tf 60 700 Td (a) Tj ET",
             {white_image(""), drawn_font, stream_object(letter),
              stream_object("BT /F 1 Tf (a) Tj ET",
                            "/PatternType 1/PaintType 1/TilingType 1/BBox[0 0 1 1]/XStep 1"
                            "/YStep 1" +
                                uses_font),
              stream_object("BT /F 5 Tf (a) Tj ET",
                            "/Type/XObject/Subtype/Form/BBox[0 0 9 9]" + uses_font)},
             "/Resources<</Font<</F 8 0 R>>/XObject<</X 7 0 R>>>>" +
                 std::string(is_shown_elsewhere ? "/Annots[<</Type/Annot/Subtype/Stamp"
                                                  "/Rect[9 9 20 20]/AP<</N 11 0 R>>>>]"
                                                : ""));
        ASSERT_EQ(apply(50, 690, 150, 720), "done");
        const std::string file = unpacked();
        EXPECT_EQ(file.find("1 0 d0") != std::string::npos, is_shown_elsewhere);
        EXPECT_EQ(file.find("/Subtype /Image") != std::string::npos, is_shown_elsewhere);
    }
}

TEST_F(ApplyRedactions, DrawnFontsTellNothingOfTallLetters) {
    open("BT /F 10 Tf 60 700 Td (ab) Tj ET",
         {"<</F 0>>",
          "<</Type/Font/Subtype/Type3/FontBBox[0 -3 1 7]/FontMatrix[1 0 0 1 0 0]/FirstChar 97"
          "/LastChar 98/Widths[1 2]/Encoding<</Differences[97/a/b]>>/CharProcs<</a 9 0 R/b 10 0 R"
          ">>>>",
          stream_object("1 0 0 0 1 1 d1 0 0 1 1 re f"),
          stream_object("2 0 0 -3 1 7 d1 0 -3 1 10 re f")},
         "/Resources<</Font<</F 8 0 R>>>>");
    // The first letter is 10 points wide and ends at 70, the second one reaches to 90. The mark
    // from 71 on takes only the second, whose -3 stood in the font's box, in its own box and in
    // its rectangle.
    ASSERT_EQ(apply(71, 600, 150, 800), "done");
    const std::string file = unpacked();
    EXPECT_EQ(file.find("-3"), std::string::npos);
    EXPECT_NE(file.find("/Type3"), std::string::npos);
}

// Such as an envelope before an address, or the parts of a large bracket.
TEST_F(ApplyRedactions, WhatStandsForNoLetterDoesNotTurnIntoOne) {
    const Bytes font = read_file("/usr/share/fonts/opentype/urw-base35/NimbusSans-Regular.otf");
    std::string program(as_text(fonts::Font(font).table("CFF ").bytes()));
    const std::string name = "filledrect";
    // Both names have ten letters, so nothing in the table moves and its offsets stay right.
    program.replace(program.find(name), name.size(), "bracketend");  // which nobody knows
    const std::vector<std::string> cases[] = {
        {"<</Type/Font/Subtype/Type3/FontBBox[0 0 1 1]/FontMatrix[1 0 0 1 0 0]/FirstChar 0"
         "/LastChar 0/Widths[1]/Encoding<</Differences[0/a0]>>/CharProcs<</a0 8 0 R>>>>",
         stream_object("1 0 0 0 1 1 d1 0 0 1 1 re f")},
        {"<</Type/Font/Subtype/Type1/BaseFont/ABCDEF+Parts/FirstChar 0/LastChar 0/Widths[500]"
         "/Encoding<</Differences[0/bracketend]>>/FontDescriptor 10 0 R>>",
         stream_object(program, "/Subtype/Type1C")},
    };
    for (std::vector<std::string> objects : cases) {
        objects.insert(objects.end(),
                       {"<</Type/Font/Subtype/Type1/BaseFont/Helvetica>>",
                        "<</Type/FontDescriptor/FontName/ABCDEF+Parts/Flags 4/FontBBox[0 0 999 999]"
                        "/ItalicAngle 0/Ascent 900/Descent -200/StemV 80/FontFile3 8 0 R>>"});
        open("BT /F 10 Tf 60 700 Td <00> Tj /H 10 Tf (mail) Tj 0 -50 Td (gone) Tj ET", objects,
             "/Resources<</Font<</F 7 0 R/H 9 0 R>>>>");
        ASSERT_EQ(apply(50, 640, 150, 665), "done");
        unpacked();
        // Given a new code without a text, such a sign could be read by its code alone. 21 is the
        // first code that the test after this one expects in simple fonts, and it reads as an
        // exclamation mark.
        EXPECT_EQ(pages_of(out).find('!'), std::string::npos) << objects.front();
        EXPECT_NE(pages_of(out).find("mail"), std::string::npos);
    }
}

// Office programs count letters as a text first uses them: "Vuk Pavic" would be left as " Pavic".
TEST_F(ApplyRedactions, NoFontTellsInWhichOrderLettersWereUsed) {
    const std::string first_text = "Vuk Bosnic", text = "posao";
    std::string letters;
    // Collects the twelve different letters in the order of first use. Their places, counted from
    // 1, become the codes: o is 6, s is 7, p is 11 and a is 12, so posao is written 0B06070C06.
    for (const char letter : first_text + text)
        if (letters.find(letter) == std::string::npos) letters += letter;
    const auto coded = [&](const std::string& shown, const std::string& before) {
        std::string out;
        for (const char letter : shown) {
            const auto code = static_cast<std::uint8_t>(letters.find(letter) + 1);
            out += before + hex_upper(ByteView(&code, 1));
        }
        return "<" + out + ">";
    };
    const auto face = fonts::dejavu_sans();
    std::string texts, widths, glyphs;
    for (std::size_t i = 0; i < letters.size(); ++i) {
        const auto glyph =
            pdfobj::FontFace(face).glyph_by_character(static_cast<std::uint8_t>(letters[i]));
        const auto code = static_cast<std::uint8_t>(i + 1);
        const std::string place = hex_upper(ByteView(&code, 1));
        texts += "<" + place + "> <00" + hex_upper(as_bytes(letters.substr(i, 1))) + ">\n";
        widths += "600 ";
        glyphs += static_cast<char>(glyph >> 8);
        glyphs += static_cast<char>(glyph);
    }
    const std::string count = std::to_string(letters.size());
    // The map is written for codes of one byte. For those of two bytes, before is 00 and is put
    // behind the first bracket of each line: <0B> becomes <000B>.
    const auto to_unicode = [&](const std::string& before) {
        std::string map = texts;
        for (std::size_t at = 0; !before.empty() && at < map.size(); at = map.find('\n', at) + 1)
            map.insert(at + 1, before);
        return stream_object("1 begincodespacerange <" + before + "00> <" + before +
                             "FF> endcodespacerange " + count + " beginbfchar\n" + map +
                             "endbfchar");
    };
    const std::string program = stream_object(std::string(as_text(face)));
    const std::string descriptor =
        "<</Type/FontDescriptor/FontName/ABCDEF+Sans/Flags 4/FontBBox[0 0 999 999]/ItalicAngle 0"
        "/Ascent 900/Descent -200/CapHeight 700/StemV 80/MaxWidth 999/FontFile2 9 0 R>>";
    const std::string drawing = "600 0 d0 0 0 300 ";
    // Five places are held for the objects 7 to 11, so the first letter drawn becomes 12, which is
    // size + 7. Only the font and its map fill two of them later.
    std::vector<std::string> drawn{"null", "null", "null", "null", "null"};
    std::string names, drawings;
    for (std::size_t i = 0; i < letters.size(); ++i) {
        names += "/l" + std::to_string(i);
        drawings += "/l" + std::to_string(i) + " " + std::to_string(drawn.size() + 7) + " 0 R";
        drawn.push_back(stream_object(drawing + std::to_string(100 + 10 * i) + " re f"));
    }
    drawn[0] =
        "<</Type/Font/Subtype/Type3/FontBBox[0 0 999 999]/FontMatrix[.001 0 0 .001 0 0]"
        "/FirstChar 1/LastChar " +
        count + "/Widths[" + widths + "]/Encoding<</Differences[1" + names + "]>>/CharProcs<<" +
        drawings + ">>/ToUnicode 8 0 R/Resources<<>>>>";
    drawn[1] = to_unicode("");
    // Fonts whose glyphs have names.
    std::string differences;
    for (const char letter : letters)
        differences += letter == ' ' ? "/space" : std::string("/") + letter;
    const auto named = [&](const std::string& program_key, const std::string& font_program) {
        return std::vector<std::string>{
            "<</Type/Font/Subtype/Type1/BaseFont/ABCDEF+Nimbus/FirstChar 1/LastChar " + count +
                "/Widths[" + widths + "]/Encoding<</Differences[1" + differences +
                "]>>/ToUnicode 8 0 R/FontDescriptor 10 0 R>>",
            to_unicode(""), font_program,
            "<</Type/FontDescriptor/FontName/ABCDEF+Nimbus/Flags 4/FontBBox[0 0 999 999]"
            "/ItalicAngle 0/Ascent 900/Descent -200/CapHeight 700/StemV 80/" +
                program_key + " 9 0 R>>"};
    };
    const Bytes compact = read_file("/usr/share/fonts/opentype/urw-base35/NimbusSans-Regular.otf");
    const std::string type1(
        as_text(read_file("/usr/share/fonts/type1/urw-base35/NimbusSans-Regular.t1")));
    // The readable part of the font ends with eexec and a line break, hence 5 + 1. Its length and
    // that of the rest are stated apart as /Length1 and /Length2.
    const std::size_t clear = type1.find("eexec") + 6;
    const struct {
        std::string name, before;
        std::vector<std::string> objects;  // from 7 on; the first is the font
    } cases[] = {
        {"composite",
         "00",
         {"<</Type/Font/Subtype/Type0/BaseFont/ABCDEF+Sans/Encoding/Identity-H/ToUnicode 8 0 R"
          "/DescendantFonts[10 0 R]>>",
          to_unicode("00"), program,
          "<</Type/Font/Subtype/CIDFontType2/BaseFont/ABCDEF+Sans/CIDSystemInfo<</Registry(Adobe)"
          "/Ordering(Identity)/Supplement 0>>/W[1[" +
              widths +
              "]]/CIDToGIDMap 12 0 R"
              "/FontDescriptor 11 0 R>>",
          descriptor, stream_object(std::string(2, '\0') + glyphs)}},
        {"drawn", "", drawn},
        {"compact", "",
         named("FontFile3",
               stream_object(std::string(as_text(fonts::Font(compact).table("CFF ").bytes())),
                             "/Subtype/Type1C"))},
        {"Type 1", "",
         named("FontFile",
               stream_object(type1, "/Length1 " + std::to_string(clear) + "/Length2 " +
                                        std::to_string(type1.size() - clear) + "/Length3 0"))},
    };
    for (const auto& font : cases) {
        open("BT /F 10 Tf 60 700 Td " + coded(first_text, font.before) + " Tj 0 -50 Td " +
                 coded(text, font.before) + " Tj ET",
             font.objects, "/Resources<</Font<</F 7 0 R>>>>");
        ASSERT_EQ(apply(50, 690, 300, 715), "done") << font.name;
        const std::string file = unpacked();
        EXPECT_EQ(pages_of(out), "posao||") << font.name;
        std::string order;
        const std::size_t begin = file.find("beginbfchar"), end = file.find("endbfchar");
        // Reads the letters from the lines of the map: the two digits after > <00 are the letter,
        // so <21> <0061> gives a. The order has to be that of the alphabet, which tells nothing of
        // the text.
        for (std::size_t at = begin; (at = file.find("> <00", at)) < end; at += 5)
            order += static_cast<char>(std::stoi(file.substr(at + 5, 2), nullptr, 16));
        EXPECT_EQ(order, "aops") << font.name;
        // The first letter of the alphabet comes first, without a gap after it.
        EXPECT_NE(file.find(font.before.empty() ? "<21> <0061>" : "<0001> <0061>"),
                  std::string::npos)
            << font.name;
        if (font.before.empty()) continue;
        // Nor how far the letters reached that are gone.
        EXPECT_EQ(file.find("/MaxWidth"), std::string::npos);
        // The TrueType program begins with the bytes 0, 1, 0, 0. What the font says of itself as a
        // whole has to be worked out again from the letters that are left.
        const std::size_t program_begin = file.find(std::string("\0\1\0\0", 4));
        ASSERT_NE(program_begin, std::string::npos);
        const std::string left = file.substr(program_begin);
        const fonts::Font cut(as_bytes(left)), whole(face);
        int widest = 0;
        for (std::uint16_t glyph = 0; glyph < cut.glyph_count(); ++glyph)
            widest = std::max<int>(widest, cut.advance(glyph).value_or(0));
        // The value at 10 in hhea is the greatest advance width; in maxp, 6 holds the greatest
        // number of points in a glyph and 30 the depth of composed glyphs. Old values would tell
        // of letters that are gone.
        EXPECT_EQ(cut.table("hhea").u16(10), widest);
        EXPECT_LT(cut.metrics().bbox[2], whole.metrics().bbox[2]);
        EXPECT_LT(cut.table("maxp").u16(6), whole.table("maxp").u16(6));
        EXPECT_EQ(cut.table("maxp").u16(30), 0);  // no letter is made of others
    }
}

// Digits of one width, say, of which their font does not tell what they are. Without a text, the
// code of one among so many is taken for a blank.
TEST_F(ApplyRedactions, LettersWithoutATextStay) {
    const fonts::Font face(fonts::dejavu_sans());
    const pdfobj::FontFace characters(fonts::dejavu_sans());
    std::set<std::uint32_t> named;
    for (char32_t letter = 0; letter < 0x20000; ++letter)
        named.insert(characters.glyph_by_character(letter));
    Bytes codes;
    for (char32_t letter = U'A'; letter <= U'B'; ++letter)
        append_big_endian(codes, characters.glyph_by_character(letter), 2);
    // Two bytes a glyph, so 80 bytes are 40 codes: A, B and 38 that no character leads to. The
    // first line shows A and B, and the second one shows all 40, so no letter is lost with the
    // first line.
    for (std::uint16_t glyph = 1000; codes.size() < 80; ++glyph)
        if (!named.contains(glyph) && face.advance(glyph).value_or(0) > 0)
            append_big_endian(codes, glyph, 2);
    const std::string text = hex_upper(codes);
    open("BT /F 10 Tf 60 700 Td <" + text.substr(0, 8) + "> Tj 0 -50 Td <" + text + "> Tj ET",
         {"<</Type/Font/Subtype/Type0/BaseFont/Sans/Encoding/Identity-H/DescendantFonts[8 0 R]>>",
          "<</Type/Font/Subtype/CIDFontType2/BaseFont/Sans/CIDSystemInfo<</Registry(Adobe)"
          "/Ordering(Identity)/Supplement 0>>/DW 900/CIDToGIDMap/Identity/FontDescriptor 9 0 R>>",
          "<</Type/FontDescriptor/FontName/Sans/Flags 4/FontBBox[0 0 999 999]/ItalicAngle 0"
          "/Ascent 900/Descent -200/CapHeight 700/StemV 80/FontFile2 10 0 R>>",
          stream_object(std::string(as_text(fonts::dejavu_sans())))},
         "/Resources<</Font<</F 7 0 R>>>>");
    ASSERT_EQ(apply(50, 690, 300, 720), "done");
    // Numbered from 1, the 40 letters include code 20 hexadecimal, which is 32. Without an entry
    // it would be taken for a blank, so it has to be given the sign for an unknown character.
    EXPECT_NE(unpacked().find("<0020> <FFFD>"), std::string::npos);
}

// Some fonts have characters for codes, and say so by a name where a list is due.
TEST_F(ApplyRedactions, WhatIsLeftCanStillBeSearched) {
    const auto face = fonts::dejavu_sans();
    // The map leads from each code below 80 hexadecimal to the glyph of that same character, so
    // the codes are characters, as /ToUnicode/Identity-H says. If the letters that stay get new
    // codes, that name would no longer be true, and the text has to be given in another way.
    Bytes glyphs;
    for (char32_t code = 0; code < 0x80; ++code)
        append_big_endian(glyphs, pdfobj::FontFace(face).glyph_by_character(code), 2);
    open("BT /F 10 Tf 60 700 Td <00760075006B> Tj 0 -50 Td <006C006500660074> Tj ET",
         {"<</Type/Font/Subtype/Type0/BaseFont/ABCDEF+Sans/Encoding/Identity-H"
          "/ToUnicode/Identity-H/DescendantFonts[8 0 R]>>",
          "<</Type/Font/Subtype/CIDFontType2/BaseFont/ABCDEF+Sans/CIDSystemInfo<</Registry(Adobe)"
          "/Ordering(Identity)/Supplement 0>>/DW 600/CIDToGIDMap 9 0 R/FontDescriptor 10 0 R>>",
          stream_object(std::string(as_text(glyphs))),
          "<</Type/FontDescriptor/FontName/ABCDEF+Sans/Flags 4/FontBBox[0 0 999 999]/ItalicAngle 0"
          "/Ascent 900/Descent -200/CapHeight 700/StemV 80/FontFile2 11 0 R>>",
          stream_object(std::string(as_text(face)))},
         "/Resources<</Font<</F 7 0 R>>>>");
    ASSERT_EQ(apply(50, 690, 300, 715), "done");
    unpacked();
    EXPECT_EQ(pages_of(out), "left||");
}

TEST_F(ApplyRedactions, CommentsElsewhereLoseTheWords) {
    open("BT /F1 10 Tf 60 700 Td (secret) Tj 0 -300 Td (known) Tj ET", {},
         "/Annots[<</Subtype/Text/Rect[400 100 420 120]/Contents(Ask the secret known man)>>]");
    // The comment lies far from the mark, at 400, 100. Its word turns into one block, and known
    // stays, since the mark does not cover it on the page.
    ASSERT_EQ(apply(50, 690, 150, 720), "done");
    const std::string file = unpacked();
    EXPECT_EQ(file.find("secret"), std::string::npos);
    const std::string comments = text("list_comments");
    EXPECT_NE(comments.find("Ask the \u2588 known man"), std::string::npos) << comments;
}

// Nor does an invoice that is attached stand in the way.
TEST_F(ApplyRedactions, OtherWebAddressesStayWhole) {
    open("BT /F1 10 Tf 60 700 Td (http://www.secret.org) Tj ET",
         {"null", stream_object("<Web>http://www.court.org</Web>")},
         "/Annots[<</Subtype/Text/Rect[400 100 420 120]/Contents(See https://www.court.org)>>]",
         "/Names<</EmbeddedFiles<</Names[(a)<</Type/Filespec/F(a)/EF<</F 8 0 R>>>>]>>>>");
    // The blacked out address shares http, www and org with the others. Only what makes it that
    // address may count, or the comment would lose its own and the attachment would stop the whole
    // request.
    ASSERT_EQ(apply(50, 690, 250, 720), "done");
    const std::string comments = text("list_comments");
    EXPECT_NE(comments.find("See https://www.court.org"), std::string::npos) << comments;
}

// Each of her names is still there, but not she.
TEST_F(ApplyRedactions, NamesAreLookedForTogether) {
    const struct {
        const char *title, *remains;
    } cases[] = {{"Report of Milena Horvat", "Report of \xE2\x96\x88"},
                 {"Horvat, Milena: report", "\xE2\x96\x88: report"},
                 {"Report of Goran Horvat", "Report of Goran Horvat"},
                 {"Milena and the knee", "Milena and the knee"}};
    // The full name is blacked out on the first line, while the second still has each part of it
    // with another partner and both parts with a letter between them. A title loses the name when
    // both parts stand together, in either order; with one part alone it stays.
    for (const auto& [title, remains] : cases) {
        write_file(pdf,
                   build_pdf({"<</Type/Catalog/Pages 2 0 R>>",
                              "<</Type/Pages/Kids[3 0 R]/Count 1/MediaBox[0 0 600 800]>>",
                              "<</Type/Page/Parent 2 0 R/Contents 4 0 R/Resources<</Font<</F1 " +
                                  font + ">>>>>>",
                              stream_object("BT /F1 10 Tf 60 700 Td (Milena Horvat) Tj 0 -50 Td "
                                            "(Goran Horvat, Milena Simic, Milena A. Horvat, "
                                            "milena.horvat@example.org) Tj ET"),
                              "<</Title(" + std::string(title) + ")>>"},
                             "/Info 5 0 R"));
        id = program.open(pdf);
        ASSERT_EQ(apply(50, 690, 300, 715), "done") << title;
        save();
        EXPECT_NE(output_of("pdfinfo", {out}).find(" " + std::string(remains) + "\n"),
                  std::string::npos)
            << title << '\n'
            << output_of("pdfinfo", {out});
    }
}

TEST_F(ApplyRedactions, LayersThatAreOffLoseTheWords) {
    open(
        "BT /F1 10 Tf 60 700 Td (secret) Tj ET /OC /L BDC BT /F1 10 Tf 60 500 Td (ask the secret "
        "man) Tj ET EMC",
        {"<</Type/OCG/Name(Notes)>>"},
        "/Resources<</Font<</F1 " + font + ">>/Properties<</L 7 0 R>>>>",
        "/OCProperties<</OCGs[7 0 R]/D<</OFF[7 0 R]>>>>");
    // The words at 500 lie outside the mark, but their layer is off and nobody sees them there. So
    // the secret goes from them as well, and the rest of the line stays.
    ASSERT_EQ(apply(50, 690, 150, 720), "done");
    const std::string file = unpacked();
    EXPECT_EQ(file.find("secret"), std::string::npos);
    EXPECT_NE(file.find("(ask the "), std::string::npos) << file;
}

// It stays, as somebody has to sign there.
TEST_F(ApplyRedactions, FieldsForSignaturesShowNothingUnderAMark) {
    // The whole field, and its second word.
    for (const auto& [left, remains] : {std::pair{50, ""}, {86, "kept"}}) {
        open("",
             {"<</Type/Annot/Subtype/Widget/FT/Sig/T(tenant)/Rect[60 690 260 710]/AP<</N 8 0 R>>>>",
              stream_object("BT /F1 10 Tf 2 5 Td (kept secret) Tj ET",
                            "/Type/XObject/Subtype/Form/BBox[0 0 200 20]/Resources<</Font<</F1 " +
                                font + ">>>>")},
             "/Annots[7 0 R]", "/AcroForm<</Fields[7 0 R]>>");
        // The text begins at 62, so kept ends at 86 and the secret begins at 92. A mark from 86
        // leaves the first word, one from 50 covers all of the field. The field with its name
        // stays in both cases.
        ASSERT_EQ(apply(left, 680, 300, 720), "done");
        const std::string file = unpacked();
        EXPECT_EQ(file.find("secret"), std::string::npos);
        EXPECT_NE(file.find("(tenant)"), std::string::npos);
        EXPECT_EQ(pages_of(out), std::string(remains) + "||");
    }
}

// One that is cut would cover another, or be covered, if it became a part of the page.
TEST_F(ApplyRedactions, NotesKeepTheirPlaceAboveOthers) {
    const auto look = [](const std::string& colour, const std::string& text) {
        return stream_object(
            colour + " rg 0 0 200 50 re f 0 g BT /F1 10 Tf 5 20 Td (" + text + ") Tj ET",
            "/Type/XObject/Subtype/Form/BBox[0 0 200 50]/Resources<</Font<</F1 " + font + ">>>>");
    };
    const std::string note = "<</Type/Annot/Subtype/FreeText/F 4/Rect[60 690 260 740]/AP<</N ";
    open("",
         {note + "8 0 R>>>>", look("1 0 0", "hidden"), note + "10 0 R>>>>",
          look("0 1 0", "kept secret")},
         "/Annots[7 0 R 9 0 R]");
    // Both notes fill the same rectangle, green above red. In the drawing the secret begins at 60
    // + 5 + 30 = 95 and ends at 131, and the mark covers just that.
    ASSERT_EQ(apply(94, 700, 132, 725), "done");
    save();
    output_of("pdftoppm", {"-png", "-r", "72", "-l", "1", "-singlefile", out, folder / "page"});
    const Image page = decode_image(read_file(folder / "page.png"));
    const auto colour = [&](std::size_t x, std::size_t y) {
        const std::size_t at = ((800 - y) * page.width + x) * page.channels;
        return Bytes(page.pixels.begin() + static_cast<std::ptrdiff_t>(at),
                     page.pixels.begin() + static_cast<std::ptrdiff_t>(at + 3));
    };
    // Beside the mark the upper note must still hide the red one, and under the mark it is black.
    EXPECT_EQ(colour(200, 695), (Bytes{0, 255, 0}));
    EXPECT_EQ(colour(110, 710), (Bytes{0, 0, 0}));
    EXPECT_EQ(unpacked().find("secret"), std::string::npos);
}

TEST_F(ApplyRedactions, WordsThatStillStandElsewhereStayInTitles) {
    open("BT /F1 10 Tf 60 700 Td (Smith) Tj 0 -100 Td (Smith) Tj ET",
         {"<</First 8 0 R/Last 8 0 R>>", "<</Title(On Smith)/Parent 7 0 R>>"}, "",
         "/Outlines 7 0 R");
    // Only the first of the two is marked. The other can still be read at 600, so the bookmark
    // gives nothing away.
    ASSERT_EQ(apply(50, 690, 150, 720), "done");
    EXPECT_NE(unpacked().find("(On Smith)"), std::string::npos);
}

TEST_F(ApplyRedactions, AnnotationsAndFieldsUnderMarksGoWithTheirValues) {
    // 8 is the note under the mark, 9 the answer to it, and 10 a field that is shown twice, by 11
    // under the mark and by 12 elsewhere. 14 is a link from 300 to 400, 15 the window of the note,
    // which reaches past the mark, and 16 such a window without a note.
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
    // A mark up to 350 would cut the link in two, so the request is refused. The second call
    // leaves the link out and goes through.
    EXPECT_TRUE(apply(100, 500, 350, 600)
                    .starts_with("error: A Link annotation on this page "
                                 "crosses the edge of a marked region."));
    ASSERT_EQ(apply(100, 500, 200, 600), "done");
    const std::string file = unpacked();
    EXPECT_EQ(file.find("secret"), std::string::npos);
    EXPECT_NE(file.find("http://a"), std::string::npos);
    EXPECT_NE(file.find("(name)"), std::string::npos);  // the other widget stays
}

// Their addresses can tell the word.
TEST_F(ApplyRedactions, LinksThatDrawNothingGoWithTheirWords) {
    open("BT /F1 10 Tf 60 700 Td (Hello secret) Tj ET", {},
         "/Annots[<</Type/Annot/Subtype/Link"
         "/Border[0 0 0]/Rect[90 690 200 715]/A<</S/URI/URI(http://a.org/p/71)>>>>]");
    // The link reaches to 200 and the mark ends at 140, so it crosses the edge as in the test
    // before. Its border has no width, though, and so it is taken away instead of stopping the
    // request.
    ASSERT_EQ(apply(95, 698, 140, 708), "done");
    EXPECT_EQ(unpacked().find("a.org"), std::string::npos);
    EXPECT_EQ(pages_of(out), "Hello||");
}

// Lists show all of their choices.
TEST_F(ApplyRedactions, ChoicesOfOtherFieldsLoseTheWords) {
    const std::string choice = "/Type/Annot/Subtype/Widget/FT/Ch/Opt[(Secret)(b)]/DA(/Helv 9 Tf)";
    const Rect marks[] = {{90, 490, 210, 610}, {50, 690, 150, 720}};  // the list, and a word
    for (const Rect& mark : marks) {
        // The first mark covers the list, with no secret in the page's text; the second covers the
        // word on the page, away from both fields. The top of the mark tells the two apart: 610
        // and 720. In both rounds the choice must also go from the menu, which lies outside either
        // mark.
        open("BT /F1 10 Tf 60 700 Td (" + std::string(mark.top > 700 ? "Secret" : "Text") +
                 ") Tj ET",
             {"<</F 0>>", "<<" + choice + "/T(list)/Rect[100 500 200 600]>>",
              "<<" + choice + "/T(menu)/Ff 131072/V(b)/Rect[100 300 200 320]>>"},
             "/Annots[8 0 R 9 0 R]", "/AcroForm<</Fields[8 0 R 9 0 R]>>");
        ASSERT_EQ(apply(mark.left, mark.bottom, mark.right, mark.top), "done");
        EXPECT_EQ(unpacked().find("Secret"), std::string::npos) << mark.top;
    }
}

TEST_F(ApplyRedactions, StoredMarksAreAppliedAndGo) {
    open("BT /F1 10 Tf 60 700 Td (Hello secret) Tj ET");
    text("add_redact_mark",
         {{"page", 0}, {"rect", {{"x", 0.16}, {"y", 0.1}, {"width", 0.1}, {"height", 0.05}}}});
    // No areas are sent, so the stored one is used. It reaches from 96 to 156 and from 680 to 720,
    // and Hello ends at 90. Once applied, the mark itself must be gone.
    const json answer = json::parse(text("apply_redactions", {{"redactions", json::array()}}));
    EXPECT_EQ(answer["changed"], true);
    EXPECT_EQ(text("list_redact_marks"), "[]");
    EXPECT_EQ(unpacked().find("secret"), std::string::npos);
    EXPECT_EQ(pages_of(out), "Hello||");
}

}  // namespace
}  // namespace orvan::commands
