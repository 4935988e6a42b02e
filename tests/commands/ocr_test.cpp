/*
 * Runs text recognition over scans built in memory, mostly with a shell script in Tesseract's
 * place, and reads the saved results with outside tools. A test opens a document, changes the
 * script's answer where the default will not do, starts recognition and compares words with their
 * edges, page states, doubtful words or ink. The script answers in pixels of a page drawn at 300
 * to the inch, so the places expected in points can be worked out beforehand. The engine is chosen
 * by environment variables, which the whole process shares; the fixture therefore sets and removes
 * them.
 */
#include <gtest/gtest.h>

#include <algorithm>
#include <atomic>
#include <cctype>
#include <cmath>
#include <cstdlib>
#include <regex>

#include "base/image.h"
#include "ocr/deskew.h"
#include "support/open_file.h"
#include "support/pdf_builder.h"
#include "support/pdf_reading.h"

namespace orvan::commands {
namespace {

using nlohmann::json;

// One picture that fills a page of 288 x 384 points: 1200 x 1600 pixels when it is drawn.
std::string scan_content(const std::string& more = "") {
    // At 300 pixels to the inch, 288 / 72 * 300 = 1200, so a pixel is 0.24 points. What is added
    // comes after Q and is thus measured in points of the page, not in parts of the picture.
    return "q 288 0 0 384 0 0 cm /Im Do Q" + more;
}

// Lines that are 5 degrees from level.
std::string crooked_scan() {
    // The matrix holds the cosine and sine of 5 degrees. Under it lie 17 bars, from y = 100 to y =
    // 292, which the single f at the end fills together.
    std::string content = scan_content(" 0 g 0.9962 -0.0872 0.0872 0.9962 0 20 cm ");
    for (int y = 100; y < 300; y += 12)
        content += "40 " + std::to_string(y) + " 200 4 re ";
    return content + 'f';
}

// Empty entries stand for a plain page of 288 x 384 points. Entries that are given replace that
// /MediaBox, so they have to bring their own.
struct ScanPage {
    std::string entries{};
    std::string content = scan_content();
};

// Objects 1 to 5 are fixed, so the first page is object 6 with its contents in 7, the next 8 and
// 9. Of `more` just the first string is used: it becomes object 5, which the resources call /Fm.
Bytes scan_pdf(const std::vector<ScanPage>& pages, const std::vector<std::string>& more = {}) {
    std::vector<std::string> objects = {
        "<</Type/Catalog/Pages 2 0 R>>", "",
        stream_object(std::string(4, '\xF0'),
                      "/Type/XObject/Subtype/Image/Width 2/Height 2/BitsPerComponent 8"
                      "/ColorSpace/DeviceGray"),
        "<</XObject<</Im 3 0 R/Fm 5 0 R>>/Font<</F1<</Type/Font/Subtype/Type1"
        "/BaseFont/Helvetica/Encoding/WinAnsiEncoding>>>>>>"};
    objects.push_back(more.empty() ? "null" : more.front());
    std::string kids;
    for (const ScanPage& page : pages) {
        kids += std::to_string(objects.size() + 1) + " 0 R ";
        const std::string entries = page.entries.empty() ? "/MediaBox[0 0 288 384]" : page.entries;
        objects.push_back("<</Type/Page/Parent 2 0 R/Resources 4 0 R/Contents " +
                          std::to_string(objects.size() + 2) + " 0 R" + entries + ">>");
        objects.push_back(stream_object(page.content));
    }
    // Object 2 was left empty until here, as the numbers of the pages are known only after the
    // loop.
    objects[1] = "<</Type/Pages/Kids[" + kids + "]/Count " + std::to_string(pages.size()) + ">>";
    return build_pdf(objects);
}

// What Tesseract answers for a line of 12 points: "Good" is read well, "dcg" not.
constexpr const char* good_dcg =
    "<html><div class='ocr_page'><span class='ocr_line' title='bbox 100 200 400 250; "
    "baseline 0 -10; x_size 50; x_descenders 10'>"
    "<span class='ocrx_word' title='bbox 100 200 220 240; x_wconf 95'>Good</span> "
    "<span class='ocrx_word' title='bbox 250 200 350 250; x_wconf 60'>dcg</span>"
    "</span></div></html>";

// A small script stands in Tesseract's place, so that its answers are known.
class Ocr : public OpenFile {
  protected:
    Ocr() {
        ::setenv("ORVANPDF_TESSERACT_BIN", (folder / "tesseract").c_str(), 1);
        ::setenv("ORVANPDF_TESSDATA_DIR", folder.path().c_str(), 1);
        // Empty files are enough, since the script does not read them: a language counts as
        // present by the name of its file.
        for (const char* language : {"eng", "osd"})
            write("" + std::string(language) + ".traineddata", "");
        // The script reads this file when it runs, so a test can change the answer without writing
        // the script anew.
        write("answer", good_dcg);
        answer_with("cat \"$folder/answer\"");
    }
    // Without this, later tests of the same process would still be sent to this script.
    ~Ocr() override {
        ::unsetenv("ORVANPDF_TESSERACT_BIN");
        ::unsetenv("ORVANPDF_TESSDATA_DIR");
    }

    void write(const std::string& name, const std::string& text) {
        write_file(folder / name, as_bytes(text));
    }
    // Orientations are asked for with "--psm 0".
    void answer_with(const std::string& script, const std::string& orientation = "exit 1") {
        // The pattern has no star after '--psm 0', so that has to be the end of the arguments. By
        // default the orientation fails, and pages are not turned.
        write("tesseract", "#!/bin/sh\nfolder=" + folder.path().string() +
                               "\ncase \"$*\" in *'--psm 0') " + orientation + ";; *) " + script +
                               ";; esac\n");
        // A file that was merely written could not be started as a program.
        std::filesystem::permissions(folder / "tesseract", std::filesystem::perms::owner_all);
    }

