/*
 * Opens sound, damaged, signed and protected documents, changes some of them, and reads what
 * saving returns. The tests share a fixture with one engine and one document id; the saved bytes
 * are opened again with pdfobj or turned into text by pages_of. They hold saving to three things:
 * a sound file that nobody changed comes back byte for byte, a damaged one comes back mended
 * unless it is signed, and passwords, information and metadata outlast a change. Others check
 * which loss is told after opening, and when a document counts as saved.
 */
#include "pdf/handlers/saving.h"

#include <gtest/gtest.h>

#include "base/deflate.h"
#include "base/file.h"
#include "base/images/jpeg.h"
#include "pages/page_geometry.h"
#include "pdf/handlers/opening.h"
#include "pdfobj/page_tree.h"
#include "pdfobj/stream_data.h"
#include "samples.h"
#include "support/locked_attachment.h"
#include "support/pdf_reading.h"
#include "support/temp_folder.h"

namespace orvan::pdf {
namespace {

// GoogleTest makes a new fixture for each test, so nothing that one test leaves in the engine
// reaches another.
class SavingTest : public testing::Test {
  protected:
    // The id is the same every time, so opening a second file takes the place of the first, and
    // the helpers below need no id.
    void open(const SharedBytes& file, const std::optional<std::string>& password = {}) {
        engine_load_document(engine, "a", file, password);
    }
    // And has PDFium write the document, as for what only it can read.
    void rotate() {
        engine.request(RequestKind::ArrangePages, "a", [](EngineDocument& document) {
            // The page is turned before PDFium writes, so the bytes that replace the document
            // already hold the new angle.
            pages::rotate_pages(document, {0}, 90);
            document.replace(document.written_by_pdfium("failed"));
        });
    }
    // An empty result means that the save went through.
    std::string failure(const PdfInfoUpdate& info) {
        try {
            engine_save_document(engine, "a", info);
            return "";
        } catch (const AppError& error) {
            return error.what();
        }
    }
    bool unsaved() {
        return engine.request(RequestKind::ReadDocument, "a",
                              [](EngineDocument& document) { return document.has_unsaved_work(); });
    }

    FileLoss loss_of_file() {
        return engine.request(RequestKind::ReadDocument, "a",
                              [](EngineDocument& document) { return document.file_loss(); });
    }

