/*
 * Checks find_hidden_data, remove_hidden and sanitize_document on small PDFs whose objects are
 * spelled out in the tests. A typical test opens such a file, compares the wording that found()
 * returns for one category, calls remove() and then looks at the result. Removal works on the open
 * document, so unpacked() or save() has to run before anything reads the file at `out`. Many tests
 * render `pdf` before the removal and `out` after it, and demand identical pictures: what was
 * hidden must go without a visible change. HiddenLayers builds on the same fixture and adds one
 * shown and one hidden layer.
 */
#include <gtest/gtest.h>

#include <algorithm>

#include "base/images/jpeg.h"
#include "build_paths.h"
#include "support/open_file.h"
#include "support/pdf_builder.h"
#include "support/pdf_reading.h"

namespace orvan::commands {
namespace {

using nlohmann::json;

class HiddenData : public OpenFile {
  protected:
    // An object's number is its place in the list, counted from 1, and references such as "6 0 R"
    // rely on that.
    void open_objects(const std::vector<std::string>& objects, const std::string& trailer = "") {
        OpenFile::open(build_pdf(objects, trailer));
    }
    // One page of 600 x 800 points with a font. Objects from 6 on
    // are the test's.
    void open(const std::string& content, const std::vector<std::string>& more = {},
              const std::string& page_entries = "", const std::string& catalog_entries = "",
              const std::string& resources = "", const std::string& trailer = "") {
        // The order is fixed by the references inside the strings: catalog 1, page tree 2, page 3,
        // font 4, content 5. Another object put in here would shift the tests' own objects, and
        // their references from 6 on would point to the wrong ones.
        std::vector<std::string> objects = {
            "<</Type/Catalog/Pages 2 0 R" + catalog_entries + ">>",
            "<</Type/Pages/Kids[3 0 R]/Count 1/MediaBox[0 0 600 800]/Resources<</Font<</F1 4 0 "
            "R>>" +
                resources + ">>>>",
            "<</Type/Page/Parent 2 0 R/Contents 5 0 R" + page_entries + ">>",
            "<</Type/Font/Subtype/Type1/BaseFont/Courier/Encoding/WinAnsiEncoding>>",
            stream_object(content)};
        objects.insert(objects.end(), more.begin(), more.end());
        open_objects(objects, trailer);
    }

