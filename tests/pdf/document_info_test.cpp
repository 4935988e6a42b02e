/*
 * Checks how a PDF's properties are read and changed, on small files built from the texts of their
 * objects. An update yields new bytes, which the tests open again to compare the stored strings
 * themselves and not just what is read from them. A field left unset keeps its entry, an empty one
 * removes it, and a value sent back as it was read keeps its old bytes. The XMP packet has to
 * follow each change with all else in it kept.
 */
#include "pdf/document_info.h"

#include <gtest/gtest.h>

#include "base/app_error.h"
#include "pdfobj/stream_data.h"
#include "samples.h"

namespace orvan::pdf {
namespace {

// These become objects 1 and 2, so an information dictionary added behind them is object 3, as the
// trailer in with_info says.
const std::vector<std::string> empty_document = {"<</Type/Catalog/Pages 2 0 R>>",
                                                 "<</Type/Pages/Kids[]/Count 0>>"};

SharedBytes with_info(const std::string& entries) {
    std::vector<std::string> objects = empty_document;
    objects.push_back("<<" + entries + ">>");
    return share(build_pdf(objects, "/Info 3 0 R"));
}

TEST(DocumentInfo, ReadsTheUsualEntries) {
    // The byte E9 is é in PDFDocEncoding, and FEFF marks UTF-16, where 0048 0069 is Hi. Blank text
    // counts as none, and so does a name in place of a string.
    const DocumentProperties info = read_document_properties(
        with_info("/Title(Report \xE9)/Author<FEFF00480069>/Subject(   )/Keywords/name"
                  "/ModDate(D:20260102)"));
    EXPECT_EQ(info.title, "Report é");
    EXPECT_EQ(info.author, "Hi");
    EXPECT_EQ(info.subject, std::nullopt);
    EXPECT_EQ(info.keywords, std::nullopt);
    EXPECT_EQ(info.modification_date, "D:20260102");
    EXPECT_EQ(info.version, "1.7");
    EXPECT_THROW(read_document_properties(share(to_bytes("no PDF"))), AppError);
}

TEST(DocumentInfo, AProtectedFileTellsItsVersion) {
    // Unlike bytes that are no PDF, a protected file must not make this throw.
    const DocumentProperties info = read_document_properties(protected_pdf());
    EXPECT_EQ(info.version, "1.7");
    EXPECT_EQ(info.title, std::nullopt);
}

TEST(DocumentInfo, UpdatesSetRemoveAndLeaveAlone) {
    const SharedBytes file = with_info("/Title(Old)/Author(Old)/Creator(Scanner)");
    const SharedBytes changed = apply_info_update(file, {.title = "Q3", .author = ""});
    const auto document = pdfobj::Document::open(changed);
    QPDFObjectHandle info = document.trailer().getKey("/Info");
    // New text is stored as UTF-16 behind its mark. It holds zero bytes, so the length is given.
    // An octal escape takes three digits at most, which makes \0003 a zero byte and the digit 3.
    EXPECT_EQ(info.getKey("/Title").getStringValue(), std::string("\xFE\xFF\0Q\0003", 6));
    EXPECT_FALSE(info.hasKey("/Author"));
    EXPECT_EQ(info.getKey("/Creator").getStringValue(), "Scanner");
}

// The panel shows all entries and sends them all back when one was changed.
TEST(DocumentInfo, ChangingOneEntryLeavesTheOthersAsTheyWere) {
    // The title is in PDFDocEncoding, where 97 is Š, 85 the dash and 99 Ž. The subject is UTF-8
    // behind its mark EF BB BF.
    const SharedBytes file =
        with_info("/Title<976B6F6C6120852099616261632E>/Subject<EFBBBFC5A0>/Keywords(  )");
    const DocumentProperties before = read_document_properties(file);
    EXPECT_EQ(before.title, "Škola – Žabac.");
    EXPECT_EQ(before.subject, "Š");
    // Only the author is new. The blank keywords go back as empty text, which must not count as a
    // removal, so the two blanks stay.
    const SharedBytes changed = apply_info_update(
        file, {.title = before.title, .author = "Ana", .subject = before.subject, .keywords = ""});
    const auto document = pdfobj::Document::open(changed);
    QPDFObjectHandle info = document.trailer().getKey("/Info");
    // The text is split after \x99 because a hex escape has no fixed length and would take in the
    // letters a, b, a and c.
    EXPECT_EQ(info.getKey("/Title").getStringValue(),
              "\x97kola \x85 \x99"
              "abac.");
    EXPECT_EQ(info.getKey("/Subject").getStringValue(), "\xEF\xBB\xBF\xC5\xA0");
    EXPECT_EQ(info.getKey("/Keywords").getStringValue(), "  ");
    EXPECT_EQ(read_document_properties(changed).author, "Ana");
}

// Texts stand in it as elements, in lists or plain, or as attributes.
TEST(DocumentInfo, TheXmpPacketFollowsAndSaysAllElseAsBefore) {
    // The head stops inside the opening tag of r:Description, so that the inner part can go on
    // with attributes or close the tag.
    const std::string head =
        "<?xpacket begin='\xEF\xBB\xBF' id='W5M0MpCehiHzreSzNTczkc9d'?>\n<x:xmpmeta "
        "xmlns:x='adobe:ns:meta/'><r:RDF xmlns:r='http://www.w3.org/1999/02/22-rdf-syntax-ns#'>\n"
        "<r:Description r:about='' xmlns:dc='http://purl.org/dc/elements/1.1/' "
        "xmlns:pdf='http://ns.adobe.com/pdf/1.3/'";
    const std::string tail = "</r:Description></r:RDF></x:xmpmeta>\n  \n<?xpacket end='w'?>";
    // Builds a file with the inner part between head and tail, applies the update and returns what
    // then stands between them. The packet must keep both ends and be stored without a filter.
    const auto changed = [&](const std::string& inner, const PdfInfoUpdate& update) {
        const SharedBytes file =
            share(build_pdf({"<</Type/Catalog/Pages 2 0 R/Metadata 4 0 R>>", empty_document[1],
                             "<</Title(Old)/Author(Ana)/Keywords(k)>>",
                             stream_object(head + inner + tail, "/Type/Metadata/Subtype/XML")},
                            "/Info 3 0 R"));
        const auto document = pdfobj::Document::open(apply_info_update(file, update));
        QPDFObjectHandle stream = document.catalog().getKey("/Metadata");
        EXPECT_FALSE(stream.getDict().hasKey("/Filter"));
        Bytes packet;
        pdfobj::append_decoded_data(packet, stream);
        std::string text(as_text(packet));
        EXPECT_TRUE(text.starts_with(head) && text.ends_with(tail)) << text;
        return text.substr(head.size(), text.size() - head.size() - tail.size());
    };
    const std::string title =
        "><dc:title><r:Alt><r:li xml:lang='x-default'>Old</r:li><r:li xml:lang='de'>Alt</r:li>"
        "</r:Alt></dc:title>\n<dc:creator><r:Seq><r:li>Ana</r:li></r:Seq></dc:creator>";
    // The ampersand is escaped, and of the titles by language just x-default is left, with the new
    // text.
    EXPECT_EQ(changed(title, {.title = "A & B"}),
              "><dc:title><r:Alt><r:li xml:lang=\"x-default\">A &amp; B</r:li></r:Alt></dc:title>\n"
              "<dc:creator><r:Seq><r:li>Ana</r:li></r:Seq></dc:creator>");
    // Both elements go whole, so that the bracket and the line break between them remain.
    EXPECT_EQ(changed(title, {.title = "", .author = ""}), ">\n");
    const std::string keywords =
        "\n pdf:Keywords='k' "
        "pdf:Producer='P'><dc:subject><r:Bag><r:li>k</r:li></r:Bag></dc:subject>";
    // The attribute takes the text as it is, while the list gets an item for each keyword, m and
    // n.
    EXPECT_EQ(changed(keywords, {.keywords = "m, n"}),
              " pdf:Keywords=\"m, n\" pdf:Producer='P'><dc:subject><r:Bag><r:li>m</r:li><r:li>n"
              "</r:li></r:Bag></dc:subject>");
    EXPECT_EQ(changed(keywords, {.keywords = ""}), " pdf:Producer='P'>");
}

TEST(DocumentInfo, AnInfoDictionaryInTheTrailerMovesOut) {
    // The dictionary stands in the trailer itself, where its author is not read. Even an empty
    // update moves it, after which the author is found.
    const SharedBytes file = share(build_pdf(empty_document, "/Info<</Author(A)>>"));
    EXPECT_EQ(read_document_properties(file).author, std::nullopt);
    const DocumentProperties info = read_document_properties(apply_info_update(file, {}));
    EXPECT_EQ(info.author, "A");
    EXPECT_EQ(read_document_properties(apply_info_update(file, {.author = ""})).author,
              std::nullopt);
}

}  // namespace
}  // namespace orvan::pdf
