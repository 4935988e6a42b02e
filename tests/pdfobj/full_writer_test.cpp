/*
 * Writes documents anew with write_document and reads the result back, to see what is kept,
 * dropped or renumbered. Every test runs for both layouts, a plain table and object streams. The
 * sources come from build_pdf and text_pdf, some with an incremental update on top, which brings
 * in high numbers and generations, or with a page tree changed through QPDF. Most copies go
 * through open_strictly, so that a file which QPDF could only read with repairs or warnings does
 * not pass.
 */
#include "pdfobj/full_writer.h"

#include <gtest/gtest.h>

#include "pdfobj/content_stream.h"
#include "pdfobj/incremental_update.h"
#include "pdfobj/page_tree.h"
#include "support/pdf_builder.h"
#include "support/pdf_reading.h"

namespace orvan::pdfobj {
namespace {

// Reads without recovery and without a single complaint of QPDF.
Document open_strictly(const Bytes& file) {
    Document document = Document::open(share(file), {.recover = false});
    // QPDF reads objects only when they are needed. Going through all of them has to come before
    // the question for warnings, or a complaint could still be outstanding.
    for (const QPDFObjectHandle& object : document.qpdf().getAllObjects())
        id_of(object);
    EXPECT_FALSE(document.qpdf().anyWarnings());
    return document;
}

bool holds(const Bytes& file, std::string_view text) {
    return as_text(file).find(text) != std::string_view::npos;
}

class WriteDocument : public testing::TestWithParam<WriteOptions> {};

INSTANTIATE_TEST_SUITE_P(Layouts, WriteDocument,
                         testing::Values(WriteOptions{}, WriteOptions{.object_streams = true}),
                         [](const auto& options) {
                             // The name becomes part of the name of each test, so that a failure
                             // tells its layout.
                             return options.param.object_streams ? "Streams" : "Table";
                         });

TEST_P(WriteDocument, KeepsNumbersAndContent) {
    IncrementalUpdate update = new_incremental_update(Document::open(share(text_pdf({"a", "b"}))));
    // Object streams can only hold objects of generation 0, so this one has to stand by itself in
    // either layout.
    update.push_pending_object({9, 3}, String{"third generation"});
    // Replaces the catalog to make 9 3 reachable. The number sign, the control character and the
    // blanks in the name need escapes in the file, and "0.50" must not lose its last zero.
    update.push_pending_object({1, 0}, Dictionary{{"Type", Name{"Catalog"}},
                                                  {"Pages", ObjectId{2, 0}},
                                                  {"Ninth", ObjectId{9, 3}},
                                                  {"Odd #\x01 name", RealText{"0.50"}}});
    const Document source = Document::open(share(write_incremental_update(update)));

    const Document copy = open_strictly(write_document(source, GetParam()));
    ASSERT_EQ(read_pages(copy).size(), 2u);
    EXPECT_EQ(id_of(read_pages(copy)[1]), (ObjectId{6, 0}));
    EXPECT_EQ(page_content(read_pages(copy)[1]).text, page_content(read_pages(source)[1]).text);
    EXPECT_EQ(copy.object({9, 3}).getStringValue(), "third generation");
    EXPECT_EQ(copy.catalog().getKey("/Odd #\x01 name").getRealValue(), "0.50");
    // The same document has to give the same bytes each time.
    EXPECT_EQ(write_document(copy, GetParam()), write_document(copy, GetParam()));
}

TEST_P(WriteDocument, LeavesOutWhatNothingReaches) {
    const Document document = Document::open(share(text_pdf({"kept", "SECRET"})));
    QPDFObjectHandle tree = document.catalog().getKey("/Pages");
    // Takes the second page out of the tree only. Its objects are still in the document, but
    // nothing leads to them any more.
    tree.getKey("/Kids").eraseItem(1);
    tree.replaceKey("/Count", QPDFObjectHandle::newInteger(1));

    const Bytes written = write_document(document, GetParam());
    EXPECT_FALSE(holds(written, "SECRET"));
    const Document copy = open_strictly(written);
    EXPECT_FALSE(copy.object({6, 0}).isDictionaryOfType("/Page"));

    WriteOptions options = GetParam();
    options.drop_unreachable = false;
    const Document whole = open_strictly(write_document(document, options));
    EXPECT_TRUE(whole.object({6, 0}).isDictionaryOfType("/Page"));
}

TEST_P(WriteDocument, LeavesDeletedGenerationsBehind) {
    IncrementalUpdate update = new_incremental_update(Document::open(share(build_pdf({
        "<</Type/Catalog/Pages 2 0 R/Old 3 0 R>>",
        "<</Type/Pages/Kids[]/Count 0>>",
        "(deleted)",
    }))));
    // The update gives number 3 a new generation. The catalog still refers to 3 0, which is dead
    // from here on and must not come back in the copy.
    update.push_pending_object({3, 1}, String{"live"});
    const Document source = Document::open(share(write_incremental_update(update)));
    const Document copy = open_strictly(write_document(source, GetParam()));
    EXPECT_EQ(copy.object({3, 1}).getStringValue(), "live");
    EXPECT_FALSE(copy.lists({3, 0}));
}

TEST_P(WriteDocument, KeepsMissingObjectsMissing) {
    const Document document = Document::open(share(build_pdf({
        "<</Type/Catalog/Pages 2 0 R/Gone 7 0 R/List[7 0 R 4 0 R 1 99999999999 0 R]>>",
        "<</Type/Pages/Kids[]/Count 0>>",
        "3",
        "<</Length 3 0 R>>\nstream\nabc\nendstream",
    })));
    const Document copy = open_strictly(write_document(document, GetParam()));
    // An entry that is null means the same as no entry, so it can go. In the list the null has to
    // keep its place, or the items behind it would move up.
    EXPECT_FALSE(copy.catalog().getDictAsMap().contains("/Gone"));
    EXPECT_TRUE(copy.catalog().getKey("/List").getArrayItem(0).isNull());
    EXPECT_TRUE(copy.lists({7, 0})) << "a new object could get this number and appear in the list";
    EXPECT_TRUE(copy.catalog().getKey("/List").getArrayItem(3).isNull());
    // The reference to 99999999999 becomes a plain null and must not raise the highest number.
    EXPECT_LT(copy.highest_number(), 20U);
    EXPECT_TRUE(copy.object({4, 0}).getDict().getKey("/Length").isInteger());
    EXPECT_FALSE(copy.lists({3, 0})) << "the length became part of its stream";
}

// A few objects with huge numbers must not make a table that lists every number below.
TEST_P(WriteDocument, KeepsTheTableSmall) {
    IncrementalUpdate update = new_incremental_update(Document::open(share(text_pdf({"a"}))));
    // An entry of a plain table takes 20 bytes, so one line for each number up to 800,000 would
    // make 16 million bytes.
    update.push_pending_object({800'000, 0}, String{"far"});
    update.push_pending_object({1, 0}, Dictionary{{"Type", Name{"Catalog"}},
                                                  {"Pages", ObjectId{2, 0}},
                                                  {"Far", ObjectId{800'000, 0}}});
    const Document source = Document::open(share(write_incremental_update(update)));
    const Bytes written = write_document(source, GetParam());
    EXPECT_LT(written.size(), 10'000u);
    EXPECT_EQ(open_strictly(written).catalog().getKey("/Far").getStringValue(), "far");
}

TEST_P(WriteDocument, CountsAnewWhereFewObjectsAreLeft) {
    std::vector<std::string> texts(300, "gone");
    texts.back() = "kept";
    const Document document = Document::open(share(text_pdf(texts)));
    const QPDFObjectHandle last = read_pages(document).back();
    QPDFObjectHandle tree = document.catalog().getKey("/Pages");
    tree.replaceKey("/Kids", QPDFObjectHandle::newArray({last}));
    tree.replaceKey("/Count", QPDFObjectHandle::newInteger(1));

    const TempFolder folder;
    WriteOptions options = GetParam();
    // With new numbers and with the old ones the file has to stay small, although the kept page
    // comes after the objects of 299 others. Only the old numbering may give the page the same
    // number as before.
    for (const bool keeps_numbers : {false, true}) {
        options.keeps_numbers = keeps_numbers;
        const Bytes written = write_document(document, options);
        EXPECT_LT(written.size(), 1500U);
        const Document copy = open_strictly(written);
        ASSERT_EQ(read_pages(copy).size(), 1U);
        const QPDFObjectHandle page = read_pages(copy)[0];
        EXPECT_NE(page_content(page).text.find("(kept)"), std::string::npos);
        EXPECT_EQ(id_of(page) == id_of(last), keeps_numbers);
        if (keeps_numbers) continue;
        write_file(folder / "a.pdf", written);
        // For the renumbered file, the qpdf program has to find the one page too.
        EXPECT_EQ(output_of("qpdf", {"--show-npages", folder / "a.pdf"}), "1\n");
    }
}

}  // namespace
}  // namespace orvan::pdfobj
