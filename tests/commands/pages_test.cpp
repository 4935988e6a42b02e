/*
 * Checks the commands that delete, move, insert, turn, crop, extract, split, combine and protect
 * pages. SetUp() writes a document of five pages and opens it under id, and a second one of three
 * pages for tests to insert; tests that need other contents overwrite these files and set id anew.
 * Results are mostly judged from written files: pages_of() gives the text of each page followed by
 * "|", and qpdf, pdfinfo and pdfdetach show the rest. A command without a result answers "null",
 * and a refused one "error: " with the reason.
 */
#include <gtest/gtest.h>
#include <sys/resource.h>

#include <csignal>

#include "base/deflate.h"
#include "base/image.h"
#include "support/open_file.h"
#include "support/pdf_builder.h"
#include "support/pdf_reading.h"

namespace orvan::commands {
namespace {

using nlohmann::json;

class PageCommands : public OpenFile {
  protected:
    // Each page says its own old index or a letter, so a result such as "1|3|4|" shows at once
    // which pages are left and in what order.
    void SetUp() override {
        write_file(pdf, text_pdf({"0", "1", "2", "3", "4"}));
        write_file(other, text_pdf({"a", "b", "c"}));
        id = program.open(pdf);
    }

    // Saves the open document to out before reading it, so it replaces what another command wrote
    // there. Some tests call it for the saving alone.
    std::string pages() {
        save();
        return pages_of(out);
    }
    bool is_dirty() { return text("is_document_dirty") == "true"; }