    Engine engine;
};

TEST_F(SavingTest, AnUnchangedDocumentKeepsEveryByte) {
    // The signed file is here because a rewritten one would no longer have the bytes that its
    // signature covers.
    for (const SharedBytes& file : {share(text_pdf({"one"})), signed_pdf()}) {
        open(file);
        EXPECT_EQ(*engine_save_document(engine, "a"), *file);
    }
    // Equal bytes also mean that the file is still encrypted, although it was opened with its
    // password.
    const SharedBytes file = protected_pdf();
    open(file, "open sesame");
    EXPECT_EQ(*engine_save_document(engine, "a"), *file);
}

TEST_F(SavingTest, ACopyOfADamagedFileIsSound) {
    const Bytes whole = text_pdf({"one", "two"});
    Bytes cut = whole;
    // The cut takes the end of the last object, the table and the trailer, but no page's text.
    cut.resize(as_text(whole).rfind("endobj"));
    std::string short_of_pages(as_text(whole));
    const std::size_t count = short_of_pages.find("/Count 2");
    ASSERT_NE(count, std::string::npos);
    // The seventh character after the slash is the digit. The page tree now promises three pages
    // and has two.
    short_of_pages[count + 7] = '3';
    const std::pair<SharedBytes, FileLoss> files[]{
        {share(cut), FileLoss::End},
        {share(to_bytes(short_of_pages)), FileLoss::Pages},
    };
    for (const auto& [file, expected] : files) {
        open(file);
        EXPECT_EQ(loss_of_file(), expected);
        // Damage found on opening is not the user's work, so nobody is to be asked to save it.
        EXPECT_FALSE(unsaved());
        EXPECT_EQ(pages_of(*engine_save_document(engine, "a")), "one|two|");
        // The save has put the mended document in place of the damaged one, so the loss is not
        // told again.
        EXPECT_EQ(loss_of_file(), FileLoss::None);
    }
    open(share(whole));
    EXPECT_EQ(loss_of_file(), FileLoss::None);

    // What the table misses is found. What a disk has lost is not, and people are told.
    const std::size_t last_content = as_text(whole).rfind("7 0 obj");
    std::string misled(as_text(whole));
    std::string offset = std::to_string(last_content);
    // The table writes offsets with ten digits: 1234 stands there as 0000001234.
    offset.insert(0, 10 - offset.size(), '0');
    ASSERT_NE(misled.find(offset), std::string::npos);
    // The table now sends readers of object 7, the second page's text, to byte 20, while the
    // object itself is whole and can be found by a search.
    misled.replace(misled.find(offset), 10, "0000000020");
    open(share(to_bytes(misled)));
    EXPECT_EQ(loss_of_file(), FileLoss::None);
    // The mended place must also hold when PDFium has written the document.
    rotate();
    EXPECT_EQ(pages_of(*engine_save_document(engine, "a")), "one|two|");
    Bytes holed = whole;
    // The zeros cover "7 0 obj" and what follows, so a search cannot find the object either.
    std::fill_n(holed.begin() + static_cast<std::ptrdiff_t>(last_content), 20, 0);
    open(share(holed));
    EXPECT_EQ(loss_of_file(), FileLoss::Parts);

    // A lost block shows in data without any code, too. A black picture is no loss.
    for (const std::size_t begin : {1024, 1030}) {
        Bytes plain = text_pdf({std::string(3000, 'a')});
        std::fill_n(plain.begin() + static_cast<std::ptrdiff_t>(begin), 512, 0);
        open(share(plain));
        // Zeros from 1024 on fill a whole block of 512 bytes. From 1030 to 1541 they fill neither
        // of the two blocks they touch, and so pass as data that belongs there.
        EXPECT_EQ(loss_of_file(), begin == 1024 ? FileLoss::Parts : FileLoss::None);
    }
    Bytes moved_up = text_pdf({std::string(3000, 'a')});
    // The block is gone without a trace of zeros, and what followed has moved up. The stream is
    // now 512 bytes too short.
    moved_up.erase(moved_up.begin() + 1024, moved_up.begin() + 1024 + 512);
    open(share(moved_up));
    EXPECT_EQ(loss_of_file(), FileLoss::Parts);

    std::string with_other_line_ends;
    // Every line end grows by a byte, which puts the offsets in the table wrong without losing
    // anything.
    for (const char c : as_text(whole))
        with_other_line_ends += c == '\n' ? "\r\n" : std::string(1, c);
    open(share(to_bytes(with_other_line_ends)));
    EXPECT_EQ(loss_of_file(), FileLoss::None);
    EXPECT_EQ(pages_of(*engine_save_document(engine, "a")), "one|two|");
}

TEST_F(SavingTest, WhatIsLostOfPackedDataIsTold) {
    // The text comes first, so that it can still be read when the data is hit in its middle. The
    // many different numbers after it keep the packed data long.
    std::string drawing = "BT /F1 24 Tf 72 700 Td (kept) Tj ET\n";
    for (int line = 0; line < 500; ++line)
        drawing += std::to_string(line * line) + " 0 m 9 9 l S\n";
    const std::string whole(as_text(deflate(as_bytes(drawing))));
    const std::string front = whole.substr(0, whole.size() - 4);  // its checksum is the rest
    std::string hit = whole;
    // Replaces four bytes with four others, so the length stays right and only unpacking can
    // reveal the damage.
    hit.replace(whole.size() / 2, 4, "hits");
    // The length is given since the text would otherwise end at its first zero byte.
    const std::string jpeg("\xff\xd8\xff\xda\0\2 samples \xff\0", 16);
    Bytes pixels(256 * 256);
    // Uneven pixels keep the JPEG from packing down to almost nothing, so there is something in
    // its middle to overwrite.
    for (std::size_t i = 0; i < pixels.size(); ++i)
        pixels[i] = static_cast<std::uint8_t>(i * i / 7);
    const std::string photo(
        as_text(images::encode_jpeg({256, 256, 1, 256, pixels.data()}, {.quality = 75})));
    std::string overwritten_photo = photo;
    // 200 zeros cannot fill a block of 512 bytes, so the loss has to show in the JPEG data itself.
    overwritten_photo.replace(photo.size() / 2, 200, 200, '\0');
    // A checksum that is missing or all zeros is forgiven, as is a line end before the data; a
    // wrong checksum is not. In a JPEG, 0xFF followed by the letter h is no marker that may stand
    // among samples.
    const struct {
        std::string data;
        FileLoss loss;
        const char* filter = "Flate";
    } cases[]{
        {whole, FileLoss::None},
        {front, FileLoss::None},
        {front + std::string(4, '\0'), FileLoss::None},
        {"\r\n" + whole, FileLoss::None},
        {hit, FileLoss::Parts},
        {front + "hits", FileLoss::Parts},
        {jpeg, FileLoss::None, "DCT"},
        {jpeg + "\xffhit", FileLoss::Parts, "DCT"},
        {photo, FileLoss::None, "DCT"},
        {overwritten_photo, FileLoss::Parts, "DCT"},
    };
    for (const auto& [data, loss, filter] : cases) {
        // The page has a second content stream that unpacks to nothing. It is sound and must not
        // be taken for a loss in any case.
        open(share(
            build_pdf({"<</Type/Catalog/Pages 2 0 R>>", "<</Type/Pages/Kids[3 0 R]/Count 1>>",
                       "<</Type/Page/Parent 2 0 R/MediaBox[0 0 612 792]/Contents[5 0 R 6 0 R]"
                       "/Resources<</Font<</F1 4 0 R>>>>>>",
                       "<</Type/Font/Subtype/Type1/BaseFont/Helvetica/Encoding/WinAnsiEncoding>>",
                       stream_object(data, std::string("/Filter/") + filter + "Decode"),
                       stream_object(std::string(as_text(deflate({}))), "/Filter/FlateDecode")})));
        EXPECT_EQ(loss_of_file(), loss) << data;
        // Only damaged Flate data goes on to be saved. The filter is made a string because
        // comparing two pointers would not compare their letters.
        if (loss == FileLoss::None || filter != std::string("Flate")) continue;
        const SharedBytes saved = engine_save_document(engine, "a");
        open(saved);
        EXPECT_EQ(loss_of_file(), FileLoss::None) << "nothing more can be read";
        // What could be unpacked before the damage is kept, and the word stands at the very
        // beginning.
        EXPECT_EQ(pages_of(*saved), "kept|");
    }
}

TEST_F(SavingTest, WhatWasSignedIsNotMended) {
    std::string packed(as_text(deflate(as_bytes(std::string(500, 'a')))));
    // Half of the packed data is missing, which in an unsigned document would be mended.
    packed.resize(packed.size() / 2);
    const SharedBytes file = share(
        build_pdf({"<</Type/Catalog/Pages 2 0 R/AcroForm<</Fields[4 0 R]>>>>",
                   "<</Type/Pages/Kids[3 0 R]/Count 1>>",
                   "<</Type/Page/Parent 2 0 R/MediaBox[0 0 99 99]/Annots[4 0 R]/Contents 6 0 R>>",
                   "<</Subtype/Widget/FT/Sig/T(s)/Rect[0 0 9 9]/V 5 0 R>>",
                   "<</Type/Sig/ByteRange[0 1 2 3]/Contents<00>>>",
                   stream_object(packed, "/Filter/FlateDecode")}));
    open(file);
    EXPECT_EQ(loss_of_file(), FileLoss::Parts);
    // The loss is told, but the bytes stay as they are: a mended copy would no longer be what was
    // signed.
    EXPECT_EQ(*engine_snapshot_document(engine, "a"), *file);
}

// These open here with all they had. Others give up on them, and on a copy that is no better.
TEST_F(SavingTest, ACopyOfAFileWithAWrongTableIsWrittenAnew) {
    const std::string whole(as_text(text_pdf({"one", "two"})));
    // The line end in the search keeps it from finding the "xref" within "startxref"; adding 1
    // steps over it.
    const std::size_t table = whole.rfind("\nxref") + 1;
    // "startxref" and its line end are 10 characters, so this is where the table's offset begins.
    const std::size_t start = whole.rfind("startxref") + 10;
    // In the last file the new line goes in after the 9 bytes of the header and moves everything
    // behind it by 25 bytes, so each offset is wrong by the same amount.
    const std::string files[]{
        whole.substr(0, table),                                              // none
        whole.substr(0, table + 60),                                         // half of it
        whole.substr(0, start) + "7\n%%EOF\n",                               // elsewhere
        whole.substr(0, 9) + "% a line that came later\n" + whole.substr(9)  // all off
    };
    for (const std::string& file : files) {
        open(share(to_bytes(file)));
        EXPECT_FALSE(unsaved());
        EXPECT_EQ(pages_of(*engine_save_document(engine, "a")), "one|two|") << file;
    }
}

// Its objects have the same numbers as the document's.
TEST_F(SavingTest, AnAttachedPdfStaysOutOfARepairedDocument) {
    // The attachment is stored unpacked, so a search for objects through the whole file comes
    // across its objects, too.
    const std::string whole(as_text(build_pdf(
        {"<</Type/Catalog/Pages 2 0 R/File 6 0 R>>", "<</Type/Pages/Kids[3 0 R]/Count 1>>",
         "<</Type/Page/Parent 2 0 R/MediaBox[0 0 612 792]/Contents 5 0 R"
         "/Resources<</Font<</F1 4 0 R>>>>>>",
         "<</Type/Font/Subtype/Type1/BaseFont/Helvetica/Encoding/WinAnsiEncoding>>",
         stream_object("BT /F1 24 Tf 72 700 Td (own) Tj ET"),
         stream_object(std::string(as_text(text_pdf({"attached"}))))})));
    std::string lost_table = whole, wrong_place = whole;
    // Overwrites the first three digits of the table's offset, so that the table is not found
    // where the file says.
    lost_table.replace(whole.rfind("startxref") + 10, 3, "007");
    // The rows of the table have 20 bytes each, beginning with object 0, so the row of object 5,
    // the page's text, begins 100 bytes on. Searching from the end finds the document's own table
    // and not the attachment's.
    const std::size_t row_of_content = whole.rfind("0000000000 65535 f") + 5 * 20;
    wrong_place.replace(row_of_content, 10, "0000000020");
    for (const std::string& file : {lost_table, wrong_place}) {
        open(share(to_bytes(file)));
        // Text from the attachment here would mean that one of its objects had replaced the
        // document's object of the same number.
        EXPECT_EQ(pages_of(*engine_save_document(engine, "a")), "own|");
    }
}

// Whether PDFium or the object model writes the document.
TEST_F(SavingTest, LockedAttachmentsKeepTheirPassword) {
    for (const bool by_pdfium : {true, false}) {
        open(share(pdf_with_locked_attachment()));
        // Both ways turn the page by 90 degrees, so the checks below hold for either. Only
        // rotate() has PDFium write the result.
        if (by_pdfium) {
            rotate();
        } else {
            engine.request(RequestKind::ArrangePages, "a", [](EngineDocument& document) {
                pages::rotate_pages(document, {0}, 90);
            });
        }
        const SharedBytes saved = engine_save_document(engine, "a");
        // The text must not stand in the file unencrypted; below it comes back with the password.
        EXPECT_EQ(as_text(*saved).find("attached"), std::string_view::npos);
        const auto document = pdfobj::Document::open(saved, {.password = "user"});
        EXPECT_EQ(pdfobj::read_pages(document)[0].getKey("/Rotate").getIntValue(), 90);
        Bytes attachment;
        pdfobj::append_stored_data(attachment,
                                   document.catalog().getKey("/File").getKey("/EF").getKey("/F"));
        EXPECT_EQ(as_text(attachment), "attached");
    }
}

TEST_F(SavingTest, AChangedProtectedDocumentIsProtectedAgain) {
    open(protected_pdf(), "open sesame");
    rotate();
    const SharedBytes saved = engine_save_document(engine, "a");
    // Without a password the file must not open, although the engine held the document open when
    // it was changed.
    EXPECT_THROW(pdfobj::Document::open(saved), pdfobj::PdfError);
    // The password that opened the document and the owner's, which was never typed in, both have
    // to work afterwards.
    for (const char* password : {"open sesame", "owner"}) {
        const auto document = pdfobj::Document::open(saved, {.password = password});
        EXPECT_EQ(document.object({4}).getKey("/Rotate").getIntValue(), 90);
    }
    // Nothing changed since the last save, so the same file is handed out and not one that is
    // encrypted anew.
    EXPECT_EQ(engine_save_document(engine, "a"), saved);
}

TEST_F(SavingTest, UndoWorksOnProtectedDocuments) {
    open(protected_pdf(), "open sesame");
    const SharedBytes before = engine_snapshot_document(engine, "a");
    rotate();
    // The sizes returned are those of the restored pages. The snapshot needs no password from the
    // caller.
    const std::vector<PageSize> pages = engine_restore_document(engine, "a", before);
    EXPECT_EQ(pages.at(0).width, 612);
    EXPECT_THROW(engine_restore_document(engine, "a", share(to_bytes("no PDF"))), AppError);
    // After a restore that worked and one that was refused, the document is still there and still
    // protected.
    EXPECT_THROW(pdfobj::Document::open(engine_save_document(engine, "a")), pdfobj::PdfError);
}

TEST_F(SavingTest, RefusedInformationDoesNotSpoilLaterSaves) {
    open(protected_pdf(), "open sesame");
    EXPECT_EQ(failure({.title = "T"}), "Metadata cannot be edited on an encrypted document.");
    rotate();
    // The title refused above must not be remembered, or this save, which asks for no information,
    // would fail as well.
    EXPECT_EQ(failure({}), "");

    open(signed_pdf());
    EXPECT_EQ(failure({.title = "T"}), AppError(AppError::SignedDocumentReadOnly).what());
    EXPECT_EQ(failure({.title = ""}), "") << "there is no title to remove";
}

TEST_F(SavingTest, InformationGoesIntoEveryLaterFile) {
    open(share(text_pdf({"one"})));
    // The result is not needed: this save is to leave the title in the document, which PDFium then
    // writes anew.
    engine_save_document(engine, "a", {.title = "Title"});
    rotate();
    // Only the author is given this time. The title has to come from the document itself.
    const auto saved =
        pdfobj::Document::open(engine_save_document(engine, "a", {.author = "Author"}));
    const DocumentInfo info = read_document_info(saved);
    EXPECT_EQ(info.title, "Title");
    EXPECT_EQ(info.author, "Author");
}

TEST_F(SavingTest, OnlyAWrittenFileCountsAsSaved) {
    const TempFolder folder;
    open(share(text_pdf({"one"})));
    rotate();
    engine_save_document(engine, "a");  // as signing and printing do
    EXPECT_TRUE(unsaved());
    // The folder does not exist, so writing fails after the document is ready. The work must still
    // count as unsaved.
    EXPECT_THROW(save_document_to(engine, "a", {}, folder / "missing" / "a.pdf"), FileError);
    EXPECT_TRUE(unsaved());
    save_document_to(engine, "a", {}, folder / "a.pdf");
    EXPECT_FALSE(unsaved());
    // The document was saved just before, so it is the new title alone that makes it unsaved
    // again.
    EXPECT_THROW(save_document_to(engine, "a", {.title = "T"}, folder / "missing" / "a.pdf"),
                 FileError);
    EXPECT_TRUE(unsaved()) << "no file has the title";
}

TEST_F(SavingTest, ChangedCopiesStateTheirVersionAndSize) {
    Bytes file = text_pdf({"one"});
    // Bytes 5 and 7 are the two digits of the version in "%PDF-1.7", so the file now says 2.0.
    file[5] = '2';
    file[7] = '0';
    open(share(file));
    rotate();
    const SharedBytes saved = engine_save_document(engine, "a");
    EXPECT_TRUE(as_text(*saved).starts_with("%PDF-2.0"));
    const auto document = pdfobj::Document::open(saved);
    // Numbers start at 0, so with 7 as the highest number the size has to be 8.
    EXPECT_EQ(document.trailer().getKey("/Size").getIntValue(), document.highest_number() + 1);
}

// PDFium drops the filter of packed metadata and keeps the packed data.
TEST_F(SavingTest, PackedMetadataStaysReadable) {
    const std::string metadata = "<x:xmpmeta>" + std::string(500, 'x') + "</x:xmpmeta>";
    const std::string packed(as_text(deflate(as_bytes(metadata))));
    std::vector<std::string> objects = {
        "<</Type/Catalog/Pages 2 0 R/Metadata 4 0 R>>", "<</Type/Pages/Kids[3 0 R]/Count 1>>",
        "<</Type/Page/Parent 2 0 R/MediaBox[0 0 9 9]/Metadata 5 0 R>>"};
    // The same packed data becomes object 4, the document's metadata, and object 5, the page's.
    for (int i = 0; i < 2; ++i)
        objects.push_back(stream_object(packed, "/Type/Metadata/Subtype/XML/Filter/FlateDecode"));
    open(share(build_pdf(objects)));
    rotate();
    // Without recovery, a file that would first have to be repaired fails to open here.
    const auto saved =
        pdfobj::Document::open(engine_save_document(engine, "a"), {.recover = false});
    for (const std::uint32_t number : {4, 5}) {
        // The data is unpacked by the filters that the stream names. Had the filter been dropped,
        // the packed bytes would come back and differ from the text.
        const auto data = saved.object({number}).getStreamData(qpdf_dl_generalized);
        EXPECT_EQ(as_text({data->getBuffer(), data->getSize()}), metadata);
    }
}

}  // namespace
}  // namespace orvan::pdf
