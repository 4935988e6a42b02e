#include "morvel/core/revisions.h"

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
const std::string page_text = stream_object("BT /F1 24 Tf 72 700 Td (Pay 100) Tj ET");
const std::string other_text = stream_object("BT /F1 24 Tf 72 700 Td (Pay 900) Tj ET");
const std::string text_field = "<</Subtype/Widget/FT/Tx/T(a)/Rect[9 9 99 29]/AP<</N 12 0 R>>/V";
const std::string signed_field = "<</Subtype/Widget/FT/Sig/T(s)/Rect[0 0 0 0]/V 17 0 R";
const std::string catalog = "<</Type/Catalog/Pages 2 0 R/AcroForm 6 0 R/DSS 9 0 R/Metadata 14 0 R";
const std::string new_signature = "<</Subtype/Widget/FT/Sig/T(t)/Rect[9 50 99 90]/V 31 0 R>>";

PdfHistory signed_file() {
    return PdfHistory(orvan::build_pdf({
        catalog + ">>",
        "<</Type/Pages/Kids[3 0 R]/Count 1>>",
        page_start + "/Annots[7 0 R 8 0 R 16 0 R]>>",
        page_text,
        "<</Font<</F1 10 0 R>>>>",
        "<</Fields[7 0 R 16 0 R]/SigFlags 3/DR<</Font 11 0 R>>>>",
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
    }));
}

struct Change {
    const char* name;
    bool with_signature;  // the revision ends with a signature of its own
    bool allowed;
    Update update;
};

const Change changes[] = {
    {"page content rewritten", false, false, {{{4, other_text}}}},
    {"page content rewritten by a signer", true, false, {{{4, other_text}}}},
    {"page turned", false, false, {{{3, page_start + "/Rotate 90/Annots[7 0 R 8 0 R 16 0 R]>>"}}}},
    {"font changed", false, false, {{{10, "<</Type/Font/Subtype/Type1/BaseFont/Symbol>>"}}}},
    {"page content freed", false, false, {{{4, ""}}}},
    {"page content under a new generation", false, false, {{{4, other_text}}, 1, 1}},
    {"missing page content filled in", false, false, {{{90, other_text}}}},
    {"another catalog with other pages",
     false,
     false,
     {{{40, "<</Type/Catalog/Pages 41 0 R>>"},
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
     {{{1, "<</Type/Catalog/Pages 2 0 R/AcroForm 6 0 R/DSS 9 0 R/Metadata 4 0 R>>"},
       {4, other_text}}}},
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
    {"form removed", false, false, {{{1, "<</Type/Catalog/Pages 2 0 R/DSS 9 0 R>>"}}}},
    {"a visible note",
     false,
     false,
     {{{3, page_start + "/Annots[7 0 R 8 0 R 16 0 R 30 0 R]>>"},
       {30, "<</Type/Annot/Subtype/FreeText/Rect[9 9 99 99]>>"}}}},
    // The flag hides only annotations of unknown types.
    {"a note with the Invisible flag",
     false,
     false,
     {{{3, page_start + "/Annots[7 0 R 8 0 R 16 0 R 30 0 R]>>"},
       {30, "<</Type/Annot/Subtype/FreeText/F 1/Rect[9 9 99 99]>>"}}}},
    {"a hidden annotation shown",
     false,
     false,
     {{{8, "<</Type/Annot/Subtype/Square/F 4/Rect[9 9 599 799]>>"}}}},
    {"an annotation removed", true, false, {{{3, page_start + "/Annots[7 0 R 16 0 R]>>"}}}},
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
     {{{3, page_start + "/Annots[7 0 R 8 0 R 16 0 R 30 0 R]>>"},
       {6, "<</Fields[7 0 R 16 0 R 30 0 R]/SigFlags 3/DR<</Font 11 0 R>>>>"},
       {30, new_signature},
       {31, "<</Type/Sig>>"}}}},
    {"a visible signature field without a signature",
     false,
     false,
     {{{3, page_start + "/Annots[7 0 R 8 0 R 16 0 R 30 0 R]>>"}, {30, new_signature}}}},
    {"a field filled in by a signer",
     true,
     true,
     {{{7, text_field + "(y)>>"}, {12, stream_object("y")}}}},
    {"more validation data", false, true, {{{9, "<</Certs[13 0 R 30 0 R]>>"}, {30, page_text}}}},
    {"validation data elsewhere",
     false,
     true,
     {{{1,
        "<</Type/Catalog/Pages 2 0 R/AcroForm 6 0 R/DSS 30 0 R/Metadata 14 0 R/Extensions<<>>>>"},
       {30, "<</Certs[13 0 R]>>"}}}},
    {"metadata and information",
     false,
     true,
     {{{14, stream_object("<new/>")}, {15, "<</Producer(b)>>"}}, 1, 0, "/Info 15 0 R"}},
    {"a hidden annotation added",
     false,
     true,
     {{{3, page_start + "/Annots[7 0 R 8 0 R 16 0 R 30 0 R]>>"},
       {30, "<</Type/Annot/Subtype/Square/F 2/Rect[9 9 99 99]>>"}}}},
    {"objects written anew as they were",
     false,
     true,
     {{{3, page_start + "/Annots[7 0 R 8 0 R 16 0 R]>>"}, {4, page_text}}}},
    {"the catalog under another number", false, true, {{{40, catalog + ">>"}}, 40}},
    {"an object that nothing uses", false, true, {{{80, page_text}}}},
};

TEST(AnalyzeRevisions, AllowsOnlyHarmlessChanges) {
    for (const Change& change : changes) {
        PdfHistory file = signed_file();
        std::vector<SignatureEnd> signatures{{file.size(), false}};
        file.update(change.update);
        if (change.with_signature) signatures.push_back({file.size(), false});

        const RevisionAnalysis analysis = analyze_revisions(file.bytes(), signatures);
        ASSERT_EQ(analysis.revisions.size(), 2u) << change.name;
        EXPECT_EQ(analysis.revisions[1].changes_allowed, change.allowed)
            << change.name << ": " << analysis.revisions[1].objection;
        EXPECT_EQ(changes_after(analysis, signatures[0].end_offset).suspicious, !change.allowed);
        EXPECT_FALSE(changes_after(analysis, file.size()).suspicious);
    }
}

}  // namespace
}  // namespace morvel