    // Lays `spec` over the defaults key by key, so a list that is given replaces the default list
    // as a whole. An error comes back as a JSON string and success as an object, which is how
    // callers tell them apart.
    json recognise(const json& spec = {}) {
        json whole = {{"pages", {0}}, {"languages", {"eng"}}, {"output", "searchable"}};
        // A spec of {} arrives here as null, which update() would refuse with an exception.
        whole.update(spec.is_null() ? json::object() : spec);
        const std::string answer =
            text("run_ocr", {{"spec", whole}, {"onProgress", json{{"$channel", "progress"}}}});
        return answer.starts_with("error: ") ? json(answer) : json::parse(answer);
    }

    // "Good 24 48 53 60 |": each word with its left, top, right and bottom, to whole points.
    std::string words() {
        // Writes `out` anew, which the helpers that look at its pictures or pages rely on.
        save();
        output_of("qpdf", {"--check", out});
        const std::string text = output_of("pdftotext", {"-cropbox", "-bbox", out, "-"});
        const std::regex word("xMin=\"(.*?)\" yMin=\"(.*?)\" xMax=\"(.*?)\" yMax=\"(.*?)\">(.*?)<");
        std::string all;
        for (std::sregex_iterator at(text.begin(), text.end(), word), end; at != end; ++at) {
            all += (*at)[5].str();
            // Groups 1 and 3 are xMin and xMax, so a word is told by its left and right edge.
            // "Good" spans the pixels 100 to 220: times 0.24 that is 24 and 52.8, which gives
            // "Good 24 53|". In the same way 250 to 350 gives "dcg 60 84|".
            for (const std::size_t side : {1U, 3U})
                all += ' ' + std::to_string(std::lround(std::stod((*at)[side])));
            all += '|';
        }
        return all;
    }
};

TEST_F(Ocr, WordsLieOverTheirPictures) {
    // Cropped and turned, each of these shows 288 x 384 points: [40 50 424 338] is 384 x 288, and
    // a turn by 270 degrees swaps the sides. The same pixels must therefore land on the same
    // places in view, although the axes of the pages differ.
    const char* const boxes[] = {
        "/MediaBox[0 0 288 384]",
        "/MediaBox[0 0 384 288]/Rotate 90",
        "/MediaBox[0 0 288 384]/Rotate 180",
        "/MediaBox[-20 10 500 600]/CropBox[40 50 424 338]/Rotate 270",
        "/MediaBox[-20 10 500 600]/CropBox[40 50 328 434]",
    };
    for (const char* const page : boxes) {
        for (const char* const output : {"searchable", "searchableExact", "editable"}) {
            SCOPED_TRACE(std::string(page) + output);
            // A picture of 600 x 600 from the origin covers each of the visible areas, wherever
            // its crop box begins.
            open(scan_pdf({{page, "q 600 0 0 600 0 0 cm /Im Do Q"}}));
            const json answer = recognise({{"output", output}});
            ASSERT_TRUE(answer.is_object()) << answer;
            // Where it is written anew, a word has the room of its letters as well.
            const bool is_written_anew = answer["pages"][0]["status"] == "recognized" &&
                                         output == std::string_view("editable");
            EXPECT_EQ(words(), is_written_anew ? "Good 23 54|dcg 59 85|" : "Good 24 53|dcg 60 84|");
        }
    }
}

TEST_F(Ocr, AnswersWhatItFound) {
    // One page of each kind: a scan, a page with visible text, and one with a drawing but neither
    // picture nor text.
    open(scan_pdf({{}, {{}, "BT /F1 12 Tf 20 20 Td (text) Tj ET"}, {{}, "0 0 9 9 re f"}}));
    std::vector<std::string> stages;
    std::mutex mutex;
    program.on_message = [&](const std::string& message) {
        // The lock allows for messages that come from more than one thread.
        const std::lock_guard lock(mutex);
        stages.push_back(json::parse(message)["stage"]);
    };
    // Out of order and with page 0 twice; the answer has each page once, in the order of the
    // document.
    const json answer = recognise({{"pages", {2, 0, 1, 0}}});
    std::string found;
    for (const json& page : answer["pages"]) {
        found += page["page"].dump() + page["status"].get<std::string>() +
                 page["wordCount"].dump() + page["suspectCount"].dump() + ' ';
    }
    // An entry is the page, its status, its words and the doubtful ones among them:
    // "0recognized21" is page 0 with two words, of which "dcg" is doubtful.
    EXPECT_EQ(found, "0recognized21 1skippedHasText00 2skippedEmpty00 ");
    EXPECT_EQ(stages, (std::vector<std::string>{"started", "preparing", "recognizing",
                                                "recognizing", "recognizing", "applying"}));
    ASSERT_EQ(answer["suspects"].size(), 1U);
    const json& suspect = answer["suspects"][0];
    EXPECT_EQ(suspect["text"], "dcg");
    // Boxes are told in parts of the page, not in points or pixels: "dcg" begins at pixel 250 of
    // 1200 and is 50 of 1600 high.
    EXPECT_NEAR(suspect["bbox"]["x"].get<double>(), 250.0 / 1200, 1e-5);
    EXPECT_NEAR(suspect["bbox"]["h"].get<double>(), 50.0 / 1600, 1e-5);
    const Image snippet = decode_image(base64_decode(suspect["snippetPng"].get<std::string>()));
    // The word is 100 pixels wide, from 250 to 350, and its picture has 8 pixels more.
    EXPECT_EQ(snippet.width, 108U);
    EXPECT_EQ(text("ocr_page_class", {{"page", 0}}), "\"invisibleOcrOnly\"");
    EXPECT_EQ(text("ocr_page_class", {{"page", 3}}), "error: Page index out of range.");
    // One step back takes everything away.
    text("restore_document_from_bytes", {{"bytes", answer["undoSnapshot"]}});
    EXPECT_EQ(text("ocr_page_class", {{"page", 0}}), "\"imageOnly\"");
}

// Page numbers and watermarks make no page of text. They stay upright when the scan is crooked.
TEST_F(Ocr, StampedScansAreStillScans) {
    const json black = {{"r", 0}, {"g", 0}, {"b", 0}, {"a", 255}};
    const json number = {{"footerCenter", "{page}"}, {"fontSize", 10}, {"color", black},
                         {"marginPts", 20},          {"pages", {0}},   {"startNumber", 1}};
    const json watermark = {{"kind", "text"},  {"text", "DRAFT"},  {"opacity", 1},
                            {"scale", 1},      {"rotationDeg", 0}, {"placement", "center"},
                            {"behind", false}, {"pages", {0}}};
    open(scan_pdf({{{}, crooked_scan()}}));
    answer("apply_header_footer", {{"spec", number}});
    answer("apply_watermark", {{"spec", watermark}});
    // Taken before recognition. The same string has to turn up again afterwards, with the same
    // edges, which would have moved if the stamps had been turned along with the scan.
    const std::string stamps = words();
    EXPECT_EQ(recognise()["pages"][0]["status"], "recognized");
    const std::string all = words();
    EXPECT_NE(all.find(stamps), std::string::npos) << all;
    EXPECT_NE(all.find("Good"), std::string::npos) << all;
}

TEST_F(Ocr, StraightensCrookedScans) {
    // Draws the saved page and measures the angle of its lines, so it sees what a reader would
    // see, not what the program says of it.
    const auto skew_after = [&](const char* output) {
        open(scan_pdf({{{}, crooked_scan()}}));
        recognise({{"output", output}});
        save();
        output_of("pdftoppm", {"-r", "150", "-gray", "-png", "-singlefile", out, folder / "page"});
        const Image page = decode_image(read_file(folder / "page.png"));
        Image grey{page.width, page.height, 1, {}};
        // One value for each pixel is enough, since the page was drawn in grey and its colour
        // channels are alike.
        for (std::size_t i = 0; i < page.pixels.size(); i += page.channels)
            grey.pixels.push_back(page.pixels[i]);
        return ocr::measure_skew(grey);
    };
    EXPECT_NEAR(skew_after("searchableExact"), 5, 0.1);
    EXPECT_NEAR(skew_after("searchable"), 0, 0.1);
    // The open document is still the one straightened just above: on the level page the words have
    // their usual places.
    EXPECT_EQ(words(), "Good 24 53|dcg 60 84|");
    // Without a single word that makes sense, it is no text that lies crooked.
    write("answer", "<html><div class='ocr_page'></div></html>");
    EXPECT_NEAR(skew_after("searchable"), 5, 0.1);
}

// What was marked to be blacked out, or noted, would lie beside its words otherwise.
TEST_F(Ocr, ScansWithMarksStayAsTheyLie) {
    // `prepare` works on the open document, between opening and recognition. The usual places of
    // the words serve as the sign that the scan was made level; over a scan left crooked they have
    // other edges.
    const auto straightened_after = [&](const char* page, const auto& prepare, const json& spec) {
        open(scan_pdf({{page, crooked_scan()}}));
        prepare();
        recognise(spec);
        return words() == "Good 24 53|dcg 60 84|";
    };
    const auto nothing = [] {};
    const auto mark = [&] { text("add_redact_page_marks", {{"pages", {0}}}); };
    const char* const note =
        "/MediaBox[0 0 288 384]/Annots[<</Type/Annot/Subtype/Square/Rect[9 9 50 50]>>]";
    EXPECT_TRUE(straightened_after("", nothing, {}));
    EXPECT_FALSE(straightened_after("", mark, {}));
    EXPECT_FALSE(straightened_after(note, nothing, {}));
    // This page carries no mark or note in the file. The caller names it in drawnOn, and that
    // alone keeps the scan as it lies.
    EXPECT_FALSE(straightened_after("", nothing, {{"drawnOn", {0}}}));
}

TEST_F(Ocr, TurnsPagesThatLieOnTheirSide) {
    // A confidence of 2.0 is just enough for a page to be turned, as the 1.99 further down is not.
    answer_with("cat \"$folder/answer\"", "echo 'Rotate: 90'; echo 'Orientation confidence: 2.0'");
    open(scan_pdf({{"/MediaBox[0 0 384 288]", "q 384 0 0 288 0 0 cm /Im Do Q"}}));
    // The exact output leaves the page as it lies, even when the orientation is sure. The default
    // output then turns the same document.
    recognise({{"output", "searchableExact"}});
    EXPECT_EQ(unpacked().find("/Rotate"), std::string::npos);
    recognise();
    EXPECT_NE(unpacked().find("/Rotate 90"), std::string::npos);
    EXPECT_EQ(words(), "Good 24 53|dcg 60 84|");
    // The script still says 90 although the page has been turned by now. At 1.99 that is ignored;
    // otherwise the page would go on from 90 to 180.
    answer_with("cat \"$folder/answer\"", "echo 'Rotate: 90'; echo 'Orientation confidence: 1.99'");
    recognise();
    EXPECT_NE(unpacked().find("/Rotate 90"), std::string::npos);
}

TEST_F(Ocr, AnEarlierLayerGoes) {
    // Text in mode 3 is not painted. It stands in the page's own content and once more in the form
    // /Fm, and has to go from both.
    const std::string layer = "BT 3 Tr /F1 12 Tf 20 20 Td (old) Tj ET";
    const std::string form =
        stream_object(layer, "/Type/XObject/Subtype/Form/BBox[0 0 300 400]/Resources 4 0 R");
    open(scan_pdf({{{}, scan_content(' ' + layer + " /Fm Do")}}, {form}));
    // Run twice, so that the second run also meets the layer that the first one wrote.
    recognise();
    recognise();
    const std::string file = unpacked();
    EXPECT_EQ(file.find("(old)"), std::string::npos);
    EXPECT_EQ(words(), "Good 24 53|dcg 60 84|");
    std::size_t shown = 0;
    // The words are written as hexadecimal strings, whose end is ">" before Tj. Two of them are
    // the two words of a single layer; a layer left over from the first run would make four.
    for (std::size_t at = 0; (at = file.find(">Tj", at)) != std::string::npos; ++at)
        ++shown;
    EXPECT_EQ(shown, 2U) << file;
}

TEST_F(Ocr, CorrectsWordsInTheirPlaces) {
    for (const char* const page : {"/MediaBox[0 0 288 384]", "/MediaBox[0 0 384 288]/Rotate 90"}) {
        SCOPED_TRACE(page);
        // 400 x 400 covers the page in both shapes, upright and lying.
        open(scan_pdf({{page, "q 400 0 0 400 0 0 cm /Im Do Q"}}));
        const json suspect = recognise()["suspects"][0];
        // Answers the error or, if there is none, the words as they stand after the correction.
        // The parameter `text` hides the method of that name, hence `this->`.
        const auto correct = [&](const std::string& text, const json& box) {
            const json correction = {{"page", 0}, {"bbox", box}, {"newText", text}};
            const std::string answer =
                this->text("apply_ocr_corrections", {{"corrections", {correction}}});
            return answer.starts_with("error: ") ? answer : words();
        };
        // The blanks around the word are cut off, and four letters get the same room, 60 to 84,
        // that "dcg" had.
        EXPECT_EQ(correct(" dogs ", suspect["bbox"]), "Good 24 53|dogs 60 84|");
        // Letters that the layer has had no use for so far.
        EXPECT_EQ(correct("Ђак中", suspect["bbox"]), "Good 24 53|Ђак中 60 84|");
        // The middle of the page is pixel 600, 800, far from the line at 200 to 250, so no word is
        // found there.
        EXPECT_EQ(correct("x", {{"x", 0.5}, {"y", 0.5}, {"w", 0.1}, {"h", 0.1}}),
                  "error: Could not find the recognized word to correct.");
        EXPECT_EQ(correct(" ", suspect["bbox"]), "error: The corrected text cannot be empty.");
        EXPECT_EQ(words(), "Good 24 53|Ђак中 60 84|");
        // Nothing is written there.
        const json removal = {
            {"page", 0}, {"bbox", suspect["bbox"]}, {"newText", ""}, {"remove", true}};
        // With `remove`, an empty text is accepted and the word goes, while a blank without it was
        // refused above.
        text("apply_ocr_corrections", {{"corrections", {removal}}});
        EXPECT_EQ(words(), "Good 24 53|");
    }
}

// Whoever opens the file later, or moves its pages, finds them as well.
TEST_F(Ocr, PagesTellWhichOfTheirWordsNobodyHasChecked) {
    // Lists the doubtful words of the given pages as page number and text, such as "0dcg 1dcg ".
    const auto doubtful = [&](const json& pages) {
        std::string found;
        for (const json& word : answer("doubtful_words", {{"pages", pages}}))
            found += word["page"].dump() + word["text"].get<std::string>() + ' ';
        return found;
    };
    const char* const turned = "/MediaBox[-20 10 500 600]/CropBox[40 50 424 338]/Rotate 270";
    for (const char* const output : {"searchable", "searchableExact", "editable"}) {
        SCOPED_TRACE(output);
        open(scan_pdf({{}, {turned, "q 600 0 0 600 0 0 cm /Im Do Q"}}));
        EXPECT_EQ(doubtful({0, 1}), "");
        recognise({{"output", output}, {"pages", {0, 1}}});
        save();
        // The document is opened anew from the saved file, so what is known of doubtful words must
        // have come from there.
        id = program.open(out);
        // No letter looks like this scan: where they would be typed anew, none is certain.
        const bool is_editable = output == std::string("editable");
        const std::string good = is_editable ? "0Good " : "";
        // For "editable" the first page also lists "Good", although it was read with 95. The
        // second page lists "dcg" alone for each of the outputs.
        EXPECT_EQ(doubtful({0, 1}), good + "0dcg 1dcg ");

        // "dcg" is the last of page 0 in either case, behind "Good" where that is listed.
        const json word = answer("doubtful_words", {{"pages", {0}}}).back();
        EXPECT_EQ(word["becomesTyped"], is_editable);
        const json& place = word["rect"];
        // The place is told with width and height, and is handed back as a plain list of four
        // numbers. The boxes of suspects, in other tests, go back as objects.
        const json correction = {
            {"page", 0},
            {"bbox", {place["x"], place["y"], place["width"], place["height"]}},
            {"newText", "dcg"}};
        // Giving a word its own text again confirms it: the text stays, and the word leaves the
        // list of doubtful ones.
        text("apply_ocr_corrections", {{"corrections", {correction}}});
        EXPECT_EQ(doubtful({0, 1}), good + "1dcg ");
        // The doubt goes with the page: the word that was on page 1 is now told of page 0.
        text("move_pages", {{"newOrder", {1, 0}}});
        EXPECT_EQ(doubtful({0}), "0dcg ");
    }
}

TEST_F(Ocr, WhatNobodyCouldReadIsTypedIn) {
    // The layer holds just a blank in marked content, which is told as a doubtful word without
    // text. In Helvetica a blank is 0.278 of the size, so it is 12 * 0.278 * 4 = 13.3 points wide
    // at 400 Tz. That is the room from 20 to 33 which the typed amount fills below.
    open(scan_pdf({{{},
                    scan_content(" BT /F1 12 Tf 3 Tr /Span <</OrvanScan[]>> BDC 400 Tz "
                                 "20 20 Td ( ) Tj EMC ET")}}));
    const json word = answer("doubtful_words", {{"pages", {0}}})[0];
    EXPECT_EQ(word["text"], "");
    const json& place = word["rect"];
    const json correction = {{"page", 0},
                             {"bbox", {place["x"], place["y"], place["width"], place["height"]}},
                             {"newText", "39.90"}};
    text("apply_ocr_corrections", {{"corrections", {correction}}});
    EXPECT_EQ(words(), "39.90 20 33|");
    EXPECT_EQ(text("doubtful_words", {{"pages", {0}}}), "[]");
}

// A page never shows one amount and says another.
TEST_F(Ocr, ACheckedWordTakesThePlaceOfItsInk) {
    std::string pixels(std::size_t{288} * 384, '\xF0');
    // Here a pixel is a point. The ink is 20 x 8 = 160 black pixels in the columns 62 to 81 and
    // the rows 50 to 57, inside the box of "dcg", which is 60 to 84 and 48 to 60 in points.
    for (std::size_t y = 50; y < 58; ++y)
        std::fill_n(pixels.begin() + static_cast<std::ptrdiff_t>(288 * y + 62), 20, '\0');
    open(build_pdf({"<</Type/Catalog/Pages 2 0 R>>", "<</Type/Pages/Kids[3 0 R]/Count 1>>",
                    "<</Type/Page/Parent 2 0 R/MediaBox[0 0 288 384]/Contents 4 0 R"
                    "/Resources<</XObject<</Im 5 0 R>>>>>>",
                    stream_object("q 288 0 0 384 0 0 cm /Im Do Q"),
                    stream_object(pixels,
                                  "/Type/XObject/Subtype/Image/Width 288/Height 384"
                                  "/BitsPerComponent 8/ColorSpace/DeviceGray")}));
    const auto dark_in = [](const Image& picture) {
        return std::ranges::count_if(picture.pixels, [](std::uint8_t grey) { return grey < 100; });
    };
    // Takes the picture itself out of `out`, without the letters on the page. It sees a change
    // only after words() or save() has written the file.
    const auto ink_of_scan = [&] {
        output_of("pdfimages", {"-png", out, folder / "scan"});
        return dark_in(decode_image(read_file(folder / "scan-000.png")));
    };
    const auto ink_of_page = [&] {
        output_of("pdftoppm", {"-r", "72", "-png", "-singlefile", out, folder / "page"});
        return dark_in(decode_image(read_file(folder / "page.png")));
    };
    const json suspects = recognise({{"output", "editable"}})["suspects"];
    // "Good" may be among the suspects in this output, so the word is looked up by its text rather
    // than by its position.
    const auto dcg =
        std::ranges::find(suspects, "dcg", [](const json& one) { return one["text"]; });
    ASSERT_NE(dcg, suspects.end());
    // The ink reaches from 62 to 82, and the word has a point more on either side.
    EXPECT_EQ(words(), "Good 23 54|dcg 61 83|") << "as wide as its ink";
    EXPECT_GT(ink_of_scan(), 100);
    // Confirming "dcg" as it was read has to clear its ink just as another text does. The second
    // round corrects the same place once more, by the box from the first answer.
    for (const char* const checked : {"dcg", "2.000,00"}) {
        const json correction = {{"page", 0}, {"bbox", (*dcg)["bbox"]}, {"newText", checked}};
        EXPECT_FALSE(
            text("apply_ocr_corrections", {{"corrections", {correction}}}).starts_with("error: "));
        // Also saves the document, which both counts of ink below need.
        EXPECT_NE(words().find(checked), std::string::npos);
        EXPECT_EQ(ink_of_scan(), 0);
        EXPECT_GT(ink_of_page(), 0) << "letters";
    }
}

// The scan would go on showing what the text no longer says.
TEST_F(Ocr, WordsThatNobodyHasCheckedAreNotEdited) {
    open(scan_pdf({{}}));
    const json suspects = recognise({{"output", "editable"}})["suspects"];
    ASSERT_EQ(suspects.size(), 2U);
    // Confirms a word by giving it the text that was read.
    const auto check = [&](std::size_t word) {
        const json correction = {
            {"page", 0}, {"bbox", suspects[word]["bbox"]}, {"newText", suspects[word]["text"]}};
        text("apply_ocr_corrections", {{"corrections", {correction}}});
    };
    // Replaces the whole first block of text by the given words and answers the raw text, so that
    // a refusal can be compared.
    const auto edit = [&](const std::string& words) {
        const json block = answer("extract_text_layout", {{"page", 0}})["blocks"][0];
        const json changed = {{"blockId", block["id"]},
                              {"objectIds", block["objectIds"]},
                              {"newRuns", {{{"text", words}}}}};
        return text("apply_text_edit", {{"page", 0}, {"edit", changed}});
    };
    const auto replace = [&](const char* words) {
        return answer(
            "replace_all",
            {{"query", words}, {"replacement", "cat"}, {"matchCase", true}, {"wholeWord", true}});
    };
    // "Good" is checked first, so the refusal names "dcg" alone.
    check(0);
    const std::string before = words();
    const std::string refusal = "error: Nobody has checked these words of the scan yet (dcg), so";
    // The last of these still has "dcg" in it, and is refused all the same while that word is
    // unchecked.
    for (const char* const changed : {"Good dog", "Good", "Very good and long dcg"})
        EXPECT_TRUE(edit(changed).starts_with(refusal)) << edit(changed);
    // Replacing is not refused but passes the unchecked word over: it counts 0 and leaves the page
    // as it was. Once the word is checked, the same call counts 1.
    EXPECT_EQ(replace("dcg"), 0);
    EXPECT_EQ(words(), before);
    check(1);
    EXPECT_EQ(replace("dcg"), 1);
    EXPECT_TRUE(words().starts_with("Good 23 54|cat 59 ")) << words();
}

// Of stains and strokes neither the letters nor the line tell where their ink is.
TEST_F(Ocr, CorrectsEveryDoubtfulWord) {
    write("answer",
          "<html><div class='ocr_page'><span class='ocr_line' title='bbox 100 200 1100 250; "
          "baseline 0 -10; x_size 50; x_descenders 10'>"
          "<span class='ocrx_word' title='bbox 100 200 200 240; x_wconf 95'>Good</span> "
          // a speck at the top of the line, a stroke at its foot
          "<span class='ocrx_word' title='bbox 250 200 270 204; x_wconf 9'>_</span> "
          "<span class='ocrx_word' title='bbox 300 244 330 248; x_wconf 9'>\"</span> "
          // longer than a letter stretches, and far above and below the line
          "<span class='ocrx_word' title='bbox 400 215 900 220; x_wconf 9'>.</span> "
          "<span class='ocrx_word' title='bbox 950 20 990 60; x_wconf 9'>S</span> "
          "<span class='ocrx_word' title='bbox 950 500 990 540; x_wconf 9'>S</span>"
          "</span></div></html>");
    const ScanPage pages[] = {
        {},
        {"/MediaBox[0 0 384 288]/Rotate 90", "q 400 0 0 400 0 0 cm /Im Do Q"},
        {"/MediaBox[-20 10 500 600]/CropBox[40 50 328 434]", "q 600 0 0 600 0 0 cm /Im Do Q"},
        {{}, crooked_scan()},
    };
    for (const ScanPage& page : pages) {
        for (const char* const output : {"searchable", "searchableExact"}) {
            SCOPED_TRACE(page.entries + page.content.substr(0, 40) + output);
            open(scan_pdf({page}));
            const json suspects = recognise({{"output", output}})["suspects"];
            // The five words read with a confidence of 9; "Good", with 95, is not among them.
            ASSERT_EQ(suspects.size(), 5U);
            // The second time they are other words already.
            for (const char* const name : {"a", "b"}) {
                // Both rounds use the boxes of the first answer, so a corrected word must still be
                // found where the doubtful one was.
                for (std::size_t i = 0; i < suspects.size(); ++i) {
                    const json correction = {{"page", 0},
                                             {"bbox", suspects[i]["bbox"]},
                                             {"newText", name + std::to_string(i)}};
                    const std::string answer =
                        text("apply_ocr_corrections", {{"corrections", {correction}}});
                    EXPECT_FALSE(answer.starts_with("error: ")) << i << answer;
                }
            }
            // None took another one's place.
            save();
            std::string text = output_of("pdftotext", {"-raw", out, "-"});
            std::erase_if(text, [](unsigned char c) { return std::isspace(c) != 0; });
            // Sorted, because the order in which the words are read does not matter here. "Good"
            // and b0 to b4 give the digits 0 to 4, G, five b, d and two o; an "a" left over would
            // be a word that the second round missed.
            std::ranges::sort(text);
            EXPECT_EQ(text, "01234Gbbbbbdoo");
        }
    }
}

TEST_F(Ocr, RefusalsLeaveTheDocumentAlone) {
    open(scan_pdf({{}}));
    // Each case replaces one key of the defaults, so the rest of the spec is valid and the error
    // belongs to that key. "eng" four times counts as four languages.
    const std::pair<json, const char*> cases[] = {
        {{{"languages", json::array()}}, "Select between one and three OCR languages."},
        {{{"languages", {"eng", "eng", "eng", "eng"}}},
         "Select between one and three OCR languages."},
        {{{"languages", {"../eng"}}}, "Invalid OCR language code: ../eng"},
        {{{"languages", {"eng", "deu"}}}, "OCR language data missing: deu"},
        {{{"downsampleDpi", 49.5}}, "Downsample DPI must be between 50 and 1200."},
        {{{"pages", json::array()}}, "Select at least one page."},
        {{{"pages", {0, 1}}}, "Page index 1 is out of bounds (document has 1 pages)."},
    };
    for (const auto& [spec, expected] : cases)
        EXPECT_EQ(recognise(spec), json(std::string("error: ") + expected));

    // Whatever Tesseract does, the page alone has failed.
    for (const char* script :
         {"exit 1", "kill -SEGV $$", "echo 'plain text'", "printf '\\0\\377'"}) {
        answer_with(script);
        const json answer = recognise();
        // A failing engine is no error of the command: the answer is still an object, and an empty
        // snapshot tells that there is nothing to undo.
        EXPECT_EQ(answer["pages"][0]["status"], "failed") << script;
        EXPECT_EQ(answer["undoSnapshot"], json::array());
    }
    // Holds for the refused calls and the failed pages together, as they all ran on this one
    // document.
    EXPECT_EQ(text("is_document_dirty"), "false");
}

TEST_F(Ocr, CancellingEndsRunningPages) {
    open(scan_pdf({{}, {}}));
    answer_with("sleep 60");
    // Written and read inside the message handler and read again after the run, so it is atomic in
    // case these are different threads.
    std::atomic<std::uint64_t> job = 0;
    program.on_message = [&](const std::string& text) {
        const json message = json::parse(text);
        if (message["stage"] == "started") job = message["jobId"].get<std::uint64_t>();
        if (message["stage"] == "recognizing") {
            // Called from within a message, while run_ocr has not answered yet. The id is known by
            // then from the message "started".
            EXPECT_EQ(program.text("cancel_ocr", {{"jobId", job.load()}}), "true");
        }
    };
    // The script sleeps for a minute, so the run ends early only if the running pages are stopped
    // too. Neither of them is told as done.
    const json answer = recognise({{"pages", {0, 1}}});
    EXPECT_EQ(answer["cancelled"], true);
    EXPECT_EQ(answer["pages"], json::array());
    // The job ended with the run, so its id no longer names anything to cancel.
    EXPECT_EQ(program.text("cancel_ocr", {{"jobId", job.load()}}), "false");
}

TEST_F(Ocr, AChangeMeanwhileIsKept) {
    open(scan_pdf({{}}));
    program.on_message = [&](const std::string& message) {
        if (json::parse(message)["stage"] != "applying") return;
        // Turns the page at the last stage, after the text was read and before it is put in. The
        // words then belong to a page that lies differently, so they are dropped and the turn
        // stays.
        text("rotate_pages", {{"indices", {0}}, {"delta", 90}});
    };
    EXPECT_EQ(recognise(),
              "error: The document was changed while its text was being recognized. Please try "
              "again.");
    EXPECT_NE(unpacked().find("/Rotate 90"), std::string::npos);
}

TEST_F(Ocr, EachFileOfABatchHasItsOwnVerdict) {
    write_file(folder / "scan.pdf", scan_pdf({{}, {}}));
    write_file(folder / "text.pdf", text_pdf({"text"}));
    write("broken.pdf", "no PDF");
    const Bytes scan = scan_pdf({{}});
    // Without its last 40 bytes the file lacks its end, but it can still be read: its verdict
    // below is "done", with "end" as what is missing.
    write_file(folder / "cut.pdf", Bytes(scan.begin(), scan.end() - 40));
    const auto file = [&](const std::string& name, const std::string& result, bool needs_text = 0) {
        return json{{"inputPath", (folder / name).string()},
                    {"outputPath", (folder / result).string()},
                    {"onlyChanged", needs_text}};
    };
    const auto run = [&](const json& files) {
        // An empty list of pages means the whole file here: both pages of scan.pdf are recognized.
        // For run_ocr the same list is an error.
        return program.json(
            "run_ocr_batch",
            {{"files", files},
             {"spec", {{"pages", json::array()}, {"languages", {"eng"}}, {"output", "searchable"}}},
             {"onProgress", json{{"$channel", "progress"}}}});
    };
    // The first entry writes over its own input, and the fifth then reads that result. The sixth
    // and seventh ask for an output only if something has changed.
    const json results =
        run({file("scan.pdf", "scan.pdf"), file("text.pdf", "t.pdf"), file("broken.pdf", "b.pdf"),
             file("none.pdf", "n.pdf"), file("scan.pdf", "no/folder.pdf"),
             file("text.pdf", "copy.pdf", true), file("cut.pdf", "c.pdf", true)});
    std::string verdicts;
    for (const json& result : results) {
        verdicts += result["name"].get<std::string>() + ' ' + result["status"].get<std::string>() +
                    result["pagesRecognized"].dump() + ' ' + result["doubtfulWords"].dump() + ' ' +
                    result["detail"].dump() + result["missing"].dump() + '\n';
    }
    // A line has the name, the status, the pages recognized, the doubtful words, the detail and
    // what is missing. "done2 2" is two pages with one "dcg" each. A file that fails does not stop
    // those after it.
    EXPECT_EQ(
        verdicts,
        "scan.pdf done2 2 nullnull\ntext.pdf done0 0 nullnull\n"
        "broken.pdf failed0 0 \"This file appears to be damaged or is not a valid PDF.\"null\n"
        "none.pdf failed0 0 \"Could not read the file: No such file or directory\"null\n"
        "scan.pdf failed0 0 \"Could not write the output: No such file or directory\"null\n"
        "text.pdf done0 0 nullnull\ncut.pdf done1 1 null\"end\"\n");
    // Nothing was recognized in text.pdf, so with onlyChanged no file is written, although the
    // verdict is "done". Without it, t.pdf is the input byte for byte.
    EXPECT_FALSE(std::filesystem::exists(folder / "copy.pdf"));
    EXPECT_EQ(pages_of((folder / "scan.pdf").string()), "Good dcg|Good dcg|");
    EXPECT_EQ(read_file(folder / "t.pdf"), read_file(folder / "text.pdf"));

    answer_with("exit 1");
    const Bytes before = read_file(folder / "scan.pdf");
    // json::array makes sure that a single file is still a list. As input and output are the same
    // file, a failure must leave it as it was.
    EXPECT_EQ(run(json::array({file("scan.pdf", "scan.pdf")}))[0]["detail"],
              "Text recognition failed.");
    EXPECT_EQ(read_file(folder / "scan.pdf"), before);
}

TEST_F(Ocr, Languages) {
    write("srp.traineddata", "");
    write("abc.traineddata", "");
    write("notes.txt", "");
    const auto names = [](const json& languages) {
        std::string all;
        for (const json& language : languages) {
            all += language["code"].get<std::string>() + '/' + language["name"].get<std::string>() +
                   '/' + language["source"].get<std::string>() + ' ';
        }
        return all;
    };
    // "osd" and notes.txt are not offered. English comes first; "abc", which has no name of its
    // own, is shown by its code and as imported.
    EXPECT_EQ(names(program.json("list_ocr_languages")),
              "eng/English/bundled abc/abc/imported srp/Српски (ћирилица)/bundled ");

    const TempFolder elsewhere;
    // Brings a file in from another folder, so that it is seen in the language folder only if the
    // import put it there.
    const auto import = [&](const std::string& name) {
        write_file(elsewhere / name, as_bytes("data"));
        return program.text("import_ocr_language", {{"path", (elsewhere / name).string()}});
    };
    for (const char* name : {"Eng.traineddata", "osd.traineddata", "my-lang.traineddata", "eng.x"})
        EXPECT_EQ(import(name), "error: That file is not a valid OCR language file.") << name;
    // An import answers the new list of languages at once.
    EXPECT_EQ(names(json::parse(import("pol.traineddata"))),
              "eng/English/bundled abc/abc/imported pol/pol/imported "
              "srp/Српски (ћирилица)/bundled ");
    answer_with("exit 1");
    // The name is as good as "pol" was, but the engine now fails. The import is refused for that,
    // and must not leave its file behind.
    EXPECT_EQ(import("fin.traineddata"), "error: That file is not a valid OCR language file.");
    EXPECT_FALSE(std::filesystem::exists(folder / "fin.traineddata"));

    ::setenv("ORVANPDF_TESSERACT_BIN", "/nowhere", 1);
    EXPECT_EQ(program.text("ocr_engine_available"), "false");
}

// Strong grain is read as words all over the page.
TEST_F(Ocr, WhatLooksLikeNoneOfItsWordsIsNoText) {
    std::string words;
    // Twelve equal words, each 60 pixels wide and 100 from the next, the last ending at 1160 of
    // 1200. All have a confidence of 40, and the picture below them is one even grey.
    for (int i = 0; i < 12; ++i) {
        const int left = 100 * i;
        words += "<span class='ocrx_word' title='bbox " + std::to_string(left) + " 200 " +
                 std::to_string(left + 60) + " 240; x_wconf 40'>wee</span> ";
    }
    write("answer",
          "<html><div class='ocr_page'><span class='ocr_line' title='bbox 0 200 1200 250; "
          "baseline 0 -10; x_size 50; x_descenders 10'>" +
              words + "</span></div></html>");
    open(scan_pdf({{}}));
    // The second round works on the same document, which the first must have left without a layer.
    for (const char* const output : {"searchable", "editable"})
        EXPECT_EQ(recognise({{"output", output}})["pages"][0]["wordCount"], 0) << output;
}

TEST_F(Ocr, WhatNobodyCouldReadIsToldAndCanBeTyped) {
    // Calls with '--psm 6' get a page without words, the others the usual answer. So what lies
    // outside the known words stays unread however it is asked for.
    answer_with(
        "case \"$*\" in *'--psm 6'*) echo '<html><div class=ocr_page></div></html>';; "
        "*) cat \"$folder/answer\";; esac");
    for (const char* const output : {"searchable", "editable"}) {
        // The bar reaches from 328 to 336, which is 48 to 56 from the top, beside the words at 48
        // to 60. At 200 it is well to the right of "dcg", which ends at 84.
        open(scan_pdf({{{}, scan_content(" 0 g 200 328 4 8 re f")}}));  // a digit
        const json suspects = recognise({{"output", output}})["suspects"];
        // What could not be read is told as a suspect with an empty text.
        const auto unread =
            std::ranges::find(suspects, "", [](const json& one) { return one["text"]; });
        ASSERT_NE(unread, suspects.end()) << suspects;
        const json correction = {{"page", 0}, {"bbox", (*unread)["bbox"]}, {"newText", "1"}};
        text("apply_ocr_corrections", {{"corrections", {correction}}});
        // The typed "1" begins at 200, where the bar stands, and ends before 210. The bar in front
        // shows that another word comes first.
        EXPECT_NE(words().find("|1 200 20"), std::string::npos) << output << words();
    }
}

TEST_F(Ocr, WithTheRealTesseract) {
    ::unsetenv("ORVANPDF_TESSERACT_BIN");
    ::unsetenv("ORVANPDF_TESSDATA_DIR");
    // A printed page, scanned: only its pixels are left, 300 to the inch.
    write_file(pdf, text_pdf({"The agreement ends in March 2031"}));
    output_of("pdftoppm", {"-r", "300", "-gray", "-singlefile", pdf, folder / "page"});
    const Bytes picture = read_file(folder / "page.pgm");
    // A grey PGM file ends with one byte for each pixel, so the header is left out by counting
    // from the end: 8.5 x 11 inches at 300 are 2550 x 3300.
    const std::string pixels(picture.end() - 2550 * 3300, picture.end());
    open(build_pdf({"<</Type/Catalog/Pages 2 0 R>>", "<</Type/Pages/Kids[3 0 R]/Count 1>>",
                    "<</Type/Page/Parent 2 0 R/MediaBox[0 0 612 792]/Contents 4 0 R"
                    "/Resources<</XObject<</Im 5 0 R>>>>>>",
                    stream_object("q 612 0 0 792 0 0 cm /Im Do Q"),
                    stream_object(pixels,
                                  "/Type/XObject/Subtype/Image/Width 2550/Height 3300"
                                  "/BitsPerComponent 8/ColorSpace/DeviceGray")}));
    ASSERT_TRUE(recognise().is_object());
    save();
    EXPECT_EQ(pages_of(out), "The agreement ends in March 2031|");

    // Written anew, each word stands on the page once: as text, or as its picture.
    const auto ink_of = [&](const std::string& file) {
        output_of("pdftoppm", {"-r", "100", "-gray", "-singlefile", file, folder / "ink"});
        const Bytes ink = read_file(folder / "ink.pgm");
        return std::count_if(ink.begin() + 15, ink.end(),
                             [](std::uint8_t grey) { return grey < 128; });
    };
    // Counted now, because the next save() writes over `out`.
    const auto printed = static_cast<double>(ink_of(out));
    open(read_file(pdf));
    const json answer = recognise({{"output", "editable"}});
    ASSERT_TRUE(answer.is_object()) << answer;
    save();
    EXPECT_EQ(pages_of(out), "The agreement ends in March 2031|");
    // Typed letters need not have exactly the ink of the scan, so half as much more or less is
    // allowed. Words missing altogether, or twice the ink, would be too far off.
    EXPECT_NEAR(static_cast<double>(ink_of(out)), printed, 0.5 * printed);
    // The sentence has six words, so fewer than six doubtful ones means that the engine's reading
    // was accepted for some.
    EXPECT_LT(answer["suspects"].size(), 6U);
    const std::string file = unpacked();
    EXPECT_NE(file.find("/Subtype /Image"), std::string::npos);
    // The first and the last place being the same means that there is one picture in the file.
    EXPECT_EQ(file.find("/Subtype /Image"), file.rfind("/Subtype /Image")) << "the former scan";
    output_of("pdfimages", {"-png", out, folder / "scan"});
    const Image scan = decode_image(read_file(folder / "scan-000.png"));
    const auto left =
        std::ranges::count_if(scan.pixels, [](std::uint8_t grey) { return grey < 128; });
    // The cast matters where char is signed: light values from 128 up would be negative there, and
    // count as dark.
    const auto whole = std::ranges::count_if(
        pixels, [](char grey) { return static_cast<std::uint8_t>(grey) < 128; });
    EXPECT_LT(left, whole) << "the ink of a word that was written anew";
}

}  // namespace
}  // namespace orvan::commands
