/*
 * Runs the header, footer and watermark commands by name with JSON arguments and checks what ends
 * up in the saved PDF. A test opens a small document, applies a stamp, lets page, text or
 * combining commands work on it, and then reads two things: the list of recorded entries and the
 * text or pixels that outside tools such as pdftotext and pdftoppm find in the file. Both must
 * agree, because updating or deleting by entry id has to find the stamp again on the pages. The
 * fixture keeps one current document, so opening another file redirects the calls that follow.
 */
#include <gtest/gtest.h>

#include <functional>
#include <numeric>

#include "base/image.h"
#include "support/open_file.h"
#include "support/pdf_builder.h"
#include "support/pdf_reading.h"

namespace orvan::commands {
namespace {

using nlohmann::json;

// Page indices count from zero while startNumber is 1, so a footer with {page} on index 0 prints 1
// and on index 2 prints 3. The colour becomes a JSON array of four numbers.
json footer(const std::string& text, const std::vector<int>& pages) {
    return {{"footerCenter", text}, {"fontSize", 10}, {"color", {0, 0, 0, 255}},
            {"marginPts", 20},      {"pages", pages}, {"startNumber", 1}};
}

json watermark(json entries) {
    json spec = {{"kind", "text"}, {"text", "DRAFT"}, {"opacity", 0.5},        {"rotationDeg", 0},
                 {"scale", 1},     {"behind", false}, {"placement", "single"}, {"pages", {0}}};
    // Keys in the argument replace the defaults above and new keys are added. A spec that only
    // sets kind to image therefore still carries the text DRAFT and page index 0.
    spec.update(entries);
    return spec;
}

class StampCommands : public OpenFile {
  protected:
    // Runs a command that must succeed. A refusal comes back as text starting with "error: ", so
    // it fails the check on the opening characters, and the message shows the first 200 characters
    // of the answer. The test goes on after a failure.
    void change(const std::string& command, json arguments = json::object()) {
        const std::string answer = text(command, std::move(arguments));
        EXPECT_TRUE(answer.starts_with(R"({"meta":{"pageSizes":[)")) << answer.substr(0, 200);
    }
    json entries() { return answer("list_header_footers"); }
    // Saves first, so the text comes from the written file and not from the state in memory. The
    // text of a page is followed by a bar: two pages reading one and two give "one|two|".
    std::string words() {
        save();
        return pages_of(out);
    }
    // The place of a word on the first page as poppler shows it: left, top, right, bottom.
    std::array<double, 4> place_of(const std::string& word) {
        save();
        const std::string found = output_of("pdftotext", {"-bbox", "-cropbox", out, "-"});
        // The search includes the end of the opening tag and the start of the closing one, so only
        // a whole word matches, and the first match wins. A word that is also on later pages is
        // thus measured on the earliest page that shows it.
        const std::size_t end = found.find("\">" + word + "<");
        EXPECT_NE(end, std::string::npos) << found;
        // Without this return, rfind would pick the last word of the output and give a place that
        // belongs to another word. A missing word yields four zeros besides the failed check.
        if (end == std::string::npos) return {};
        std::array<double, 4> place{};
        // Steps back from the word's text to the tag that holds its coordinates. A closing tag
        // cannot be hit, since it has a slash before the name.
        std::sscanf(found.c_str() + found.rfind("<word", end),
                    "<word xMin=\"%lf\" yMin=\"%lf\" xMax=\"%lf\" yMax=\"%lf\"", &place[0],
                    &place[1], &place[2], &place[3]);
        return place;
    }
};

TEST_F(StampCommands, FootersAreListedChangedAndRemoved) {
    open(text_pdf({"one", "two", "3"}));
    EXPECT_EQ(text("list_header_footers"), "[]");
    // {page} follows the position in the document, not the position in the list of pages: indices
    // 0 and 2 of three pages give 1/3 and 3/3.
    change("apply_header_footer", {{"spec", footer("Šuma {page}/{pages}", {0, 2})}});
    change("apply_header_footer", {{"spec", footer("{date}", {1})}});
    json listed = entries();
    ASSERT_EQ(listed.size(), 2);
    const std::string date = listed[0]["appliedDate"];
    EXPECT_EQ(words(), "oneŠuma 1/3|two" + date + "|3Šuma 3/3|");

    // The pages have moved since, and their number is another.
    EXPECT_NE(text("delete_pages", {{"indices", {1}}}).find("meta"), std::string::npos);
    // With the middle page gone, the page reading 3 is now at index 1. The update keeps the
    // entry's id but takes the new text and pages, so "32" below is the page's own 3 followed by
    // the number 2.
    change("update_header_footer",
           {{"entryId", listed[0]["id"]}, {"spec", footer("{page}", {0, 1})}});
    EXPECT_EQ(words(), "one1|32|");
    EXPECT_EQ(entries()[0]["id"], listed[0]["id"]);
    change("delete_header_footer", {{"entryId", listed[0]["id"]}});
    EXPECT_EQ(words(), "one|3|");
    // An id that has already been deleted gets another message than a document whose headers and
    // footers were removed altogether, as the check after remove_header_footer shows.
    EXPECT_EQ(text("delete_header_footer", {{"entryId", listed[0]["id"]}}),
              "error: Header/footer entry not found.");
    change("remove_header_footer");
    EXPECT_EQ(text("delete_header_footer", {{"entryId", "a"}}),
              "error: No header/footer to delete.");
    // One bad index refuses the whole command: index 0 is valid here, yet the first page must stay
    // without a footer.
    EXPECT_EQ(text("apply_header_footer", {{"spec", footer("a", {0, 7})}}),
              "error: Page index 7 is out of range.");
    EXPECT_EQ(words(), "one|3|");
    // No font stays behind.
    EXPECT_EQ(output_of("qpdf", {"--qdf", out, "-"}).find("DejaVu"), std::string::npos);
}

// A long text in an outer slot has to stay between the page margin and the centred text. Begin and
// End are both looked up on the page, so cutting the text short would fail too.
TEST_F(StampCommands, LongTextsDoNotRunOverTheirNeighbours) {
    std::string words;
    for (int i = 0; i < 30; ++i)
        words += " address";
    struct Case {
        const char* slot;
        std::string text;
        // True when the long text stands left of Middle. Then its last word must end before Middle
        // starts; otherwise its first word must start after Middle ends.
        bool is_first;  // of the two
    };
    const Case cases[] = {{"footerLeft", "Begin" + words + " End", true},
                          {"footerRight", "Begin" + words + " End", false}};
    for (const Case& c : cases) {
        open(text_pdf({"one", "two"}));
        json spec = footer("Middle", {0, 1});
        spec[c.slot] = c.text;
        change("apply_header_footer", {{"spec", spec}});
        const auto middle = place_of("Middle");
        if (c.is_first) {
            EXPECT_LT(place_of("End")[2], middle[0]);
        } else {
            EXPECT_GT(place_of("Begin")[0], middle[2]);
        }
        // The margin is 20 points on a page 612 points wide; half a point is allowed for rounding.
        EXPECT_GE(place_of("Begin")[0], 19.5);
        EXPECT_LE(place_of("End")[2], 612 - 19.5);
        // However the text is fitted on the page, the record keeps it as it was given, so that a
        // later update starts from the full text.
        EXPECT_EQ(entries()[0]["spec"][c.slot], c.text);
    }
}

TEST_F(StampCommands, TextsBesideEachOtherStandOnOneLine) {
    open(text_pdf({"one"}));
    json spec = footer("2026", {0});
    // The words mix accents, descenders and plain digits, so a height that depended on the letters
    // would show. The large size makes such a difference easier to measure against the tolerance
    // of 0.1.
    spec.update({{"footerLeft", "Jagoda"}, {"footerRight", "\u017Dupa"}, {"fontSize", 30}});
    spec.update({{"headerLeft", "acme"}, {"headerCenter", "\u00C9va"}, {"headerRight", "Page"}});
    change("apply_header_footer", {{"spec", spec}});
    for (const auto& [word, others] : {std::pair("2026", std::array{"Jagoda", "\u017Dupa"}),
                                       std::pair("acme", std::array{"\u00C9va", "Page"})}) {
        for (const char* other : others)
            EXPECT_NEAR(place_of(other)[3], place_of(word)[3], 0.1) << other;
    }
}

TEST_F(StampCommands, FootersStayWithTheirPages) {
    open(text_pdf({"one", "two", "3"}));
    change("apply_header_footer", {{"spec", footer("Secret", {0})}});
    change("apply_header_footer", {{"spec", footer("Foot", {2, 1})}});
    // The list keeps the order in which the pages were given until pages are changed.
    EXPECT_EQ(entries()[1]["spec"]["pages"], json({2, 1}));
    text("insert_blank_page", {{"atIndex", 0}, {"widthPts", 600}, {"heightPts", 800}});
    text("duplicate_pages", {{"indices", {3}}});
    // The blank page in front shifts {0} to {1} and {2, 1} to {3, 2}. Duplicating index 3 then
    // adds its copy at 4, which gives {2, 3, 4}, now in ascending order.
    EXPECT_EQ(entries()[0]["spec"]["pages"], json({1}));
    EXPECT_EQ(entries()[1]["spec"]["pages"], json({2, 3, 4}));

    const std::string part = folder / "part.pdf";
    EXPECT_EQ(text("extract_pages", {{"indices", {0, 3}}, {"outputPath", part}}), "null");
    // Neither extracted page carries the first footer, so its text must not travel along in the
    // record either. The qdf form is uncompressed, which lets a plain search look through the
    // file.
    EXPECT_EQ(output_of("qpdf", {"--qdf", part, "-"}).find("Secret"), std::string::npos);
    id = program.open(part);
    ASSERT_EQ(entries().size(), 1U);
    // Index 3 of the source is the second page of the extract, so the entry's pages are renumbered
    // to {1}.
    EXPECT_EQ(entries()[0]["spec"]["pages"], json({1}));
    change("remove_header_footer");
    EXPECT_EQ(words(), "|3|");
}

TEST_F(StampCommands, AHeaderGoesWholeWhateverOtherToolsMadeOfIt) {
    // An answer of "0" would mean that nothing was replaced, and the rest of the case would then
    // prove nothing.
    const auto replace = [&](const std::string& query, const std::string& replacement) {
        EXPECT_NE(text("replace_all", {{"query", query},
                                       {"replacement", replacement},
                                       {"matchCase", true},
                                       {"wholeWord", false}}),
                  "0");
    };
    const auto black_out = [&](const std::string& word) {
        // Redaction rectangles are fractions of the page, so the points from place_of are divided
        // by 612 and 792. The place must be read before the redaction, while the word is still
        // there.
        const auto [left, top, right, bottom] = place_of(word);
        text("apply_redactions", {{"redactions",
                                   {{{"page", 0},
                                     {"rect",
                                      {{"x", left / 612},
                                       {"y", top / 792},
                                       {"width", (right - left) / 612},
                                       {"height", (bottom - top) / 792}}}}}}});
        // Compares the end of the first page with the first place of the word: the word must be
        // gone from page one, though it may remain on page two.
        EXPECT_LT(words().find("|"), words().find(word));
    };
    // Each case pairs the text expected in the record with the edits that lead to it. Edits reach
    // the fixed words while {page} survives as a placeholder. Redacting page one alone already
    // takes the word out of the record that both pages share.
    const std::pair<std::string, std::function<void()>> tools[] = {
        {"Firma Beta Žuto, Xyz q {page}", [&] { replace("Alfa", "Beta Žuto, Xyz q"); }},
        {"{page}", [&] { replace("Firma Alfa", ""); }},
        {"Firma {page}", [&] { black_out("Alfa"); }},
        {"Alfa {page}",
         [&] {
             replace("Alfa", "Beta Žuto");
             replace("Žuto", "Alfa");
             black_out("Firma");
         }},
    };
    for (const auto& [left_in_record, change_text] : tools) {
        open(text_pdf({"one", "two"}));
        change("apply_header_footer", {{"spec", footer("Firma Alfa {page}", {0, 1})}});
        change_text();
        const json entry = entries()[0];
        EXPECT_EQ(entry["spec"]["footerCenter"], left_in_record);
        change("update_header_footer",
               {{"entryId", entry["id"]}, {"spec", footer("Gama", {0, 1})}});
        // The new footer must replace the edited one completely. Any piece that the edits had cut
        // loose from the entry would show up here next to Gama.
        EXPECT_EQ(words(), "oneGama|twoGama|");
        change("delete_header_footer", {{"entryId", entry["id"]}});
        EXPECT_EQ(words(), "one|two|");
    }
}

// Whoever wants others says so where headers and footers are changed.
TEST_F(StampCommands, NumbersOnPagesStayWhenPagesComeGoOrMove) {
    open(text_pdf({"one", "two", "3"}));
    const json spec = footer("Šuma {page} / {pages}", {0, 1, 2});
    change("apply_header_footer", {{"spec", spec}});
    const std::string part = folder / "part.pdf";
    text("extract_pages", {{"indices", {1}}, {"outputPath", part}});
    EXPECT_EQ(pages_of(part), "twoŠuma 2 / 3|");

    // Follow the pages: deleting index 0 leaves two, 3; the move gives 3, two; the duplicate gives
    // 3, 3, two; the blank page goes in front. The printed numbers are still those from when the
    // footer was applied.
    text("delete_pages", {{"indices", {0}}});
    text("move_pages", {{"newOrder", {1, 0}}});
    text("duplicate_pages", {{"indices", {0}}});
    text("insert_blank_page", {{"atIndex", 0}, {"widthPts", 600}, {"heightPts", 800}});
    EXPECT_EQ(words(), "|3Šuma 3 / 3|3Šuma 3 / 3|twoŠuma 2 / 3|");

    json entry = entries().at(0);
    EXPECT_EQ(entry["spec"]["pages"], json({1, 2, 3}));
    // Asks for what the pages show rather than for the recorded spec. The texts hold a single
    // sample, which matches the first page that has the footer.
    const auto on_pages = [&] {
        return answer("list_header_footers", {{"onPages", true}}).at(0)["onPages"].dump();
    };
    EXPECT_EQ(on_pages(), R"({"hasOldNumbers":true,"texts":["Šuma 3 / 3"]})");
    // Applying an entry's own spec again is what renumbers it: index 1 of four pages becomes 2 /
    // 4, and the old numbers are no longer reported.
    change("update_header_footer", {{"entryId", entry["id"]}, {"spec", entry["spec"]}});
    EXPECT_EQ(words(), "|3Šuma 2 / 4|3Šuma 3 / 4|twoŠuma 4 / 4|");
    EXPECT_EQ(on_pages(), R"({"hasOldNumbers":false,"texts":["Šuma 2 / 4"]})");

    // Pages of other files bring theirs along.
    text("insert_pages_from_file", {{"atIndex", 0}, {"path", part}});
    EXPECT_EQ(words(), "twoŠuma 2 / 3||3Šuma 2 / 4|3Šuma 3 / 4|twoŠuma 4 / 4|");
    // The inserted page comes from an extract of this same document, and its footer does not add a
    // second entry to the list.
    EXPECT_EQ(entries().size(), 1U);
    open(text_pdf({"a"}));
    text("insert_pages_from_file", {{"atIndex", 1}, {"path", part}});
    // A document that had no footers takes over the entry with the inserted page, so the footer
    // can be removed there by id.
    change("delete_header_footer", {{"entryId", entries().at(0)["id"]}});
    EXPECT_EQ(words(), "a|two|");
}

TEST_F(StampCommands, CombinedFilesKeepTheirHeaders) {
    json pages = json::array();
    for (const char* name : {"Alfa {page}", "Beta {page}"}) {
        open(text_pdf({"a"}));
        change("apply_header_footer", {{"spec", footer(name, {0})}});
        save();
        pages.push_back({{"sourceId", json::parse(program.text("combine_add_source",
                                                               {{"path", out}}))["sourceId"]},
                         {"pageIndex", 0},
                         {"rotation", 0}});
    }
    const std::string combined = folder / "combined.pdf";
    program.text(
        "combine_documents",
        {{"request", {{"pages", pages}, {"bookmarks", json::array()}, {"outputPath", combined}}}});
    id = program.open(combined);
    // Both footers were numbered in files of one page, and combining leaves them so: the second
    // page still reads 1. The two entries stay apart in the list.
    EXPECT_EQ(words(), "aAlfa 1|aBeta 1|");
    ASSERT_EQ(entries().size(), 2U);
    change("remove_header_footer");
    EXPECT_EQ(words(), "a|a|");
}

TEST_F(StampCommands, StampsStandUprightOnPagesOfAnyKind) {
    for (const int rotation : {0, 90, 180, 270}) {
        SCOPED_TRACE(rotation);
        // Left turned, scaled and in the middle of a text; the visible box is 300 by 400.
        open(build_pdf({"<</Type/Catalog/Pages 2 0 R>>", "<</Type/Pages/Kids[3 0 R]/Count 1>>",
                        "<</Type/Page/Parent 2 0 R/MediaBox[0 0 600 800]/CropBox[100 200 400 600]"
                        "/Contents 4 0 R/Rotate " +
                            std::to_string(rotation) + ">>",
                        stream_object("Q 0 3 -3 0 50 50 cm 1 0 0 rg q /OC /Hidden BDC BT")}));
        json spec = footer("FOOT", {0});
        spec["headerRight"] = "HEAD";
        change("apply_header_footer", {{"spec", spec}});
        change("apply_watermark", {{"spec", watermark(json::object())}});
        // A quarter turn swaps the sides of the visible box. At 90 degrees the width is 400 and
        // the height 700 - 400 = 300. Places count from the top left corner as the reader sees the
        // page.
        const double width = rotation % 180 == 0 ? 300 : 400;
        const double height = 700 - width;
        const auto foot = place_of("FOOT");
        EXPECT_NEAR((foot[0] + foot[2]) / 2, width / 2, 1);
        EXPECT_NEAR(foot[3], height - 20, 4);
        const auto head = place_of("HEAD");
        EXPECT_NEAR(head[2], width - 20, 1);
        EXPECT_NEAR(head[1], 20, 4);
        const auto mark = place_of("DRAFT");
        EXPECT_NEAR((mark[0] + mark[2]) / 2, width / 2, 3);  // of the ink
        EXPECT_NEAR((mark[1] + mark[3]) / 2, height / 2, 5);
        change("remove_header_footer");
        // The watermark is recorded apart from headers and footers, so removing those must leave
        // it alone.
        EXPECT_EQ(words(), "DRAFT|");
    }
}

TEST_F(StampCommands, FootersAreFoundAfterOtherProgramsRewroteThePage) {
    open(text_pdf({"one", "two"}));
    change("apply_header_footer", {{"spec", footer("Page {page} of {pages}", {0, 1})}});
    save();
    const std::string rewritten = folder / "rewritten.pdf";
    // Joins the content streams of each page into one, so the footer can no longer be found as a
    // stream of its own and has to be recognised inside the page's content.
    output_of("qpdf", {"--coalesce-contents", out, rewritten});
    id = program.open(rewritten);
    change("remove_header_footer");
    EXPECT_EQ(words(), "one|two|");
}

// An earlier version's stamp: no mark, and an entry without an id.
TEST_F(StampCommands, OlderFootersAreFoundAgain) {
    // This goes into the catalog as a PDF literal string, so a backslash or an unpaired
    // parenthesis in it would need escaping. Unlike in footer(), the colour is an object here.
    const std::string manifest =
        R"({"spec":{"footerLeft":"{page}","fontSize":10.0,"color":{"r":0,"g":0,"b":0,"a":255},)"
        R"("marginPts":20.0,"pages":[0],"startNumber":1},"appliedDate":"2024-03-09"})";
    // The page shows 1 three times: in Helvetica at height 20, and in DejaVuSans at heights 40 and
    // 340. The text alone cannot tell the footer from the page's own digits, and only one of the
    // three may go.
    open(build_pdf({"<</Type/Catalog/Pages 2 0 R/OrvanHeaderFooter(" + manifest + ")>>",
                    "<</Type/Pages/Kids[3 0 R]/Count 1/MediaBox[0 0 600 800]>>",
                    "<</Type/Page/Parent 2 0 R/Contents 4 0 R/Resources<</Font<</F1 5 0 R"
                    "/F2 6 0 R>>>>>>",
                    stream_object("BT /F1 10 Tf 300 20 Td (1) Tj /F2 10 Tf 0 20 Td (1) Tj "
                                  "0 300 Td (1) Tj ET"),
                    "<</Type/Font/Subtype/Type1/BaseFont/Helvetica>>",
                    "<</Type/Font/Subtype/TrueType/BaseFont/DejaVuSans/FirstChar 49/LastChar 49"
                    "/Widths[636]/Encoding/WinAnsiEncoding>>"}));
    const json listed = entries();
    ASSERT_EQ(listed.size(), 1);
    // The stored entry has no id, so one must be supplied on listing. It has to be the same on a
    // second call, or the deletion below could not refer to it.
    EXPECT_EQ(entries(), listed);
    change("delete_header_footer", {{"entryId", listed[0]["id"]}});
    EXPECT_EQ(words(), "11|");  // the page's own stay
}

TEST_F(StampCommands, WatermarksAreTextsOrPictures) {
    open(text_pdf({"a"}));
    change("apply_watermark", {{"spec", watermark({{"placement", "tile"}, {"fontSize", 40}})}});
    std::size_t copies = 0;
    const std::string found = words();
    // Moving one character past each match keeps the loop from finding the same copy again.
    for (std::size_t at = 0; (at = found.find("DRAFT", at)) != std::string::npos; ++at)
        ++copies;
    EXPECT_EQ(copies, 3 * 6);

    open(text_pdf({"a"}));
    Image red{2, 1, 3, {255, 0, 0, 255, 0, 0}};
    const std::string picture = base64_encode(encode_png(ImageView{2, 1, 3, 6, red.pixels.data()}));
    change("apply_watermark", {{"spec", watermark({{"kind", "image"}, {"imageBase64", picture}})}});
    save();
    output_of("qpdf", {"--check", out});
    output_of("pdftoppm", {"-r", "72", "-png", out, folder / "page"});
    const Image shown = decode_image(read_file(folder / "page-1.png"));
    const auto pixel = [&](std::size_t x, std::size_t y) {
        // Reads the green channel. White and red both have full red, so only green or blue tells
        // the picture from the paper: 255 on bare paper, about 127 under red at half opacity.
        return static_cast<int>(shown.pixels[(y * shown.width + x) * shown.channels + 1]);
    };
    // At 72 dpi a pixel is one point, so (306, 396) is the middle of a page of 612 by 792. The
    // other two points place the picture's left edge between x = 176 and x = 196.
    EXPECT_NEAR(pixel(306, 396), 127, 2);  // half red
    EXPECT_NEAR(pixel(306 - 110, 396 + 50), 127, 2);
    EXPECT_EQ(pixel(306 - 130, 396), 255);
}

TEST_F(StampCommands, APhotoAsWatermarkStaysTheFileThatItWas) {
    open(text_pdf({"a"}));
    const Bytes grey(16 * 16 * 3, 99);
    const Bytes photo = encode_jpeg(ImageView{16, 16, 3, 16 * 3, grey.data()}, 85);
    const json spec = watermark({{"kind", "image"}, {"imageBase64", base64_encode(photo)}});
    change("apply_watermark", {{"spec", spec}});
    save();
    output_of("pdfimages", {"-j", out, folder / "picture"});
    // With -j, pdfimages writes JPEG data out as it is stored. Equal bytes therefore mean that the
    // photo was embedded without being decoded and compressed again, which would cost quality.
    EXPECT_EQ(read_file(folder / "picture-000.jpg"), photo);
}

TEST_F(StampCommands, UnusableWatermarksAreRefused) {
    open(text_pdf({"a"}));
    // The first case has two mistakes and fixes the order of the checks: page indices come before
    // the kind. "AAAA" is valid base64 for three zero bytes, so it gets past decoding and fails
    // only as an image.
    const std::pair<json, const char*> cases[] = {
        {{{"pages", {5}}, {"kind", "Stamp"}}, "Page index 5 is out of range."},
        {{{"kind", "Stamp"}}, "Unknown watermark kind: Stamp"},
        {{{"text", " \n"}}, "A text watermark needs some text."},
        {{{"kind", "image"}}, "An image watermark needs image data."},
        {{{"kind", "image"}, {"imageBase64", "?"}}, "The watermark image is not valid base64."},
        {{{"kind", "image"}, {"imageBase64", "AAAA"}}, "Could not read the watermark image."}};
    for (const auto& [entries, message] : cases) {
        EXPECT_EQ(text("apply_watermark", {{"spec", watermark(entries)}}),
                  std::string("error: ") + message);
    }
    // A refused command must leave the document untouched, otherwise the user would be asked to
    // save changes that never happened.
    EXPECT_EQ(text("is_document_dirty"), "false");
    // With no pages to stamp the command succeeds, even though the kind is unknown.
    change("apply_watermark", {{"spec", watermark({{"pages", json::array()}, {"kind", "?"}})}});
}

}  // namespace
}  // namespace orvan::commands