    // The texts of a category's findings.
    std::vector<std::string> found(const std::string& category) {
        // Stays empty if the report has no finding of this category. That differs from a finding
        // that says "Nothing found.", so a caller that takes [0] relies on the category being
        // reported.
        std::vector<std::string> details;
        for (const json& finding : answer("find_hidden_data")) {
            if (finding["category"] == category) details.push_back(finding["detail"]);
        }
        return details;
    }
    // Gives the whole error text instead of a flag, so that a failed comparison with "done" prints
    // the reason and tests of refusals can compare the wording.
    std::string remove(const std::vector<std::string>& categories) {
        const std::string answer = text("remove_hidden", {{"categories", categories}});
        return answer.starts_with("error: ") ? answer : "done";
    }
};

bool contains(const std::string& text, const std::string& part) {
    return text.find(part) != std::string::npos;
}

// What found() returns for a category that is reported even when it is empty. The categories
// earlierVersions and descriptions have no finding at all in that case, so their tests ask for
// empty() instead.
const std::vector<std::string> nothing{"Nothing found."};

TEST_F(HiddenData, APlainDocumentHasNone) {
    open("BT /F1 10 Tf 60 700 Td (Hello) Tj ET");
    const json report = answer("find_hidden_data");
    ASSERT_EQ(report.size(), 11U);
    for (const json& finding : report) {
        // Overlapping objects are listed but neither checked nor removable, so their detail must
        // not claim that nothing was found.
        const bool is_checked = finding["category"] != "overlappingObjects";
        EXPECT_EQ(finding["detail"] == "Nothing found.", is_checked) << finding;
        EXPECT_EQ(finding["checked"], is_checked);
        EXPECT_EQ(finding["removable"], is_checked);
    }
    // With nothing to remove, sanitizing must not count as a change, or a plain document would ask
    // to be saved.
    const json answer = this->answer("sanitize_document");
    EXPECT_EQ(answer["changed"], false);
    EXPECT_EQ(text("is_document_dirty"), "false");
}

// Whoever copies or searches the text finds them.
TEST_F(HiddenData, WordsThatLeaveNoTraceAreTold) {
    // The first string runs before the word inside q and Q, the second after Q. Grey .8 still
    // counts as seen on white, .99 does not. The rectangle 50 650 200 100 spans y 650 to 750
    // around the word at 60 700: white on it is seen, black is not. The later rectangles cover y
    // 690 to 720 and hide the word in either colour. The last three clip it away, shrink 10 points
    // to 0.1, and move it to x 2060 on a page 600 wide.
    const struct {
        const char* content;  // before and behind "secret"
        const char* behind;
        bool is_seen;
    } cases[] = {
        {"", "", true},
        {".8 g", "", true},
        {"1 g", "", false},
        {".99 g", "", false},
        {"50 650 200 100 re f 1 g", "", true},
        {"50 650 200 100 re f", "", false},
        {"", "0 g 50 690 100 30 re f", false},
        {"", "1 g 50 690 100 30 re f", false},
        {"0 0 50 50 re W n", "", false},
        {".01 0 0 .01 60 700 cm", "", false},
        {"1 0 0 1 2000 0 cm", "", false},
    };
    for (const auto& [before, behind, is_seen] : cases) {
        // The word "seen" stands at y 600, below all the rectangles and outside the q and Q, so it
        // must not be counted: the message has to say 1 word.
        open("BT /F1 10 Tf 60 600 Td (seen) Tj ET q " + std::string(before) +
             " BT /F1 10 Tf 60 700 Td (secret) Tj ET Q " + behind);
        const std::vector<std::string> told = found("hiddenText");
        ASSERT_EQ(told.size(), 1U);
        EXPECT_EQ(told == nothing, is_seen) << before << behind;
        if (is_seen) continue;
        EXPECT_TRUE(told[0].starts_with("1 word that cannot be seen on 1 page (page 1) — “secret”"))
            << told[0];
    }
}

TEST_F(HiddenData, TellsOfMetadataInAllPlaces) {
    // The title stands in both /Info and the XMP packet, yet the message names it once. The blank
    // /Author is passed over, and the author comes from the packet, its two list items joined by a
    // space. The packet breaks off inside dc:subject, so reading must cope with XML that isn't
    // well formed. Four values are named and "..." stands for the fifth.
    open("",
         {"<</Title(Report)/Company(X)/Author( )>>",
          stream_object("<x:x xmlns:x='x' xmlns:dc='dc'><dc:title>Report</dc:title>"
                        "<dc:creator><rdf:Seq><rdf:li>Ann</rdf:li><rdf:li>Bob</rdf:li></rdf:Seq>"
                        "</dc:creator><rdf:Description pdfx:Client='Kos'/><dc:subject>lost",
                        "/Type/Metadata/Subtype/XML")},
         "", "/Metadata 7 0 R", "", "/Info 6 0 R");
    EXPECT_EQ(found("metadata"),
              std::vector<std::string>{"5 metadata values (Title: Report, Company: X, Author: Ann "
                                       "Bob, Client: Kos, ...). Covers the /Info dictionary and "
                                       "every XMP packet."});
    ASSERT_EQ(remove({"metadata"}), "done");
    EXPECT_EQ(found("metadata"), nothing);
    EXPECT_FALSE(contains(unpacked(), "Report"));
}

// As cameras write it, with a small copy of the photo.
TEST_F(HiddenData, PhotosForgetWhereTheyWereTaken) {
    const Image photo{16, 16, 3, Bytes(16 * 16 * 3, 90)};
    const Bytes plain = images::encode_jpeg({16, 16, 3, 48, photo.pixels.data()}, {});
    // The length is given because the data holds zero bytes; without it the string would end at
    // the first one.
    const std::string place("II*\0\10\0\0\0\1\0\x25\x88\4\0\1\0\0\0\x1A\0\0\0\0\0\0\0\1\0", 28);
    const std::string noted = "Exif" + std::string(2, '\0') + place + "Quentin's camera";
    std::string file(as_text(plain));
    // The segment goes in right behind the two bytes that start a JPEG. Its length field counts
    // itself but not the marker: 4 + 2 + 28 + 16 bytes of data make 50, so it holds 52. The high
    // byte is fixed at zero, which limits the data to 253 bytes.
    file.insert(2, "\xFF\xE1" + std::string{'\0', static_cast<char>(noted.size() + 2)} + noted);
    open("q 99 0 0 99 0 0 cm /Im Do Q",
         {stream_object(file,
                        "/Subtype/Image/Width 16/Height 16/BitsPerComponent 8"
                        "/ColorSpace/DeviceRGB/Filter/DCTDecode")},
         "", "", "/XObject<</Im 6 0 R>>");
    EXPECT_TRUE(contains(found("metadata")[0], "Photo: where it was taken"));
    ASSERT_EQ(remove({"metadata"}), "done");
    EXPECT_EQ(found("metadata"), nothing);
    const std::string left = unpacked();
    EXPECT_FALSE(contains(left, "Quentin"));
    // The bytes left must be those from before the insertion, so the photo loses its segment
    // without being encoded again.
    EXPECT_TRUE(contains(left, std::string(as_text(plain))));
}

TEST_F(HiddenData, InformationGivenWhenSavingGoesForGoodAndComesBackWithUndo) {
    open("");
    // The title is given to the save and not set beforehand, yet the open document must know of it
    // afterwards, or find_hidden_data would miss what the saved file contains.
    text("save_document", {{"outputPath", out}, {"meta", {{"title", "Secret plan"}}}});
    ASSERT_TRUE(contains(output_of("pdfinfo", {out}), "Secret plan"));
    EXPECT_NE(found("metadata"), nothing);
    // Asked directly and not through remove(), because the undo snapshot in the answer is needed
    // below.
    const json answer = this->answer("remove_hidden", {{"categories", {"metadata"}}});
    // Called for its side effect: it writes the document to `out`, which pdfinfo reads next.
    unpacked();
    EXPECT_FALSE(contains(output_of("pdfinfo", {out}), "Secret plan"));
    text("restore_document_from_bytes", {{"bytes", answer["undoSnapshot"]}});
    unpacked();
    EXPECT_TRUE(contains(output_of("pdfinfo", {out}), "Secret plan"));
}

TEST_F(HiddenData, EachAttachmentIsListedOnceAndAllGo) {
    // Object 6 is reached through the name tree and through the annotation, but counts once.
    // Object 9 hangs on the page's /AF and has no name. The size told is the declared one if there
    // is one: 1572864 / 1024 / 1024 = 1.5 MB, although the stream holds 10 bytes. The second
    // declares none, so its 10 bytes are counted.
    open("",
         {"<</Type/Filespec/UF(Index.PDX)/EF<</F 7 0 R>>>>",
          stream_object("secret one", "/Params<</Size 1572864>>"),
          "<</Subtype/FileAttachment/FS 6 0 R/Rect[1 1 9 9]>>",
          "<</Type/Filespec/EF<</F 10 0 R>>>>", stream_object("secret two")},
         "/Annots[8 0 R]/AF[9 0 R]", "/Names<</EmbeddedFiles<</Names[(a) 6 0 R]>>>>");
    ASSERT_EQ(found("fileAttachments").size(), 1U);
    EXPECT_TRUE(found("fileAttachments")[0].starts_with(
        "2 attachments (Index.PDX (1.5 MB), (unnamed attachment) (10 bytes)). "));
    // An attached .PDX file is told in two categories, as an attachment and as a search index.
    EXPECT_TRUE(contains(found("searchIndex")[0], "(Index.PDX (index file))"));
    ASSERT_EQ(remove({"fileAttachments"}), "done");
    EXPECT_FALSE(contains(unpacked(), "secret"));
}

TEST_F(HiddenData, CommentsGoAndOtherAnnotationsStay) {
    // The popup belongs to the first comment and isn't counted, so two remain, the second written
    // directly into the /Annots array without a number of its own. The line break in the first
    // becomes a space in the message.
    open("",
         {"<</Subtype/Text/T(Ann)/Contents(Fix\nthis)/Popup 7 0 R/Rect[1 1 9 9]>>",
          "<</Subtype/Popup/Parent 6 0 R/Rect[1 1 9 9]>>",
          "<</Subtype/Link/Rect[1 1 9 9]/A<</S/URI/URI(http://a)>>>>"},
         "/Annots[6 0 R 7 0 R 8 0 R<</Subtype/Text/T(Ann)/Contents(Direct)/Rect[1 1 9 9]>>]");
    EXPECT_EQ(found("comments"),
              std::vector<std::string>{"2 comments and markups by Ann — “Fix this”, “Direct”."});
    // A category named twice must do no harm.
    ASSERT_EQ(remove({"comments", "comments"}), "done");
    const std::string file = unpacked();
    EXPECT_FALSE(contains(file, "Fix") || contains(file, "Direct") || contains(file, "Popup"));
    EXPECT_TRUE(contains(file, "http://a"));
}

TEST_F(HiddenData, BookmarksLinksAndScriptsAreToldAndGo) {
    // The bookmark's /Next points to itself, so a walk along the list has to notice the loop; the
    // count must still be 1. The open actions of the document and the page have /JS but no /S, and
    // still count as JavaScript. The link is counted apart from the four actions.
    open("",
         {"<</First 7 0 R/Last 7 0 R>>",
          "<</Title(Chapter)/Parent 6 0 R/Next 7 0 R/A<</S/Launch/F(x)>>>>",
          "<</Subtype/Link/Rect[1 1 9 9]/A<</S/URI/URI(http://a)>>>>",
          "<</Subtype/Widget/FT/Tx/T(sum)/Rect[1 1 9 9]/AA<</C<</S/JavaScript/JS(secret)>>>>>>"},
         "/Annots[8 0 R 9 0 R]/AA<</O<</JS(secret)>>>>",
         "/Outlines 6 0 R/PageMode/UseOutlines/OpenAction<</JS(secret)>>");
    EXPECT_TRUE(found("bookmarks")[0].starts_with("1 bookmark (Chapter). "));
    EXPECT_EQ(found("linksActionsJavaScript")[0],
              "1 link (http://a); 4 JavaScript or launch actions (document open action "
              "(JavaScript), page 1 open action (JavaScript), bookmark “Chapter” Launch action, "
              "field “sum” calculate script (JavaScript)). Removing field actions also removes "
              "calculated fields: a form that adds up its own totals will stop doing so.");
    // Links and actions go first to show that the bookmark loses its Launch action but keeps its
    // title. Only the second removal takes the bookmark, and with it the /PageMode that would open
    // an empty panel.
    ASSERT_EQ(remove({"linksActionsJavaScript"}), "done");
    std::string file = unpacked();
    EXPECT_FALSE(contains(file, "secret") || contains(file, "http") || contains(file, "Launch"));
    EXPECT_TRUE(contains(file, "Chapter"));
    ASSERT_EQ(remove({"bookmarks"}), "done");
    file = unpacked();
    EXPECT_FALSE(contains(file, "Chapter") || contains(file, "PageMode"));
}

TEST_F(HiddenData, PartsOfTheDocumentHaveAuthorsAndPicturesOfTheirOwn) {
    // The six values are the author and date in the structure tree's /Info, the title and author
    // of the thread, and the file name and producer that the placed form brought along. The /Info
    // of the output intent is a different thing under the same key and has to stay.
    open("BT /F1 10 Tf 60 700 Td (kept) Tj ET",
         {"<</Type/StructTreeRoot/Info 7 0 R>>", "<</Author(Secret Ann)/ModDate(D:2020)>>",
          stream_object("secret", "/Width 6/Height 1/ColorSpace/DeviceGray/BitsPerComponent 8"),
          "<</Type/Thread/I<</Title(Secret tale)/Author(Bob)>>>>",
          stream_object("",
                        "/Type/XObject/Subtype/Form/BBox[0 0 9 9]/PTEX.FileName(/home/secret.pdf)"
                        "/PTEX.InfoDict 11 0 R"),
          "<</Producer(Secret press)>>"},
         "/Thumb 8 0 R",
         "/StructTreeRoot 6 0 R/Threads[9 0 R]/OutputIntents[<</Type/OutputIntent/S/GTS_PDFX"
         "/OutputConditionIdentifier(a)/Info(kept too)>>]",
         "/XObject<</Placed 10 0 R>>");
    const std::string metadata = found("metadata")[0];
    EXPECT_TRUE(metadata.starts_with("6 metadata values (")) << metadata;
    EXPECT_TRUE(contains(metadata, "Author: Secret Ann")) << metadata;
    EXPECT_TRUE(contains(found("searchIndex")[0], "(thumbnail (page 1))"));
    ASSERT_EQ(remove({"metadata", "searchIndex"}), "done");
    EXPECT_EQ(found("metadata"), nothing);
    EXPECT_EQ(found("searchIndex"), nothing);
    const std::string file = unpacked();
    // Looks for "ecret" to catch the word with a capital or a small s.
    EXPECT_FALSE(contains(file, "ecret") || contains(file, "Bob") || contains(file, "D:2020"));
    EXPECT_TRUE(contains(file, "kept too"));
    EXPECT_EQ(pages_of(out), "kept|");
}

TEST_F(HiddenData, NamesThatLookLikeKeysStay) {
    // /AF and /Metadata are resource names here, both for form 6, which is drawn twice, the second
    // time 50 points lower. The form also has real /AF and /Metadata keys. Removal has to tell the
    // two apart: drop the keys with objects 7 and 8, but keep the names, or the page would lose
    // its text.
    open("/AF Do 1 0 0 1 0 -50 cm /Metadata Do",
         {stream_object("BT /F1 10 Tf 60 700 Td (kept) Tj ET",
                        "/Type/XObject/Subtype/Form/BBox[0 0 600 800]/AF[7 0 R]/Metadata 8 0 R"),
          "<</Type/Filespec/F(gone)>>", stream_object("<gone/>", "/Type/Metadata")},
         "", "", "/XObject<</AF 6 0 R/Metadata 6 0 R>>");
    ASSERT_EQ(remove({"fileAttachments", "metadata"}), "done");
    EXPECT_FALSE(contains(unpacked(), "gone"));
    EXPECT_EQ(pages_of(out), "keptkept|");
}

TEST_F(HiddenData, FieldsBecomePartOfThePage) {
    const std::string box = "/Type/XObject/Subtype/Form/BBox[0 0 10 10]";
    // The content ends with a doubled matrix that is never restored, and what is added for the
    // fields must not be scaled by it. The first field has a value but no appearance, so one has
    // to be made from /DA. Box b is Off and has no appearance for that state, so it draws nothing.
    // Field c is hidden by /F 2, and its value must not land on the page.
    open("BT /F1 10 Tf 60 700 Td (page) Tj ET 2 0 0 2 0 0 cm",
         {"<</Subtype/Widget/FT/Tx/T(name)/V(Ann)/DA(/F1 10 Tf 0 g)/Rect[60 600 160 620]>>",
          "<</Subtype/Widget/FT/Btn/T(a)/V/Yes/AS/Yes/Rect[0 0 50 50]/AP<</N<</Yes 8 0 R>>>>>>",
          stream_object("0 0 10 10 re f", box),
          "<</Subtype/Widget/FT/Btn/T(b)/AS/Off/Rect[100 0 150 50]/AP<</N<</Yes 8 0 R>>>>>>",
          "<</Subtype/Widget/FT/Tx/T(c)/V(secret)/F 2/DA(/F1 10 Tf)/Rect[60 500 160 520]>>"},
         "/Annots[6 0 R 7 0 R 9 0 R 10 0 R]", "/AcroForm<</Fields[6 0 R 7 0 R 9 0 R 10 0 R]>>");
    // Box b is the one without a value: it has no /V, and its state is Off.
    EXPECT_EQ(found("formFields")[0], "4 form fields (name, a, b, c), 3 with a value.");
    ASSERT_EQ(remove({"formFields"}), "done");
    const std::string file = unpacked();
    EXPECT_FALSE(contains(file, "AcroForm") || contains(file, "secret"));
    EXPECT_TRUE(contains(file, "/OrvanFlat"));
    EXPECT_EQ(pages_of(out), "pageAnn|");
    // Ticked boxes are black, others white.
    output_of("pdftoppm", {"-r", "7.2", "-gray", "-singlefile", out, folder / "page"});
    const Bytes picture = read_file(folder / "page.pgm");
    // At 7.2 dpi a pixel is 10 points wide, so the page is 60 x 80 pixels of one byte. The third
    // row from the bottom covers y 20 to 30. Column 2 lies at x 20 to 30 in box a, column 12 at x
    // 120 to 130 in box b. Counting from the end avoids the length of the header.
    const std::size_t last_rows = picture.size() - 60 * 3;
    EXPECT_EQ(picture[last_rows + 2], 0);
    EXPECT_EQ(picture[last_rows + 12], 255);
}

TEST_F(HiddenData, InvisibleTextGoesAndTheRestKeepsItsPlace) {
    // The word "too" has to stay where the removed word's width had put it. The text in mode 7
    // draws nothing either, but it clips the rectangle that follows, so it is neither counted nor
    // removed; without it the rectangle would fill the page.
    open(
        "BT /F1 10 Tf 60 700 Td (Seen) Tj 3 Tr (secret) Tj 0 Tr (too) Tj ET "
        "q BT /F1 90 Tf 7 Tr 60 500 Td (clip) Tj ET 0 0 600 800 re f Q");
    EXPECT_TRUE(found("hiddenText")[0].starts_with(
        "1 invisible text object on 1 page (page 1) — “secret”. These pages are not scans"));
    const std::string before = output_of("pdftoppm", {"-r", "30", pdf});
    ASSERT_EQ(remove({"hiddenText"}), "done");
    EXPECT_EQ(found("hiddenText"), nothing);
    // Has to come before the rendering below, as it writes the file that pdftoppm reads there.
    EXPECT_FALSE(contains(unpacked(), "secret"));
    EXPECT_EQ(output_of("pdftoppm", {"-r", "30", out}), before);
}

TEST_F(HiddenData, RecognisedTextOfScansStays) {
    // The picture fills the whole page of 600 x 800, which marks the invisible text over it as the
    // recognised text of a scan. It is still told, but removal and sanitizing leave it, since
    // searching the scan depends on it.
    open("q 600 0 0 800 0 0 cm /Im Do Q BT /F1 10 Tf 3 Tr 60 700 Td (recognised) Tj ET",
         {stream_object("x",
                        "/Subtype/Image/Width 1/Height 1/BitsPerComponent 8/ColorSpace"
                        "/DeviceGray")},
         "", "", "/XObject<</Im 6 0 R>>");
    EXPECT_TRUE(contains(found("hiddenText")[0], "that is scanned images"));
    EXPECT_EQ(answer("sanitize_document")["changed"], false);
    ASSERT_EQ(remove({"hiddenText"}), "done");
    EXPECT_TRUE(contains(unpacked(), "recognised"));
}

TEST_F(HiddenData, PagesThatBreakOffAreRefused) {
    // The last string is never closed, so what follows in the stream can't be known.
    open("BT /F1 10 Tf (Seen) Tj ET (open");
    EXPECT_TRUE(found("hiddenText")[0].starts_with(
        "OrvanPDF could not read a content stream on 1 page (page 1) whole"));
    // One unreadable page refuses the whole request. Comments could be removed alone, but a
    // half-done removal would leave the document changed behind an error.
    EXPECT_EQ(
        remove({"comments", "hiddenText"}),
        "error: OrvanPDF could not read the contents of page 1, so it cannot prove it removed "
        "everything hidden there. The document was left unchanged.");
    EXPECT_EQ(text("is_document_dirty"), "false");
}

TEST_F(HiddenData, WhatACropHidesGoesWithTheMargin) {
    // The crop shows 300 x 400 of 600 x 800 points, a quarter, hence 75% hidden. One rectangle
    // lies wholly outside and goes; the other spans x 250 to 350 across the edge and stays as it
    // was written. The form has text on both sides, at x 30 and x 530, so it has to be changed
    // inside and can't just be kept or dropped.
    open(
        "BT /F1 10 Tf 1 0 0 1 400 700 Tm (secret) Tj 1 0 0 1 100 100 Tm (kept) Tj ET "
        "q 1 0 0 rg 400 400 50 50 re f 250 250 100 100 re f Q q 50 0 0 50 500 500 cm /Im Do Q /Fm "
        "Do",
        {stream_object("secret picture",
                       "/Subtype/Image/Width 1/Height 1/BitsPerComponent 8"
                       "/ColorSpace/DeviceGray"),
         stream_object("BT /F1 10 Tf 30 30 Td (inside) Tj 500 0 Td (secret too) Tj ET",
                       "/Subtype/Form/BBox[0 0 600 800]")},
        "/CropBox[0 0 300 400]", "", "/XObject<</Im 6 0 R/Fm 7 0 R>>");
    EXPECT_TRUE(found("deletedOrCroppedContent")[0].starts_with(
        "1 page is cropped (page 1: 75% hidden, content confirmed outside). "));
    const std::string before = output_of("pdftoppm", {"-cropbox", "-r", "30", pdf});
    ASSERT_EQ(remove({"deletedOrCroppedContent"}), "done");
    EXPECT_EQ(found("deletedOrCroppedContent"), nothing);
    const std::string file = unpacked();
    EXPECT_FALSE(contains(file, "secret") || contains(file, "CropBox") ||
                 contains(file, "400 400 50 50"));
    EXPECT_TRUE(contains(file, "250 250 100 100 re"));
    // The /CropBox is gone by now, and a page without one is shown by its media box. Equal
    // pictures therefore also prove that the page itself has shrunk to the old crop.
    EXPECT_TRUE(output_of("pdftoppm", {"-cropbox", "-r", "30", out}) == before);
}

// Viewers draw a rectangle that stands alone in another way than one of several.
TEST_F(HiddenData, LinesBesideWhatACropHidesKeepTheirLook) {
    // The second path has two thin white rectangles, one of them at x 450 beyond the crop. Taking
    // that one out must not turn the other into a lone rectangle, which would be drawn
    // differently.
    open("50 300 100 1.4 re f 1 g 50 299.9 100 0.03 re 450 300 5 0.03 re f", {},
         "/CropBox[0 0 300 400]");
    const std::string before = output_of("pdftoppm", {"-cropbox", "-r", "144", pdf});
    ASSERT_EQ(remove({"deletedOrCroppedContent"}), "done");
    EXPECT_FALSE(contains(unpacked(), "450 300"));
    EXPECT_TRUE(output_of("pdftoppm", {"-cropbox", "-r", "144", out}) == before);
}

// Of words, pictures and gradients that lie across its edge nothing is left beyond it.
TEST_F(HiddenData, WhatACropCutsThroughIsCut) {
    std::string picture(40 * 40, 'a');
    std::fill(picture.begin() + 20 * 40, picture.end(), 'b');  // the lower half
    // Courier letters are 0.6 of the size wide, so "kept" takes 4 x 6 = 24 points from x 264 and
    // ends exactly at the crop's edge, 288. The gradient is clipped to an area outside the crop.
    // The picture spans y 360 to 440, so the crop at 400 hides its upper half, the 20 rows of "a".
    open(
        "BT /F1 10 Tf 264 100 Td (keptsecret) Tj ET q 400 400 50 50 re W n /Sh sh Q "
        "q 80 0 0 80 20 360 cm /Im Do Q",
        {stream_object(picture,
                       "/Subtype/Image/Width 40/Height 40/BitsPerComponent 8"
                       "/ColorSpace/DeviceGray"),
         "<</ShadingType 2/ColorSpace/DeviceGray/Coords[0 0 1 1]/Function<</FunctionType 2"
         "/Domain[0 1]/N 1/C0[0]/C1[1]>>>>"},
        "/CropBox[0 0 288 400]", "", "/XObject<</Im 6 0 R>>/Shading<</Sh 7 0 R>>");
    const std::string before = output_of("pdftoppm", {"-cropbox", "-r", "30", pdf});
    ASSERT_EQ(remove({"deletedOrCroppedContent"}), "done");
    EXPECT_EQ(found("deletedOrCroppedContent"), nothing);
    const std::string file = unpacked();
    EXPECT_TRUE(contains(file, "kept") && contains(file, "bbbb"));
    // The file's own number can hold a few letters in a row as well.
    EXPECT_FALSE(contains(file, "secr") || contains(file, "ShadingType") ||
                 contains(file, "aaaaaaaa"));
    EXPECT_TRUE(output_of("pdftoppm", {"-cropbox", "-r", "30", out}) == before);
}

// Office programs crop a picture by a clip around it.
TEST_F(HiddenData, WhatNoPlaceShowsOfAPictureGoes) {
    // The picture stands at y 10 to 50 and the clip shows y 10 to 30, so rows 0 to 19 are hidden.
    // Just the first 10 rows are "a", well away from the edge of what is shown.
    std::string picture(40 * 40, 'a');
    std::fill(picture.begin() + 10 * 40, picture.end(), 'b');  // the lower half is shown
    const std::string clipped = "q 10 10 40 20 re W n 40 0 0 40 10 10 cm /Im Do Q ";
    const auto open_picture = [&](const std::string& content) {
        open(content,
             {stream_object(picture,
                            "/Subtype/Image/Width 40/Height 40/BitsPerComponent 8"
                            "/ColorSpace/DeviceGray")},
             "", "", "/XObject<</Im 6 0 R>>");
    };
    // The same picture is shown whole in a second place, so no part of it is hidden and nothing
    // may be told.
    open_picture(clipped + "100 0 0 100 200 200 cm /Im Do");
    EXPECT_EQ(found("deletedOrCroppedContent"), nothing);
    open_picture(clipped);
    EXPECT_TRUE(contains(found("deletedOrCroppedContent")[0], "page 1: 50% of a picture hidden"));
    const std::string before = output_of("pdftoppm", {"-r", "72", pdf});
    ASSERT_EQ(remove({"deletedOrCroppedContent"}), "done");
    EXPECT_FALSE(contains(unpacked(), "aaaaaaaa"));
    EXPECT_EQ(found("deletedOrCroppedContent"), nothing);
    EXPECT_TRUE(output_of("pdftoppm", {"-r", "72", out}) == before);
}

// Such a picture can't be changed in part, so it becomes a JPEG.
TEST_F(HiddenData, WhatACropHidesOfAJpeg2000PictureGoes) {
    const Bytes picture = read_file(ORVAN_FIXTURES "/images/rgb.jp2");  // red on the right
    // Each of the 64 columns is 10 points wide, so the crop at x 300 shows columns 0 to 29.
    open("640 0 0 400 0 0 cm /Im Do",
         {stream_object(std::string(as_text(picture)),
                        "/Subtype/Image/Width 64/Height 64/ColorSpace/DeviceRGB/Filter/JPXDecode")},
         "/CropBox[0 0 300 400]", "", "/XObject<</Im 6 0 R>>");
    ASSERT_EQ(remove({"deletedOrCroppedContent"}), "done");
    EXPECT_EQ(found("deletedOrCroppedContent"), nothing);
    unpacked();
    output_of("pdfimages", {out, folder / "picture"});
    const Bytes samples = read_file(folder / "picture-000.ppm");
    // Counts back from the end to the start of the last row, 64 pixels of 3 bytes, whatever the
    // length of the header. Column 5 was shown and column 60 hidden; both must now be blue, with
    // no red left in the hidden one.
    const auto pixel = [&](std::size_t x) { return samples.end() - 64 * 3 + 3 * x; };
    for (const std::size_t x : {5, 60}) {  // the second goes on from the edge
        EXPECT_GT(pixel(x)[2], 220);
        EXPECT_LT(pixel(x)[0], 30);
    }
}

class HiddenLayers : public HiddenData {
  protected:
    // Layer A is shown, B hidden.
    void open_layers(const std::string& content, const std::string& more = "",
                     const std::string& page_entries = "") {
        // The layers are objects 6 and 7, and the content names them /A and /B. `more` adds
        // entries to /OCProperties, for tests that need a different configuration.
        open(content, {"<</Type/OCG/Name(A)>>", "<</Type/OCG/Name(B)>>"}, page_entries,
             "/OCProperties<</OCGs[6 0 R 7 0 R]/D<</OFF[7 0 R]/Order[6 0 R 7 0 R]>>" + more + ">>",
             "/Properties<</A 6 0 R/B 7 0 R>>");
    }
};

TEST_F(HiddenLayers, TheirPartsAreCutOut) {
    // Layer B begins inside a text object of layer A and leaves its state behind: the 20 point
    // font, a clip at x 300, red, and a q with a doubled matrix that is not closed. The last text
    // still depends on these, so they must outlive the cut while the drawing goes.
    open_layers(
        "/OC/A BDC BT /F1 10 Tf 60 700 Td (shown) Tj ET "
        "/OC/B BDC q 2 0 0 2 0 0 cm 1 1 9 9 re f Q BT /F1 20 Tf (secret) Tj ET "
        "0 0 300 800 re W n 1 0 0 rg 1 1 99 99 re f q 2 0 0 2 0 0 cm EMC EMC "
        "BT 60 600 Td (large and cut off) Tj ET");
    EXPECT_TRUE(found("hiddenLayers")[0].starts_with("1 hidden layer (B). "));
    const std::string before = output_of("pdftoppm", {"-r", "30", pdf});
    ASSERT_EQ(remove({"hiddenLayers"}), "done");
    EXPECT_EQ(found("hiddenLayers"), nothing);
    const std::string file = unpacked();
    EXPECT_FALSE(contains(file, "secret") || contains(file, "(B)"));
    EXPECT_TRUE(contains(file, "(A)"));
    EXPECT_EQ(output_of("pdftoppm", {"-r", "30", out}), before);
}

TEST_F(HiddenLayers, WhatStandsBehindThemInALineStaysThere) {
    // "two" has to keep the gap that the hidden word left. The second hidden part holds ET and BT,
    // which reset the text position. Cut them out, and 9 500 would count from the line's start at
    // 60 700 and put "three" at 69 1200, off the page.
    open_layers(
        "BT /F1 20 Tf 60 700 Td (one ) Tj /OC/B BDC (secret ) Tj EMC (two) Tj "
        "/OC/B BDC 0 -40 Td ET BT EMC 9 500 Td (three) Tj ET");
    const std::string before = output_of("pdftoppm", {"-r", "30", pdf});
    ASSERT_EQ(remove({"hiddenLayers"}), "done");
    EXPECT_FALSE(contains(unpacked(), "secret"));
    EXPECT_EQ(output_of("pdftoppm", {"-r", "30", out}), before);
}

TEST_F(HiddenLayers, WhatCannotBeCutOutAloneIsRefused) {
    // In turn: another configuration might show the layer, an annotation is marked with it, a BDC
    // has no EMC, and /C is not among the page's properties, which know just A and B.
    const struct {
        std::string content, configuration, page_entries, reason;
    } cases[] = {
        {"", "/Configs[<<>>]", "", "alternate layer configurations"},
        {"", "", "/Annots[<</Subtype/Stamp/OC 7 0 R/Rect[1 1 9 9]>>]",
         "the layer B is named by an object that is itself marked as optional content"},
        {"/OC/B BDC 1 1 9 9 re f", "", "", "do not pair up"},
        {"/OC/C BDC EMC", "", "", "does not name a layer"},
    };
    for (const auto& [content, configuration, page_entries, reason] : cases) {
        open_layers(content, configuration, page_entries);
        const std::string answer = remove({"hiddenLayers"});
        EXPECT_TRUE(answer.starts_with("error: OrvanPDF could not remove the hidden layers: ") &&
                    contains(answer, reason))
            << reason << "\n"
            << answer;
    }
}

// Saving an unchanged document copies them along.
TEST_F(HiddenData, EarlierVersionsAreToldAndGo) {
    const std::vector<std::string> objects{"<</Type/Catalog/Pages 2 0 R>>",
                                           "<</Type/Pages/Kids[]/Count 0>>",
                                           "<</Title(Secret plan)>>"};
    const std::string file(as_text(build_pdf(objects, "/Info 3 0 R")));
    // Appends an incremental update that replaces object 3. The new object starts where the old
    // file ended, the new table right behind the object, and /Prev leads to the old table. Offsets
    // in a table have exactly 10 digits, so a place of 612 becomes 0000000612.
    const auto with_update = [&](const std::string& info) {
        const std::string start = std::to_string(file.rfind("xref\n0"));
        std::string changed = file + "3 0 obj\n" + info + "\nendobj\n";
        const std::string table = std::to_string(changed.size());
        const std::string place = std::to_string(file.size());
        return changed + "xref\n3 1\n" + std::string(10 - place.size(), '0') + place +
               " 00000 n \ntrailer\n<</Size 4/Root 1 0 R/Info 3 0 R/Prev " + start +
               ">>\nstartxref\n" + table + "\n%%EOF\n";
    };
    // This update keeps the old title and adds an author, so the earlier version holds nothing
    // that the current one lacks.
    write_file(pdf, as_bytes(with_update("<</Title(Secret plan)/Author(Ann)>>")));
    id = program.open(pdf);
    EXPECT_TRUE(found("earlierVersions").empty());  // nothing has gone

    // Now the old title survives only in the earlier part of the file, which is what has to be
    // told.
    write_file(pdf, as_bytes(with_update("<</Title(Plan)>>")));
    id = program.open(pdf);
    ASSERT_EQ(found("earlierVersions").size(), 1U);
    EXPECT_TRUE(found("earlierVersions")[0].starts_with("1 earlier version of this document."));
    ASSERT_EQ(remove({"earlierVersions"}), "done");
    EXPECT_TRUE(found("earlierVersions").empty());
    save();
    const std::string saved(as_text(read_file(out)));
    EXPECT_FALSE(contains(saved, "Secret"));
    EXPECT_TRUE(contains(saved, "Plan"));
}

TEST_F(HiddenData, DescriptionsAreToldAndGo) {
    // /Alt and /E count as descriptions, /T does not, hence 2. The structure itself has to stay,
    // so /Figure must still be found after the removal.
    open("/Figure<</MCID 0>>BDC BT /F1 10 Tf 60 700 Td (Hello) Tj ET EMC",
         {"<</Type/StructTreeRoot/K[7 0 R 8 0 R]>>",
          "<</S/Figure/P 6 0 R/Pg 3 0 R/K 0/Alt(Photo of Ana Kos)>>",
          "<</S/Span/P 6 0 R/E(and so on)/T(etc)>>"},
         "", "/StructTreeRoot 6 0 R");
    ASSERT_EQ(found("descriptions").size(), 1U);
    EXPECT_TRUE(
        contains(found("descriptions")[0], "2 descriptions (“Photo of Ana Kos”, “and so on”)"));
    ASSERT_EQ(remove({"descriptions"}), "done");
    EXPECT_TRUE(found("descriptions").empty());
    const std::string saved = unpacked();
    EXPECT_FALSE(contains(saved, "Kos"));
    EXPECT_TRUE(contains(saved, "/Figure"));
}

// Another program took the second page out of the list of pages, and nothing else.
TEST_F(HiddenData, DeletedPagesAreToldAndGo) {
    // Page 4 is missing from the new list of pages, but the bookmark still leads to it. Dropping
    // just what nothing refers to would therefore keep the page and its content.
    const std::string file(as_text(build_pdf(
        {"<</Type/Catalog/Pages 2 0 R/Outlines 7 0 R>>",
         "<</Type/Pages/Kids[3 0 R 4 0 R]/Count 2>>",
         "<</Type/Page/Parent 2 0 R/MediaBox[0 0 9 9]/Contents 5 0 R>>",
         "<</Type/Page/Parent 2 0 R/MediaBox[0 0 9 9]/Contents 6 0 R>>", stream_object("% kept"),
         stream_object("% secret"), "<</First 8 0 R/Last 8 0 R>>",
         "<</Title(There)/Parent 7 0 R/Dest[4 0 R/Fit]>>"})));
    // Object 2 is replaced at the old end of the file, and its table follows directly behind it.
    // /Size is 9 because it counts object 0 besides the eight here.
    std::string place = std::to_string(file.size());
    const std::string list = "2 0 obj\n<</Type/Pages/Kids[3 0 R]/Count 1>>\nendobj\n";
    const std::string table = std::to_string(file.size() + list.size());
    place.insert(0, 10 - place.size(), '0');
    write_file(pdf, as_bytes(file + list + "xref\n2 1\n" + place +
                             " 00000 n \ntrailer\n<</Size 9/Root 1 0 R/Prev " +
                             std::to_string(file.rfind("xref\n0")) + ">>\nstartxref\n" + table +
                             "\n%%EOF\n"));
    id = program.open(pdf);
    EXPECT_EQ(found("earlierVersions").size(), 1U);
    ASSERT_EQ(remove({"earlierVersions"}), "done");
    const std::string saved = unpacked();
    EXPECT_FALSE(contains(saved, "secret"));
    EXPECT_TRUE(contains(saved, "kept"));
}

TEST_F(HiddenData, NamesOfPlacesGoAndLinksLeadThere) {
    // The name itself gives something away, but the link needs the place behind it. So the place
    // has to survive without the name, which the test sees by /XYZ.
    open("", {"<</Subtype/Link/Rect[1 1 9 9]/Dest(Kozlowski case)>>"}, "/Annots[6 0 R]",
         "/Names<</Dests<</Names[(Kozlowski case)[3 0 R/XYZ 7 77 0]]>>>>");
    EXPECT_TRUE(
        found("metadata")[0].starts_with("1 metadata value (Link destinations: Kozlowski case)"));
    ASSERT_EQ(remove({"metadata"}), "done");
    const std::string file = unpacked();
    EXPECT_FALSE(contains(file, "Kozlowski"));
    EXPECT_TRUE(contains(file, "/XYZ"));
    EXPECT_EQ(found("metadata"), nothing);
}

TEST_F(HiddenData, OverlappingObjectsAreNeverRemoved) {
    // A category that can't be removed refuses the whole request, so the comment must still be
    // there although its own category was named as well.
    open("", {"<</Subtype/Text/Contents(kept)/Rect[1 1 9 9]>>"}, "/Annots[6 0 R]");
    EXPECT_TRUE(remove({"comments", "overlappingObjects"})
                    .starts_with("error: OrvanPDF cannot remove overlapping objects: "));
    EXPECT_TRUE(contains(unpacked(), "kept"));
}

}  // namespace
}  // namespace orvan::commands
