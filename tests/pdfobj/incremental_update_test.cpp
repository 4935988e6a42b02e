/*
 * Appends updates to small PDF files built in memory and checks the added bytes, then reopens the
 * result, mostly without recovery, where a wrong offset would show. A test makes the update from
 * an opened document, pushes pending objects and then writes it. Files ending with a table and
 * files ending with a cross-reference stream are both tried, since the update has to continue in
 * the same form. The signature tests look at where the placeholders landed.
 */
#include "pdfobj/incremental_update.h"

#include <gtest/gtest.h>

#include "pdfobj/number_room.h"
#include "pdfobj/page_tree.h"
#include "support/pdf_builder.h"

namespace orvan::pdfobj {
namespace {

// Reads without recovery: every offset must be right.
Document open_without_recovery(const Bytes& file) {
    return Document::open(share(file), {.recover = false});
}

// An update may add bytes but not touch the old ones, so the old file has to be an exact prefix.
// after must not be the shorter one, as std::equal reads as many bytes from it as before has.
std::string added_text(const Bytes& before, const Bytes& after) {
    EXPECT_TRUE(std::equal(before.begin(), before.end(), after.begin()));
    return std::string(as_text(after).substr(before.size()));
}

TEST(IncrementalUpdate, AppendsATableToAFileWithATable) {
    const Bytes file = build_pdf({"<</Type/Catalog/Pages 2 0 R>>", "<</Kids[]/Count 0>>"},
                                 "/Info 1 0 R/ID[(a)(b)]/Unknown 1");
    IncrementalUpdate update = new_incremental_update(open_without_recovery(file));
    // The bodies keep the order of pushing, while the rows of the table are sorted by number, 2
    // before 12. /Size is 13, one above the highest number, and /Unknown is not carried over.
    update.push_pending_object({12, 0}, Dictionary{{"New", true}});
    update.push_pending_object({2, 0}, Dictionary{{"Kids", Array{}}, {"Count", 0}, {"Mark", 7}});
    const Bytes updated = write_incremental_update(update);

    const std::string objects =
        "12 0 obj\n<</New true>>\nendobj\n2 0 obj\n<</Kids []/Count 0/Mark 7>>\nendobj\n";
    // A row takes 20 bytes, so the text has 4 + 20 + 5 + 20 = 49 characters and fits with its
    // closing null. Object 12 was pushed first and begins right where the old file ends.
    char rows[64];
    std::snprintf(rows, sizeof rows, "2 1\n%010zu 00000 n \n12 1\n%010zu 00000 n \n",
                  file.size() + objects.find("2 0 obj\n<</Kids"), file.size());
    EXPECT_EQ(added_text(file, updated),
              objects + "xref\n" + rows +
                  "trailer\n<</Size 13/Root 1 0 R/Info 1 0 R/ID [(a) (b)]/Prev " +
                  std::to_string(*last_startxref(file)) + ">>\nstartxref\n" +
                  std::to_string(file.size() + objects.size()) + "\n%%EOF\n");

    const Document document = open_without_recovery(updated);
    EXPECT_EQ(document.object({2, 0}).getKey("/Mark").getIntValue(), 7);
    EXPECT_TRUE(document.lists({12, 0}));
}

// A file that ends with a cross-reference stream.
Bytes file_with_xref_stream() {
    IncrementalUpdate update;
    // The header line is 9 bytes long, so offset 9 is where this made-up object begins. It stands
    // in for an older cross-reference stream, so that the writer appends a stream and not a table.
    update.base_bytes = share(to_bytes("%PDF-1.5\n9 0 obj <</Type /XRef>> stream"));
    update.prev_startxref = 9;
    update.root = {1, 0};
    update.push_pending_object({1, 0},
                               Dictionary{{"Type", Name{"Catalog"}}, {"Pages", ObjectId{2, 0}}});
    update.push_pending_object({2, 0}, Dictionary{{"Kids", Array{}}, {"Count", 0}});
    Bytes file = write_incremental_update(update);
    // The made-up stream has no entries, so a reader must not follow /Prev to it. Blanks of the
    // same length remove the key without moving any offset.
    const std::string prev = "/Prev 9";
    const auto at = std::search(file.begin(), file.end(), prev.begin(), prev.end());
    std::fill(at, at + static_cast<std::ptrdiff_t>(prev.size()), ' ');
    return file;
}

TEST(IncrementalUpdate, AppendsAStreamToAFileWithAStream) {
    const Bytes file = file_with_xref_stream();
    IncrementalUpdate update = new_incremental_update(open_without_recovery(file));
    EXPECT_EQ(update.prev_size, 4u);
    update.push_pending_object({6, 0}, Name{"First"});
    update.push_pending_object({2, 0}, Dictionary{{"Mark", 1}});
    update.push_pending_object({5, 0}, Name{"Other"});
    const Bytes updated = write_incremental_update(update);
    // The stream itself takes number 7, one above the highest pending object, which makes /Size 8.
    // /Index lists one entry from 2 and three from 5; four rows of 1 + 8 + 2 bytes give /Length
    // 44.
    EXPECT_NE(added_text(file, updated).find("/Size 8/Root 1 0 R/Prev "), std::string::npos);
    EXPECT_NE(added_text(file, updated).find("/W [1 8 2]/Index [2 1 5 3]/Length 44>>"),
              std::string::npos);

    const Document document = open_without_recovery(updated);
    EXPECT_EQ(document.object({6, 0}).getName(), "/First");
    EXPECT_EQ(document.object({2, 0}).getKey("/Mark").getIntValue(), 1);
    EXPECT_EQ(document.highest_number(), 7u);
}

TEST(IncrementalUpdate, CountsOffsetsFromTheHeaderWhereTheFileDoes) {
    // The offsets in the file do not count these 19 bytes before the header. The update has to
    // count the same way to open without recovery.
    Bytes file = to_bytes("HTTP/1.1 200 OK\r\n\r\n");
    append(file, text_pdf({"page"}));
    IncrementalUpdate update = new_incremental_update(open_without_recovery(file));
    update.push_pending_object({6, 0}, Name{"New"});
    const Document document = open_without_recovery(write_incremental_update(update));
    EXPECT_EQ(document.object({6, 0}).getName(), "/New");
    EXPECT_EQ(read_pages(document).size(), 1u);
}

// The objects of a signed file keep their numbers, however few are left.
TEST(IncrementalUpdate, MakesHighNumbersFindable) {
    for (const Bytes& file : {text_pdf({"page"}), file_with_xref_stream()}) {
        IncrementalUpdate update = new_incremental_update(open_without_recovery(file));
        update.push_pending_object({6000, 0}, Name{"Far"});
        const Bytes updated = write_incremental_update(update);
        EXPECT_FALSE(lacks_room(updated));
        EXPECT_EQ(open_without_recovery(updated).object({6000, 0}).getName(), "/Far");
    }
}

TEST(IncrementalUpdate, RefusesAFileWithoutAUsableStartxref) {
    Bytes file = text_pdf({"page"});
    const std::size_t at = as_text(file).rfind("startxref\n");
    // The keyword and its line end take 10 characters, so this hits the first digit of the offset.
    // Recovery still opens the file, but /Prev would have no right offset to name.
    file[at + 10] = '9';
    const Document document = Document::open(share(file));
    EXPECT_THROW(new_incremental_update(document), PdfError);
}

TEST(IncrementalUpdate, RefusesAFileWithoutNumbersForMore) {
    IncrementalUpdate update = new_incremental_update(Document::open(share(text_pdf({"page"}))));
    // With the largest number taken, none is left above it for new objects, so the next update is
    // refused as soon as it is begun.
    update.push_pending_object({largest_object_number, 0}, Name{"Last"});
    const Document document = Document::open(share(write_incremental_update(update)));
    EXPECT_THROW(new_incremental_update(document), PdfError);
}

IncrementalUpdate signature_update(const Bytes& file, const Dictionary& signature) {
    // 64 is the room for /Contents in hex digits, enough for 32 bytes. Object 7 is pushed behind
    // the signature, so that the second signed range has an object to cover.
    IncrementalUpdate update = new_incremental_update(open_without_recovery(file), 64);
    update.push_pending_object({6, 0}, signature);
    update.push_pending_object({7, 0}, Name{"After"});
    update.signature_id = ObjectId{6, 0};
    return update;
}

TEST(SignatureUpdate, CoversAllButTheContents) {
    for (const Bytes& file : {text_pdf({"page"}), file_with_xref_stream()}) {
        const Dictionary signature{{"Type", Name{"Sig"}},
                                   {"Contents", String{"old"}},
                                   {"Filter", Name{"Adobe.PPKLite"}},
                                   {"ByteRange", Array{0, 0, 0, 0}}};
        const SignedUpdate result =
            patch_byte_range_and_contents(signature_update(file, signature));
        Bytes updated = file;
        append(updated, result.appended);
        EXPECT_EQ(result.contents_len, 64u);
        // contents_offset counts from the start of the whole file, not of the appended part, and
        // names the first digit. With the brackets around the 64 digits that makes 66 characters.
        EXPECT_EQ(as_text(updated).substr(result.contents_offset - 1, 66),
                  "<" + std::string(64, '0') + ">");
        EXPECT_EQ(result.byte_range_len, 45u);

        const Document document = open_without_recovery(updated);
        QPDFObjectHandle read = document.object({6, 0});
        QPDFObjectHandle range = read.getKey("/ByteRange");
        const auto number = [&](int i) {
            return static_cast<std::size_t>(range.getArrayItem(i).getIntValue());
        };
        // The gap between the two ranges is the hex string with its brackets: the first range ends
        // before <, the second starts 66 bytes later and must reach the end of the file.
        EXPECT_EQ(number(0), 0u);
        EXPECT_EQ(number(1), result.contents_offset - 1);
        EXPECT_EQ(number(2), result.contents_offset + 65);
        EXPECT_EQ(number(2) + number(3), updated.size());
        EXPECT_EQ(read.getKey("/Filter").getName(), "/Adobe.PPKLite");
    }
}

TEST(SignatureUpdate, SaysWhatIsMissing) {
    const Bytes file = text_pdf({"page"});
    const auto message = [](const IncrementalUpdate& update) -> std::string {
        try {
            patch_byte_range_and_contents(update);
        } catch (const PdfError& error) {
            return error.what();
        }
        return "no error";
    };
    const std::string no_room = "ByteRange placeholder not found at expected offset";
    EXPECT_EQ(message(signature_update(file, {{"Contents", 1}})), no_room);
    EXPECT_EQ(message(signature_update(file, {{"ByteRange", 1}})), no_room);
    IncrementalUpdate update = signature_update(file, {});
    // Object 7 is the name that signature_update pushes, so the id is found but leads to no
    // dictionary.
    update.signature_id = ObjectId{7, 0};
    EXPECT_EQ(message(update), "signature dictionary is not a Dictionary");
    update.signature_id.reset();
    EXPECT_EQ(message(update), "no signature dictionary found in pending objects");
}

}  // namespace
}  // namespace orvan::pdfobj
