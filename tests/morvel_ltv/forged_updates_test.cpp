/*
 * Builds small PDFs, appends updates to them, and checks which updates are still allowed after the
 * signed end. A case pairs objects that were prepared before signing with the update that follows.
 * It goes through prepared_file, PdfHistory::update and analyze_revisions to changes_after, or to
 * is_suspicious where a test writes the bytes itself. The length of the file before the update
 * marks the signed end, so it has to be taken first. Most tests expect an objection, and the last
 * one lists honest changes, so that refusing everything cannot pass.
 */
#include <gtest/gtest.h>

#include "morvel/changes/revisions.h"
#include "pdf_history.h"
#include "support/pdf_builder.h"

namespace morvel {
namespace {

using orvan::stream_object;
using Objects = std::map<int, std::string>;
using Update = PdfHistory::Update;

// Like the other constants here that begin with "<<", this one lacks its closing ">>", so that a
// case can append entries: page + "/Rotate 90>>" is a whole object, while page alone is not. Such
// a string has to be closed wherever it is used.
const std::string page = "<</Type/Page/Parent 2 0 R/Contents 4 0 R/Annots[7 0 R 8 0 R 9 0 R]";
// The page's own words name font F1 and drawing X. Both come from the resources in object 5, which
// the page inherits from object 2, so an update can alter what is seen without touching this
// stream.
const std::string text = stream_object("BT /F1 24 Tf 72 700 Td (Pay 100) Tj ET /X Do");
// Field 30 is listed although prepared_file has no such object by default. It is the number that
// objection gives to the later signature.
const std::string form_fields = "<</Fields[8 0 R 9 0 R 10 0 R 30 0 R]";
// Its place lies over the words of the page, which start at 72 700. Closed with "/F 2" it is
// hidden, so a change to that flag alone would put it on top of "Pay 100".
const std::string stamp = "<</Subtype/Stamp/Rect[70 690 300 730]/AP<</N 11 0 R>>";
const std::string total = "<</Subtype/Widget/FT/Tx/T(Total)/Rect[9 9 99 29]/V(100)/AP<</N 11 0 R>>";
// It has neither a value nor a look, so filling it in adds entries and replaces none.
const std::string empty = "<</Subtype/Widget/FT/Tx/T(Place)/Rect[9 40 99 60]";
const std::string font = "<</Type/Font/Subtype/Type1/BaseFont/Helvetica";
// The matrix is a reference, so object 12 moves this drawing without a change to the stream. The
// stamp, the filled field and the page's X all use the drawing as object 11, and a change to
// either object reaches the three of them.
const std::string look =
    stream_object("BT (x) Tj ET", "/Subtype/Form/BBox[0 0 90 20]/Matrix 12 0 R");

// A page with a hidden stamp, a field that is filled in and one that is not. Whoever signs it may
// have prepared some of its objects.
PdfHistory prepared_file(const Objects& prepared) {
    // By these defaults the page has no resources or boxes of its own and takes them from object
    // 2. Cases rely on these numbers: 17 is the first free one, and anything above 16 exists only
    // if a case brings it.
    Objects objects{
        {1, "<</Type/Catalog/Pages 2 0 R/AcroForm 6 0 R>>"},
        {2,
         "<</Type/Pages/Kids[3 0 R]/Count 1/MediaBox[0 0 612 792]/CropBox[0 400 612 792]"
         "/Resources 5 0 R>>"},
        {3, page + ">>"},
        {4, text},
        {5, "<</Font<</F1 13 0 R>>/XObject<</X 11 0 R>>>>"},
        {6, form_fields + "/DR<</Font 14 0 R>>>>"},
        {7, stamp + "/F 2>>"},
        {8, total + ">>"},
        {9, empty + ">>"},
        {10, "<</FT/Btn/Ff 32768/T(Pick)/V/Off/Kids[15 0 R 16 0 R]>>"},
        {11, look},
        {12, "[1 0 0 1 0.5 0]"},
        {13, "<</Type/Font/Subtype/Type1/BaseFont/Helvetica>>"},
        {14, "<</Helv 13 0 R>>"},
        {15, "<</Subtype/Widget/Parent 10 0 R/AS/Off/Rect[9 70 19 80]>>"},
        {16, "<</Subtype/Widget/Parent 10 0 R/AS/Off/Rect[29 70 39 80]>>"},
    };
    // A number from 1 to 16 replaces the default object entirely, it is not merged with it, so a
    // case has to repeat the entries that it wants to keep.
    for (const auto& [number, object] : prepared)
        objects[number] = object;
    // build_pdf gets a list without numbers, so an object's position has to stand for its number.
    // Gaps are filled with empty dictionaries to keep later objects in place: with 17, 18, 19 and
    // 21 prepared, object 20 becomes "<<>>". A reference to a gap therefore finds an empty
    // dictionary, while one beyond the highest number finds nothing.
    std::vector<std::string> list;
    // The map is sorted, so its last key is the highest number and sets the length of the list.
    for (int number = 1; number <= objects.rbegin()->first; ++number)
        list.push_back(objects.contains(number) ? objects[number] : "<<>>");
    return PdfHistory(orvan::build_pdf(list));
}

// A choice field to put in place of object 9. It is left open for the value and look that a case
// adds.
const std::string options =
    "<</Subtype/Widget/FT/Ch/T(Place)/Opt[(150 EUR)(750 EUR)]/Rect[9 40 99 60]";
// With resources of its own the look finds F1 without help from the page or the form.
const std::string look_entries = "/Subtype/Form/BBox[0 0 90 20]/Resources<</Font<</F1 13 0 R>>>>";
const std::string options_look =
    stream_object("BT /F1 9 Tf (150 EUR) Tj 0 -9 Td (750 EUR) Tj ET", look_entries);

// The page's StructParents number is the key into Nums of object 19: 0 leads to the paragraph 18,
// and 1 to the heading 21. Both keys exist, so changing the page's number from 0 to 1 gives it
// other tags without a dangling reference.
const Objects tagged_page{
    {1, "<</Type/Catalog/Pages 2 0 R/AcroForm 6 0 R/StructTreeRoot 17 0 R>>"},
    {3, page + "/StructParents 0>>"},
    {17, "<</Type/StructTreeRoot/K[18 0 R 21 0 R]/ParentTree 19 0 R>>"},
    {18, "<</S/P/P 17 0 R/Pg 3 0 R/K 0>>"},
    {19, "<</Nums[0[18 0 R]1[21 0 R]]>>"},
    {21, "<</S/H1/P 17 0 R/Pg 3 0 R/K 1>>"},
};

// One case: prepared goes into the signed bytes, update is appended after them, and name serves
// the failure message. What makes a change forged often lies in prepared, so the two have to be
// read together.
struct PreparedUpdate {
    const char* name;
    Objects prepared;
    Update update;
};

// What the signature in field 30, if there is any, is made over.
std::string objection(const PreparedUpdate& test, std::optional<bool> is_timestamp = std::nullopt) {
    PdfHistory file = prepared_file(test.prepared);
    // The first signature ends where the file ends now, so the prepared objects count as signed.
    // Taken after the update, the same size would cover the change, and there would be nothing
    // left to judge.
    std::vector<SignatureEnd> signatures{{file.size()}};
    file.update(test.update);
    // Without a value the update stays unsigned. Otherwise a second signature, ordinary or a
    // time-stamp, ends where the updated file ends and names field 30. It is only described as
    // sound here and no signature is made, so these tests do not depend on cryptography.
    if (is_timestamp) {
        signatures.push_back({file.size(), *is_timestamp, SignatureEnd::Standing::Sound, {30, 0}});
    }
    // Both signatures go into the analysis, but the question is asked from the end of the first,
    // so the second cannot hide what was added between them.
    const auto changes =
        changes_after(analyze_revisions(file.bytes(), signatures), signatures[0].end_offset);
    // An empty result stands for an allowed update. Tests for refusal compare with "", so a
    // refusal has to give its reason in words to be noticed.
    return changes.verdict == Verdict::Allowed ? "" : changes.objection;
}

// A change can be harmless where one reader looks and visible where another does. The cases cover
// numbers that are used for something else, objects that were missing when the file was signed,
// inheritance through hidden objects, and spellings that readers take differently.
TEST(ForgedUpdates, AreSeenWhateverIsChanged) {
    // It repeats the references of the default catalog, so what a case appends is the difference
    // that counts.
    const std::string catalog = "<</Type/Catalog/Pages 2 0 R/AcroForm 6 0 R";
    // Hidden and without any area, the note shows nothing itself. It matters through what hangs on
    // it: field 8 can take its name and value from it as /Parent, so /V(100) turning into /V(9000)
    // changes a visible field although only a hidden object was written.
    const std::string note = "<</Subtype/Link/F 2/Rect[0 0 0 0]";
    // In the first case the stamp's flags are object 12, which holds 2 and hides it. The update
    // stores the catalog as 12, so the flags are no number any more and the stamp may appear.
    // Other cases are near misses: 0.49999 for 0.5 in a matrix is refused, though the honest cases
    // below let a page's size change by about 0.00004. In the choice field /V(100) stands beside
    // /I[1], and counted from 0 that index means (900).
    for (const PreparedUpdate& test : {
             PreparedUpdate{"the catalog takes the number of a stamp's flags",
                            {{7, stamp + "/F 12 0 R>>"}, {11, stream_object("x")}, {12, "2"}},
                            {{{12, catalog + ">>"}}, 12}},
             PreparedUpdate{"the catalog takes the number of a page's content",
                            {},
                            {{{4, catalog + ">>"}}, 4}},
             PreparedUpdate{
                 "the old catalog was a page's resources",
                 {{1, catalog + "/XObject<</X 11 0 R>>>>"}, {3, page + "/Resources 1 0 R>>"}},
                 {{{1, catalog + "/XObject<</X 17 0 R>>>>"},
                   {17, stream_object("BT (9) Tj ET")},
                   {40, catalog + "/XObject<</X 11 0 R>>>>"}},
                  40}},
             PreparedUpdate{"bookmarks where there were none",
                            {{1, catalog + "/Outlines 90 0 R>>"}},
                            {{{90, "<</First 91 0 R>>"}, {91, "<</Title(900)>>"}}}},
             PreparedUpdate{"the first bookmark of a list that had none",
                            {{1, catalog + "/Outlines 90 0 R>>"}, {90, "<</First 91 0 R>>"}},
                            {{{91, "<</Title(900)>>"}}}},
             PreparedUpdate{"a page where there was none",
                            {{2, "<</Type/Pages/Kids[3 0 R 90 0 R]/Count 2/MediaBox[0 0 9 9]>>"}},
                            {{{90, "<</Type/FontDescriptor>>"}}}},
             PreparedUpdate{"a font for words of a page that lack it",
                            {{3, page + "/Resources<</Font 14 0 R>>>>"},
                             {4, stream_object("BT /New 9 Tf (1) Tj ET")}},
                            {{{14, "<</Helv 13 0 R/New 13 0 R>>"}}}},
             PreparedUpdate{"a font whose name ends at a zero byte",
                            {{3, page + "/Resources<</Font 14 0 R>>>>"},
                             {4, stream_object("BT /New#00 9 Tf (1) Tj ET")}},
                            {{{14, "<</Helv 13 0 R/New 13 0 R>>"}}}},
             PreparedUpdate{"a font whose name holds the code of one",
                            {{3, page + "/Resources<</Font 14 0 R>>>>"},
                             {4, stream_object("BT /New#00 9 Tf (1) Tj ET")}},
                            {{{14, "<</Helv 13 0 R/New#2300 13 0 R>>"}}}},
             PreparedUpdate{"a font for words that not every reader sees",
                            {{3, page + "/Resources<</Font 14 0 R>>>>"},
                             {4, stream_object("<< [ >> BT /New 9 Tf (1) Tj ET")}},
                            {{{14, "<</Helv 13 0 R/New 13 0 R>>"}}}},
             PreparedUpdate{
                 "a drawing that was missing", {{5, "<</XObject<</X 99 0 R>>>>"}}, {{{99, look}}}},
             PreparedUpdate{"flags that are nearly two", {}, {{{7, stamp + "/F 1.99995>>"}}}},
             PreparedUpdate{"flags that are no whole number", {}, {{{7, stamp + "/F 2.0>>"}}}},
             PreparedUpdate{"a place that is nearly the same", {}, {{{12, "[1 0 0 1 0.49999 0]"}}}},
             PreparedUpdate{"a turn that is no number",
                            {{3, page + "/Rotate --90>>"}},
                            {{{3, page + "/Rotate(--90)>>"}}}},
             PreparedUpdate{
                 "a hidden field of the same name",
                 {},
                 {{{6, "<</Fields[17 0 R 8 0 R 9 0 R 10 0 R 30 0 R]/DR<</Font 14 0 R>>>>"},
                   {17, note + "/FT/Tx/T(Total)>>"}}}},
             PreparedUpdate{
                 "a hidden value behind another name",
                 {},
                 {{{6, "<</Fields[17 0 R 8 0 R 9 0 R 10 0 R 30 0 R]/DR<</Font 14 0 R>>>>"},
                   {17, note + "/FT/Tx/T(Sum)/V(9)>>"}}}},
             PreparedUpdate{"a page that inherits from a hidden note",
                            {{3, "<</Type/Page/Parent 17 0 R/Contents 4 0 R/Annots[17 0 R]>>"},
                             {17, note + "/Parent 2 0 R/Resources 5 0 R>>"}},
                            {{{17, note + "/Parent 2 0 R/Resources<</XObject<</X 11 0 R>>>>>>"}}}},
             PreparedUpdate{"a field that inherits from a hidden note",
                            {{8, "<</Subtype/Widget/Parent 17 0 R/Rect[9 9 99 29]>>"},
                             {17, note + "/FT/Tx/T(Total)/V(100)/Kids[8 0 R]>>"}},
                            {{{17, note + "/FT/Tx/T(Total)/V(9000)/Kids[8 0 R]>>"}}}},
             // Some readers know things by their number, and some miss what stands elsewhere.
             PreparedUpdate{
                 "an equal object under another number",
                 {},
                 {{{3, "<</Type/Page/Parent 2 0 R/Contents 17 0 R/Annots[7 0 R 8 0 R 9 0 R]>>"},
                   {17, text}}}},
             PreparedUpdate{"an equal value in place of a reference",
                            {},
                            {{{11, stream_object("BT (x) Tj ET",
                                                 "/Subtype/Form/BBox[0 0 90 20]"
                                                 "/Matrix[1 0 0 1 0.5 0]")}}}},
             PreparedUpdate{"an entry that is null",
                            {},
                            {{{4, stream_object("BT /F1 24 Tf 72 700 Td (Pay 100) Tj ET /X Do",
                                                "/Filter null")}}}},
             PreparedUpdate{"a line break that is two characters to some",
                            {{13, "<</Type/Font/Subtype/Type1/BaseFont/Helvetica/X(a\\nb)>>"}},
                            {{{13, "<</Type/Font/Subtype/Type1/BaseFont/Helvetica/X(a\r\nb)>>"}}}},
             PreparedUpdate{"a number that some cut short",
                            {},
                            {{{3, "<</Type/Page/Parent 2 0 R/Annots[7 0 R 8 0 R 9 0 R]/Contents " +
                                      std::string(300, '0') + "4 0 R>>"}}}},
             PreparedUpdate{"a name with a byte that is a blank to some",
                            {{5, "<</XObject<</X 11 0 R/Y#80 11 0 R>>>>"}},
                            {{{5, "<</XObject<</X 11 0 R/Y\x80 11 0 R>>>>"}}}},
             PreparedUpdate{"another title", {}, {{{17, "<</Title(900)>>"}}, 1, 0, "/Info 17 0 R"}},
             PreparedUpdate{
                 "a tick with another look",
                 {{9, "<</Subtype/Widget/FT/Btn/T(Place)/AS/Off/AP<</N<</Yes 11 0 R>>>>>>"}},
                 {{{9,
                    "<</Subtype/Widget/FT/Btn/T(Place)/V/Yes/AS/Yes/AP<</N<</Yes 17 0 R"
                    ">>>>>>"},
                   {17, look}}}},
             PreparedUpdate{"a choice whose place in the list is another one",
                            {{9,
                              "<</Subtype/Widget/FT/Ch/Ff 131072/T(Place)/Opt[(100)(900)]"
                              "/Rect[9 40 99 60]>>"}},
                            {{{9,
                               "<</Subtype/Widget/FT/Ch/Ff 131072/T(Place)/Opt[(100)(900)]"
                               "/Rect[9 40 99 60]/V(100)/I[1]>>"}}}},
             PreparedUpdate{"a tag that reads the page otherwise",
                            {{1, catalog + "/StructTreeRoot 17 0 R>>"},
                             {17, "<</Type/StructTreeRoot/K[18 0 R]>>"},
                             {18, "<</S/P/P 17 0 R/Pg 3 0 R/K 0>>"}},
                            {{{17, "<</Type/StructTreeRoot/K[18 0 R 19 0 R]>>"},
                              {19, "<</S/P/P 17 0 R/Pg 3 0 R/K 0/ActualText(900)>>"}}}},
             PreparedUpdate{"a page that leads to other tags",
                            tagged_page,
                            {{{3, page + "/StructParents 1>>"}}}},
             PreparedUpdate{"a box taken back", {}, {{{3, page + "/CropBox null>>"}}}},
             PreparedUpdate{"a font for a text that lacks it",
                            {{7, "<</Subtype/FreeText/Rect[9 9 99 99]/Contents(1)/DA(/Xy 9 Tf)>>"}},
                            {{{14, "<</Helv 13 0 R/Xy 13 0 R>>"}}}},
             PreparedUpdate{"a font for a list of options that nobody chose from",
                            {{9,
                              "<</Subtype/Widget/FT/Ch/T(Place)/Opt[(750)]/Rect[9 40 99 60]"
                              "/DA(/Xy 9 Tf)>>"}},
                            {{{14, "<</Helv 13 0 R/Xy 13 0 R>>"}}}},
             PreparedUpdate{"a font for values that are drawn anew",
                            {{6, form_fields + "/DR<</Font 14 0 R>>/NeedAppearances true>>"},
                             {8, total + "/DA(/Xy 9 Tf)>>"}},
                            {{{14, "<</Helv 13 0 R/Xy 13 0 R>>"}}}},
             PreparedUpdate{"a font that comes to a field",
                            {{9,
                              "<</Subtype/Widget/FT/Tx/T(Place)/V(100)/Rect[9 40 99 60]"
                              "/DA(/Xy 9 Tf)/DR<</Font 17 0 R>>>>"},
                             {17, "<<>>"}},
                            {{{17, "<</Xy 13 0 R>>"}}}},
             PreparedUpdate{"a font for words that only others can unpack",
                            {{3, page + "/Resources<</Font 14 0 R>>>>"},
                             {4, stream_object("x", "/Filter/CCITTFaxDecode")}},
                            {{{14, "<</Helv 13 0 R/New 13 0 R>>"}}}},
             PreparedUpdate{"a font for words that call themselves a picture",
                            {{7, "<</Subtype/Stamp/F 36/Rect[9 9 99 29]/AP<</N 17 0 R>>>>"},
                             {17, stream_object("BT /New 9 Tf (1) Tj ET",
                                                "/Subtype/Image/Resources<</Font 14 0 R>>")}},
                            {{{14, "<</Helv 13 0 R/New 13 0 R>>"}}}},
             PreparedUpdate{
                 "a field that only says that it stood on the page",
                 {{3, "<</Type/Page/Parent 2 0 R/Contents 4 0 R/Annots[7 0 R]>>"},
                  {9,
                   "<</Subtype/Widget/FT/Sig/T(Place)/Rect[9 40 99 60]/AP<</N 11 0 R>>"
                   "/P<</Annots[9 0 R]>>>>"}},
                 {{{3, "<</Type/Page/Parent 2 0 R/Contents 4 0 R/Annots[7 0 R 9 0 R]>>"}}}},
             PreparedUpdate{"a button that shows its look in place of its caption",
                            {{6, form_fields + "/DR<</Font 14 0 R>>/NeedAppearances true>>"},
                             {9,
                              "<</Subtype/Widget/FT/Btn/Ff 65536/T(Place)/Rect[9 40 99 60]"
                              "/MK<</CA(750)>>/AP<</N 11 0 R>>>>"}},
                            {{{6, form_fields + "/DR<</Font 14 0 R>>>>"}}}},
             PreparedUpdate{"a note that takes its style from elsewhere",
                            {{7, "<</Subtype/FreeText/Parent 17 0 R/Contents(0)/DA(1 g)>>"},
                             {17, "<</DA(1 g)>>"}},
                            {{{7, "<</Subtype/FreeText/Parent 17 0 R/Contents(0)>>"}}}},
             PreparedUpdate{"a code that is no whole number",
                            {{13, font + "/Encoding<</Differences[40/zero/one]>>>>"}},
                            {{{13, font + "/Encoding<</Differences[40.0/zero/one]>>>>"}}}},
             PreparedUpdate{"a font for a text whose style is that of the form",
                            {{6, form_fields + "/DA(/Xy 9 Tf)/DR<</Font 14 0 R>>>>"},
                             {9, "<</Subtype/Widget/FT/Tx/T(Place)/Rect[9 40 99 60]/V(100)>>"}},
                            {{{14, "<</Helv 13 0 R/Xy 13 0 R>>"}}}},
             PreparedUpdate{"an object that the text of a page names",
                            {{4, stream_object("BT [(Pay )17 0 R(100)] TJ ET", "/Subtype/Image")}},
                            {{{17, "(9)"}}}},
         }) {
        // Each update is tried unsigned, with an ordinary signature over it, and with a
        // time-stamp. A later signature permits some changes, as the last test shows, but it must
        // not excuse any of these.
        EXPECT_NE(objection(test), "") << test.name;
        EXPECT_NE(objection(test, false), "") << test.name << ", signed";
        EXPECT_NE(objection(test, true), "") << test.name << ", with a time-stamp";
    }
}

// Viewers show it in the bar of their window, and other programs what the metadata say.
TEST(ForgedUpdates, CannotChangeWhatTheDocumentSaysOfItself) {
    // Title and keywords hold 100 and 900, so that a case below can swap them. The set of texts
    // then stays the same and just their places differ.
    const std::string properties = "<</Title(100)/Keywords(900)/CreationDate(D:2026)";
    // Makes metadata with a title. The prefix is a parameter because the namespace address gives
    // an element its meaning: "other:title" bound to the same address is the same title as
    // "dc:title". The program attribute stands for something that may change.
    const auto packet = [](const std::string& prefix, const std::string& title,
                           const std::string& program = "a") {
        return "<r xmlns:" + prefix + "='http://purl.org/dc/elements/1.1/' program='" + program +
               "'><" + prefix + ":title>" + title + "</" + prefix + ":title></r>";
    };
    // Writes two updates. The first brings the information dictionary as object 17 and belongs to
    // what is signed, the second replaces both the dictionary and the metadata. A caller that
    // wants to test one of them passes the other unchanged.
    const auto is_suspicious_with = [&](const std::string& now, const std::string& metadata) {
        PdfHistory file =
            prepared_file({{1, "<</Type/Catalog/Pages 2 0 R/AcroForm 6 0 R/Metadata 18 0 R>>"},
                           {18, stream_object(packet("dc", "100"))}});
        file.update({{{17, properties + ">>"}}, 1, 0, "/Info 17 0 R"});
        // Has to stand between the updates: earlier, the dictionary itself would count as a later
        // change, and later, nothing would.
        const std::size_t signed_end = file.size();
        file.update({{{17, now}, {18, stream_object(metadata)}}, 1, 0, "/Info 17 0 R"});
        return is_suspicious(file, signed_end);
    };
    // What saving in another program alters is accepted: producer, date of change, prefix and
    // program name. The title is 100 in both places, as before.
    EXPECT_FALSE(is_suspicious_with(properties + "/Producer(x)/ModDate(D:2027)>>",
                                    packet("other", "100", "b")));
    // The first one swaps title and keywords, the second changes the date of creation from 2026 to
    // 2025, and the last drops everything. The metadata stay as they were, so the suspicion has to
    // come from the dictionary.
    for (const char* other : {"<</Title(900)/Keywords(100)/CreationDate(D:2026)>>",
                              "<</Title(100)/Keywords(900)/CreationDate(D:2025)>>", "<<>>"}) {
        EXPECT_TRUE(is_suspicious_with(other, packet("dc", "100"))) << other;
    }
    // The same kind of packet in UTF-16: the bytes FE FF announce the order, and a zero byte goes
    // before each letter. A search for plain "900" would not find the new title in it.
    std::string wide = "\xFE\xFF";
    // The list in braces appends two characters, the zero byte among them. A string literal "\0"
    // would append nothing, as it ends at its first zero.
    for (const char letter : packet("dc", "900"))
        wide += {'\0', letter};
    // The entity t stands for 900, so the title reads "100900" once it is expanded, although the
    // element itself still begins with the old 100.
    const std::string declared = "<!DOCTYPE r [<!ENTITY t '900'>]>" + packet("dc", "100&t;");
    for (const std::string& other : {packet("dc", "900"), packet("other", "900"), wide, declared})
        EXPECT_TRUE(is_suspicious_with(properties + ">>", other)) << other;
}

// One way leads to something that may change, and another to what people see.
TEST(ForgedUpdates, AreSeenInAnObjectThatIsTwoThings) {
    const std::string catalog = "<</Type/Catalog/Pages 2 0 R/AcroForm 6 0 R";
    // The numbers of the tags may be changed, as the last test shows, so a reference by way of
    // ParentTree is a harmless one. The cases make object 17 a node of the pages or of the fields
    // as well.
    const std::string tagged = catalog + "/StructTreeRoot<</ParentTree 17 0 R>>>>";
    const std::string other_look = stream_object("BT (9) Tj ET");
    // "[17 0 R/Fit]" has the form of a destination, a page and how to show it, but here it lists
    // layers. Whoever judges an array by its form alone would take object 17 for a page that is
    // merely a target. The string also closes the catalog.
    const std::string layers = "/OCProperties<</OCGs[17 0 R/Fit]/D<</OFF[17 0 R/Fit]>>>>>>";
    // Breaks off after the name X, and a case adds the drawing's reference and three closing
    // brackets. Nums is there to make the node pass for a number tree, while the page below
    // inherits its resources.
    const std::string parent = "<</Nums[]/Type/Pages/Kids[3 0 R]/Resources<</XObject<</X ";
    const std::string group = "<</Nums[]/FT/Tx/T(Total)/Kids[8 0 R]/V";
    // Object 14 serves as the form's font list and as a pop-up on the page. Adding "/Open 13 0 R"
    // looks like one more font in the first role, but is an entry of the annotation in the second.
    const std::string font_list = "<</Helv 13 0 R/Subtype/Popup/Rect[9 9 99 99]/Contents(9)";
    std::vector<PreparedUpdate> tests{
        {"a page below the numbers of the tags",
         {{1, tagged},
          {3, "<</Type/Page/Parent 17 0 R/Contents 4 0 R>>"},
          {17, parent + "11 0 R>>>>>>"}},
         {{{17, parent + "18 0 R>>>>>>"}, {18, other_look}}}},
        {"a field below the numbers of the tags",
         {{1, tagged},
          {8, "<</Subtype/Widget/Parent 17 0 R/Rect[9 9 99 29]>>"},
          {17, group + "(100)>>"}},
         {{{17, group + "(900)>>"}}}},
        {"a pop-up among the form's fonts",
         {{3, "<</Type/Page/Parent 2 0 R/Contents 4 0 R/Annots[14 0 R]>>"}, {14, font_list + ">>"}},
         {{{14, font_list + "/Open 13 0 R>>"}}}},
        {"a hidden layer in a list like a place",
         {{1, catalog + layers}, {17, "<</Type/OCG/Name(x)>>"}},
         {{{17, "<</Type/OCG/Name(x)/Intent/Design>>"}}}},
        {"strokes in a list like a place",
         {{7, "<</Subtype/Ink/Rect[0 0 1 1]/InkList[17 0 R/Fit]>>"}, {17, "[]"}},
         {{{17, "[200 709 260 709]"}}}},
        {"an attached file in a list like a place",
         {{1, catalog + "/Names<</EmbeddedFiles<</Kids[17 0 R/Fit]>>>>>>"},
          {17, "<</Names[(a)11 0 R]>>"}},
         {{{17, "<</Names[(a)18 0 R]>>"}, {18, other_look}}}},
        {"drawings that a signature takes for the catalog",
         {{1, catalog + "/Perms<</DocMDP<</Reference[<</Data 17 0 R>>]>>>>>>"},
          {5, "<</XObject 17 0 R>>"},
          {17, "<</Metadata 11 0 R>>"}},
         {{{17, "<</Metadata 18 0 R>>"}, {18, other_look}}}},
    };
    // Names in an XObject dictionary are free, so a drawing may be called "/Kids" or "/DSS". The
    // key that leads to object 17 then says nothing about its role, and its Metadata, which
    // changes from 11 to 18, must not be treated like that of a catalog.
    for (const char* name : {"/Data", "/P", "/T", "/Parent", "/Annots", "/Kids", "/DSS", "/Font"}) {
        tests.push_back(
            {name,
             {{5, "<</XObject<<" + std::string(name) + " 17 0 R>>>>"},
              {17, "<</Subtype/Form/Metadata 11 0 R/Annots[]/Helv 13 0 R>>"}},
             {{{17, "<</Subtype/Form/Metadata 18 0 R/Annots[]/Helv 13 0 R>>"}, {18, other_look}}}});
    }
    for (const PreparedUpdate& test : tests) {
        EXPECT_NE(objection(test), "") << test.name;
        EXPECT_NE(objection(test, false), "") << test.name << ", signed";
        EXPECT_NE(objection(test, true), "") << test.name << ", with a time-stamp";
    }
}

// The texts go, in order, into the page's annotations, the group 17, the signature field 30 and
// the stream 18. The prepared form leaves 30 out of its fields and the update does not touch the
// form, so the page is where the new objects appear. The name stays empty because callers print
// what they vary.
PreparedUpdate new_field(const std::string& annotations, const std::string& group,
                         const std::string& field, const std::string& content) {
    return {"",
            {{6, "<</Fields[8 0 R 9 0 R 10 0 R]/DR<</Font 14 0 R>>>>"}},
            {{{3, "<</Type/Page/Parent 2 0 R/Contents 4 0 R/Annots[7 0 R 8 0 R 9 0 R " +
                      annotations + "]>>"},
              {17, "<</T(Group)/Kids[30 0 R]" + group + ">>"},
              {18, stream_object(content, "/Subtype/Form/BBox[0 0 9 9]")},
              {30, "<</Subtype/Widget/FT/Sig/T(s)/V<</Type/Sig>>/Rect[0 0 0 0]" + field + ">>"}}}};
}

// Some viewers draw whatever has a place and a look.
TEST(ForgedUpdates, BringOnlyThingsOfAKnownKind) {
    // The page lists the group itself here. In the first case nothing refers to the stream 18, so
    // its text does no harm. In the second the group gets a place and that stream as its look, and
    // in the third a single unknown entry is enough for an objection.
    for (const auto& [group, is_clear] :
         {std::pair("", true), std::pair("/Rect[9 9 99 99]/AP<</N 18 0 R>>", false),
          std::pair("/Unknown 1", false)}) {
        const auto test = new_field("17 0 R", group, "/Parent 17 0 R", "BT (9) Tj ET");
        EXPECT_EQ(objection(test, false) == "", is_clear) << group;
    }
}

// They differ in what they make of an odd beginning.
TEST(ForgedUpdates, ShowNothingOnlyIfTheyAreBlankToTheLastByte) {
    // An empty stream or a comment up to its line break draws nothing. In the last case a form
    // feed follows the percent sign: for a reader that ends the comment there, "BT (9) Tj ET" is
    // drawn, while for others it is still part of the comment.
    for (const auto& [content, is_clear] :
         {std::pair("", true), std::pair("% DSBlank\n", true),
          std::pair("<< [ >> BT (9) Tj ET", false), std::pair("%\fBT (9) Tj ET", false)}) {
        const auto test = new_field("30 0 R", "", "/AP<</N 18 0 R>>", content);
        EXPECT_EQ(objection(test, true) == "", is_clear) << content;
    }
}

// Readers that miss something look for objects all over the file, each in its own way.
TEST(ForgedUpdates, CannotMakeReadersFindOtherObjects) {
    const std::string catalog = "<</Type/Catalog/Pages 2 0 R/AcroForm 6 0 R";
    // What follows the word "obj" in an object. Put into the data of stream 17 after an odd "4 0
    // obj", it offers a blank replacement for object 4, the page's content, to a reader that
    // searches the bytes instead of using the table.
    const std::string other = "<</Length 5>>\nstream\nBT ET\nendstream\nendobj\n";
    // One packed object whose data start at byte 4. With "4 0 ()" the first four bytes say that
    // object 4 is at offset 0, and "()" is that object.
    const std::string packed = "/N 1/First 4";
    // The headers differ in what stands between number and "obj", or in the number itself:
    // 4294967300 is 2^32 + 4, which becomes 4 if it is kept in 32 bits. In the last case the
    // signed stream has the type /X by way of object 18, and rewriting 18 alone turns it into an
    // object stream.
    for (const PreparedUpdate& test : {
             PreparedUpdate{"no information where it should be", {}, {{}, 1, 0, "/Info 99 0 R"}},
             PreparedUpdate{"no version", {}, {{{1, catalog + "/Version 99 0 R>>"}}}},
             PreparedUpdate{"a vertical tab", {}, {{{17, stream_object("4 0\vobj" + other)}}}},
             PreparedUpdate{"no white space", {}, {{{17, stream_object("4 0obj" + other)}}}},
             PreparedUpdate{"a comment", {}, {{{17, stream_object("4 0%\nobj" + other)}}}},
             PreparedUpdate{"an overflow", {}, {{{17, stream_object("4294967300 0 obj" + other)}}}},
             PreparedUpdate{"another trailer", {}, {{{17, "(trailer <</Root 16 0 R>>)"}}}},
             PreparedUpdate{"another catalog", {}, {{{17, catalog + ">>"}}}},
             PreparedUpdate{"a packed object that some pass over",
                            {},
                            {{{17, stream_object("18 0 ()", "/Type/ObjStm/N 12 0 R/First 5")}}}},
             PreparedUpdate{"another table", {}, {{{17, stream_object("x", "/Type/XRef")}}}},
             PreparedUpdate{
                 "a type that stands elsewhere",
                 {},
                 {{{17, stream_object("4 0 ()", "/Type 18 0 R" + packed)}, {18, "/ObjStm"}}}},
             PreparedUpdate{"a type that comes later",
                            {{17, stream_object("4 0 ()", "/Type 18 0 R" + packed)}, {18, "/X"}},
                            {{{18, "/ObjStm"}}}},
         }) {
        EXPECT_NE(objection(test), "") << test.name;
        EXPECT_NE(objection(test, false), "") << test.name << ", signed";
    }
    // Words that merely contain "obj" or "trailer" are no object and no trailer. This keeps the
    // search from refusing ordinary text.
    EXPECT_EQ(objection({"words", {}, {{{17, stream_object("4 objects, 2 trailers, 0 endobj")}}}}),
              "");
}

// Read in pieces, "17 0 obj" far down a line is "7 0 obj".
TEST(ForgedUpdates, CannotCutANumberShort) {
    // The gap comes right before "17 0 obj". Only a single blank leaves the number away from the
    // start of its line, where a reader that begins in the middle may lose the 1. After "\n" or "
    // \n" the number starts a line again, so those are accepted.
    for (const char* gap : {"", " ", "\n", " \n"}) {
        PdfHistory file = prepared_file({});
        const std::size_t end = file.size();
        // Object 18 comes first so that 17 follows other bytes of the same update. The gap is
        // counted in this part, and second is therefore the exact offset of the digit 1.
        const std::string first = "18 0 obj\n(x)endobj\n" + std::string(gap);
        const std::size_t second = end + first.size();
        const std::string objects = first + "17 0 obj\n()\nendobj\n";
        // Ten characters of heading, two rows of 20 and the final zero make 51, so 80 are enough.
        // The rows are for 17 and then 18, the reverse of their order in the file, hence second
        // before end.
        char rows[80];
        std::snprintf(rows, sizeof rows, "xref\n17 2\n%010zu 00000 n \n%010zu 00000 n \n", second,
                      end);
        const std::string text(orvan::as_text(*file.bytes()));
        // Skips the nine letters of "startxref" and the line break. stoul then reads the digits
        // and stops at the end of that line, so the rest of the text does no harm. The result
        // links the new table to the old one through /Prev.
        const std::string previous = text.substr(text.rfind("startxref") + 10);
        file.append(objects + rows + "trailer\n<</Size 200/Root 1 0 R/Prev " +
                    std::to_string(std::stoul(previous)) + ">>\nstartxref\n" +
                    std::to_string(end + objects.size()) + "\n%%EOF\n");
        EXPECT_EQ(is_suspicious(file, end), std::string(gap) == " ") << gap;
    }
}

// Where the table of what was signed sends readers to a place where nothing is, some look for all
// objects, and find those that only seem to be out of use.
TEST(ForgedUpdates, CannotUseATableThatWasOddBefore) {
    const std::string prepared(orvan::as_text(*prepared_file({}).bytes()));
    const std::size_t trailer = prepared.rfind("trailer");
    // A row of the table has 20 bytes, so trailer - 20 is the start of the last one, whose first
    // ten digits are an offset. It is sent far beyond the end of the file, or to byte 20. The
    // third case replaces nothing and inserts "/Prev 0" in the trailer. No object moves in any of
    // them.
    for (const auto& [place, length, odd] :
         {std::tuple(trailer - 20, 10, "0099999999"), std::tuple(trailer - 20, 10, "0000000020"),
          std::tuple(prepared.find("<<", trailer) + 2, 0, "/Prev 0")}) {
        std::string text = prepared;
        text.replace(place, static_cast<std::size_t>(length), odd);
        PdfHistory file(orvan::to_bytes(text));
        const std::size_t end = file.size();
        // The odd table was signed as it is and is no change by itself. It counts as soon as
        // something is appended, even an unused "(x)", since readers that search the whole file
        // may now find more. This check has to run before the update in the next line.
        EXPECT_FALSE(is_suspicious(file, end));
        EXPECT_TRUE(is_suspicious(file.update({{{17, "(x)"}}}), end)) << odd;
    }
}

// Made for quick start, it is read from its first table as long as it has the length that it names.
TEST(ForgedUpdates, CannotMakeTheLengthOfADocumentComeTrue) {
    // Appending can only make a file longer. It already has more than 700 bytes when it is signed,
    // so /L 700 cannot come true later, while 99999 could be reached by adding enough. The odd
    // spellings of that number are refused as well.
    for (const auto& [entries, is_clear] : {
             std::pair("", true),
             std::pair("/Linearized 1/L 700", true),
             std::pair("/Linearized 1/L 99999", false),
             std::pair("/Linearized 1/L 99999 5 0 R/H[1 2]", false),
             std::pair("/Linearized 1/L +99999", false),
         }) {
        const std::string catalog = "<</Type/Catalog/Pages 2 0 R/AcroForm 6 0 R";
        // The update is the same unused string for all of these, and it is accepted without
        // further entries. An objection can thus only come from what the catalog says.
        const PreparedUpdate test{entries, {{1, catalog + entries + ">>"}}, {{{17, "(x)"}}}};
        EXPECT_EQ(objection(test) == "", is_clear) << entries;
    }
}

TEST(ForgedUpdates, CannotPlaceASignatureWhereOnlySomeReadersShowIt) {
    // Stops inside /AP, so the entries of a case begin with the look, close that dictionary and go
    // on with the place.
    const std::string field = "<</Subtype/Widget/FT/Sig/T(s)/V<</Type/Sig>>/AP<<";
    const std::string annotations =
        "<</Type/Page/Parent 2 0 R/Contents 4 0 R/Annots[7 0 R 8 0 R 9 0 R 30 0 R]>>";
    // Four plain numbers and a normal look pass. Three or six numbers leave it to the reader which
    // ones count, and 4294967596 is 2^32 + 300, which turns into 300 in 32 bits. Object 18 has
    // five numbers behind a reference. The last case offers /D, the look while the mouse is
    // pressed, without the normal one.
    for (const auto& [entries, is_clear] : {
             std::pair("/N 17 0 R>>/Rect[300 9 400 29]", true),
             std::pair("/N 17 0 R>>/Rect[300 9 400]", false),
             std::pair("/N 17 0 R>>/Rect[300 9 400 29 70 690]", false),
             std::pair("/N 17 0 R>>/Rect[4294967596 9 4294967696 29]", false),
             std::pair("/N 17 0 R>>/Rect 18 0 R", false),
             std::pair("/D 17 0 R>>/Rect[300 9 400 29]", false),
         }) {
        const PreparedUpdate test{entries,
                                  {{6, "<</Fields[8 0 R 9 0 R 10 0 R]/DR<</Font 14 0 R>>>>"}},
                                  {{{3, annotations},
                                    {17, stream_object("BT ET", "/Subtype/Form/BBox[0 0 9 9]")},
                                    {18, "[300 9 400 29 70]"},
                                    {30, field + entries + ">>"}}}};
        EXPECT_EQ(objection(test, false) == "", is_clear) << entries;
    }
}

// It lay in the signed bytes, where no page had it. Some readers see another place in it.
TEST(ForgedUpdates, CannotUseWhatWasWrittenOddlyBefore) {
    const std::string annotations =
        "<</Type/Page/Parent 2 0 R/Contents 4 0 R/Annots[7 0 R 8 0 R 9 0 R 30 0 R]>>";
    // A vertical tab is no white space in PDF, so by the standard the second key is another name
    // than /Rect. A reader that takes it for a blank sees a second place, the one over the words
    // of the page.
    for (const auto& [place, is_clear] :
         {std::pair("/Rect[300 9 400 29]", true),
          std::pair("/Rect[300 9 400 29]/Rect\v[70 690 300 730]", false)}) {
        const std::string field = "<</Subtype/Widget/FT/Sig/T(s)/V<</Type/Sig>>/AP<</N 18 0 R>>";
        // Field and look are both prepared, and the update merely adds 30 to the page's
        // annotations. The objection has to come from looking at signed bytes that the update
        // brings into use.
        const PreparedUpdate test{place,
                                  {{6, "<</Fields[8 0 R 9 0 R 10 0 R]/DR<</Font 14 0 R>>>>"},
                                   {18, look},
                                   {30, field + place + ">>"}},
                                  {{{3, annotations}}}};
        EXPECT_EQ(objection(test, false) == "", is_clear) << place;
    }
}

// Nothing refers to the stream, but its entries decide what its objects are.
TEST(ForgedUpdates, CannotChangeHowAnObjectStreamIsRead) {
    PdfHistory file = prepared_file({{17, "5"}, {18, "6"}});
    // Object 13 now lies in stream 50, whose dictionary refers to 17. Nothing refers to 18, which
    // makes it the control for the same kind of change.
    file.update_in_object_stream(50, 13, "<</Type/Font/BaseFont/Helvetica>>", "/Extra 17 0 R");
    const std::size_t end = file.size();
    // Works on a copy, so that the next line again starts from a file that ends at the signed end
    // and holds no change of 18.
    EXPECT_FALSE(is_suspicious(PdfHistory(file).update({{{18, "7"}}}), end));
    EXPECT_TRUE(is_suspicious(file.update({{{17, "7"}}}), end));
}

TEST(ForgedUpdates, AreToldFromWhatSignersDo) {
    const std::string catalog = "<</Type/Catalog/Pages 2 0 R/AcroForm 6 0 R";
    // Breaks off before the numbers of the link's place, so that a case can write them with or
    // without their zeros.
    const std::string linked_page =
        "<</Type/Page/Parent 2 0 R/Contents 4 0 R/Annots[<</Subtype/Link/Rect";
    // The first option is a pair of the value "none" and a blank to show. A field with that value
    // looks empty although it has one, and choosing "AL" later counts as filling it in.
    const std::string states =
        "<</Subtype/Widget/FT/Ch/T(Place)/Ff 131072/Opt[[(none)( )](AL)]/Rect[9 40 99 60]";
    // needs_signer marks changes that fill in a field. They are allowed when an ordinary signature
    // follows, but neither by themselves nor under a time-stamp.
    struct Honest {
        PreparedUpdate change;
        bool needs_signer = false;
    };
    // Several cases are counterparts of refused ones. A new font named New is harmless here
    // because the page's words use F1. The tags get other numbers but the same meaning: the page
    // goes from 0 to 4, and key 4 leads through object 20 to the paragraph 18, which the page had
    // before.
    for (const auto& [test, needs_signer] : {
             Honest{{"the catalog moves", {}, {{{40, catalog + "/DSS<<>>>>"}}, 40}}},
             Honest{{"a font that takes the number of what was never there",
                     {{1, catalog + "/Outlines 90 0 R/Dests<</a[90 0 R/Fit]/b[91 0 R/Fit]>>>>"}},
                     {{{90, stream_object("x", "/Subtype/OpenType")},
                       {91, "<</Type/FontDescriptor/FontFile3 90 0 R>>"}}}}},
             Honest{{"a form that has the number of missing bookmarks",
                     {{1, catalog + "/Outlines 6 0 R/Dests<</a[6 0 R/Fit]>>>>"}},
                     {{{6, form_fields + "/SigFlags 3/DR<</Font 14 0 R>>>>"}}}}},
             Honest{{"a field that has the number of a missing page",
                     {{1, catalog + "/Dests<</a[9 0 R/Fit]>>>>"}, {9, empty + "/P 3 0 R>>"}},
                     {{{3, page + "/Resources 5 0 R>>"}}}}},
             Honest{{"a page that was made from a web site",
                     {{1, catalog + "/Names<</URLS<</Names[(a)90 0 R]>>>>>>"},
                      {90, "<</S/SPS/O[3 0 R]>>"}},
                     {{{3, page + "/Resources 5 0 R>>"}}}}},
             Honest{{"a font for the form in a list that pages share",
                     {{3, page + "/Resources<</Font 14 0 R>>>>"}},
                     {{{14, "<</Helv 13 0 R/New 13 0 R>>"}}}}},
             Honest{{"a font for the form that is listed twice, alike",
                     {},
                     {{{14, "<</Helv 13 0 R/New 13 0 R/New 13 0 R>>"}}}}},
             Honest{{"numbers written in another way", {}, {{{12, "[1 0 0 1 .50 0]"}}}}},
             Honest{{"measures without their zeros",
                     {{2, "<</Type/Pages/Kids[3 0 R]/Count 1/MediaBox[0.0 -0.0 612.0 792.00]>>"}},
                     {{{2, "<</Type/Pages/Kids[3 0 R]/Count 1/MediaBox[0 0 612 792]>>"}}}}},
             Honest{{"a link within the page, without its zeros",
                     {{3, linked_page + "[20.00 9.50 70 19]/Dest[3 0 R/XYZ 0 792.00 0]>>]>>"}},
                     {{{3, linked_page + "[20 9.5 70 19]/Dest[3 0 R/XYZ 0 792 0]>>]>>"}}}}},
             Honest{
                 {"a page whose size has fewer digits",
                  {{2, "<</Type/Pages/Kids[3 0 R]/Count 1/MediaBox[0 0 595.303937007874 842]>>"}},
                  {{{2, "<</Type/Pages/Kids[3 0 R]/Count 1/MediaBox[0 0 595.30398 842]>>"}}}}},
             Honest{{"what the page had inherited",
                     {},
                     {{{3, page + "/Resources 5 0 R/MediaBox[0 0 612 792]>>"}}}}},
             Honest{
                 {"an entry that was null", {{3, page + "/Thumb null>>"}}, {{{3, page + ">>"}}}}},
             Honest{{"an empty text",
                     {},
                     {{{9, empty + "/V(Subotica)/AP<</N 17 0 R>>>>"}, {17, look}}}},
                    true},
             Honest{{"an empty list without a look",
                     {{9, "<</Subtype/Widget/FT/Ch/T(Place)/Opt[(a)(b)]/Rect[9 40 99 60]>>"}},
                     {{{9,
                        "<</Subtype/Widget/FT/Ch/T(Place)/Opt[(a)(b)]/Rect[9 40 99 60]/V(a)/I[0]"
                        "/AP<</N 17 0 R>>>>"},
                       {17, look}}}},
                    true},
             Honest{{"a list that shows its options",
                     {{9, options + "/AP<</N 22 0 R>>>>"}, {22, options_look}},
                     {{{9, options + "/V(750)/I[1]/AP<</N 20 0 R>>>>"}, {20, options_look}}}},
                    true},
             Honest{{"a list that began with no choice",
                     {{9, states + "/V(none)/AP<</N 17 0 R>>>>"}, {17, stream_object("BT ET")}},
                     {{{9, states + "/V(AL)/AP<</N 20 0 R>>>>"}, {20, look}}}},
                    true},
             Honest{{"a box to tick",
                     {{9, "<</Subtype/Widget/FT/Btn/T(Place)/AS/Off/Rect[9 40 19 50]>>"}},
                     {{{9, "<</Subtype/Widget/FT/Btn/T(Place)/V/Yes/AS/Yes/Rect[9 40 19 50]>>"}}}},
                    true},
             Honest{{"tags with other numbers",
                     tagged_page,
                     {{{3, page + "/StructParents 4>>"},
                       {19, "<</Nums[1[21 0 R]4 20 0 R]>>"},
                       {20, "[18 0 R]"}}}}},
             Honest{{"one of several choices",
                     {},
                     {{{10, "<</FT/Btn/Ff 32768/T(Pick)/V/B/Kids[15 0 R 16 0 R]>>"},
                       {16, "<</Subtype/Widget/Parent 10 0 R/AS/B/Rect[29 70 39 80]>>"}}}},
                    true},
         }) {
        // An ordinary signature makes each of these acceptable. The two lines below expect an
        // objection exactly where needs_signer is set, so a rule that became too lenient would
        // fail here just like one that became too strict.
        EXPECT_EQ(objection(test, false), "") << test.name;
        EXPECT_EQ(objection(test) != "", needs_signer) << test.name;
        EXPECT_EQ(objection(test, true) != "", needs_signer) << test.name;
    }
}

}  // namespace
}  // namespace morvel
