/*
 * Builds small PDF files in memory, harms many of them on purpose and checks what Document makes
 * of the result. Sound bytes come from build_pdf, text_pdf or write_document, which packs objects
 * into object streams when asked to. The tests then cut, blank or overwrite some of these bytes
 * and open them again through share. With recover = false a broken table has to end in a PdfError,
 * while the default options are expected to bring back pages wherever enough is left. Later tests
 * go on from an opened document to find_damage, replace_lost_programs and require_readable.
 */
#include "pdfobj/document.h"

#include <gtest/gtest.h>

#include <clocale>

#include "base/deflate.h"
#include "pdfobj/content_stream.h"
#include "pdfobj/damage.h"
#include "pdfobj/full_writer.h"
#include "pdfobj/page_tree.h"
#include "pdfobj/placements.h"
#include "pdfobj/rebuild.h"
#include "support/pdf_builder.h"

namespace orvan::pdfobj {
namespace {

// Returns the kind of error that opening the file ends with. ADD_FAILURE records a failure but
// does not leave the function, so a value has to follow it. Unsupported is one that no test here
// expects, which makes the caller's comparison fail as well.
PdfError::Kind failure_of(const Bytes& file, const Document::Options& options = {}) {
    try {
        Document::open(share(file), options);
    } catch (const PdfError& error) {
        return error.kind();
    }
    ADD_FAILURE() << "the file was opened";
    return PdfError::Kind::Unsupported;
}

TEST(Document, KnowsWhichObjectsTheFileLists) {
    const Document document = Document::open(
        share(build_pdf({"<</Type/Catalog/Pages 2 0 R/Missing 9 0 R>>", "<</Kids[]/Count 0>>"})));
    EXPECT_TRUE(document.catalog().getKey("/Missing").isNull());
    EXPECT_TRUE(document.lists({2, 0}));
    EXPECT_FALSE(document.lists({9, 0}));
    // The generation is part of the identity: object 2 is there with generation 0, so 2 1 is not
    // listed.
    EXPECT_FALSE(document.lists({2, 1}));
    // Number 0 with generation 65535 is the head of the list of free entries in a plain table and
    // not an object.
    EXPECT_FALSE(document.lists({0, 65535}));
    // 4,000,000,000 is more than a signed 32-bit integer holds. It has to read as null and must
    // not wrap round to some other number.
    EXPECT_TRUE(document.object({4'000'000'000, 0}).isNull());
}

// A new object under the number of a dead reference would bring it to life.
TEST(Document, CountsNumbersThatAreOnlyReferredTo) {
    // The reference to 1009 is split by a line break and still counts, whereas 8000000 is expected
    // to be left out of the count.
    const Bytes plain = build_pdf(
        {"<</Type/Catalog/Pages 2 0 R/Missing[9 0 R 1009 0\nR 8000000 0 R]/Page(11 0 Rest)>>",
         "<</Kids[]/Count 0>>"});
    EXPECT_EQ(Document::open(share(plain)).highest_number(), 1009u);
}

// A file whose object 2 stands in an object stream.
Bytes file_with_packed_object(const std::string& object, bool is_deflated) {
    // "2 0 " is the head of the object stream: object 2 begins at offset 0 of what follows. It is
    // four bytes long, hence /First 4 below.
    const Bytes text = to_bytes("2 0 " + object);
    const Bytes data = is_deflated ? deflate(text) : text;
    // The "null" holds the place of object 2, so that the stream becomes object 3. The new table
    // leads to the packed object and not to this one.
    Bytes file = build_pdf({"<</Type/Catalog/Pages 2 0 R>>", "null",
                            stream_object(std::string(as_text(data)),
                                          std::string("/Type/ObjStm/N 1/First 4") +
                                              (is_deflated ? "/Filter/FlateDecode" : ""))});
    Placements table;
    table.add({1, 0}, as_text(file).find("1 0 obj"));
    table.add({3, 0}, as_text(file).find("3 0 obj"));
    // The table is itself object 4 and is appended next, so its place is the present size of the
    // file. Nothing may be appended between this line and the one that writes "4 0 obj".
    table.add({4, 0}, file.size());
    // Object 2 is the entry with index 0 in object stream 3.
    table.add_packed(2, 3, 0);
    table.complete();
    // Size is the highest number plus one: objects 0 to 4 make 5.
    Dictionary entries{{"Type", Name{"XRef"}}, {"Size", 5}, {"Root", ObjectId{1, 0}}};
    Bytes rows = table.stream_rows(entries);
    entries.set("Length", rows.size());
    const std::string place = std::to_string(file.size());
    append(file, "4 0 obj\n");
    write_pdf_object(file, Stream{std::move(entries), std::move(rows)});
    // Readers look for startxref from the end of the file, so this one takes precedence over the
    // one that build_pdf wrote.
    append(file, "\nendobj\nstartxref\n" + place + "\n%%EOF\n");
    return file;
}

// Who compares two states of a document has to see where something could come in.
TEST(Document, RemembersReferencesToWhatIsMissing) {
    // Comments run to the end of their lines and may stand inside a reference. Without "%7" and
    // "%5 4" what is left is 9 0 R, so the digits in them must not be taken for a number or a
    // generation.
    const std::string pages =
        "<</Kids[]/Count 0/Far 99999999999 0 R/Missing 9 %7\n0 %5 4\n R/More[8 1 R]>>";
    for (const Bytes& file :
         {build_pdf({"<</Type/Catalog/Pages 2 0 R>>", pages}), file_with_packed_object(pages, true),
          file_with_packed_object("<</Kids[]/Count 0/Missing 9 0 R/More[8 1 R]>>", false)}) {
        // Without recovery the tables must be right as they stand, also the one made by hand
        // above.
        const Document document = Document::open(share(file), {.recover = false});
        QPDFObjectHandle tree = document.catalog().getKey("/Pages");
        ASSERT_TRUE(tree.isDictionary());
        // The entry still tells its number, 9 0, although what it leads to reads as null further
        // down.
        EXPECT_EQ(id_of(tree.getDictAsMap()["/Missing"]), (ObjectId{9, 0}));
        EXPECT_EQ(id_of(tree.getKey("/More").getArrayItem(0)), (ObjectId{8, 1}));
        EXPECT_TRUE(tree.getKey("/Missing").isNull());
    }
}

TEST(Document, RecoversOnlyWhenAsked) {
    Bytes file = text_pdf({"one"});
    file.resize(file.size() - 40);  // the end of the trailer and startxref are gone
    EXPECT_EQ(failure_of(file, {.recover = false}), PdfError::Kind::Damaged);
    // Here recovery is tried, as it is by default, but bytes without a single object leave nothing
    // to recover. An empty file ends in the same way.
    EXPECT_EQ(failure_of(to_bytes("no PDF at all")), PdfError::Kind::Damaged);
    EXPECT_EQ(failure_of({}), PdfError::Kind::Damaged);
}

TEST(Document, RefusesAFileThatUnfoldsToAThousandTimesItsSize) {
    // 5 << 20 is 5,242,880 blanks. Deflate shrinks such a run to about a thousandth, so the file
    // written below has a few kilobytes and unfolds to more than five million bytes. The plain
    // file is as large as its content and opens.
    const std::string note(5 << 20, ' ');
    const Document large = Document::open(share(
        build_pdf({"<</Type/Catalog/Pages 2 0 R/Note(" + note + ")>>", "<</Kids[]/Count 0>>"})));
    EXPECT_EQ(failure_of(write_document(large, {.object_streams = true})), PdfError::Kind::Endless);
}

TEST(Document, FindsTheObjectsOfAFileThatWasCutOff) {
    const Bytes whole = text_pdf({"one", "two"});
    const Bytes packed = write_document(Document::open(share(whole)), {.object_streams = true});
    const auto without = [](Bytes file, std::string_view first, std::string_view next) {
        const auto at = [&](std::string_view object) {
            return file.begin() + static_cast<std::ptrdiff_t>(as_text(file).find(object));
        };
        // Zeros take the place of the objects from the first up to the next. Nothing is erased, so
        // all that follows keeps its offset.
        std::fill(at(first), at(next), 0);
        return file;
    };
    const Bytes without_catalog = without(whole, "1 0 obj", "2 0 obj"),
                without_root = without(whole, "2 0 obj", "3 0 obj"),
                without_both = without(whole, "1 0 obj", "3 0 obj");
    for (const Bytes& file : {whole, packed, without_catalog, without_root, without_both}) {
        // The 13 bytes in front shift every object, so offsets counted from the start of the
        // original file would be wrong as well.
        Bytes cut = to_bytes("mail header\r\n");
        append(cut, file);
        // The packed file has its table in a stream of type /XRef, the others have the plain
        // keyword. The cut falls ten bytes before it, so no table is left in either.
        const std::string_view table = file == packed ? "/XRef" : "xref";
        cut.resize(as_text(cut).find(table) - 10);
        EXPECT_EQ(failure_of(cut, {.recover = false}), PdfError::Kind::Damaged);
        const Document document = Document::open(share(cut));
        ASSERT_EQ(read_pages(document).size(), 2u);
        EXPECT_EQ(id_of(read_pages(document)[1]), (ObjectId{6, 0}));
        // A lost table alone does not count as lost parts, since all objects are still there. Only
        // the three files with blanked objects have lost something.
        const bool has_lost_parts = file != whole && file != packed;
        const Damage damage = find_damage(document, document.qpdf().getXRefTable());
        EXPECT_EQ(damage.has_lost_parts, has_lost_parts);
        EXPECT_NE(page_content(read_pages(document)[1]).text.find("(two)"), std::string::npos);
    }
}

TEST(Document, DoesNotTakeEncryptedPagesForBlankOnes) {
    for (const bool is_legible : {true, false}) {
        // "q Q" draws nothing but can be inflated, so this page is truly blank. The single byte
        // 0x99 cannot begin zlib data, whose first byte ends in the hexadecimal digit 8, and looks
        // like content that is still encrypted.
        const std::string data =
            is_legible ? std::string(as_text(deflate(to_bytes("q Q")))) : "\x99";
        Bytes file =
            build_pdf({"<</Type/Catalog/Pages 2 0 R>>", "<</Type/Pages/Kids[3 0 R]/Count 1>>",
                       "<</Type/Page/Parent 2 0 R/Contents 4 0 R>>",
                       stream_object(data, "/Filter/FlateDecode")});
        file.resize(as_text(file).find("xref"));  // and with it the key
        EXPECT_EQ(with_rebuilt_table(file).has_value(), is_legible);
    }
}

// QPDF finds only what stands by itself. Where the file has nothing but a plain table, what is
// packed is left over from an earlier form of it.
TEST(Document, FindsWhatIsPackedWhereTheTableIsLost) {
    // Object 9 stands only in object stream 4. /XRefStm in the trailer says that the file has a
    // table for packed objects too, so the font is expected to be found with it and to stay
    // missing without it.
    for (const bool has_packed : {true, false}) {
        std::string file(
            as_text(build_pdf({"<</Type/Catalog/Pages 2 0 R/Font 9 0 R>>",
                               "<</Type/Pages/Kids[3 0 R]/Count 1>>", "<</Type/Page/Parent 2 0 R>>",
                               stream_object("9 0 <</Type/Font>>", "/Type/ObjStm/N 1/First 4")},
                              has_packed ? "/Info 3 0 R/XRefStm 99" : "/Info 3 0 R")));
        // Twelve characters give way to twelve, so the length stays the same, but the offset now
        // begins with 99 and leads to no table.
        file.replace(file.find("startxref"), 12, "startxref\n99");
        const Document document = Document::open(share(to_bytes(file)));
        EXPECT_TRUE(document.has_lost_table());
        EXPECT_EQ(read_pages(document).size(), 1u);
        EXPECT_EQ(id_of(document.trailer().getKey("/Info")), (ObjectId{3, 0}));
        EXPECT_EQ(document.catalog().getKey("/Font").isDictionary(), has_packed);
    }
}

TEST(Document, TellsFilesThatBreakOffFromThoseWithWrongTables) {
    const Bytes whole = text_pdf({"one", "two"});
    const Bytes packed = write_document(Document::open(share(whole)), {.object_streams = true});
    for (const Bytes& file : {whole, packed}) {
        EXPECT_FALSE(is_cut_off(file));
        Bytes cut = file;
        cut.resize(file.size() / 2);
        EXPECT_TRUE(is_cut_off(cut));
        Bytes updated = file;  // by somebody who did not come to the end
        // Behind a complete file, an object that is begun and not ended is enough to call the
        // whole cut off.
        append(updated, "9 0 obj\n<</Type/Pa");
        EXPECT_TRUE(is_cut_off(updated));
    }
    // With text before and after it, the file has wrong offsets but is complete, so it is not cut
    // off.
    Bytes shifted = to_bytes("mail header\r\n");
    append(shifted, whole);
    append(shifted, "mail footer\r\n");
    EXPECT_FALSE(is_cut_off(shifted));
    shifted.resize(as_text(shifted).find("trailer"));  // later changes may have followed
    EXPECT_TRUE(is_cut_off(shifted));
}

// Nothing refers to the stream itself.
TEST(Document, TellsOfALostBlockInPackedObjects) {
    const Document plain = Document::open(share(text_pdf(std::vector<std::string>(400, "page"))));
    Bytes file = write_document(plain, {.object_streams = true});
    // Takes the file by reference and opens it anew on each call, so the second call sees the
    // block that was blanked in between.
    const auto has_lost_parts = [&] {
        const Document document = Document::open(share(file));
        return find_damage(document, document.qpdf().getXRefTable()).has_lost_parts;
    };
    EXPECT_FALSE(has_lost_parts());
    const std::size_t end = as_text(file).find("endstream", as_text(file).rfind("/ObjStm"));
    // The zeros run from 600 to 88 bytes before the end of the last object stream. They spoil its
    // data, while its dictionary and "endstream" stay as they are.
    std::fill_n(file.begin() + static_cast<std::ptrdiff_t>(end) - 600, 512, 0);
    EXPECT_TRUE(has_lost_parts());
}

// Of each font, the first letter is an "A" by its texts, its encoding or what is left of the
// program.
TEST(Document, FontsWithoutTheirProgramsSayWhatTheirLettersAre) {
    const std::string texts = "/ToUnicode 5 0 R",
                      composite = "/Subtype/Type0/DescendantFonts[6 0 R]";
    // Each case gives the entries of the font, the name expected for its first letter and whether
    // the program is expected to go. An empty name means that no encoding dictionary may appear.
    // The third case has neither texts nor an encoding and relies on "/A" in the legible head of
    // the program.
    const std::tuple<std::string, std::string, bool> cases[]{
        {"/Subtype/Type1/FontDescriptor 7 0 R" + texts, "/A", true},
        {"/Subtype/TrueType/FontDescriptor 7 0 R/Encoding<</Differences[1/A]>>", "/A", true},
        {"/Subtype/Type1/FontDescriptor 7 0 R", "/A", true},
        {"/Subtype/TrueType/FontDescriptor 7 0 R", "", false},
        {composite + "/Encoding/Identity-H" + texts, "", true},
        {composite + "/Encoding/Identity-H", "", false},
        {composite + "/Encoding 9 0 R" + texts, "/uni0041", true},
    };
    for (const auto& [font, name, is_replaced] : cases) {
        const Document document = Document::open(share(build_pdf({
            "<</Type/Catalog/Pages 2 0 R/Font 3 0 R>>",
            "<</Type/Pages/Kids[4 0 R]/Count 1>>",
            "<</Type/Font/BaseFont/Lost" + font + ">>",
            "<</Type/Page/Parent 2 0 R>>",
            stream_object("1 beginbfchar <01> <0041> endbfchar"),
            "<</Type/Font/Subtype/CIDFontType2/BaseFont/Lost/CIDSystemInfo<<>>/FontDescriptor 7 0 "
            "R/W[1[600]]>>",
            "<</Type/FontDescriptor/Flags 4/FontFile2 8 0 R>>",
            stream_object("dup 1 /A put readonly def currentfile eexec torn"),
            stream_object("1 begincodespacerange <00> <FF> endcodespacerange "
                          "1 begincidrange <00> <FF> 0 endcidrange"),
        })));
        // Object 8 is the font program that the descriptor, object 7, refers to. Where nothing
        // tells the letters, /FontFile2 has to stay.
        replace_lost_programs(document, {{8, 0}});
        EXPECT_EQ(document.object({7, 0}).hasKey("/FontFile2"), !is_replaced) << font;
        QPDFObjectHandle encoding = document.object({3, 0}).getKey("/Encoding");
        if (name.empty()) {
            EXPECT_FALSE(encoding.isDictionary()) << font;
            continue;
        }
        ASSERT_TRUE(encoding.isDictionary()) << font;
        // A list of differences begins with a code, so the first name has index 1.
        EXPECT_EQ(encoding.getKey("/Differences").getArrayItem(1).getName(), name) << font;
    }
}

// QPDF alone would take hours to rebuild the table.
TEST(Document, RepairsAFileWithEndlessLinesAtOnce) {
    Bytes file = text_pdf({"one"});
    // Each line has 8 bytes, which puts the true startxref four million bytes away from the end.
    for (int i = 0; i < 500'000; ++i)
        append(file, "%%EOF x\n");
    EXPECT_EQ(read_pages(Document::open(share(file))).size(), 1u);
}

// The length of each stream is the next one, further than any stack reaches.
TEST(Document, GivesUpOnLengthsThatLeadOnAndOn) {
    constexpr int count = 30'000;
    std::vector<std::string> objects = {"<</Type/Catalog/Pages 2 0 R/Last 3 0 R>>",
                                        "<</Kids[]/Count 0>>"};
    for (int i = 0; i < count; ++i) {
        // The object pushed next gets the number size + 1, so size + 2 is the one after it. Object
        // 3 has its length in 4, and so on up to 30,002, whose length is the "0" in 30,003.
        const std::string next = std::to_string(objects.size() + 2);
        objects.push_back("<</Length " + next + " 0 R>>\nstream\n\nendstream");
    }
    objects.push_back("0");
    const Document document = Document::open(share(build_pdf(objects)));
    EXPECT_NO_THROW(document.require_readable());
    // Opening has not read the chain yet, so the check before this line passes. Asking for the
    // type makes QPDF read object 3 and follow the lengths, and only then does the check have
    // something to report.
    document.object({3, 0}).getTypeCode();
    EXPECT_THROW(document.require_readable(), PdfError);
    EXPECT_THROW(write_document(document), PdfError) << "what was not read would be lost";
}

// Each is read up to the end of the file.
TEST(Document, GivesUpOnStringsThatNeverClose) {
    // All but the first two stay a lone bracket, which makes 99,998 strings without an end. The
    // work would grow with the square of their number.
    std::vector<std::string> objects(100'000, "(");
    objects[0] = "<</Type/Catalog/Pages 2 0 R>>";
    objects[1] = "<</Kids[]/Count 0>>";
    const Document document = Document::open(share(build_pdf(objects)));
    for (const ObjectId id : document.listed())
        document.object(id).getTypeCode();
    EXPECT_THROW(document.require_readable(), PdfError);
}

TEST(Document, ReadsAPrefixAsIfTheFileEndedThere) {
    Bytes file = text_pdf({"one"});
    const std::size_t length = file.size();
    append(file, "garbage after the revision, startxref\n5\n%%EOF\n");
    const Document document = Document::open(share(file), {.recover = false, .length = length});
    EXPECT_EQ(document.bytes().size(), length);
    // Without the length the last startxref counts, and it leads to offset 5, where no table
    // stands.
    EXPECT_EQ(failure_of(file, {.recover = false}), PdfError::Kind::Damaged);
}

TEST(Document, ReadsNumbersInAnyLocale) {
    // German numbers have a decimal comma, so functions that heed the locale would stop at the
    // point and read 595.28 as 595. Where the locale is not installed, setlocale returns null and
    // changes nothing. It acts on the whole process, which is why it is set back at the end.
    const char* changed = std::setlocale(LC_NUMERIC, "de_DE.UTF-8");
    const auto number = [](const char* text) {
        return number_of(QPDFObjectHandle::parse(text)).value_or(-1);
    };
    EXPECT_EQ(number("595.28"), 595.28);
    EXPECT_EQ(number("+.5"), 0.5);
    EXPECT_EQ(number("-3."), -3);
    EXPECT_EQ(number("612"), 612);
    // A name is not a number even if it consists of digits; -1 stands for "no number" here.
    EXPECT_EQ(number("/612"), -1);
    if (changed != nullptr) std::setlocale(LC_NUMERIC, "C");
}

}  // namespace
}  // namespace orvan::pdfobj