    const std::string other = folder / "b.pdf";
};

TEST_F(PageCommands, PagesComeGoAndMove) {
    // A page named twice is deleted once, and the removed pages come back sorted by index: page 0
    // first, then page 2.
    const json deleted = answer("delete_pages", {{"indices", {2, 0, 2}}});
    EXPECT_EQ(deleted["meta"]["pageSizes"].size(), 3u);
    ASSERT_EQ(deleted["removed"].size(), 2u);
    EXPECT_EQ(deleted["removed"][1]["index"], 2);
    EXPECT_EQ(pages_of(deleted["removed"][1]["bytes"].get<Bytes>()), "2|");
    EXPECT_EQ(pages(), "1|3|4|");

    // An index equal to the number of pages, here 3, appends.
    answer("insert_pages_from_bytes", {{"atIndex", 3}, {"bytes", deleted["removed"][0]["bytes"]}});
    EXPECT_EQ(pages(), "1|3|4|0|");
    // The new order lists old indices. From 1|3|4|0 the order 3, 0, 2, 1 takes "0", "1", "4" and
    // "3".
    answer("move_pages", {{"newOrder", {3, 0, 2, 1}}});
    EXPECT_EQ(pages(), "0|1|4|3|");
    // Each copy goes right behind its original, whatever the order of the indices. The reported
    // places are those in the result: in 0|0|1|4|4|3 the copies are at 1 and 4.
    const json copied = answer("duplicate_pages", {{"indices", {2, 0}}});
    EXPECT_EQ(copied["insertedIndices"], json({1, 4}));
    EXPECT_EQ(pages(), "0|0|1|4|4|3|");
    EXPECT_EQ(answer("insert_pages_from_file", {{"atIndex", 1}, {"path", other}})["insertedCount"],
              3);
    EXPECT_EQ(pages(), "0|a|b|c|0|1|4|4|3|");
    const json blank =
        answer("insert_blank_page", {{"atIndex", 0}, {"widthPts", 595}, {"heightPts", 842.5}});
    EXPECT_EQ(blank["meta"]["pageSizes"][0], json({{"width", 595.0}, {"height", 842.5}}));
    // The blank page has no text, hence the "|" with nothing before it.
    EXPECT_EQ(pages(), "|0|a|b|c|0|1|4|4|3|");
}

TEST_F(PageCommands, APageWithADamagedFontIsCopied) {
    std::string noise;
    // Fills the font with noise that is the same in every run, as the start value is fixed and
    // unsigned numbers wrap around. The low bits of such a generator repeat soon, so the bits from
    // 16 up are used.
    for (unsigned i = 0, random = 1; i < 30'000; ++i, random = random * 1103515245 + 12345)
        noise += static_cast<char>(random >> 16);
    // The font's data claims to be compressed but cannot be unpacked. Copying the page must carry
    // it over without needing to read it.
    write_file(other,
               build_pdf({"<</Type/Catalog/Pages 2 0 R>>", "<</Type/Pages/Kids[3 0 R]/Count 1>>",
                          "<</Type/Page/Parent 2 0 R/MediaBox[0 0 99 99]/Contents 4 0 R"
                          "/Resources<</Font<</F 5 0 R>>>>>>",
                          stream_object("BT /F 9 Tf 9 9 Td (a) Tj ET"),
                          "<</Type/Font/Subtype/TrueType/BaseFont/A/Encoding/WinAnsiEncoding"
                          "/FirstChar 97/LastChar 97/Widths[500]/FontDescriptor 6 0 R>>",
                          "<</Type/FontDescriptor/FontName/A/Flags 32/FontFile2 7 0 R>>",
                          stream_object(noise, "/Filter/FlateDecode")}));
    id = program.open(other);
    EXPECT_EQ(text("extract_pages", {{"indices", {0}}, {"outputPath", out}}), "null");
    EXPECT_EQ(pages_of(out), "a|");
}

// Their many small objects would take several times the room otherwise.
TEST_F(PageCommands, FilesWithPackedObjectsStaySmall) {
    // Packs the five pages of pdf into other, replacing the three lettered ones.
    output_of("qpdf", {pdf, other, "--object-streams=generate"});
    id = program.open(other);
    const auto is_packed = [&] {
        // The dictionary of an object stream is not compressed itself, so its type can be found in
        // the raw bytes.
        return as_text(read_file(out)).find("/ObjStm") != std::string_view::npos;
    };
    answer("delete_pages", {{"indices", {0}}});
    EXPECT_EQ(pages(), "1|2|3|4|");
    EXPECT_TRUE(is_packed());
    // Page "0" has been deleted from the open document, so index 1 is the page "2".
    EXPECT_EQ(text("extract_pages", {{"indices", {1}}, {"outputPath", out}}), "null");
    EXPECT_EQ(pages_of(out), "2|");
    EXPECT_TRUE(is_packed());
    // The source is read from the file, which still has its five pages. Index 3 is therefore the
    // page "3", not "4".
    const json source = program.json("combine_add_source", {{"path", other}})["sourceId"];
    const json page = {{"sourceId", source}, {"pageIndex", 3}, {"rotation", 0}};
    program.text(
        "combine_documents",
        {{"request", {{"pages", {page}}, {"bookmarks", json::array()}, {"outputPath", out}}}});
    EXPECT_EQ(pages_of(out), "3|");
    EXPECT_TRUE(is_packed());
}

// With true the pages refer to one shared list of pictures, with false each page carries its own
// copy of the list.
class ListedPictures : public PageCommands, public ::testing::WithParamInterface<bool> {};

// Office programs write one list of pictures for all pages, or the same one for each.
INSTANTIATE_TEST_SUITE_P(SharedOrNot, ListedPictures, ::testing::Bool());

TEST_P(ListedPictures, LeaveWithTheirPages) {
    const std::string list =
        "<</XObject<</Logo 10 0 R/A 11 0 R/B 12 0 R/C 13 0 R/Form 14 0 R>>"
        "/ColorSpace<</DefaultGray[/CalGray<</WhitePoint[1 1 1]>>]>>>>";
    // The objects will be: 3 to 5 the pages, 6 the shared list, 7 to 9 what the pages draw, 10 to
    // 13 the pictures Logo, A, B and C, and 14 the form. The references in the list depend on the
    // order of the push_back() calls below.
    std::vector<std::string> objects{
        "<</Type/Catalog/Pages 2 0 R>>",
        "<</Type/Pages/Kids[3 0 R 4 0 R 5 0 R]/Count 3/MediaBox[0 0 99 99]>>"};
    for (const int content : {7, 8, 9})
        objects.push_back("<</Type/Page/Parent 2 0 R/Contents " + std::to_string(content) +
                          " 0 R/Resources " + (GetParam() ? "6 0 R" : list) + ">>");
    objects.push_back(list);
    // Every page draws the logo and one picture of its own: A, B, and C by way of the form. All of
    // them list all the pictures, so what a page uses can be told from its drawing alone.
    objects.push_back(stream_object("/Logo Do /A Do"));
    objects.push_back(stream_object("/DefaultGray cs /Logo Do /B Do"));
    objects.push_back(stream_object("/Logo Do /Form Do"));
    // A picture is a single pixel whose one byte is a letter, which makes it easy to find in an
    // unpacked file.
    const auto picture = [&](const std::string& pixel) {
        objects.push_back(stream_object(
            pixel, "/Subtype/Image/Width 1/Height 1/BitsPerComponent 8/ColorSpace/DeviceGray"));
    };
    for (const char* pixel : {"L", "A", "B", "C"})
        picture(pixel);
    // Without resources of its own it draws with those of the page.
    objects.push_back(stream_object("/C Do", "/Subtype/Form/BBox[0 0 99 99]"));
    write_file(pdf, build_pdf(objects));
    id = program.open(pdf);

    // Tells which pictures a file still holds, in the order L, A, B, C. It leaves the unpacked
    // copy in plain.pdf, which is read once more further down.
    const auto pictures_of = [&](const std::string& file) {
        const std::string plain = folder / "plain.pdf";
        output_of("qpdf", {"--stream-data=uncompress", "--object-streams=disable", file, plain});
        const Bytes bytes = read_file(plain);
        std::string found;
        for (const char* pixel : {"L", "A", "B", "C"}) {
            if (as_text(bytes).find("stream\n" + std::string(pixel) + "endstream") !=
                std::string_view::npos) {
                found += pixel;
            }
        }
        return found;
    };
    // With one page to a file, a picture that is used elsewhere must not come along, while the
    // logo goes into all three parts.
    text("split_document", {{"mode", {{"kind", "everyN"}, {"value", 1}}},
                            {"outputDir", folder.path()},
                            {"baseName", "part"}});
    EXPECT_EQ(pictures_of(folder / "part-1.pdf"), "LA");
    EXPECT_EQ(pictures_of(folder / "part-2.pdf"), "LB");
    EXPECT_EQ(pictures_of(folder / "part-3.pdf"), "LC");

    text("delete_pages", {{"indices", {1}}});
    pages();
    EXPECT_EQ(pictures_of(out), "LAC");
    // Still the unpacked copy of the document without its middle page. That page was the one that
    // named /DefaultGray, but the colour space also stands in for DeviceGray wherever that is
    // used, so it has to stay although no remaining page names it.
    const Bytes plain = read_file(folder / "plain.pdf");
    EXPECT_NE(as_text(plain).find("/CalGray"), std::string_view::npos) << "all pages draw with it";
    // Page 0, with the logo and A, gives way to one with the logo and B. A must be gone then, and
    // C is still drawn by the last page.
    text("replace_pages", {{"start", 0}, {"count", 1}, {"path", folder / "part-2.pdf"}});
    pages();
    EXPECT_EQ(pictures_of(out), "LBC");
}

// What screen readers follow: a sequence of text on each of two pages, below one element.
Bytes tagged_pages() {
    // The objects are numbered by their place in the list below: page 0 is object 3 and draws
    // object 6, page 1 is object 4 and draws object 7. The number under StructParents is the key
    // by which the ParentTree finds the page's elements.
    const auto page = [](int number) {
        return "<</Type/Page/Parent 2 0 R/Resources<</Font<</F 5 0 R>>>>/StructParents " +
               std::to_string(number) + "/Contents " + std::to_string(6 + number) + " 0 R>>";
    };
    const auto text = [](const std::string& word) {
        return stream_object("/Text <</MCID 0>> BDC BT /F 12 Tf 9 9 Td (" + word + ") Tj ET EMC");
    };
    // Objects 9 and 10 stand above both pages and describe "one and two" together, while 11 and 12
    // belong to one page each. The role map turns the tag Text into P, the name that pdfinfo
    // shows.
    return build_pdf(
        {"<</Type/Catalog/Pages 2 0 R/MarkInfo<</Marked true>>/Lang(sr)/StructTreeRoot 8 0 R>>",
         "<</Type/Pages/Kids[3 0 R 4 0 R]/Count 2/MediaBox[0 0 99 99]>>", page(0), page(1),
         "<</Type/Font/Subtype/Type1/BaseFont/Helvetica>>", text("one"), text("two"),
         "<</Type/StructTreeRoot/K 9 0 R/ParentTree<</Nums[0[11 0 R]1[12 0 R]]>>"
         "/RoleMap<</Text/P>>>>",
         "<</Type/StructElem/S/Document/P 8 0 R/K 10 0 R/Alt(one and two)>>",
         "<</Type/StructElem/S/Sect/P 9 0 R/K[11 0 R 12 0 R]/ActualText(one and two)>>",
         "<</Type/StructElem/S/Text/P 10 0 R/Pg 3 0 R/K 0/Alt(first)>>",
         "<</Type/StructElem/S/Text/P 10 0 R/Pg 4 0 R/K 0/Alt(second)>>"});
}

TEST_F(PageCommands, PagesKeepTheirTagsAndNoneOfOthers) {
    write_file(pdf, tagged_pages());
    id = program.open(pdf);
    // Expects out to hold the second page alone; "way" says in a failure how it was made. The
    // steps Document and Sect above the text must have survived.
    const auto expect_second_page = [&](const std::string& way) {
        const std::string tags = output_of("pdfinfo", {"-struct-text", out});
        EXPECT_NE(tags.find("Document\n  Sect\n"), std::string::npos) << way << tags;
        EXPECT_NE(tags.find("P (block)\n      \"two\""), std::string::npos) << way << tags;
        const std::string all = output_of("qpdf", {"--qdf", "--object-streams=disable", out, "-"});
        // No trace of the first page may be left. The word "one" is also in the descriptions of
        // the shared elements, so these have to go even though the elements stay.
        for (const char* other_text : {"one", "first"})
            EXPECT_EQ(all.find(other_text), std::string::npos) << way << other_text;
        for (const char* own : {"/Lang (sr)", "/Alt (second)"})
            EXPECT_NE(all.find(own), std::string::npos) << way << own;
    };
    // Extracting writes out itself and leaves the open document as it was, so the deletion below
    // starts from both pages again.
    text("extract_pages", {{"indices", {1}}, {"outputPath", out}});
    expect_second_page("extracted: ");
    text("delete_pages", {{"indices", {0}}});
    save();
    expect_second_page("left: ");
}

TEST_F(PageCommands, AttachmentsLeaveWithThePagesThatBroughtThem) {
    // Two pages without any text and one attached file, which belongs to the document and not to a
    // page.
    const auto with_attachment = [](const std::string& name) {
        return build_pdf({"<</Type/Catalog/Pages 2 0 R/Names<</EmbeddedFiles<</Names[(" + name +
                              ")<</Type/Filespec/F(" + name + ")/EF<</F 5 0 R>>>>]>>>>>>",
                          "<</Type/Pages/Kids[3 0 R 4 0 R]/Count 2/MediaBox[0 0 99 99]>>",
                          "<</Type/Page/Parent 2 0 R>>", "<</Type/Page/Parent 2 0 R>>",
                          stream_object("about " + name)});
    };
    const std::string plain = folder / "c.pdf";
    write_file(plain, text_pdf({"c"}));
    write_file(pdf, with_attachment("letter"));
    write_file(other, with_attachment("invoice"));
    id = program.open(pdf);
    // Lists the attachments of the saved file, not of the document in memory, and leaves that file
    // in out to be opened again.
    const auto attached = [&] {
        save();
        return output_of("pdfdetach", {"-list", out});
    };
    const std::string own = "1 embedded files\n1: letter\n";
    const std::string both = "2 embedded files\n1: invoice\n2: letter\n";
    // The pages now come from letter, invoice, invoice and letter.
    text("insert_pages_from_file", {{"atIndex", 1}, {"path", other}});
    EXPECT_EQ(attached(), both);

    // Opening the saved file drops what the program remembers of the insertion. Which pages an
    // attachment came with must therefore be readable from the file.
    id = program.open(out);  // who deletes them need not be who inserted them
    text("delete_pages", {{"indices", {1}}});
    EXPECT_EQ(attached(), both) << "a page is left that it came with";
    // A second copy of the invoice's pages is put in front and taken away again. The page left
    // from the first insertion still holds the attachment.
    text("insert_pages_from_file", {{"atIndex", 0}, {"path", other}});
    text("delete_pages", {{"indices", {0, 1}}});
    EXPECT_EQ(attached(), both) << "it came with others, too";
    // This is the last page that came with the invoice, so the attachment goes too, and its name
    // and contents are gone from the saved file.
    const json deleted = answer("delete_pages", {{"indices", {1}}});
    EXPECT_EQ(attached(), own);
    const std::string bytes = output_of("qpdf", {"--qdf", "--object-streams=disable", out, "-"});
    EXPECT_EQ(bytes.find("invoice"), std::string::npos);

    // The bytes of a removed page carry its attachment, so that inserting them undoes the deletion
    // in full.
    text("insert_pages_from_bytes", {{"atIndex", 1}, {"bytes", deleted["removed"][0]["bytes"]}});
    EXPECT_EQ(attached(), both) << "a deletion is taken back";
    // Replacing counts as deleting: the invoice leaves with page 1, and the plain file brings
    // none.
    text("replace_pages", {{"start", 1}, {"count", 1}, {"path", plain}});
    EXPECT_EQ(attached(), own);
}

TEST_F(PageCommands, TheAnswerTellsWhatDoesNotComeAlong) {
    const Bytes sound = text_pdf({"a"});
    // Cutting a file here takes away its cross-reference table and all that follows, as if a
    // download had broken off. Its page is still whole.
    const std::size_t table = as_text(sound).find("\nxref");
    const std::string signature = "<</Type/Sig/ByteRange[0 1 2 1]/Contents<00>>>";
    // Each file goes with the list of losses to be reported: nothing, a missing end, or
    // signatures, which cannot hold for a copy.
    const std::pair<Bytes, json> cases[] = {
        {sound, json::array()},
        {Bytes(sound.begin(), sound.begin() + static_cast<std::ptrdiff_t>(table)), {"end"}},
        {build_pdf({"<</Type/Catalog/Pages 2 0 R/AcroForm<</Fields[4 0 R]>>>>",
                    "<</Type/Pages/Kids[3 0 R]/Count 1/MediaBox[0 0 9 9]>>",
                    "<</Type/Page/Parent 2 0 R>>", "<</FT/Sig/T(s)/V" + signature + ">>"}),
         {"signatures"}},
    };
    // The three ways of taking in a file must report the same losses for it.
    for (const auto& [file, losses] : cases) {
        write_file(other, file);
        const json inserted = answer("insert_pages_from_file", {{"atIndex", 0}, {"path", other}});
        EXPECT_EQ(inserted["losses"], losses);
        const json replaced =
            answer("replace_pages", {{"start", 0}, {"count", 1}, {"path", other}});
        EXPECT_EQ(replaced["losses"], losses);
        EXPECT_EQ(program.json("combine_add_source", {{"path", other}})["losses"], losses);
    }
}

// Half of a download may hold no page, and then brings none.
TEST_F(PageCommands, FilesWithoutPagesAreRefused) {
    const std::string catalog = "<</Type/Catalog/Pages 2 0 R>>";
    // The first file is sound but has an empty list of pages. The second breaks off before its
    // pages, so it is refused as damaged.
    const std::pair<Bytes, std::string> files[] = {
        {build_pdf({catalog, "<</Type/Pages/Kids[]/Count 0>>"}), "The document has no pages."},
        {to_bytes("%PDF-1.7\n1 0 obj" + catalog + "endobj\n3 0 obj<</Type/Font>>endobj\n4 0 ob"),
         "This file appears to be damaged or is not a valid PDF."},
    };
    for (const auto& [file, reason] : files) {
        write_file(other, file);
        const std::string refusal = "error: " + reason;
        EXPECT_EQ(text("insert_pages_from_file", {{"atIndex", 0}, {"path", other}}), refusal);
        // A count of 5 covers the whole open document. Were the pages taken out before the new
        // file is found to have none, nothing would be left.
        for (const int count : {1, 5}) {
            const json replaced = {{"start", 0}, {"count", count}, {"path", other}};
            EXPECT_EQ(text("replace_pages", replaced), refusal);
        }
        EXPECT_EQ(program.text("combine_add_source", {{"path", other}}), refusal);
        EXPECT_FALSE(is_dirty());
    }
    // The loop ended with the cut file in other, so the refusal to expect is the second one.
    const std::string refusal = "error: " + files[1].second;
    const json smaller = {{"inputPath", other}, {"outputPath", out}, {"level", "light"}};
    EXPECT_EQ(program.text("compress_document", {{"request", smaller}}), refusal);
    const json unlocked = {{"inputPath", other}, {"outputPath", out}, {"password", ""}};
    EXPECT_EQ(program.text("unlock_document", unlocked), refusal);
}

// Its fields are drawn when it is opened, which makes the file no better.
TEST_F(PageCommands, ACopyOfADamagedFormIsSound) {
    // The field has a value but no appearance, so it has to be drawn when the document is opened.
    const std::string whole(as_text(
        build_pdf({"<</Type/Catalog/Pages 2 0 R/AcroForm<</Fields[4 0 R]/DA(/Helv 0 Tf)>>>>",
                   "<</Type/Pages/Kids[3 0 R]/Count 1/MediaBox[0 0 99 99]>>",
                   "<</Type/Page/Parent 2 0 R/Annots[4 0 R]>>",
                   "<</Type/Annot/Subtype/Widget/FT/Tx/T(a)/V(b)/Rect[9 9 90 30]/P 3 0 R>>"})));
    // Without its cross-reference table the file must also be repaired on opening. Neither the
    // repair nor the drawing may mark the document as changed.
    write_file(pdf, to_bytes(whole.substr(0, whole.rfind("\nxref"))));
    id = program.open(pdf);
    EXPECT_FALSE(is_dirty());
    save();
    output_of("qpdf", {"--check", out});
}

TEST_F(PageCommands, ReplacedPagesAreHandedBack) {
    // Two pages give way to three. The removed ones are handed back with the indices they had
    // before.
    const json answered = answer("replace_pages", {{"start", 1}, {"count", 2}, {"path", other}});
    EXPECT_EQ(answered["insertedCount"], 3);
    ASSERT_EQ(answered["removed"].size(), 2u);
    EXPECT_EQ(answered["removed"][0]["index"], 1);
    EXPECT_EQ(pages(), "0|a|b|c|3|4|");
    // Replacing all pages is allowed, unlike deleting them all, as new ones take their place.
    answer("replace_pages", {{"start", 0}, {"count", 6}, {"path", other}});
    EXPECT_EQ(pages(), "a|b|c|");
}

TEST_F(PageCommands, RotationAddsUp) {
    // The steps build on each other: three quarters after -90, then none, then two, as a page
    // named twice is turned twice. 2147483610 is 23860929 quarter turns, which comes to one more
    // and gives three. Added to the 180 degrees from before it passes the largest 32-bit number,
    // so the sum must not be kept in 32 bits. The last step, by 45, ends upright.
    const struct {
        json indices;
        std::int64_t delta;
        int quarter_turns;  // of page 0 afterwards
    } steps[] = {{{0}, -90, 3}, {{0}, 90, 0}, {{0, 0}, 90, 2}, {{0}, 2147483610, 3}, {{0}, 45, 0}};
    for (const auto& [indices, delta, quarter_turns] : steps) {
        const json sizes =
            answer("rotate_pages", {{"indices", indices}, {"delta", delta}})["meta"]["pageSizes"];
        // The page is 612 by 792, and after an odd number of quarter turns its sides are
        // exchanged.
        EXPECT_EQ(sizes[0]["width"], quarter_turns % 2 == 1 ? 792.0 : 612.0) << delta;
        pages();
        std::string shown = output_of("pdfinfo", {out});
        // pdfinfo pads its columns with spaces, which are removed so that the value follows "rot:"
        // directly.
        std::erase(shown, ' ');
        const std::string expected = "rot:" + std::to_string(quarter_turns * 90) + "\n";
        EXPECT_NE(shown.find(expected), std::string::npos) << delta;
    }
}

TEST_F(PageCommands, CropsAreTakenBack) {
    // The corners of the page are given in reverse, and the former crop is still answered with the
    // smaller ones first.
    write_file(pdf, build_pdf({"<</Type/Catalog/Pages 2 0 R>>",
                               "<</Type/Pages/Kids[3 0 R]/Count 1/MediaBox[600 800 0 0]>>",
                               "<</Type/Page/Parent 2 0 R>>"}));
    id = program.open(pdf);
    // Fractions from the top left: x runs from 60 to 60 + 300 = 360, and y from 800 - 200 = 600
    // down to 600 - 400 = 200. This is the box that the second crop reports as the one before it.
    const json area = {{"x", 0.1}, {"y", 0.25}, {"width", 0.5}, {"height", 0.5}};
    const json cropped = answer("crop_pages", {{"indices", {0}}, {"rect", area}});
    EXPECT_EQ(cropped["previous"][0]["rectPts"], json({0.0, 0.0, 600.0, 800.0}));
    EXPECT_EQ(cropped["meta"]["pageSizes"][0], json({{"width", 300.0}, {"height", 400.0}}));
    const json again = answer("crop_pages", {{"indices", {0}}, {"rect", area}});
    EXPECT_EQ(again["previous"][0]["rectPts"], json({60.0, 200.0, 360.0, 600.0}));
    // The first crop's record leads back to the full page, past both crops.
    const json restored = answer("restore_crops", {{"crops", cropped["previous"]}});
    EXPECT_EQ(restored["meta"]["pageSizes"][0], json({{"width", 600.0}, {"height", 800.0}}));
}

TEST_F(PageCommands, AnEmptyCropIsNoChange) {
    const json area = {{"x", 0}, {"y", 0}, {"width", 1}, {"height", 1}};
    const json cropped = answer("crop_pages", {{"indices", json::array()}, {"rect", area}});
    EXPECT_TRUE(cropped["previous"].empty());
    answer("restore_crops", {{"crops", json::array()}});
    EXPECT_FALSE(is_dirty());
    // Turning no pages does mark the document as changed, unlike cropping none or restoring no
    // crops.
    answer("rotate_pages", {{"indices", json::array()}, {"delta", 90}});
    EXPECT_TRUE(is_dirty());
}

TEST_F(PageCommands, RefusalsLeaveTheDocumentAsItWas) {
    write_file(folder / "broken.pdf", to_bytes("%PDF-1.7 and nothing"));
    write_file(folder / "note.txt", to_bytes("note"));
    output_of("qpdf", {"--encrypt", "u", "o", "256", "--", other, folder / "locked.pdf"});
    const std::string missing = folder / "missing.pdf";
    const std::string damaged = "This file appears to be damaged or is not a valid PDF.";
    const json whole = {{"x", 0}, {"y", 0}, {"width", 1}, {"height", 1}};
    // The order of the checks matters in some cases. Replacing names a missing file, yet the
    // selection is what is refused, so it is checked before the file is read. The six indices to
    // delete are five different pages, which is all of them. An index of 6 is one past the last
    // allowed place, 5, which would append.
    const struct {
        const char* command;
        json arguments;
        std::string message;
    } cases[] = {
        {"rotate_pages", {{"indices", {0, 7}}, {"delta", 90}}, "Page index 7 is out of range."},
        {"delete_pages", {{"indices", {1, 5}}}, "Page index out of range."},
        {"delete_pages", {{"indices", {4, 3, 2, 1, 0, 0}}}, "Cannot delete every page."},
        {"move_pages", {{"newOrder", {0, 1}}}, "Order must list every page once."},
        {"move_pages", {{"newOrder", {0, 0, 1, 2, 3}}}, "Invalid page order."},
        {"move_pages", {{"newOrder", {0, 1, 2, 3, 5}}}, "Invalid page order."},
        {"duplicate_pages", {{"indices", json::array()}}, "No pages selected."},
        {"duplicate_pages", {{"indices", {5}}}, "Page index out of range."},
        {"insert_blank_page",
         {{"atIndex", 6}, {"widthPts", 9}, {"heightPts", 9}},
         "Could not insert a blank page."},
        {"insert_pages_from_file", {{"atIndex", 6}, {"path", other}}, "Could not insert the page."},
        {"insert_pages_from_file",
         {{"atIndex", 0}, {"path", missing}},
         "Could not read file: No such file or directory"},
        {"insert_pages_from_file",
         {{"atIndex", 0}, {"path", folder / "note.txt"}},
         "Unsupported file type. Add a PDF or image."},
        {"insert_pages_from_file", {{"atIndex", 0}, {"path", folder / "broken.pdf"}}, damaged},
        {"insert_pages_from_file",
         {{"atIndex", 0}, {"path", folder / "locked.pdf"}},
         "This PDF is password-protected. Provide the password to compress it."},
        {"insert_pages_from_bytes", {{"atIndex", 0}, {"bytes", {1, 2, 3}}}, damaged},
        {"replace_pages",
         {{"start", 0}, {"count", 0}, {"path", missing}},
         "Nothing selected to replace."},
        {"replace_pages",
         {{"start", 4}, {"count", 2}, {"path", missing}},
         "Page range out of bounds."},
        {"crop_pages", {{"indices", {1, 9}}, {"rect", whole}}, "Page index 9 is out of range."},
        {"restore_crops",
         {{"crops", {{{"index", 5}, {"rectPts", {0, 0, 9, 9}}}}}},
         "Page index out of range."},
        {"extract_pages",
         {{"indices", {0, 5}}, {"outputPath", out}},
         "Page index 5 is out of bounds (document has 5 pages)."},
        {"extract_pages",
         {{"indices", {0}}, {"outputPath", folder / "no/out.pdf"}},
         "Could not write the extracted PDF: No such file or directory"},
        {"split_document",
         {{"mode", {{"kind", "everyN"}, {"value", 0}}},
          {"outputDir", folder.path()},
          {"baseName", "x"}},
         "EveryN must be at least 1."},
        {"split_document",
         {{"mode", {{"kind", "ranges"}, {"value", {{0, 1}, {1, 5}}}}},
          {"outputDir", folder.path()},
          {"baseName", "x"}},
         "Range [1, 5] is out of bounds (document has 5 pages)."},
        {"split_document",
         {{"mode", {{"kind", "ranges"}, {"value", {{3, 1}}}}},
          {"outputDir", folder.path()},
          {"baseName", "x"}},
         "Invalid range [3, 1]: start must not exceed end."},
        {"split_document",
         {{"mode", {{"kind", "everyN"}, {"value", 2}}},
          {"outputDir", folder / "no"},
          {"baseName", "x"}},
         "Could not write split PDF: No such file or directory"},
    };
    for (const auto& [command, arguments, message] : cases) {
        EXPECT_EQ(text(command, arguments), "error: " + message) << command;
        EXPECT_FALSE(is_dirty()) << command;
    }
    const auto files = std::filesystem::directory_iterator(folder.path());
    // The two documents of SetUp() and the three files made above. No refused command may leave a
    // file behind, not even the split whose first range was good. This is counted before pages(),
    // which writes out.
    EXPECT_EQ(std::distance(begin(files), end(files)), 5);
    EXPECT_EQ(pages(), "0|1|2|3|4|");
}

TEST_F(PageCommands, SignedDocumentsAreOnlyTakenFrom) {
    const std::string shown = "BT /F 9 Tf 0 30 Td (Signed by Ana) Tj ET";
    // Both pages are the same object, 3, with two signature fields on it: "s" is signed and has a
    // picture, "open" is still empty.
    write_file(pdf,
               build_pdf({"<</Type/Catalog/Pages 2 0 R/AcroForm<</Fields[4 0 R 7 0 R]>>>>",
                          "<</Type/Pages/Kids[3 0 R 3 0 R]/Count 2/MediaBox[0 0 99 99]>>",
                          "<</Type/Page/Parent 2 0 R/Annots[4 0 R 7 0 R]>>",
                          "<</Subtype/Widget/FT/Sig/T(s)/Rect[0 0 90 90]/V 5 0 R/AP<</N 6 0 R>>>>",
                          "<</Type/Sig/ByteRange[0 1 2 3]/Contents<00>>>",
                          stream_object(shown,
                                        "/Subtype/Form/BBox[0 0 90 90]/Resources<</Font<</F"
                                        "<</Type/Font/Subtype/Type1/BaseFont/Courier>>>>>>"),
                          "<</Subtype/Widget/FT/Sig/T(open)/Rect[0 0 9 9]>>"}));
    id = program.open(pdf);
    EXPECT_TRUE(text("rotate_pages", {{"indices", {0}}, {"delta", 90}})
                    .starts_with("error: This document is digitally signed."));
    // The file does not exist, so the refusal for the signature must come before the file is read.
    EXPECT_TRUE(text("replace_pages", {{"start", 0}, {"count", 1}, {"path", "missing"}})
                    .starts_with("error: This document is digitally signed."));
    // One that is going to be changed must not look as if she had signed what it will say.
    for (const bool is_unsigned : {false, true}) {
        // As it stands, the page keeps the picture of the signature, but as a drawing. With
        // "unsigned" the picture goes too, and the page has no text left.
        const json arguments = {{"indices", {1}}, {"outputPath", out}, {"unsigned", is_unsigned}};
        EXPECT_EQ(text("extract_pages", arguments), "null");
        EXPECT_EQ(pages_of(out), is_unsigned ? "|" : "Signed by Ana|");
        const json fields =
            json::parse(output_of("qpdf", {"--json", "--json-key=acroform", out}))["acroform"];
        // In both cases the signed field is gone and the empty one stays.
        ASSERT_EQ(fields["fields"].size(), 1u);
        EXPECT_EQ(fields["fields"][0]["fullname"], "open_2");  // of the page's copy
    }
}

TEST_F(PageCommands, BookmarksThatLeadToNoPageStayBehind) {
    // The first bookmark leads to null instead of a page. It is dropped, but the chain goes on
    // through it, so the one after it must still be found.
    write_file(
        out, build_pdf({"<</Type/Catalog/Pages 2 0 R/Outlines<</First 4 0 R>>>>",
                        "<</Type/Pages/Kids[3 0 R]/Count 1/MediaBox[0 0 99 99]>>",
                        "<</Type/Page/Parent 2 0 R>>", "<</Title(gone)/Dest[null/Fit]/Next 5 0 R>>",
                        "<</Title(here)/Dest[3 0 R/Fit]>>"}));
    answer("insert_pages_from_file", {{"atIndex", 1}, {"path", out}});
    // The inserted page is at index 1, so its bookmark leads there and no longer to 0.
    EXPECT_EQ(answer("list_bookmarks", json::object()),
              json::parse(R"([{"title": "here", "page": 1, "children": []}])"));
}

TEST_F(PageCommands, BookmarksComeAlongWithTheirPages) {
    const auto node = [](const char* title, int page, const json& children = json::array()) {
        return json{{"title", title}, {"page", page}, {"children", children}};
    };
    // The bookmark "one" leads to page 1 and has those of pages 2 to 4 below it.
    const json sections = {node("two", 2), node("three", 3), node("four", 4)};
    answer("set_bookmarks", {{"bookmarks", {node("zero", 0), node("one", 1, sections)}}});
    // Opens the file as a document of its own and leaves id alone, so the calls below still go to
    // the first one.
    const auto bookmarks_of = [&](const std::string& path) {
        return program.json("list_bookmarks", {{"documentId", program.open(path)}});
    };

    EXPECT_EQ(text("extract_pages", {{"indices", {4, 3, 4}}, {"outputPath", out}}), "null");
    // Pages 4, 3 and 4 become 0, 1 and 2. "four" leads to the first of its two copies. Page 1 was
    // not taken, yet "one" stays as the heading of its children and leads where the first of them
    // does. "two" has neither page nor children left.
    const json with_heading = {node("one", 1, {node("three", 1), node("four", 0)})};
    EXPECT_EQ(bookmarks_of(out), with_heading);
    const json paths = answer("split_document", {{"mode", {{"kind", "everyN"}, {"value", 1}}},
                                                 {"outputDir", folder.path()},
                                                 {"baseName", "part"}});
    EXPECT_EQ(bookmarks_of(paths[0].get<std::string>()), json({node("zero", 0)}));

    // Three pages come in at index 1. Their bookmarks move by 1, those behind them by 3, and the
    // new ones are put between "zero" and "one", by where they lead.
    answer("insert_pages_from_file", {{"atIndex", 1}, {"path", out}});
    const json moved = {node("two", 5), node("three", 6), node("four", 7)};
    EXPECT_EQ(answer("list_bookmarks", json::object()),
              json({node("zero", 0), node("one", 2, {node("three", 2), node("four", 1)}),
                    node("one", 4, moved)}));
}

TEST_F(PageCommands, SplittingWritesNumberedFiles) {
    const json paths = answer("split_document", {{"mode", {{"kind", "everyN"}, {"value", 2}}},
                                                 {"outputDir", folder.path()},
                                                 {"baseName", "part"}});
    // Five pages in twos make three files, the last with a single page. Their numbers start from
    // 1.
    ASSERT_EQ(paths.size(), 3u);
    EXPECT_EQ(paths[2], (folder / "part-3.pdf").string());
    EXPECT_EQ(pages_of(paths[0].get<std::string>()), "0|1|");
    EXPECT_EQ(pages_of(paths[2].get<std::string>()), "4|");
    // Ranges count from 0, include their last page and may overlap: 1 to 3 gives three pages, two
    // of which are in the first file as well.
    const json overlapping =
        answer("split_document", {{"mode", {{"kind", "ranges"}, {"value", {{0, 2}, {1, 3}}}}},
                                  {"outputDir", folder.path()},
                                  {"baseName", "part"}});
    EXPECT_EQ(pages_of(overlapping[1].get<std::string>()), "1|2|3|");
}

// Its pages are read by a copy of the process, which can write no files.
TEST_F(PageCommands, AThickBookIsSplitToo) {
    // Twenty million spaces take little room in the file but a lot when unpacked, and the text to
    // be found comes after them.
    const std::string plan = std::string(20'000'000, ' ') + "BT /F1 20 Tf 50 50 Td (plan) Tj ET";
    write_file(pdf, build_pdf({"<</Type/Catalog/Pages 2 0 R>>",
                               "<</Type/Pages/Count 2/Kids[3 0 R 4 0 R]/MediaBox[0 0 200 200]"
                               "/Resources<</Font<</F1 5 0 R>>>>>>",
                               "<</Type/Page/Parent 2 0 R/Contents 6 0 R>>",
                               "<</Type/Page/Parent 2 0 R/Contents 7 0 R>>",
                               "<</Type/Font/Subtype/Type1/BaseFont/Helvetica>>",
                               stream_object(std::string(as_text(deflate(as_bytes(plan)))),
                                             "/Filter/FlateDecode"),
                               stream_object("BT /F1 20 Tf 50 50 Td (next) Tj ET")}));
    id = program.open(pdf);
    const json paths = answer("split_document", {{"mode", {{"kind", "everyN"}, {"value", 1}}},
                                                 {"outputDir", folder.path()},
                                                 {"baseName", "part"}});
    ASSERT_EQ(paths.size(), 2u);
    EXPECT_EQ(pages_of(paths[0].get<std::string>()), "plan|");
    EXPECT_EQ(pages_of(paths[1].get<std::string>()), "next|");
}

// The disk is full, as far as this process can tell.
TEST_F(PageCommands, AFullDiskLeavesTheOldFile) {
    write_file(out, to_bytes("old"));
    rlimit limit{};
    ::getrlimit(RLIMIT_FSIZE, &limit);
    // Only the soft limit is lowered, to 100 bytes. The hard one is kept, because a process
    // without privileges could not raise it again.
    const rlimit small{100, limit.rlim_max};
    // Writing past the limit sends this signal, which would end the process. Ignored, it lets the
    // write fail with an error that the command can report.
    std::signal(SIGXFSZ, SIG_IGN);
    ::setrlimit(RLIMIT_FSIZE, &small);
    // The answer is kept and compared after the limit is lifted, so that nothing but the command
    // runs under it.
    const std::string message = text("extract_pages", {{"indices", {0}}, {"outputPath", out}});
    ::setrlimit(RLIMIT_FSIZE, &limit);
    EXPECT_EQ(message, "error: Could not write the extracted PDF: File too large");
    EXPECT_EQ(as_text(read_file(out)), "old");
    const auto files = std::filesystem::directory_iterator(folder.path());
    // The two documents and the old file. A partly written temporary file would be a fourth.
    EXPECT_EQ(std::distance(begin(files), end(files)), 3);
}

TEST_F(PageCommands, CombiningTakesPagesOfManyFiles) {
    // 960 by 480 pixels at 96 to the inch make 720 by 360 points. The suffix in capitals must not
    // matter.
    write_file(folder / "a.PNG", encode_png(PngCanvas(960, 480)));
    const json picture = program.json("combine_add_source", {{"path", folder / "a.PNG"}});
    EXPECT_EQ(picture["kind"], "image");
    EXPECT_EQ(picture["name"], "a.PNG");
    EXPECT_EQ(picture["sizeBytes"], std::filesystem::file_size(folder / "a.PNG"));
    EXPECT_EQ(picture["pageSizes"], json({{{"width", 720.0}, {"height", 360.0}}}));
    std::filesystem::copy(other, folder / "download");  // as the web names files
    // The name has no suffix, so the file has to be recognised as a PDF by its contents.
    const json source = program.json("combine_add_source", {{"path", folder / "download"}});
    EXPECT_EQ(source["pageCount"], 3);

    const auto page = [](const json& from, int index, int rotation) {
        return json{{"sourceId", from}, {"pageIndex", index}, {"rotation", rotation}};
    };
    // Pages are taken from a source, from a picture and from the open document, whose id serves as
    // a source as well. The picture has no text, which gives the empty place in "c||0|a|".
    json request = {{"pages",
                     {page(source["sourceId"], 2, 0), page(picture["sourceId"], 0, 90),
                      page(id, 0, 45), page(source["sourceId"], 0, 0)}},
                    {"bookmarks", {{{"title", "Last"}, {"page", 3}}}},
                    {"outputPath", out}};
    EXPECT_EQ(program.text("combine_documents", {{"request", request}}), "null");
    EXPECT_EQ(pages_of(out), "c||0|a|");
    // Without a path the command chooses a file itself and answers with its path. Who asked for it
    // has to discard it.
    request["outputPath"] = nullptr;  // a new document
    const std::string made = program.json("combine_documents", {{"request", request}});
    EXPECT_EQ(pages_of(made), "c||0|a|");
    EXPECT_EQ(program.text("discard_temp_pdf", {{"path", made}}), "null");
    request["outputPath"] = out;

    // Each case changes one value of the good request, named by its JSON pointer. With four pages
    // in the request, a bookmark to page 4 is one too far.
    const struct {
        json::json_pointer changed;
        json value;
        std::string message;
    } cases[] = {
        {json::json_pointer("/bookmarks/0/page"), 4,
         "Bookmark page index 4 is out of range (document has 4 pages)."},
        {json::json_pointer("/pages/2/pageIndex"), 5, "Could not copy a page into the merged PDF."},
        {json::json_pointer("/pages/2/pageIndex"), -1,
         "Could not copy a page into the merged PDF."},
        {json::json_pointer("/pages/3/sourceId"), "gone",
         "That document is no longer open. Please open the PDF again."},
        {json::json_pointer("/outputPath"), folder / "no/out.pdf",
         "File error: No such file or directory"},
    };
    // The earlier result is removed, so that a file found in the loop could only come from a
    // request that was refused.
    std::filesystem::remove(out);
    for (const auto& [changed, value, message] : cases) {
        json wrong = request;
        wrong[changed] = value;
        EXPECT_EQ(program.text("combine_documents", {{"request", wrong}}), "error: " + message);
        EXPECT_FALSE(std::filesystem::exists(out));
    }
}

// What screen readers follow, and attached files.
TEST_F(PageCommands, WholeDocumentsKeepWhatTheyHaveBesidesPages) {
    // The word is both the text of the page and the standard role to which the file's own tag is
    // mapped. By default the tag is "Mine", so two such files give the same name different
    // meanings.
    const auto structured = [](const std::string& word, const std::string& name = "Mine") {
        return build_pdf(
            {"<</Type/Catalog/Pages 2 0 R/MarkInfo<</Marked true>>/Lang(sr)/StructTreeRoot 6 0 R"
             "/Names<</EmbeddedFiles<</Names[(note)<</Type/Filespec/F(note)/EF<</F 9 0 R>>>>]>>>>"
             ">>",
             "<</Type/Pages/Kids[3 0 R]/Count 1/MediaBox[0 0 99 99]>>",
             "<</Type/Page/Parent 2 0 R/Contents 4 0 R/StructParents 0"
             "/Resources<</Font<</F 5 0 R>>>>>>",
             stream_object("/" + name + " <</MCID 0>> BDC BT /F 12 Tf 9 9 Td (" + word +
                           ") Tj ET EMC"),
             "<</Type/Font/Subtype/Type1/BaseFont/Helvetica>>",
             "<</Type/StructTreeRoot/K 7 0 R/ParentTree<</Nums[0 8 0 R]>>/RoleMap<</" + name + "/" +
                 word + ">>>>",
             "<</Type/StructElem/S/" + name + "/P 6 0 R/Pg 3 0 R/K 0>>", "[7 0 R]",
             stream_object(word)});
    };
    json pages = json::array();
    for (const char* word : {"H1", "P"}) {
        const std::string file = folder / (std::string(word) + ".pdf");
        write_file(file, structured(word));
        const json source = json::parse(program.text("combine_add_source", {{"path", file}}));
        pages.push_back({{"sourceId", source["sourceId"]}, {"pageIndex", 0}, {"rotation", 0}});
    }
    program.text(
        "combine_documents",
        {{"request", {{"pages", pages}, {"bookmarks", json::array()}, {"outputPath", out}}}});
    const std::string structure = output_of("pdfinfo", {"-struct-text", out});
    // In one file "Mine" means H1, in the other P. Joining the role maps by name alone would give
    // both texts the same role.
    EXPECT_NE(structure.find("H1 (block)\n    \"H1\""), std::string::npos) << structure;
    EXPECT_NE(structure.find("P (block)\n    \"P\""), std::string::npos) << structure;
    const std::string files = output_of("pdfdetach", {"-list", out});
    // Both attachments are called "note", and neither may replace the other.
    EXPECT_NE(files.find("2 embedded files"), std::string::npos) << files;

    // Another maker calls its roles otherwise.
    write_file(other, structured("H2", "Heading"));
    // The same for inserting into an open document, where its own tag "Mine" and the new one
    // "Heading" must both keep their meaning.
    id = program.open(folder / "H1.pdf");
    answer("insert_pages_from_file", {{"atIndex", 1}, {"path", other}});
    answer("save_document", {{"outputPath", out}});
    const std::string joined = output_of("pdfinfo", {"-struct-text", out});
    EXPECT_NE(joined.find("H1 (block)\n    \"H1\""), std::string::npos) << joined;
    EXPECT_NE(joined.find("H2 (block)\n    \"H2\""), std::string::npos) << joined;
}

// Their page numbers would start again from 0.
TEST_F(PageCommands, LongerDocumentsThanPageNumbersReachAreRefused) {
    std::string kids;
    // 0x10001 is 65537, one page more than 16 bits can number. All of them are the same small
    // object, which keeps the file short.
    for (int i = 0; i < 0x10001; ++i)
        kids += "3 0 R ";
    write_file(pdf, build_pdf({"<</Type/Catalog/Pages 2 0 R>>",
                               "<</Type/Pages/Count 65537/Kids[" + kids + "]>>",
                               "<</Type/Page/Parent 2 0 R/MediaBox[0 0 9 9]>>"}));
    id = program.open(pdf);
    const std::string refusal =
        "error: Documents of more than 65,536 pages cannot be split or combined.";
    // The parts would have 60000 and 5537 pages, each within the limit. It is the length of the
    // document they are read from that counts.
    EXPECT_EQ(text("split_document", {{"mode", {{"kind", "everyN"}, {"value", 60000}}},
                                      {"outputDir", folder.path()},
                                      {"baseName", "part"}}),
              refusal);
    // A single page is asked for, but its index, 65536, would become 0 in 16 bits and bring the
    // first page instead.
    const json page = {{"sourceId", id}, {"pageIndex", 0x10000}, {"rotation", 0}};
    const json request = {{"pages", {page}}, {"bookmarks", json::array()}, {"outputPath", out}};
    EXPECT_EQ(program.text("combine_documents", {{"request", request}}), refusal);
}

TEST_F(PageCommands, ABadSourceDoesNotHarmTheOthers) {
    write_file(folder / "broken.pdf", to_bytes("no PDF"));
    EXPECT_EQ(program.text("combine_add_source", {{"path", folder / "broken.pdf"}}),
              "error: This file appears to be damaged or is not a valid PDF.");
    EXPECT_EQ(program.text("combine_add_source", {{"path", folder / "gone.pdf"}}),
              "error: Could not read file: No such file or directory");
    // After two failed sources a good one is still taken in.
    EXPECT_EQ(program.json("combine_add_source", {{"path", other}})["pageCount"], 3);
}

TEST_F(PageCommands, FoldersAreListedInNaturalOrder) {
    // The numbers in names are compared as numbers, so "Page 2" comes before "Page 10", and
    // suffixes may be in capitals. The text file is left out, and so is the folder made below, in
    // spite of its name.
    for (const char* name : {"Page 10.pdf", "Page 2.JPG", "Table.XLSX", "notes.txt"})
        write_file(folder / name, to_bytes("x"));
    std::filesystem::create_directory(folder / "c.pdf");
    std::string names;
    for (const json& file : program.json("combine_list_folder", {{"path", folder.path()}}))
        names += file["name"].get<std::string>() + "|";
    EXPECT_EQ(names, "a.pdf|b.pdf|Page 2.JPG|Page 10.pdf|Table.XLSX|");
}

TEST_F(PageCommands, ProtectedFilesAreUnlockedByTheirOwner) {
    const std::string locked = folder / "locked.pdf";
    // With null for the owner password and no permissions named, the user password alone is enough
    // to unlock the file again.
    json lock = {{"userPassword", "open"}, {"ownerPassword", nullptr}, {"outputPath", locked}};
    EXPECT_EQ(text("protect_document", {{"userPassword", ""}, {"outputPath", locked}}),
              "error: Enter a password to protect this document.");
    EXPECT_EQ(text("protect_document", lock), "null");
    // Revision 6 is the encryption with AES and 256-bit keys.
    EXPECT_NE(output_of("qpdf", {"--show-encryption", "--password=open", locked}).find("R = 6"),
              std::string::npos);
    const auto unlock = [&](const char* password) {
        return program.text("unlock_document",
                            {{"inputPath", locked}, {"password", password}, {"outputPath", out}});
    };
    EXPECT_EQ(unlock("wrong"), "error: The password is incorrect for this PDF.");
    // A wrong password must not leave even an empty file behind.
    EXPECT_FALSE(std::filesystem::exists(out));
    EXPECT_EQ(unlock("open"), "null");
    EXPECT_EQ(pages_of(out), "0|1|2|3|4|");

    // Printing is now forbidden, so opening the file is no longer enough to unlock it. The user
    // password is refused until an owner password is set and given.
    lock["permissions"] = {{"print", false}};
    EXPECT_EQ(text("protect_document", lock), "null");
    EXPECT_EQ(unlock("open"), "error: The owner password is needed to unlock this PDF.");
    lock["ownerPassword"] = "owner";
    EXPECT_EQ(text("protect_document", lock), "null");
    EXPECT_EQ(unlock("owner"), "null");
    EXPECT_EQ(pages_of(out), "0|1|2|3|4|");
}

// One that leaves drawing its fields to viewers must not make them redraw those of the others.
TEST_F(PageCommands, CombinedFieldsKeepTheirLooks) {
    const std::string form =
        "<</Type/Catalog/Pages 2 0 R/AcroForm<</Fields[4 0 R]/DA(/F1 9 Tf 0 g)"
        "/DR<</Font<</F1 5 0 R>>>>";
    // This field has a value but no appearance, and the form asks viewers to draw it. Nothing on
    // the page shows "Undrawn" until that is done.
    std::vector<std::string> objects = {
        form + "/NeedAppearances true>>>>", "<</Type/Pages/Kids[3 0 R]/Count 1>>",
        "<</Type/Page/Parent 2 0 R/MediaBox[0 0 300 300]/Annots[4 0 R]>>",
        "<</Type/Annot/Subtype/Widget/FT/Tx/T(a)/V(Undrawn)/Rect[9 9 200 40]/F 4>>",
        "<</Type/Font/Subtype/Type1/BaseFont/Helvetica>>"};
    write_file(other, build_pdf(objects));
    objects[0] = form + ">>>>";
    // The value is "Ownlook", but the appearance says "Own look". The space shows whether the
    // field kept its appearance or was drawn again from its value.
    objects[3] = "<</Type/Annot/Subtype/Widget/FT/Tx/T(a)/V(Ownlook)/Rect[9 9 200 40]/F 4"
                 "/AP<</N 6 0 R>>>>";
    objects.push_back(
        stream_object("BT /F1 9 Tf 5 5 Td (Own look) Tj ET",
                      "/Subtype/Form/BBox[0 0 191 31]/Resources<</Font<</F1 5 0 R>>>>"));
    write_file(pdf, build_pdf(objects));
    json pages;
    // Pages and the request below are given as lists of values in order, instead of by name.
    for (const std::string& path : {pdf, other})
        pages.push_back({program.open(path), 0, 0});
    EXPECT_EQ(program.text("combine_documents", {{"request", {pages, json::array(), out}}}),
              "null");
    // The second field must have been drawn while combining, as the result no longer asks viewers
    // to do so.
    EXPECT_EQ(pages_of(out), "Own look|Undrawn|");
    EXPECT_EQ(output_of("qpdf", {"--json=2", "--json-key=qpdf", out}).find("NeedAppearances"),
              std::string::npos);

    id = program.open(pdf);
    answer("insert_pages_from_file", {{"atIndex", 1}, {"path", other}});
    // The local variable hides the method of the same name, hence this->. Inserting has to treat
    // the fields as combining does.
    EXPECT_EQ(this->pages(), "Own look|Undrawn|");
}

}  // namespace
}  // namespace orvan::commands
