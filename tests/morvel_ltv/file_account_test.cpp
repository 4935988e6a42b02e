/*
 * Checks how later parts of a PDF file are judged when readers could understand its bytes in more
 * than one way. A test starts from a small file, adds an update through PdfHistory or a
 * hand-written RawUpdate, and declares some length to be the end of a signature. Then
 * is_suspicious or the verdict of changes_after judges what follows that end, while has_trap looks
 * at a file before anybody signs it. PdfHistory changes in place when it is appended to, so ends
 * are measured at the right moment and copies are taken where the old state is needed.
 */
#include "morvel/changes/file_account.h"

#include <gtest/gtest.h>

#include <array>

#include "morvel/changes/revisions.h"
#include "pdf_history.h"
#include "support/pdf_builder.h"

namespace morvel {
namespace {

PdfHistory signed_page() {
    // Nothing in it is signed in fact. The tests treat its length as the place where a signature
    // ends.
    return PdfHistory(orvan::text_pdf({"Pay 100"}));
}

// An update with object 50 that is sound as it stands. All offsets in it are right.
struct RawUpdate {
    // Goes before the object. It shifts the object and the table, which append_to takes into
    // account.
    std::string front = "";
    std::string object = "<</A(x)>>";
    std::string rows = "50 1\n@ 00000 n \n";  // "@" stands for the object's offset
    std::string trailer = "/Size 200/Root 1 0 R";
    // Stands between startxref and the number, where a single line break is usual.
    std::string behind = "\n";
    std::size_t start = 0;  // of the document: places count from there

