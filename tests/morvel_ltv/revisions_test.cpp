/*
 * Builds PDF files by appending updates to one signed state and checks how the revision analysis
 * judges what came after a signature. A history grows in place by update() or append(); its size
 * at the moment of signing becomes a SignatureEnd, analyze_revisions() inspects the bytes, and
 * changes_after() gives the verdict as seen from one signed offset. A size must therefore be read
 * before the next update is appended. Updates name objects by the numbers that signed_file() gives
 * them. What a signer left open or locked comes from read_change_limits() and is passed along with
 * the offset.
 */
#include "morvel/changes/revisions.h"

#include <gtest/gtest.h>

#include "morvel/core/errors.h"
#include "pdf_history.h"
#include "support/pdf_builder.h"

namespace morvel {
namespace {

using orvan::stream_object;
using Update = PdfHistory::Update;

// The signed state that the updates below change.
const std::string page_start =
    "<</Type/Page/Parent 2 0 R/MediaBox[0 0 612 792]/Resources 5 0 R/Contents[4 0 R 90 0 R]";
// Differs from other_text in one digit, 100 against 900, so an update that swaps the two changes
// what a reader sees on the page.
const std::string page_text = stream_object("BT /F1 24 Tf 72 700 Td (Pay 100) Tj ET");
const std::string other_text = stream_object("BT /F1 24 Tf 72 700 Td (Pay 900) Tj ET");
// Left open at /V: each use appends the value and the closing brackets, (x)>> for the signed state
// and (y)>> for a changed one.
const std::string text_field = "<</Subtype/Widget/FT/Tx/T(a)/Rect[9 9 99 29]/AP<</N 12 0 R>>/V";
// Has no /V, so plain >> leaves the field empty and /V(y)>> fills it in. Its look is the separate
// object 21, which lets tests change value and look independently.
const std::string empty_field = "<</Subtype/Widget/FT/Tx/T(b)/Rect[9 60 99 80]/AP<</N 21 0 R>>";
// The signed state appends (one), so choosing (two) later replaces a value and does not fill in an
// empty field.
const std::string list = "<</Subtype/Widget/FT/Ch/Ff 131072/T(choice)/Opt[(one)(two)]/V";
const std::string signed_field = "<</Subtype/Widget/FT/Sig/T(s)/Rect[0 0 0 0]/V 17 0 R";
// Stops before the form, the validation data and the metadata, so that a case can drop or redirect
// one of them. The full `catalog` below is still open as well and needs its >>.
const std::string catalog_start = "<</Type/Catalog/Pages 2 0 R/StructTreeRoot 18 0 R";
const std::string catalog = catalog_start + "/AcroForm 6 0 R/DSS 9 0 R/Metadata 14 0 R";
// Complete, unlike the fields above, with the signature as a direct value. Its rectangle takes up
// room on the page.
const std::string new_signature = "<</Subtype/Widget/FT/Sig/T(t)/Rect[9 50 99 90]/V<</Type/Sig>>>>";

// The place in the list is the object number, counted from 1: the page is 3, its content 4, the
// form 6, the validation data 9, the fields 7, 16, 20 and 22. References and updates rely on these
// numbers, so inserting an object in the middle would shift them all. The page also names content
// 90, which does not exist here; one case supplies it later.
PdfHistory signed_file() {
    return PdfHistory(orvan::build_pdf({
        catalog + ">>",
        "<</Type/Pages/Kids[3 0 R]/Count 1>>",
        page_start + "/Annots[7 0 R 8 0 R 16 0 R 20 0 R]>>",
        page_text,
        "<</Font<</F1 10 0 R>>>>",
        "<</Fields[7 0 R 16 0 R 20 0 R 22 0 R]/SigFlags 3/DR<</Font 11 0 R>>>>",
        text_field + "(x)>>",
        "<</Type/Annot/Subtype/Square/F 2/Rect[9 9 599 799]>>",
        "<</Certs[13 0 R]>>",
        "<</Type/Font/Subtype/Type1/BaseFont/Helvetica/Encoding/WinAnsiEncoding>>",
        "<</Helv 10 0 R>>",
        stream_object("x"),
        stream_object("certificate"),
        stream_object("<metadata/>"),
        "<</Producer(a)>>",
        signed_field + ">>",
        "<</Type/Sig/Reason(agreed)>>",
        "<</Type/StructTreeRoot/K 19 0 R/ParentTree<</Nums[0 19 0 R]>>/ParentTreeNextKey 1>>",
        "<</S/P/P 18 0 R/Pg 3 0 R/K 0>>",
        empty_field + ">>",
        stream_object("/Tx BMC EMC"),
        list + "(one)>>",
    }));
}

// One update laid on signed_file() and whether it may pass, seen from the end of the signed state.
struct Change {
    const char* name;
    bool with_signature;  // the revision ends with a signature of its own, in field 30
    bool allowed;
    // Braces fill this in the order objects, root, generation, trailer, end. So {{{4,
    // other_text}}, 1, 1} rewrites object 4 under generation 1 and keeps object 1 as the catalog.
    Update update;
};

// The first block holds rejected updates only; the second mixes both, and its neighbours often
// differ in one detail that marks the border. A tag for the new field passes, the same tag with an
// ActualText does not. A signer may fill in the empty field b, but not stretch it over the page
// while doing so.
const Change changes[] = {
    {"page content rewritten", false, false, {{{4, other_text}}}},
    {"page content rewritten by a signer", true, false, {{{4, other_text}}}},
    {"page turned",
     false,
     false,
     {{{3, page_start + "/Rotate 90/Annots[7 0 R 8 0 R 16 0 R 20 0 R]>>"}}}},
    {"font changed", false, false, {{{10, "<</Type/Font/Subtype/Type1/BaseFont/Symbol>>"}}}},
    {"page content freed", false, false, {{{4, ""}}}},
    {"page content under a new generation", false, false, {{{4, other_text}}, 1, 1}},
    {"missing page content filled in", false, false, {{{90, other_text}}}},
    {"another catalog with other pages",
     false,
     false,
     {{{40, "<</Type/Catalog/Pages 41 0 R/AcroForm 6 0 R/DSS 9 0 R>>"},
       {41, "<</Type/Pages/Kids[42 0 R]/Count 1>>"},
       {42, "<</Type/Page/Parent 41 0 R/MediaBox[0 0 612 792]/Contents 43 0 R>>"},
       {43, other_text}},
      40}},
    {"page content behind the validation data",
     false,
     false,
     {{{9, "<</Certs[13 0 R]/VRI 4 0 R>>"}, {4, other_text}}}},
    {"page content as metadata",
     false,
     false,
     {{{1, catalog_start + "/AcroForm 6 0 R/DSS 9 0 R/Metadata 4 0 R>>"}, {4, other_text}}}},
    {"page content as document information",
     false,
     false,
     {{{4, other_text}}, 1, 0, "/Info 4 0 R"}},
    {"a layer that hides content",
     false,
     false,
     {{{1, catalog + "/OCProperties<</OCGs[]/D<</BaseState/OFF>>>>>>"}}}},
    {"a script at opening",
     false,
     false,
     {{{1, catalog + "/OpenAction<</S/JavaScript/JS(x)>>>>"}}}},
    {"form removed", false, false, {{{1, catalog_start + "/DSS 9 0 R>>"}}}},
    {"a visible note",
     false,
     false,
     {{{3, page_start + "/Annots[7 0 R 8 0 R 16 0 R 20 0 R 30 0 R]>>"},
       {30, "<</Type/Annot/Subtype/FreeText/Rect[9 9 99 99]>>"}}}},
    // The flag hides only annotations of unknown types.
    {"a note with the Invisible flag",
     false,
     false,
     {{{3, page_start + "/Annots[7 0 R 8 0 R 16 0 R 20 0 R 30 0 R]>>"},
       {30, "<</Type/Annot/Subtype/FreeText/F 1/Rect[9 9 99 99]>>"}}}},
    {"a line that has a place but no rectangle",
     false,
     false,
     {{{3, page_start + "/Annots[7 0 R 8 0 R 16 0 R 20 0 R 30 0 R]>>"},
       {30, "<</Type/Annot/Subtype/Line/Rect[0 0 0 0]/L[72 710 200 710]/C[1 1 1]>>"}}}},
    {"a hidden field with a value for one of the same name",
     false,
     false,
     {{{6, "<</Fields[7 0 R 16 0 R 20 0 R 22 0 R 30 0 R]/SigFlags 3/DR<</Font 11 0 R>>>>"},
       {30, "<</Subtype/Widget/F 2/FT/Tx/T(a)/Rect[0 0 0 0]/V(y)>>"}}}},
    {"a hidden annotation added",
     false,
     false,
     {{{3, page_start + "/Annots[7 0 R 8 0 R 16 0 R 20 0 R 30 0 R]>>"},
       {30, "<</Type/Annot/Subtype/Square/F 2/Rect[9 9 99 99]>>"}}}},
    {"a hidden annotation shown",
     false,
     false,
     {{{8, "<</Type/Annot/Subtype/Square/F 4/Rect[9 9 599 799]>>"}}}},
    {"an annotation removed", true, false, {{{3, page_start + "/Annots[7 0 R 16 0 R 20 0 R]>>"}}}},
    {"a field filled in without signing", false, false, {{{7, text_field + "(y)>>"}}}},
    {"a field's look changed without signing", false, false, {{{12, stream_object("y")}}}},
    {"the first signature's reason changed",
     true,
     false,
     {{{17, "<</Type/Sig/Reason(refused)>>"}}}},
    {"the first signature's field emptied",
     true,
     false,
     {{{16, "<</Subtype/Widget/FT/Sig/T(s)/Rect[0 0 0 0]>>"}}}},

    {"a second signature",
     true,
     true,
     {{{3, page_start + "/Annots[7 0 R 8 0 R 16 0 R 20 0 R 30 0 R]>>"},
       {6, "<</Fields[7 0 R 16 0 R 20 0 R 22 0 R 30 0 R]/SigFlags 3/DR<</Font 11 0 R>>>>"},
       {30, new_signature},
       {31, "<</Type/Sig>>"}}}},
    {"a second signature whose box does not name its field",
     true,
     true,
     {{{3, page_start + "/Annots[7 0 R 8 0 R 16 0 R 20 0 R 32 0 R]>>"},
       {6, "<</Fields[7 0 R 16 0 R 20 0 R 22 0 R 30 0 R]/SigFlags 3/DR<</Font 11 0 R>>>>"},
       {30, "<</FT/Sig/T(t)/V 31 0 R/Kids[32 0 R]>>"},
       {31, "<</Type/Sig>>"},
       {32, "<</Subtype/Widget/Rect[9 50 99 90]>>"}}}},
    {"a tag for the new signature field",
     true,
     true,
     {{{18, "<</Type/StructTreeRoot/K[19 0 R 30 0 R]/ParentTree<</Nums[0 19 0 R 1 30 0 R]>>>>"},
       {30, "<</S/Form/P 18 0 R/K<</Type/OBJR/Obj 16 0 R>>>>"}}}},
    {"a tag that reads the new field otherwise",
     true,
     false,
     {{{18, "<</Type/StructTreeRoot/K[19 0 R 30 0 R]/ParentTree<</Nums[0 19 0 R 1 30 0 R]>>>>"},
       {30, "<</S/Form/P 18 0 R/K<</Type/OBJR/Obj 16 0 R/ActualText(900)>>>>"}}}},
    {"tagged text that reads otherwise",
     true,
     false,
     {{{19, "<</S/P/P 18 0 R/Pg 3 0 R/K 0/ActualText(no)>>"}}}},
    {"a visible signature field without a signature",
     false,
     false,
     {{{3, page_start + "/Annots[7 0 R 8 0 R 16 0 R 20 0 R 30 0 R]>>"}, {30, new_signature}}}},
    {"an empty field filled in by a signer",
     true,
     true,
     {{{20, empty_field + "/V(y)/F 64>>"}, {21, stream_object("BT (y) Tj ET")}}}},
    {"a value that is no text",
     true,
     false,
     {{{20, empty_field + "/V/y>>"}, {21, stream_object("BT (y) Tj ET")}}}},
    {"an empty field moved by a signer",
     true,
     false,
     {{{20, "<</Subtype/Widget/FT/Tx/T(b)/Rect[0 0 612 792]/V(y)/AP<</N 21 0 R>>>>"}}}},
    {"a value replaced by a signer", true, false, {{{7, text_field + "(y)>>"}}}},
    {"a value that reads otherwise", true, false, {{{12, stream_object("y")}}}},
    {"a text field over the page brought by a signer",
     true,
     false,
     {{{3, page_start + "/Annots[7 0 R 8 0 R 16 0 R 20 0 R 30 0 R 32 0 R]>>"},
       {30, new_signature},
       {32, "<</Subtype/Widget/FT/Tx/T(c)/Rect[0 0 612 792]/AP<</N 12 0 R>>>>"}}}},
    {"another signature field that shows something",
     true,
     false,
     {{{3, page_start + "/Annots[7 0 R 8 0 R 16 0 R 20 0 R 32 0 R]>>"},
       {32, "<</Subtype/Widget/FT/Sig/T(c)/Rect[0 0 612 792]/AP<</N 4 0 R>>>>"}}}},
    {"an empty signature field for the next signer",
     true,
     true,
     {{{3, page_start + "/Annots[7 0 R 8 0 R 16 0 R 20 0 R 32 0 R]>>"},
       {32, "<</Subtype/Widget/FT/Sig/T(c)/Rect[9 9 99 99]>>"}}}},
    {"a signer who has all fields drawn anew",
     true,
     false,
     {{{6,
        "<</Fields[7 0 R 16 0 R 20 0 R 22 0 R]/SigFlags 3/DR<</Font 11 0 R>>/NeedAppearances "
        "true>>"}}}},
    {"an open pop-up",
     false,
     false,
     {{{3, page_start + "/Annots[7 0 R 8 0 R 16 0 R 20 0 R 32 0 R]>>"},
       {32, "<</Subtype/Popup/Rect[9 9 99 99]/Parent 8 0 R/Open true>>"}}}},
    {"more validation data", false, true, {{{9, "<</Certs[13 0 R 30 0 R]>>"}, {30, page_text}}}},
    {"validation data elsewhere",
     false,
     true,
     {{{1, catalog_start + "/AcroForm 6 0 R/DSS 30 0 R/Metadata 14 0 R/Extensions<<>>>>"},
       {30, "<</Certs[13 0 R]>>"}}}},
    {"metadata and information",
     false,
     true,
     {{{14, stream_object("<new/>")}, {15, "<</Producer(b)>>"}}, 1, 0, "/Info 15 0 R"}},
    {"objects written anew as they were",
     false,
     true,
     {{{3, page_start + "/Annots[7 0 R 8 0 R 16 0 R 20 0 R]>>"}, {4, page_text}}}},
    {"the form within the catalog",
     false,
     true,
     {{{1, catalog_start +
               "/DSS 9 0 R/Metadata 14 0 R/AcroForm<</Fields[7 0 R 16 0 R 20 0 R 22 0 R]"
               "/SigFlags 3/DR<</Font 11 0 R>>>>>>"}}}},
    {"the catalog under another number", false, true, {{{40, catalog + ">>"}}, 40}},
    {"an object that nothing uses", false, true, {{{80, page_text}}}},
};

using Standing = SignatureEnd::Standing;

// Takes the current size as the end, so it has to be called after the update that the signature is
// to cover. The pair {30, 0} ties the signature to object 30, the number under which several
// updates add a signature field.
SignatureEnd signature_in_30(const PdfHistory& file, Standing standing = Standing::Sound) {
    return {file.size(), false, standing, {30, 0}};
}

TEST(AnalyzeRevisions, AllowsOnlyHarmlessChanges) {
    for (const Change& change : changes) {
        PdfHistory file = signed_file();
        // Measured before the update, so that this signature covers the signed state alone and the
        // update counts as later.
        std::vector<SignatureEnd> signatures{{file.size(), false}};
        file.update(change.update);
        if (change.with_signature) signatures.push_back(signature_in_30(file));

        const RevisionAnalysis analysis = analyze_revisions(file.bytes(), signatures);
        // Has to stop the test on failure, since revisions[1] is read below.
        ASSERT_EQ(analysis.revisions.size(), 2u) << change.name;
        // Only Forbidden counts as a rejection here; Unclear would pass as allowed.
        EXPECT_EQ(changes_after(analysis, signatures[0].end_offset).verdict != Verdict::Forbidden,
                  change.allowed)
            << change.name << ": " << analysis.revisions[1].objection;
        // From the very end of the file nothing comes later, so even a rejected update is not held
        // against a signature that covers it.
        EXPECT_NE(changes_after(analysis, file.size()).verdict, Verdict::Forbidden);
    }
}

// Nor does one that nobody can check prove a field that everybody sees.
TEST(AnalyzeRevisions, GivesAWorthlessSignatureNoRights) {
    // The same update is judged by the standing of the signature that came with it: Worthless must
    // give Forbidden, Open must give Unclear, and Sound neither of them.
    for (const Standing standing : {Standing::Sound, Standing::Open, Standing::Worthless}) {
        PdfHistory file = signed_file();
        const SignatureEnd first{file.size()};
        // The new field has a look of its own, object 12, and a rectangle on the page, so it shows
        // something that a signature must answer for.
        file.update(
            {{{3, page_start + "/Annots[7 0 R 8 0 R 16 0 R 20 0 R 30 0 R]>>"},
              {30, "<</Subtype/Widget/FT/Sig/T(t)/Rect[9 50 99 90]/AP<</N 12 0 R>>/V 31 0 R>>"},
              {31, "<</Type/Sig>>"}}});
        const SignatureEnd signatures[] = {first, signature_in_30(file, standing)};
        const LaterChanges changes =
            changes_after(analyze_revisions(file.bytes(), signatures), first.end_offset);
        // Comparing two truth values tests both directions: Forbidden for a Sound or Open
        // signature fails just as its absence for a Worthless one does.
        EXPECT_EQ(changes.verdict == Verdict::Forbidden, standing == Standing::Worthless);
        EXPECT_EQ(changes.verdict == Verdict::Unclear, standing == Standing::Open);
    }
}

// Value and look of field b change in two objects, 20 and 21, but make one addition. The signature
// field 30 that comes along is not listed as filled in.
TEST(AnalyzeRevisions, TellsWhichFieldsWereFilledIn) {
    PdfHistory file = signed_file();
    const SignatureEnd first{file.size()};
    file.update({{{20, empty_field + "/V(y)>>"},
                  {21, stream_object("BT (y) Tj ET")},
                  {30, new_signature}}});
    const SignatureEnd signatures[] = {first, signature_in_30(file)};
    const RevisionAnalysis analysis = analyze_revisions(file.bytes(), signatures);
    const std::vector<LaterAddition> additions =
        changes_after(analysis, first.end_offset).additions;
    ASSERT_EQ(additions.size(), 1U);
    EXPECT_EQ(additions[0].field_name, "b");
    // The second signature covers the filling, so from its end there is no addition left to tell.
    EXPECT_TRUE(changes_after(analysis, file.size()).additions.empty());
}

// Puts the same later changes to each limit: a new signature field, a field filled in, a document
// timestamp, more validation data. DocMDP limits the whole document and FieldMDP fields by name,
// so the locked cases turn on whether b, the field that is filled in here, is among the locked
// ones.
TEST(AnalyzeRevisions, KeepsToTheLimitsThatASignerSet) {
    // Wraps the entries into a signature dictionary with a single reference, the form in which the
    // limits are read.
    const auto reference = [](const std::string& entries) {
        return read_change_limits(QPDFObjectHandle::parse("<</Reference[<<" + entries + ">>]>>"));
    };
    // This text and the next end inside the parameters, and the case completes them: 1>> gives
    // <</P 1>>, and /All>> gives <</Action/All>>.
    const std::string certified = "/TransformMethod/DocMDP/TransformParams<</P ";
    const std::string locked = "/TransformMethod/FieldMDP/TransformParams<</Action";
    struct Case {
        std::string reference;
        bool signing, filling, archiving;  // allowed by a later signer, without one
    };
    // Include locks the named fields, Exclude all but the named ones. With /Exclude/Fields[(b)]
    // field b can be filled in, but the new field t is locked, so signing fails; with
    // /Include/Fields[(b)] it is the other way round. Validation data may be added in each case,
    // even under P 1.
    for (const Case& test : {
             Case{certified + "1>>", false, false, true},
             Case{certified + "2>>", true, true, true},
             Case{locked + "/All>>", false, false, true},
             Case{locked + "/Include/Fields[(b)]>>", true, false, true},
             Case{locked + "/Include/Fields[(a)]>>", true, true, true},
             Case{locked + "/Exclude/Fields[(b)]>>", false, true, true},
             Case{locked + "/Exclude/Fields[(a)]>>", false, false, true},
         }) {
        SCOPED_TRACE(test.reference);
        // Builds a new file for each call, so that the updates are judged one at a time and not on
        // top of each other.
        const auto allows = [&](const Update& update, bool is_signed, bool is_timestamp = false) {
            PdfHistory file = signed_file();
            std::vector<SignatureEnd> signatures{{file.size()}};
            file.update(update);
            if (is_signed) signatures.push_back(signature_in_30(file));
            // The mark goes to the last signature. A call that asks for a timestamp must also ask
            // for a signature, or it would mark the first signer's own.
            signatures.back().is_doc_timestamp = is_timestamp;
            const RevisionAnalysis analysis = analyze_revisions(file.bytes(), signatures);
            return changes_after(analysis, signatures[0].end_offset, reference(test.reference))
                       .verdict != Verdict::Forbidden;
        };
        const Update new_field{
            {{3, page_start + "/Annots[7 0 R 8 0 R 16 0 R 20 0 R 30 0 R]>>"}, {30, new_signature}}};
        // The rectangle is empty, while that of new_field takes up room on the page. Below, a
        // timestamp in this field passes and one in new_field does not.
        const Update timestamp{
            {{3, page_start + "/Annots[7 0 R 8 0 R 16 0 R 20 0 R 30 0 R]>>"},
             {30, "<</Subtype/Widget/FT/Sig/T(t)/F 132/Rect[0 0 0 0]/V<</Type/Sig>>>>"}}};
        EXPECT_EQ(allows(new_field, true), test.signing);
        EXPECT_EQ(allows({{{20, empty_field + "/V(y)>>"}}}, true), test.filling);
        // A new look for b without a value is held to the same rule as a value without a new look.
        EXPECT_EQ(allows({{{21, stream_object("BT (y) Tj ET")}}}, true), test.filling);
        EXPECT_EQ(allows(timestamp, true, true), test.archiving);
        // A timestamp earns fewer rights than a signer: this update and the next are rejected
        // under each limit, though with a plain later signature some limits let them pass.
        EXPECT_FALSE(allows(new_field, true, true));
        EXPECT_FALSE(allows({{{20, empty_field + "/V(y)>>"}}}, true, true));
        // Validation data needs no later signature to be accepted.
        EXPECT_EQ(allows({{{9, "<</Certs[13 0 R]/OCSPs[]>>"}}}, false), test.archiving);
    }
}

// A plain signature leaves nothing open; one that certifies a form does.
TEST(AnalyzeRevisions, LeavesOpenToEverybodyWhatWasCertified) {
    // Takes the whole entry and not just the number, so that parameters without any /P can be
    // tried too.
    const auto certified = [](const std::string& permission) {
        return read_change_limits(QPDFObjectHandle::parse(
            "<</Reference[<</TransformMethod/DocMDP/TransformParams<<" + permission + ">>>>]>>"));
    };
    const Update filling{{{20, empty_field + "/V(y)>>"}, {21, stream_object("BT (y) Tj ET")}}};
    const Update replacing{{{7, text_field + "(y)>>"}}};
    const Update choosing{{{22, list + "(two)>>"}}};
    const Update comment{{{3, page_start + "/Annots[7 0 R 8 0 R 16 0 R 20 0 R 30 0 R]>>"},
                          {30, "<</Subtype/FreeText/Rect[72 600 300 620]/AP<</N 12 0 R>>>>"}}};
    // A signature field without /V: it offers a place to sign, and nobody has signed there yet.
    const Update place{{{3, page_start + "/Annots[7 0 R 8 0 R 16 0 R 20 0 R 30 0 R]>>"},
                        {30, "<</Subtype/Widget/FT/Sig/T(t)/Rect[9 50 99 90]>>"}}};
    struct Case {
        const char* name;
        Update update;
        // The expected answers: with no limits but a later signature over the update, under P 2,
        // and under P 3.
        bool when_signed_later, in_forms, with_comments;
    };
    for (const Case& test : {
             Case{"a field filled in", filling, true, true, true},
             Case{"a value replaced", replacing, false, false, false},
             Case{"another entry of a list", choosing, false, false, false},
             Case{"a comment", comment, false, false, true},
             Case{"a place for the next signature", place, true, false, false},
         }) {
        SCOPED_TRACE(test.name);
        PdfHistory file = signed_file();
        std::vector<SignatureEnd> signatures{{file.size()}};
        file.update(test.update);
        // Holds `file` and `signatures` by reference. The first calls see one signature, and the
        // last one sees the longer file with two.
        const auto allows = [&](const ChangeLimits& limits) {
            const RevisionAnalysis analysis = analyze_revisions(file.bytes(), signatures);
            return changes_after(analysis, signatures[0].end_offset, limits).verdict !=
                   Verdict::Forbidden;
        };
        // Without a certification and without a later signer each of the updates is rejected, even
        // the filling of an empty field.
        EXPECT_FALSE(allows({}));
        EXPECT_FALSE(allows(certified("/P 1")));
        EXPECT_EQ(allows(certified("/P 2")), test.in_forms);
        // A certification that names no level counts like P 2: fields may be filled in, comments
        // may not be added.
        EXPECT_EQ(allows(certified("")), test.in_forms);
        EXPECT_EQ(allows(certified("/P 3")), test.with_comments);
        // Who signs a filled form vouches for what was filled in before.
        file.update({{{80, "<<>>"}}});
        // Comes after the extra update, so the signature ends a later revision than the one that
        // made the change, and still has to answer for it.
        signatures.push_back(signature_in_30(file));
        // A later signer makes good the filled field and the place for a signature. The replaced
        // value, the other list entry and the comment stay rejected.
        EXPECT_EQ(allows({}), test.when_signed_later);
    }
}

// As far as they came later: nobody signed for them.
TEST(AnalyzeRevisions, CommentsMayBeCorrectedAndTakenBackWhereTheyAreOpen) {
    const ChangeLimits commenting = read_change_limits(QPDFObjectHandle::parse(
        "<</Reference[<</TransformMethod/DocMDP/TransformParams<</P 3>>>>]>>"));
    const std::string page = page_start + "/Annots[7 0 R 8 0 R 16 0 R 20 0 R 30 0 R]>>";
    const std::string note = "<</Subtype/Text/Rect[72 600 92 620]/Contents";
    // Either the note's text turns from yes to no, or the page no longer lists the note, while
    // object 30 itself stays in the file.
    for (const Update& update :
         {Update{{{30, note + "(no)>>"}}},
          Update{{{3, page_start + "/Annots[7 0 R 8 0 R 16 0 R 20 0 R]>>"}}}}) {
        PdfHistory file = signed_file();
        const std::size_t first = file.size();
        // update() returns the history itself, so the chained size() is the end of the file with
        // the note in it.
        const std::size_t second = file.update({{{3, page}, {30, note + "(yes)>>"}}}).size();
        file.update(update);
        const SignatureEnd signatures[] = {{first}, {second}};
        const RevisionAnalysis analysis = analyze_revisions(file.bytes(), signatures);
        // The first signature leaves comments open, and the note came after it, so it may change.
        // The second covers the note and is asked without such limits, so the same change is
        // rejected there.
        EXPECT_NE(changes_after(analysis, first, commenting).verdict, Verdict::Forbidden);
        EXPECT_EQ(changes_after(analysis, second).verdict, Verdict::Forbidden);

        // Nothing else may come along with that.
        PdfHistory other = signed_file();
        other.update({{{3, page}, {30, note + "(yes)>>"}}});
        // Puts rewritten page content into the same revision as the permitted change to the note,
        // which must not cover for it.
        Update with_more = update;
        with_more.objects[4] = other_text;
        other.update(with_more);
        // Hands over the first signature alone, so nobody signed for the note here. The offset was
        // measured on `file` and fits `other` because both begin with the same signed state.
        const RevisionAnalysis changed = analyze_revisions(other.bytes(), {signatures, 1});
        EXPECT_EQ(changes_after(changed, first, commenting).verdict, Verdict::Forbidden);
    }
}

// Comments stay open to everybody, but not those that the second signer saw.
TEST(AnalyzeRevisions, EachSignatureKeepsTheCommentsThatItCovers) {
    const ChangeLimits commenting = read_change_limits(QPDFObjectHandle::parse(
        "<</Reference[<</TransformMethod/DocMDP/TransformParams<</P 3>>>>]>>"));
    // Breaks off inside the list of annotations; each case adds the remaining references and the
    // closing brackets.
    const std::string page = page_start + "/Annots[7 0 R 8 0 R 16 0 R 20 0 R ";
    const std::string note = "<</Subtype/FreeText/Rect[72 600 92 620]/Contents";
    const std::string strike_out = "<</Subtype/StrikeOut/Rect[72 700 92 720]>>";
    // Of the calm cases, one writes the note again with the same text and the other adds a comment
    // without touching those that were there. Listing object 30 twice brings no new comment and is
    // rejected.
    const struct {
        const char* name;
        Update update;
        // The verdict from the second signature; from the first, none of these updates is
        // rejected.
        bool is_calm;
    } tests[] = {
        {"changed", {{{30, note + "(900)>>"}}}, false},
        {"taken away", {{{3, page + "31 0 R]>>"}}}, false},
        {"strike-out taken away", {{{3, page + "30 0 R]>>"}, {31, ""}}}, false},
        {"listed again", {{{3, page + "30 0 R 31 0 R 30 0 R]>>"}}}, false},
        {"written again as it was", {{{30, note + "(100)>>"}}}, true},
        {"another one added", {{{3, page + "30 0 R 31 0 R 32 0 R]>>"}, {32, strike_out}}}, true},
    };
    for (const auto& test : tests) {
        SCOPED_TRACE(test.name);
        PdfHistory file = signed_file();
        const std::size_t first = file.size();
        file.update({{{3, page + "30 0 R 31 0 R]>>"}, {30, note + "(100)>>"}, {31, strike_out}}});
        // The revision that the second signature ends holds just an unused object. The comments it
        // covers come from the revision before, and have to count as covered all the same.
        const std::size_t second = file.update({{{80, "<<>>"}}}).size();
        file.update(test.update);
        const SignatureEnd signatures[] = {{first}, {second}};
        const RevisionAnalysis analysis = analyze_revisions(file.bytes(), signatures);
        EXPECT_NE(changes_after(analysis, first, commenting).verdict, Verdict::Forbidden);
        // Both calls pass the same limits, so the difference comes from the offset alone: the
        // comments are later than the first signature and earlier than the second.
        EXPECT_EQ(changes_after(analysis, second, commenting).verdict != Verdict::Forbidden,
                  test.is_calm);
    }
}

// Comments are open here, yet the update writes only the page, with object 30 listed twice. A
// repeated reference must not pass for an added comment, since the note was already there when the
// file was signed.
TEST(AnalyzeRevisions, ASignedCommentIsNoNewOneWhenItIsListedAgain) {
    const ChangeLimits commenting = read_change_limits(QPDFObjectHandle::parse(
        "<</Reference[<</TransformMethod/DocMDP/TransformParams<</P 3>>>>]>>"));
    const std::string page = page_start + "/Annots[7 0 R 8 0 R 16 0 R 20 0 R 30 0 R";
    PdfHistory file = signed_file();
    file.update({{{3, page + "]>>"}, {30, "<</Subtype/Text/Rect[72 600 92 620]/Contents(yes)>>"}}});
    const SignatureEnd signature{file.size()};
    file.update({{{3, page + " 30 0 R]>>"}}});
    const RevisionAnalysis analysis = analyze_revisions(file.bytes(), {&signature, 1});
    EXPECT_EQ(changes_after(analysis, signature.end_offset, commenting).verdict,
              Verdict::Forbidden);
}

TEST(AnalyzeRevisions, FindsAChangeBetweenTwoGoodRevisions) {
    PdfHistory file = signed_file();
    const std::size_t first = file.size();
    file.update({{{4, other_text}}});
    const std::size_t second = file.update({{{80, "<<>>"}}}).size();
    file.update({{{9, "<</Certs[13 0 R]/OCSPs[]>>"}}});
    // The second value marks a document timestamp, which is looked for in revisions[2] below: 0 is
    // the signed file, 1 the rewritten content, 2 the update that the timestamp ends, and 3 the
    // validation data.
    const SignatureEnd signatures[] = {{first, false}, {second, true}};
    const RevisionAnalysis analysis = analyze_revisions(file.bytes(), signatures);
    // The rejected revision lies in the middle. Harmless updates after it must not hide it from
    // the first signature, while the timestamp answers only for what follows its own end.
    EXPECT_EQ(changes_after(analysis, first).verdict, Verdict::Forbidden);
    EXPECT_NE(changes_after(analysis, second).verdict, Verdict::Forbidden);
    EXPECT_EQ(changes_after(analysis, second).verdict, Verdict::Allowed);
    EXPECT_TRUE(analysis.revisions[2].has_doc_timestamp);
}

TEST(AnalyzeRevisions, RecognisesAnUpdateThatOnlyAddsValidationData) {
    PdfHistory file = signed_file();
    // Takes the validation data out of the catalog before the signature, so that the next update
    // brings the entry and does not merely change it.
    file.update({{{1, catalog_start + "/AcroForm 6 0 R/Metadata 14 0 R>>"}}});
    const SignatureEnd signature{file.size(), false};
    file.update({{{1, catalog + "/Extensions<<>>>>"}}});
    const RevisionAnalysis analysis = analyze_revisions(file.bytes(), {&signature, 1});
    EXPECT_EQ(analysis.revisions[1].objection, "");
    // Such an update is neither objected to nor recorded as a deed.
    EXPECT_TRUE(analysis.revisions[1].deeds.empty());
}

// Signers differ in whether the line break behind the marker is signed.
TEST(AnalyzeRevisions, FindsTheSignedRevisionByEitherEndOfItsLastLine) {
    // With 0 the signed part includes the line break after the end marker, with 1 it stops just
    // before it. Both offsets have to lead to the same revision and so to the same answers.
    for (const std::size_t unsigned_bytes : {0u, 1u}) {
        PdfHistory honest = signed_file();
        const std::size_t end = honest.size() - unsigned_bytes;
        EXPECT_FALSE(is_suspicious(honest, end));
        // update() changes `honest` itself, so the last check sees this harmless update and the
        // page content on top of it.
        EXPECT_FALSE(is_suspicious(honest.update({{{80, "<<>>"}}}), end));
        EXPECT_TRUE(is_suspicious(honest.update({{{4, other_text}}}), end));
    }
}

TEST(AnalyzeRevisions, DistrustsWhatEndsAtNoRevision) {
    // Byte 100 lies in the midst of the file, where no revision ends, so there is no signed state
    // to compare with.
    EXPECT_TRUE(is_suspicious(signed_file(), 100));

    PdfHistory without_marker = signed_file();
    const std::size_t end = without_marker.size();
    // The bare line break takes the place of the usual end, so this update has a cross-reference
    // table and a startxref but no end marker.
    EXPECT_TRUE(is_suspicious(without_marker.update({{{4, other_text}}, 1, 0, "", "\n"}), end));

    // Far from the end, some readers no longer find "startxref" and rebuild the document.
    PdfHistory rebuilt = signed_file();
    // Appends another object 4 that no cross-reference table lists. A reader that follows the
    // tables keeps showing the old content, and one that rebuilds the document from the objects it
    // finds may show this one.
    rebuilt.append("4 0 obj\n" + other_text + "\nendobj\n%%EOF\n");
    EXPECT_TRUE(is_suspicious(rebuilt, end));
}

TEST(AnalyzeRevisions, SeesObjectsInARewrittenObjectStream) {
    PdfHistory file = signed_file();
    // Puts the font into object stream 50 before the signed end. From here on the history writes
    // cross-reference streams, because a table cannot list an object that lies within a stream.
    file.update_in_object_stream(50, 10, "<</Type/Font/Subtype/Type1/BaseFont/Helvetica>>");
    const std::size_t end = file.size();
    // A copy, so that `file` itself still ends at `end` for the second half of the test.
    PdfHistory harmless = file;
    harmless.update_in_object_stream(51, 10, "<</Type/Font/Subtype/Type1/BaseFont/Helvetica>>");
    EXPECT_FALSE(is_suspicious(harmless, end));

    // The head "10 0 " is five characters long with its last blank, hence the 5 in /First: the
    // font begins right behind it.
    const std::string changed = "10 0 <</Type/Font/Subtype/Type1/BaseFont/Symbol>>";
    // The update lists object 50 but has no entry for 10, and yet the font within it changes.
    // Looking at the listed objects alone would miss that.
    file.update({{{50, stream_object(changed, "/Type/ObjStm/N 1/First 5")}}});
    EXPECT_TRUE(is_suspicious(file, end));
}

// The stream of object 90 is cut off by the end of the signed file, so that nobody sees it there.
TEST(AnalyzeRevisions, SeesAnObjectThatComesToLife) {
    constexpr std::size_t length = 2000;
    PdfHistory file = signed_file();
    const std::string head = "<</Length " + std::to_string(length) + ">>\nstream\n";
    // Where the data of the stream will begin: behind the present file, the line "90 0 obj" that
    // update() writes, and `head`. It has to follow the way update() writes an object.
    const std::size_t data = file.size() + std::string("90 0 obj\n").size() + head.size();
    const std::size_t end = file.update({{{90, head + "BT ET %"}}}).size();
    // Fills up with blanks until the data has its declared length. If it began at 700 and the
    // signed file ended at 900, that would be 700 + 2000 - 900 = 1800 blanks, and endstream would
    // stand where /Length expects it. The part up to `end` must stay shorter than `length`, or the
    // unsigned count would wrap around.
    file.append(std::string(data + length - end, ' ') + "\nendstream\nendobj\n");
    const SignatureEnd signature{end, false};
    const RevisionAnalysis analysis =
        analyze_revisions(file.update({{{80, "<<>>"}}}).bytes(), {&signature, 1});
    // The last update writes only object 80. Object 90 changes because of the bytes appended
    // before it, so the objection has to come from comparing what can be read before and after.
    EXPECT_EQ(analysis.revisions.at(1).objection, "object 90 has become readable");
}

TEST(AnalyzeRevisions, SeesAMissingObjectThatIsReferredToInAnOddWay) {
    // A PDF parser takes each of these for a reference to object 4, since comments count as white
    // space and numbers may have leading zeros. In the third, the comment swallows "3 0 R" up to
    // the line break and leaves 4, 0 and R; a plain search of the text would find object 3
    // instead.
    for (const char* reference : {"4 0 R", "4 0 %\nR", "4%3 0 R\n0\tR", "0004 0 R"}) {
        PdfHistory file(orvan::build_pdf(
            {"<</Type/Catalog/Pages 2 0 R>>", "<</Type/Pages/Kids[3 0 R]/Count 1>>",
             std::string("<</Type/Page/Parent 2 0 R/MediaBox[0 0 612 792]/Contents ") + reference +
                 ">>"}));
        const std::size_t signed_end = file.size();
        // The signed file has three objects, so the content is missing there and this update
        // supplies it for the first time.
        EXPECT_TRUE(is_suspicious(file.update({{{4, other_text}}}), signed_end)) << reference;
    }
}

TEST(AnalyzeRevisions, BoundsItsWork) {
    // Only the offset is kept. It fits the history below because that begins with the same signed
    // state.
    const SignatureEnd signature{signed_file().size(), false};
    const auto analyze = [&](const PdfHistory& file) {
        return analyze_revisions(file.bytes(), {&signature, 1});
    };
    // Bytes without any end of a revision are an error and get no verdict.
    EXPECT_THROW(analyze_revisions(orvan::share(orvan::to_bytes("%PDF-1.7 no end")), {}),
                 CoreError);

    PdfHistory many = signed_file();
    // Each line looks like the end of one more revision. So many must lead to an error instead of
    // unbounded work, so a raised limit has to stay below this count or the test must append more.
    for (int i = 0; i < 1001; ++i)
        many.append("%%EOF 1\n");
    EXPECT_THROW(analyze(many), CoreError);
}

// Each tag names the one above it. Some programs number them anew.
TEST(AnalyzeRevisions, EndsWhereObjectsThatMovedHoldEachOther) {
    // Object 3, the tag tree, is the only part in which the two files below differ.
    const auto file_with = [](const std::string& tags) {
        return PdfHistory(orvan::build_pdf({"<</Type/Catalog/Pages 2 0 R/StructTreeRoot 3 0 R>>",
                                            "<</Type/Pages/Kids[]/Count 0>>", tags}));
    };
    // The tag's /P leads back to its root, which is 3 in the signed file and 50 after the update.
    // Walking both trees side by side comes back to the pair of 3 and 50, so the comparison has to
    // notice that it was there before, and to take the trees as equal.
    PdfHistory numbered_anew = file_with("<</K<</S/P/P 3 0 R>>>>");
    const std::size_t end = numbered_anew.size();
    EXPECT_FALSE(is_suspicious(
        numbered_anew.update({{{1, "<</Type/Catalog/Pages 2 0 R/StructTreeRoot 50 0 R>>"},
                               {50, "<</K<</S/P/P 50 0 R>>>>"}}}),
        end));

    // Here the two sides are out of step. The direct root meets object 3, then object 50 meets the
    // dictionary within 3, then the dictionary within 50 meets 3, and so on. A reference never
    // meets a reference, so remembering pairs of object numbers would not end the walk, and an
    // error has to.
    PdfHistory nested = file_with("<</K<</K 3 0 R>>>>");
    const std::size_t nested_end = nested.size();
    nested.update({{{1, "<</Type/Catalog/Pages 2 0 R/StructTreeRoot<</K 50 0 R>>>>"},
                    {50, "<</K<</K 50 0 R>>>>"}}});
    EXPECT_THROW(is_suspicious(nested, nested_end), CoreError);
}

TEST(AnalyzeRevisions, FollowsReferenceChainsOfAnyLength) {
    constexpr int length = 100'000;
    std::vector<std::string> objects = {"<</Type/Catalog/Pages 2 0 R/Names 3 0 R>>",
                                        "<</Type/Pages/Kids[]/Count 0>>"};
    // Object 3 names 4, object 4 names 5, and so on until 99,998 names 99,999. The line after the
    // loop makes that last one point back to 3 and closes the ring.
    for (int next = 4; next < length; ++next) {
        objects.push_back("<</Next " + std::to_string(next) + " 0 R>>");
    }
    objects.push_back("<</Next 3 0 R>>");
    PdfHistory file(orvan::build_pdf(objects));
    const std::size_t end = file.size();
    // Only the last link, object 99,999, changes, so the whole chain has to be followed from the
    // catalog to find it. With one nested call for each link that would go about a hundred
    // thousand calls deep and could exhaust the stack.
    EXPECT_TRUE(is_suspicious(file.update({{{length - 1, "<</Next 1 0 R>>"}}}), end));
}

}  // namespace
}  // namespace morvel