    // Builds the update as text in file order, because each offset is known only once everything
    // before it is in place. The given file stays as it was, so one file can serve several
    // updates.
    PdfHistory append_to(const PdfHistory& file) const {
        std::string text = front;
        char offset[16];
        // A table row has exactly ten digits for the offset. It is taken after the front and
        // before the object, so it points at the 5 of "50 0 obj".
        std::snprintf(offset, sizeof offset, "%010zu", file.size() + text.size() - start);
        text += "50 0 obj\n" + object + "\nendobj\n";
        const std::size_t table = file.size() + text.size() - start;
        text += "xref\n" + rows;
        // Searching from the end finds the mark in the rows, which are last at this moment. Rows
        // that already carry a full offset have no mark and stay as they are.
        if (const auto at = text.rfind('@'); at != text.npos) text.replace(at, 1, offset);
        const orvan::SharedBytes bytes = file.bytes();
        const std::string_view old_text = orvan::as_text(*bytes);
        // Skips the nine letters of startxref and one line break. The number is the address of the
        // newest table in the file and becomes Prev, which chains the tables together.
        const std::string previous(old_text.substr(old_text.rfind("startxref") + 10));
        text += "trailer\n<<" + trailer + "/Prev " + std::to_string(std::stoul(previous)) +
                ">>\nstartxref" + behind + std::to_string(table) + "\n%%EOF\n";
        PdfHistory result = file;
        return result.append(text);
    }
};

TEST(FileAccount, AcceptsAnUpdateOnlyIfItReadsInOneWay) {
    struct Case {
        const char* name;
        RawUpdate update;
        bool sound = false;
    };
    // A case changes at most one part of the sound update, so a refusal can only come from that
    // part. The offsets are computed anew around it and stay right.
    for (const Case& test : {
             // Some cases are close to their limit: Size 50 admits numbers up to 49 and so misses
             // object 50 by one, and #41 is another spelling of A, which makes the key a repeated
             // one. An empty line after the rows is accepted, a comment there is not.
             Case{"sound", {}, true},
             Case{"a stream", {.object = orvan::stream_object("endobj")}, true},
             Case{"an object that no table lists", {.front = "4 0 obj<<>>endobj\n"}},
             Case{"an object in a comment", {.front = "%4 0 obj<<>>endobj\n"}},
             Case{"an object in a string", {.object = "(4 0 obj<<>>endobj)"}},
             Case{"an object in a stream", {.object = orvan::stream_object("4 0 obj<<>>endobj")}},
             Case{"a stream of another length", {.object = "<</Length 1>>stream\nabcd\nendstream"}},
             Case{"other bytes", {.front = "5\n"}},
             Case{"a repeated key", {.object = "<</A(x)/#41(y)>>"}},
             Case{"a short row", {.rows = "50 1\n@ 0 n\n"}},
             Case{"an empty line behind the rows", {.rows = "50 1\n@ 00000 n \n\n"}, true},
             Case{"a comment behind the rows", {.rows = "50 1\n@ 00000 n \n%x\n"}},
             Case{"a blank before a row", {.rows = "50 1\n @ 00000 n \n"}},
             Case{"a blank too many before a count", {.rows = "50  1\n@ 00000 n \n"}},
             Case{"a zero byte before its table's address", {.behind = std::string(1, '\0')}},
             Case{"a row of another object", {.rows = "51 1\n@ 00000 n \n"}},
             Case{"a place where nothing is", {.rows = "50 2\n@ 00000 n \n0000000020 00000 n \n"}},
             Case{"an object listed twice",
                  {.rows = "50 1\n0000000000 00000 f \n50 1\n@ 00000 n \n"}},
             Case{"a huge number", {.rows = "2147483646 1\n@ 00000 n \n"}},
             Case{"a huge size", {.trailer = "/Size 2147483647/Root 1 0 R"}},
             Case{"a small size", {.trailer = "/Size 50/Root 1 0 R"}},
             Case{"two catalogs", {.trailer = "/Size 200/Root 60 0 R/Root 1 0 R"}},
             Case{"a second table", {.trailer = "/Size 200/Root 1 0 R/XRefStm 9"}},
             Case{"an end that is far from its table's address",
                  {.behind = std::string(1100, ' ')}},
         }) {
        const PdfHistory file = signed_page();
        EXPECT_EQ(is_suspicious(test.update.append_to(file), file.size()), !test.sound)
            << test.name;
    }
}

// Some readers take other bytes for blanks, or for the end of a word.
TEST(FileAccount, CannotJudgeWhatNoProgramWrites) {
    // Puts the object into an otherwise sound update and returns what is said about the changes.
    // Additional rows go ahead of the object's own row, into the same table.
    const auto verdict_on = [](const std::string& object, const std::string& front,
                               const std::string& rows = "") {
        const PdfHistory file = signed_page();
        const SignatureEnd signature{file.size()};
        const RawUpdate update{
            .front = front, .object = object, .rows = rows + "50 1\n@ 00000 n \n"};
        return changes_after(analyze_revisions(update.append_to(file).bytes(), {&signature, 1}),
                             file.size());
    };
    // Unusual but unambiguous spellings pass: a tab or CR LF as white space, an escaped blank in a
    // name, numbers such as -.5 and 5., and bytes above 127 if they are escaped.
    for (const char* object :
         {"<</A\t(x)\r\n/B#20C -.5 /D 1 0 R/E<FE ff>/F[true .25 5.]>>", "<< /A#C3#A9 0 >>"}) {
        EXPECT_EQ(verdict_on(object, "").verdict, Verdict::Allowed) << object;
    }
    // A row differs from an accepted spelling in a small thing: an escape for a letter that needs
    // none, a plus sign, a number beyond 32 bits, a leading zero in a reference, a missing blank
    // before R, or a lone CR behind the word stream. The comparison relies on the order of the
    // verdicts, in which everything from Unclear upwards is good enough here.
    for (const char* object :
         {"<</A\v(x)>>", "<</A\f(x)>>", "<</A\x80(x)>>", "<</A\x7F(x)>>", "<</A\xA0 1>>",
          "<</A%\n(x)>>", "<</#41(x)>>", "<</A#0B(x)>>", "<</A#(x)>>", "<</ (x)>>", "<</A +5>>",
          "<</A 1.2.3>>", "<</A 4294967297>>", "<</A 01 0 R>>", "<</A 1 %\n0 R>>", "<</A 1 0R>>",
          "<</A 90 0 R>>", "<</A<FE\f>>>", "<</Length 3>>stream\rabc\nendstream"}) {
        EXPECT_GE(verdict_on(object, "").verdict, Verdict::Unclear) << object;
    }
    EXPECT_EQ(verdict_on("5", "%by hand\n").verdict, Verdict::Unclear);
    // A free row for object 0 with generation 65535 is the usual head of the list of free objects.
    // Object 49 may be free with generation 1, but the same 65535 on it leaves the verdict open.
    EXPECT_EQ(verdict_on("5", "", "0 1\n0000000000 65535 f \n").verdict, Verdict::Allowed);
    EXPECT_EQ(verdict_on("5", "", "49 1\n0000000000 00001 f \n").verdict, Verdict::Allowed);
    EXPECT_EQ(verdict_on("5", "", "49 1\n0000000000 65535 f \n").verdict, Verdict::Unclear);
}

// Some readers count from the first byte, and some from what only looks like the head.
TEST(FileAccount, CannotJudgeADocumentThatSomethingStandsBefore) {
    const orvan::SharedBytes page = signed_page().bytes();
    // The empty front is the control: with it the same update is allowed, so in the other rounds
    // the bytes before the head alone make the difference.
    for (const std::string front : {"", "\n", "\xEF\xBB\xBF", "%PDF\n", "%PDF-x\n"}) {
        const PdfHistory file(orvan::to_bytes(front + std::string(orvan::as_text(*page))));
        const SignatureEnd signature{file.size()};
        // The page's own offsets still count from its head, so those of the update have to leave
        // out the front as well.
        const RawUpdate update{.start = front.size()};
        const LaterChanges changes = changes_after(
            analyze_revisions(update.append_to(file).bytes(), {&signature, 1}), file.size());
        EXPECT_EQ(changes.verdict == Verdict::Allowed, front.empty()) << front;
    }
}

// Readers take odd references in different ways: for nothing, until an object comes that some of
// them had been looking for.
TEST(FileAccount, SeesWhatSomeReadersAlreadyLookedFor) {
    // The first number is 2 to the power of 32 plus 50, which becomes 50 for a reader that keeps
    // 32 bits. #52 is an escaped R, and in the fourth case the key X stands twice. The last two
    // mention 50 only as a number: /R is a name and not the end of a reference, and Range holds
    // two plain numbers.
    const std::pair<const char*, bool> cases[] = {
        {"<</X 4294967346 0 R>>", true}, {"<</X 50 0R>>", true},
        {"<</X 50 0 #52>>", true},       {"<</X 50 0 R/X 1 0 R>>", true},
        {"[50 0 51 0 /R]", false},       {"<</X 51 0 R/Range[50 0]>>", false},
    };
    for (const auto& [object, leads_there] : cases) {
        // The odd reference is part of the signed file. Object 50, which it may mean, comes only
        // with the update below.
        const PdfHistory file = signed_page().update({.objects = {{60, object}}});
        const SignatureEnd signature{file.size()};
        const LaterChanges changes = changes_after(
            analyze_revisions(RawUpdate().append_to(file).bytes(), {&signature, 1}), file.size());
        EXPECT_EQ(changes.verdict != Verdict::Allowed, leads_there) << object;
    }
}

// Some take the one or the other by how many entries there are, which any update may change.
TEST(FileAccount, HasNoVerdictWhereAnEntryStandsTwice) {
    // Repeating an entry with the same value is harmless, as either choice gives the same font.
    // #46 is an escaped F, so the second case has one key with two values.
    const std::pair<const char*, bool> cases[] = {
        {"<</Font<</F 1 0 R/F 1 0 R>>>>", false},
        {"<</Font<</F 1 0 R/#46 2 0 R>>>>", true},
    };
    for (const auto& [object, is_unclear] : cases) {
        // The same object is tried in an object stream and directly in the file, as the two are
        // read in different ways.
        for (const bool is_packed : {false, true}) {
            PdfHistory file = signed_page();
            if (is_packed) {
                file.update_in_object_stream(60, 70, object);
            } else {
                file.update({.objects = {{70, object}}});
            }
            // The ambiguity is already there when the first signature ends, and the later update
            // touches only object 80. Both ends must get the verdict, even the second, which has
            // nothing behind it.
            const SignatureEnd first{file.size()};
            EXPECT_EQ(has_trap(file.bytes()), is_unclear) << object;
            const SignatureEnd second{file.update({.objects = {{80, "<<>>"}}}).size()};
            const RevisionAnalysis analysis =
                analyze_revisions(file.bytes(), std::array{first, second});
            for (const SignatureEnd& signature : {first, second}) {
                const LaterChanges changes = changes_after(analysis, signature.end_offset);
                EXPECT_EQ(changes.verdict == Verdict::SecondReading, is_unclear) << object;
            }
        }
    }
}

TEST(FileAccount, HasNoVerdictWhereReadersTakeAThingForAnother) {
    const std::string signature = "<</Type/Sig/ByteRange[0 1 2 3]/Contents<00>>>";
    // Left open so that a case can add its own keys and close it.
    const std::string page = "<</Type/Page/MediaBox[0 0 9 9]";
    struct Case {
        const char* name;
        std::map<int, std::string> objects;
        bool is_unclear = true;
    };
    for (const Case& test : {
             // Most cases have a near twin that passes. A list may have Count 0 if no page is
             // below it, but not while a page is; #00 counts in a name but not inside a string;
             // and a signature may be the value of a field, but not an element of an array or the
             // parent of a Popup.
             Case{"a page", {{4, page + "/Parent 2 0 R>>"}}, false},
             Case{"a page of other parents",
                  {{4, page + "/Parent 70 0 R>>"}, {70, "<</Type/Pages/Kids[4 0 R]/Count 1>>"}}},
             Case{"a page that lists pages",
                  {{4, page + "/Parent 2 0 R/Kids[70 0 R]/Count 1>>"},
                   {70, page + "/Parent 4 0 R>>"}}},
             Case{"a list of no pages",
                  {{4, "<</Type/Pages/Parent 2 0 R/Kids[70 0 R]/Count 0>>"},
                   {70, page + "/Parent 4 0 R>>"}}},
             Case{"a list from which all pages were taken",
                  {{4, "<</Type/Pages/Parent 2 0 R/Kids[70 0 R]/Count 0>>"},
                   {70, "<</Type/Pages/Parent 4 0 R/Kids[]/Count 0>>"}},
                  false},
             Case{"a name with a zero byte", {{70, "<</Font<</K#00 1 0 R>>>>"}}},
             Case{"a text like one", {{70, "<</Font#20(/K#00)>>"}}, false},
             Case{"a signature",
                  {{70, signature}, {71, "<</FT/Sig/T(a)/V 70 0 R/DV 70 0 R>>"}},
                  false},
             Case{"a signature that is a note", {{70, signature}, {71, "[70 0 R]"}}},
             Case{"a signature that a note belongs to",
                  {{70, signature}, {71, "<</Subtype/Popup/Parent 70 0 R>>"}}},
         }) {
        PdfHistory file = signed_page();
        file.update({.objects = test.objects});
        // No signature end is given, because the question is put before signing.
        EXPECT_EQ(has_trap(file.bytes()), test.is_unclear) << test.name;
    }
}

// So some programs list what is no more.
TEST(FileAccount, WhatIsListedAtTheFirstByteIsMissing) {
    // Object 60 is marked as in use at offset 0, where no object can begin because the head of the
    // file is there.
    const RawUpdate update{.rows = "50 1\n@ 00000 n \n60 1\n0000000000 00000 n \n"};
    EXPECT_FALSE(has_trap(update.append_to(signed_page()).bytes()));
}

// Some office programs name a place twice. Readers that differ in it lead people elsewhere on a
// click, and draw the same, unless the names serve something else as well.
TEST(FileAccount, NamesOfPlacesMayStandTwice) {
    const std::pair<const char*, bool> cases[] = {
        {"<</Type/Catalog/Pages 2 0 R/Dests 70 0 R>>", false},
        {"<</Type/Catalog/Pages 2 0 R/Dests 70 0 R/AcroForm 70 0 R>>", true},
        {"<</Type/Catalog/Pages 2 0 R/Names 70 0 R>>", true},
    };
    for (const auto& [catalog, is_unclear] : cases) {
        PdfHistory file = signed_page();
        // P is listed with two different destinations. The first catalog reaches the dictionary
        // only through Dests; the others use it through AcroForm as well, or through Names
        // instead, and there the repetition counts.
        file.update({.objects = {{1, catalog}, {70, "<</P[3 0 R/Fit]/P[3 0 R/XYZ 0 9 0]>>"}}});
        EXPECT_EQ(has_trap(file.bytes()), is_unclear) << catalog;
    }
}

// Readers that do not find the end look for objects everywhere.
TEST(FileAccount, SeesWhiteSpaceThatPushesTheEndAway) {
    for (const std::size_t length : {100u, 2000u}) {
        PdfHistory file = signed_page();
        // Has to be taken before the blanks are appended, since append changes the file itself. By
        // the last check size() includes them.
        const std::size_t end = file.size();
        EXPECT_EQ(is_suspicious(file.append(std::string(length, ' ')), end), length == 2000);
        EXPECT_FALSE(is_suspicious(file, file.size()));  // where that is signed too
    }
}

// It lies in the signed bytes until an update makes readers look for it.
TEST(FileAccount, SeesAnObjectThatWasHiddenBeforeSigning) {
    // The second form splits the object's head with comments between its parts, and the third puts
    // it wholly inside a comment.
    for (const char* hidden : {"4 0 obj<<>>endobj\n", "4%\n0%\nobj<<>>endobj\n", "%4 0 obj\n"}) {
        std::string text(orvan::as_text(*signed_page().bytes()));
        // Inserted right before the table, so no listed object moves and only the table's own
        // address grows, by the length of the hidden text.
        text.insert(text.rfind("xref\n0"), hidden);
        const std::string old_start = text.substr(text.rfind("startxref") + 10);
        const std::size_t start = std::stoul(old_start) + std::string(hidden).size();
        text.replace(text.rfind("startxref"), text.npos,
                     "startxref\n" + std::to_string(start) + "\n%%EOF\n");
        const PdfHistory file(orvan::to_bytes(text));
        // As long as nothing follows the signed bytes there is nothing to object to; the same file
        // is suspicious as soon as a sound update is added.
        EXPECT_FALSE(is_suspicious(file, file.size()));
        EXPECT_TRUE(is_suspicious(RawUpdate().append_to(file), file.size())) << hidden;
    }
}

// Each saving leaves its date.
TEST(FileAccount, FormerNotesOnTheDocumentMayBeLeft) {
    // Object 71 either has nothing to do with the notes or is a Popup that names them as its
    // parent. In the second case they are more than notes, and a former state of them matters.
    for (const auto& [holder, is_sound] :
         {std::pair("<<>>", true), std::pair("<</Subtype/Popup/Parent 70 0 R>>", false)}) {
        PdfHistory saved = signed_page();
        saved.update(
            {.objects = {{70, "<</ModDate(a)>>"}, {71, holder}}, .trailer = "/Info 70 0 R"});
        std::string text(orvan::as_text(*saved.bytes()));
        const std::string former = "70 0 obj\n<</ModDate(b)>>\nendobj\n";
        // The line break in the search keeps it from stopping inside startxref. The former state
        // is put before the table without being listed, and the table's address is moved by its
        // length.
        const std::size_t table = text.rfind("\nxref") + 1;
        text.insert(table, former);
        text.replace(text.rfind("startxref"), text.npos,
                     "startxref\n" + std::to_string(table + former.size()) + "\n%%EOF\n");
        EXPECT_EQ(has_trap(orvan::share(orvan::to_bytes(text))), !is_sound) << holder;
    }
}

// A table can list it all the same: under another number, or as a state that was replaced.
TEST(FileAccount, SeesAnObjectThatATableOnlySeemsToList) {
    std::vector<std::string> objects(50, "<<>>");
    // The catalog refers to object 50, so what a reader takes for object 50 has an effect on the
    // document.
    objects[0] = "<</Type/Catalog/Pages 2 0 R/Names 50 0 R>>";
    objects[1] = "<</Type/Pages/Kids[]/Count 0>>";
    const PdfHistory plain(orvan::build_pdf(objects));
    const PdfHistory first = RawUpdate().append_to(plain);
    const PdfHistory second = RawUpdate{.object = "<</A(y)>>"}.append_to(first);
    char row[40];
    // The first update begins where the plain file ends, so this row lists object 50 in its first
    // state, A(x), even if a newer one has been written.
    std::snprintf(row, sizeof row, "50 1\n%010zu 00000 n \n", plain.size());
    // The second file lists the object under number 51. The third writes B(z) but lists the old
    // A(x), so B(z) is in no table. The fourth does the same with A(x), and as both places then
    // hold the same content nothing is hidden.
    for (const auto& [file, hides] :
         {std::pair(second, false),
          std::pair(RawUpdate{.rows = "51 1\n@ 00000 n \n"}.append_to(plain), true),
          std::pair(RawUpdate{.object = "<</B(z)>>", .rows = row}.append_to(second), true),
          std::pair(RawUpdate{.object = "<</A(x)>>", .rows = row}.append_to(second), false)}) {
        // The end is that of the file before object 80 is added, so whatever is hidden lies within
        // the signed bytes.
        PdfHistory later(*file.bytes());
        EXPECT_EQ(is_suspicious(later.update({{{80, "<<>>"}}}), file.size()), hides);
    }
}

// Some readers then look for the objects themselves, and find older ones in object streams.
TEST(FileAccount, WantsAStreamAfterAStream) {
    // Object 70 lies inside object stream 60. A plain table on top of it is suspicious, while an
    // object 50 added by update passes.
    PdfHistory file = signed_page();
    file.update_in_object_stream(60, 70, "<<>>");
    EXPECT_TRUE(is_suspicious(RawUpdate().append_to(file), file.size()));
    // Works on a copy, because update would otherwise change the file and with it the size that is
    // passed as the end.
    EXPECT_FALSE(is_suspicious(PdfHistory(file).update({{{50, "<<>>"}}}), file.size()));
}

// Some readers go by the number in an object stream, others by the place that the table names.
TEST(FileAccount, ComparesObjectStreamsWithTheirTable) {
    // All three numbers have two digits, so replacing one by another moves nothing in the file.
    // The table goes on naming 70, and only the stream's own list differs.
    for (const char* number : {"70", "71", "04"}) {
        PdfHistory file = signed_page();
        const std::size_t end = file.size();
        file.update_in_object_stream(60, 70, "<<>>");
        std::string text(orvan::as_text(*file.bytes()));
        text.replace(text.rfind("stream\n70 0") + 7, 2, number);
        const PdfHistory changed(orvan::to_bytes(text));
        EXPECT_EQ(is_suspicious(changed, end), std::string(number) != "70") << number;
    }
}

// Nobody signs it, so that anybody could change what is read out of it.
TEST(FileAccount, NamesWhatIsReadOutOfTheValueOfASignature) {
    const std::string value = "<0000>";
    const std::string signature = "<</Type/Sig/Contents" + value + "/Z(";
    // The bytes from the end of object 50 to the open string in object 51. A stream with exactly
    // this length runs past the signature's value and ends inside that string, where hidden_end
    // supplies the endstream.
    const std::string skipped = "\nendobj\n51 0 obj\n" + signature;
    const std::string hidden_end = "\nendstream endobj)>>";
    const auto stream = [](std::size_t length) {
        return "<</Length " + std::to_string(length) + ">>\nstream\n";
    };
    struct Case {
        const char* name;
        std::string object, end_of_signature;
        bool is_unsigned = true, is_seen_before = false;
    };
    // In the first case object 50 is plain and the string in the signature stays a mere string. In
    // the next two the length takes the stream over the value, though in the third an earlier
    // endstream can end it for some readers. The last length goes past the end of the file, which
    // is noticed even before signing.
    for (const Case& test : {
             Case{"an object before it", "(x)", hidden_end, false},
             Case{"a stream around it", stream(skipped.size()), hidden_end},
             Case{"a stream that ends earlier to some", stream(99) + "x\nendstream", hidden_end},
             Case{"a stream without an end", stream(9999), ")>>", true, true},
         }) {
        PdfHistory file = signed_page();
        file.update({{{50, test.object}, {51, signature + test.end_of_signature}}});
        const orvan::SharedBytes bytes = file.bytes();
        const std::size_t begin = orvan::as_text(*bytes).find(value);
        // The last pair is the range of the value within the file, from its opening to behind its
        // closing bracket. This is the part that the signature leaves out.
        const SignatureEnd end{
            file.size(), false, SignatureEnd::Standing::Sound, {}, {begin, begin + value.size()}};
        const LaterChanges changes =
            changes_after(analyze_revisions(bytes, {&end, 1}), end.end_offset);
        EXPECT_EQ(changes.verdict == Verdict::UnsignedPart, test.is_unsigned) << test.name;
        EXPECT_EQ(has_trap(bytes), test.is_seen_before) << test.name;  // before anybody signs
    }
}

}  // namespace
}  // namespace morvel
