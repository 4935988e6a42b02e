/*
 * Checks how the verifier judges the first signature of a PDF after more has been appended to it.
 * A test builds a file with morvel::SignedFile, signs it, appends a look, a comment, a field value
 * or raw objects as a new revision, and often signs again. It then asks judge for the verdict, or
 * calls the comparer from pdf::signed_pages_comparer itself to see the harms, additions and
 * places. The order of calls carries the meaning: what comes before the first sign() is signed,
 * what comes after it is later. The helpers share object numbers with SignedFile, so a look that
 * names object 3, 4, 6 or 20 replaces that object in its revision.
 */
#include <gtest/gtest.h>

#include "base/app_error.h"
#include "base/fonts/dejavu.h"
#include "morvel/verify/verify_document.h"
#include "morvel_verify/signed_file.h"
#include "pdf/handlers/signed_pages.h"
#include "sign/signable.h"
#include "support/temp_folder.h"

namespace orvan::sign {
namespace {

using Look = morvel::SignedFile::Look;

// Where the page says "Pay 100".
constexpr const char* over_text = "70 690 170 725";
// Closely around the "1" of "Pay 100". The text starts at x = 72 in 24 point Helvetica; "Pay " is
// 2.001 em wide, or 48, so the 1 begins at 120 and ends at 133.4, and the last 0 ends at 160.06.
// Many positions below are worked out from these numbers.
constexpr const char* over_digit = "119 695 132 722";
// Blank paper on the default page. It is 160 by 40 units, so a look whose box is 100 by 35 is
// stretched here, while over_text has just the size of that box and keeps its units.
constexpr const char* beside_text = "300 400 460 440";

// Paints far past the box on every side, so the look's BBox alone decides how much is covered. The
// fill colour stays white afterwards: whatever is appended has to set its own colour to be seen.
const std::string white = "1 g -999 -999 2999 2999 re f ";
// Sets its own blue first, so it can follow white directly. Some case lists below build structs
// that have a field called name; the bare name in their initialisers is still this string.
const std::string name = "0 0 0.6 rg BT /F1 8 Tf 4 6 Td (Signed by B) Tj ET";

// Builds the look of a signature as object 90. The content goes into a form whose box is 100 by
// 35; flags are added to the widget's entries and resources to the form's Resources. In over_text
// one unit of content is one unit of page, so content at (2, 10) lands on (72, 700), where the
// signed words start.
Look drawing(const std::string& rect, const std::string& content, const std::string& flags = "",
             const std::string& resources = "") {
    // The resources text is pasted in just before the brackets that close Resources. Cases below
    // use that to reach the form's own dictionary: ">>/Matrix[...]/PieceInfo<<" closes Resources
    // early, adds a Matrix, and opens a PieceInfo for the remaining brackets to close. Changing
    // what follows resources here would break those cases.
    return {rect,
            "/AP<</N 90 0 R>>" + flags,
            {{90, stream_object(content,
                                "/Type/XObject/Subtype/Form/BBox[0 0 100 35]/Resources<<"
                                "/Font<</F1 5 0 R>>/ExtGState<</G<</ca 0.4>>>>" +
                                    resources + ">>")}}};
}

// As some programs fill in fields.
const std::string letter_between = "BT /F1 8 Tf 4 6 Td (or) Tj q /F1 9 Tf (d) Tj Q (e) Tj ET";

// Some viewers do not put the veil over the group within, and show it in full.
Look group_under_veil(const std::string& rect) {
    // Left open on purpose: both objects below append their own resources and then close it.
    const std::string form = "/Type/XObject/Subtype/Form/BBox[0 0 100 35]/Resources<<";
    Look look = drawing(rect, "/X Do", "", "/XObject<</X 91 0 R>>");
    // The veil: opacity 0 is set before the inner group is drawn, so a viewer that applies it to
    // the group as a whole shows nothing at all.
    look.objects[91] =
        stream_object("/Z gs /Y Do", form + "/ExtGState<</Z<</ca 0>>>>/XObject<</Y 92 0 R>>>>");
    // Within the group the opacity is set back to 1 before the white is painted. A viewer that
    // does not carry the outer 0 over to the group therefore paints a solid white ground.
    look.objects[92] = stream_object("/H gs " + white,
                                     form + "/ExtGState<</H<</ca 1>>>>>>/Group<</S/Transparency>>");
    return look;
}

// Some viewers draw what lies in a frame of no width.
Look drawing_in_flat_frame() {
    // The matrix puts the origin at (52, 10), which is (122, 700) on the page, at the foot of the
    // "1", and stretches the inner form to 13 units in height. The slight slant of .01 keeps its
    // axes from being quite upright and level.
    Look look = drawing(over_text, "1 .01 .01 13 52 10 cm /X Do", "", "/XObject<</X 91 0 R>>");
    // The box is 0 wide, so clipping to it leaves nothing, while the rectangle inside runs from -9
    // to 11. What shows depends on whether a viewer takes the empty clip at its word.
    look.objects[91] = stream_object("-9 0 20 1 re f", "/Type/XObject/Subtype/Form/BBox[0 0 0 1]");
    return look;
}

Look flat_picture() {
    // Both sides of the picture point almost the same way: the determinant is 9 * 9.00001 - 9 * 9
    // = 0.00009. The unit square is pressed into a sliver from (52, 10) to (70, 28), which still
    // crosses the signed digits.
    Look look = drawing(over_text, "9 9 9 9.00001 52 10 cm /X Do", "", "/XObject<</X 91 0 R>>");
    look.objects[91] = stream_object("x",
                                     "/Type/XObject/Subtype/Image/Width 1/Height 1"
                                     "/BitsPerComponent 8/ColorSpace/DeviceGray");
    return look;
}

// Some viewers take it for a form.
Look drawing_of_no_kind() {
    Look look = drawing(over_text, "/X Do", "", "/XObject<</X 91 0 R>>");
    // No second argument, so the stream names no Subtype. The words start at (2, 10), exactly over
    // the signed "Pay 100".
    look.objects[91] = stream_object("BT /F1 24 Tf 2 10 Td (Pay 900) Tj ET");
    return look;
}

// What such a letter draws may lie anywhere, and come from another page.
Look letter_that_is_a_drawing() {
    Look look = drawing(beside_text, "/X Do", "", "/XObject<</X 91 0 R>>");
    // The form gives only the font T. It has no XObject entry, which matters for the Z that the
    // letter asks for.
    look.objects[91] = stream_object("BT /T 12 Tf (a) Tj ET",
                                     "/Type/XObject/Subtype/Form/BBox[0 0 100 35]/Resources<<"
                                     "/Font<</T 92 0 R>>>>");
    // Type3 font with one letter, code 97, whose shape is the content stream 93. The font has no
    // Resources of its own, so the names used in that stream have to be looked up somewhere else.
    look.objects[92] =
        "<</Type/Font/Subtype/Type3/FontBBox[0 0 1 1]/FontMatrix[1 0 0 1 0 0]/FirstChar 97"
        "/LastChar 97/Widths[1]/Encoding<</Differences[97/a]>>/CharProcs<</a 93 0 R>>>>";
    // Draws a Z that neither the font nor the form defines. What appears depends on where a viewer
    // searches for it, so the look cannot be judged from these objects, even on blank paper.
    look.objects[93] = stream_object("1 0 d0 /Z Do");
    return look;
}

// A frame filled with white that hangs below the signature's field.
Look note_below_field() {
    // The signature's own rectangle is empty, so the frame alone can do harm. Object 3 is written
    // anew to put object 90 on the page, and Parent ties the frame to field 20 although it is a
    // Square and no widget.
    return {"0 0 0 0",
            "",
            {{3, morvel::SignedFile::page_head + std::string("/Annots[10 0 R 20 0 R 90 0 R]>>")},
             {90, "<</Type/Annot/Subtype/Square/Parent 20 0 R/IC[1 1 1]/F 4/Rect[" +
                      std::string(over_text) + "]>>"}}};
}

Look in_two_places() {
    // The rectangle stays empty because the two widgets below bring their own. Both use object 90,
    // so the same look is shown twice.
    Look look = drawing("", name);
    const std::string widget =
        "<</Type/Annot/Subtype/Widget/Parent 20 0 R/F 4/AP<</N 90 0 R>>/Rect[";
    look.objects[3] =
        morvel::SignedFile::page_head + std::string("/Annots[10 0 R 91 0 R 92 0 R]>>");
    // Replaces the usual object 20, which is field and widget in one, by a field with two kids.
    // Its value stays object 21; without that entry the field would hold no signature.
    look.objects[20] = "<</FT/Sig/T(Signature2)/V 21 0 R/Kids[91 0 R 92 0 R]>>";
    look.objects[91] = widget + "300 400 460 440]>>";
    look.objects[92] = widget + "300 200 460 240]>>";
    return look;
}

// Empty, for the next signer.
Look second_field(const std::string& rect) {
    // Three objects have to agree: the page lists widget 20, the form lists it as a field, and
    // object 20 is a signature field without V, thus unsigned. Shown before the first sign(), the
    // empty field is part of what the first signer signed.
    return {
        .objects = {{3, morvel::SignedFile::page_head + std::string("/Annots[10 0 R 20 0 R]>>")},
                    {6, "<</Fields[10 0 R 20 0 R]/SigFlags 3>>"},
                    {20, "<</Type/Annot/Subtype/Widget/FT/Sig/T(Signature2)/Rect[" + rect +
                             "]/P 3 0 R>>"}}};
}

// Gives each test its own folder with two key files and its own engine, since googletest builds a
// new fixture for every test.
class CoveredPages : public testing::Test {
  protected:
    // The keys have to be there before a SignedFile signs with the folder's path. Two of them let
    // a test tell the first signer from the second.
    CoveredPages() {
        test::make_key_file(folder.path(), "signer");
        test::make_key_file(folder.path(), "second");
    }

    // Returns the verdict on the first signature alone, with page comparison switched on. Later
    // signatures may be in any state without failing a test that uses this.
    morvel::SignatureVerification judge(const morvel::SignedFile& file) {
        morvel::VerifyOptions options;
        options.comparer = pdf::signed_pages_comparer(engine);
        // With at(), a file in which no signature is found ends the test with an exception instead
        // of a read past the end of the list.
        return verify_pdf_signatures(options, file.bytes()).signatures.at(0);
    }

    // How pages differ from the signed ones since this comment came, which object 51 draws.
    auto compare_with_comment(const std::string& comment, const std::string& look,
                              const std::string& frame = "0 0 100 35") {
        // Calls the comparer directly, so tests can look at the kind of harm and the marked places
        // and need no second signature.
        morvel::SignedFile file = morvel::SignedFile(folder.path()).sign();
        // Has to be read before the update: the comparer tells the signed part from the later one
        // by this length.
        const std::size_t length = file.bytes()->size();
        // Page 3 is rewritten to list the comment, since an annotation that no page lists would
        // not be drawn. Tests use the state H, which multiplies colours: yellow over black stays
        // black, so a marker leaves the words readable.
        file.update({{{3, morvel::SignedFile::page_head + std::string("/Annots[10 0 R 50 0 R]>>")},
                      {50, comment},
                      {51, stream_object(look, "/Type/XObject/Subtype/Form/BBox[" + frame +
                                                   "]/Resources<</Font<</F1 5 0 R>>"
                                                   "/ExtGState<</H<</BM/Multiply>>>>>>")}}});
        // Names object 50, generation 0, on the first page as what came later. It is a variable
        // because the comparer takes a std::span, which only points at the elements and does not
        // keep them alive.
        const std::vector<morvel::DrawnPage> later{{0, {{{50, 0}, true}}}};
        return pdf::signed_pages_comparer(engine)(file.bytes(), std::nullopt)(length, later, true);
    }

    // Declared first, so it exists when the constructor writes the keys and is removed only after
    // the engine is gone.
    TempFolder folder;
    pdf::Engine engine;
};

// Each case signs the default page, adds a second signature with the given look, and asks about
// the first one. The list covers plain hiding, text that would change the amount, and drawings
// that viewers treat differently; the last kind counts as harm even where this engine paints
// nothing.
TEST_F(CoveredPages, ALaterSignatureMayNotHideWhatWasSigned) {
    // is_sound tells whether the first signature keeps a clean verdict, not whether the look is
    // well formed.
    struct Case {
        const char* name;
        bool is_sound;
        Look look;
    };
    // Positions are chosen against the signed text, which ends at x = 160.06. "A digit more"
    // starts at 150 + 10.06 = 160.06 and makes 1000 of 100; the one after a space starts at 172.
    // The line from very far has a slope of 0.1 and passes (52, 18.2), right across the "1". The
    // drawing that went far ends where it began, but shifts by 100000 * 100000 on its way, where
    // single precision loses the small offsets.
    for (const Case& test : {
             Case{"blank paper", true, drawing(beside_text, white + name)},
             Case{"name in another column", true, drawing("200 690 300 725", name)},
             Case{"name on the text", false, drawing(over_text, name)},
             Case{"veil on the text", false, drawing(over_text, "/G gs 0 g 0 0 999 999 re f")},
             Case{"text", false, drawing(over_text, white + name)},
             Case{"a digit more", false,
                  drawing("150 690 250 725", "BT /F1 24 Tf 10.06 10 Td (0) Tj ET")},
             Case{"a digit more after a space", false,
                  drawing("170 690 270 725", "BT /F1 24 Tf 2 10 Td (0) Tj ET")},
             Case{"struck out by a thin line", false,
                  drawing(over_text, "0.5 w 0 18 m 100 18 l S")},
             Case{"unseen text that can be copied", false,
                  drawing(over_text, "BT 3 Tr /F1 24 Tf 2 10 Td (Pay 900) Tj ET")},
             Case{"text that is cut off", false,
                  drawing(over_text, "0 0 0 0 re W n BT /F1 24 Tf 46 10 Td (9) Tj ET")},
             // Not every viewer draws these.
             Case{"a curve that goes nowhere", false,
                  drawing(over_text, "1 J 9 w 52 18 m 52 18 52 18 52 18 c S")},
             Case{"lines that go nowhere", false,
                  drawing(over_text, "1 J 9 w 52 18 m 52 18 l 52 18 l S")},
             Case{"a path that is only closed", false, drawing(over_text, "1 J 9 w 52 18 m h S")},
             Case{"the edge of an empty frame", false,
                  drawing(over_text, "1 J 1 j 9 w 52 18 0 0 re S")},
             Case{"a flat area", false, drawing(over_text, "20 18 m 50 18 90 18 90 18 c f")},
             Case{"an area of no size", false, drawing(over_text, "52 18 m 52 18 52 18 52 18 c f")},
             Case{"a spike", false, drawing(over_text, "99999 M 1 w 53 0 m 53 4 l 53.04 0 l S")},
             Case{"a line without width", false,
                  drawing(over_text, ".00001 .01 .0000001 13 52 10 cm 0 0 m 0 1 l S")},
             Case{"a flat pen", false,
                  drawing(over_text, ".00001 0 0 1 52 18 cm 13 w 0 0 m 1 0 l S")},
             Case{"an area without width", false,
                  drawing(over_text, ".00001 .01 .0000001 13 52 10 cm -9 0 20 1 re f")},
             Case{"a frame without width", false, drawing_in_flat_frame()},
             Case{"a flat picture", false, flat_picture()},
             Case{"a line from very far", false,
                  drawing(over_text, "9 w -900000 -89987 m 900000 90013 l S")},
             Case{
                 "a line of great width", false,
                 drawing(over_text, "100000 w 1000 0 0 1000 0 0 cm 1 w 1000000 w 0 99 m 9 99 l S")},
             Case{"moved between two points", false,
                  drawing(over_text, "9 w 0 18 m 50 18 l 1 0 0 1 900 0 cm S")},
             Case{"text that went far and came back", false,
                  drawing(over_text,
                          "1 0 0 1 -1000 0 cm BT /F1 24 Tf 1046 10 Td "
                          "[-2000000000000] TJ [2000000000000 (9)] TJ ET")},
             Case{"a drawing that went far and came back", false,
                  drawing(over_text,
                          "1 0 0 1 1000 0 cm 100000 0 0 100000 0 0 cm "
                          "1 0 0 1 100000 0 cm 1 0 0 1 -100000 0 cm "
                          ".01 0 0 .01 0 0 cm .01 0 0 .01 0 0 cm .1 0 0 .1 0 0 cm "
                          "1 0 0 1 -1000 0 cm 0 0 999 999 re f")},
             Case{"white text", false, drawing(over_text, "1 g BT /F1 4 Tf 42 20 Td (9) Tj ET")},
             Case{"a place of six numbers", false, drawing("300 400 460 440 70 690", name)},
             Case{"no room but a look", false, drawing("70 690 70 690", name)},
             Case{"a look only under the mouse",
                  false,
                  {beside_text, "/AP<</D 90 0 R>>", drawing("", name).objects}},
             Case{"text that is pressed flat", false,
                  drawing(beside_text, "BT /F1 1 Tf .01 0 0 18 2 10 Tm (not) Tj ET")},
             Case{"text outside its box", false,
                  drawing(beside_text, "BT /F1 24 Tf -84 262 Td (0) Tj ET")},
             Case{"seen by some though it says otherwise", false,
                  drawing(over_text, white, "/F 32")},
             Case{"pressed flat", false,
                  drawing(over_text, white, "", ">>/Matrix[1 0 0 .000001 0 0]/PieceInfo<<")},
             Case{"turned", true,
                  drawing(beside_text, name, "", ">>/Matrix[.8 .6 -.6 .8 0 0]/PieceInfo<<")},
             Case{"slanted", false,
                  drawing(beside_text, name, "", ">>/Matrix[1 9 0 1 0 0]/PieceInfo<<")},
             Case{"a place of seven numbers", false,
                  drawing(beside_text, name, "", ">>/Matrix[1 0 0 1 0 0 9]/PieceInfo<<")},
             Case{"moved very far", false,
                  drawing(over_text, white, "", ">>/Matrix[1 0 0 1 0 2147483648]/PieceInfo<<")},
             Case{"a number that some cut short", false,
                  drawing(over_text, "1 g 0 0 99 " + std::string(300, '0') + "99 re f")},
             Case{"a frame across it", false, drawing("60 690 119 725", "0 0 100 35 re S")},
             Case{"a 4 of a 1", false, drawing(over_text, "BT /F1 24 Tf 46 10 Td (4) Tj ET")},
             Case{"a point", false, drawing(over_text, "BT /F1 24 Tf 60 10 Td (.) Tj ET")},
             Case{"a comma below the line", false,
                  drawing(over_text, "BT /F1 24 Tf 60 7 Td (,) Tj ET")},
             Case{"one digit", false, drawing(over_digit, white)},
             Case{"note", false, note_below_field()},
             Case{"beyond the page", true, drawing("500 300 640 330", name)},
             Case{"a letter in another font", true, drawing(beside_text, letter_between)},
             Case{"a large box", false, drawing("10 10 600 680", name)},
             Case{"two places", false, in_two_places()},
             Case{"blackened", false, drawing(over_text, "0 g 0 0 999 999 re f")},
             Case{"only in print", false, drawing(over_text, white, "/F 36")},
             Case{"of a fixed size on the screen", false, drawing(beside_text, white, "/F 12")},
             Case{"in a layer", false, drawing(over_text, white, "/OC<</Type/OCG/Name(x)>>")},
             // What one viewer leaves out, another may show.
             Case{"hidden to some", false, drawing(over_text, white, "/F 2.0")},
             Case{"picture of 3 bits", false,
                  drawing(over_text, "100 0 0 35 0 0 cm BI /W 1 /H 1 /CS /G /BPC 3 ID x EI")},
             Case{"words without a gap", false, drawing(over_text, "1 g 0 0 999 999re f")},
             Case{"escaped operator", false, drawing(over_text, "1 g 0 0 999 999 r#65 f")},
             Case{"no ink", false,
                  drawing(over_text, "/N cs 1 scn 0 0 999 999 re f", "",
                          "/ColorSpace<</N[/Separation/None/DeviceGray<</FunctionType 2/Domain[0 "
                          "1]/N 1/C0[1]/C1[1]>>]>>")},
             Case{"numbers that some leave out", false,
                  drawing(over_text, "1 999 100000 999 -1 -1 cm 1 g 0 0 9 9 re f")},
             Case{"a drawing of no kind", false, drawing_of_no_kind()},
             Case{"a letter that is a drawing", false, letter_that_is_a_drawing()},
             // A drawing can tell at which size, or by which viewer, it is drawn.
             Case{"a shading on blank paper", false, drawing(beside_text, "/S sh")},
             Case{"text of no known kind", false,
                  drawing(beside_text, "BT 3.5 Tr /F1 9 Tf (Pay 900) Tj ET")},
             Case{"a colour of two numbers", false, drawing(beside_text, "0 1 g 0 0 9 9 re f")},
             Case{"a colour with a number too many", false,
                  drawing(over_text, "/DeviceGray cs 1 0 sc 0 0 999 999 re f")},
             Case{"group under a veil", false, group_under_veil(over_text)},
             Case{"group under a veil on blank paper", true, group_under_veil(beside_text)},
             Case{"odd opacity", false, drawing(over_text, white, "", "/Pattern<</T<</ca(0)>>>>")},
             Case{"width below zero", false, drawing(over_text, "1 G -99 w 0 9 m 99 9 l S")},
             Case{"script", false, drawing(beside_text, name, "/A<</S/JavaScript/JS(x)>>")},
             Case{"link", false, drawing(beside_text, name, "/A<</S/URI/URI(http://a)>>")},
             Case{"background", false, Look{over_text, "/MK<</BG[1 1 1]>>"}},
             Case{"border", false, Look{over_text, "/MK<</BC[1 1 1]>>/BS<</W 90>>"}},
         }) {
        // The cases share the same checks, so without this a failure would not tell which one it
        // was.
        SCOPED_TRACE(test.name);
        // show before sign: the look is in the revision that the second signature covers, as it is
        // when somebody signs with a visible name.
        const auto first =
            judge(morvel::SignedFile(folder.path()).sign().show(test.look).sign("second"));
        // An unsound case only has to give something other than Yes here, and NotDetermined would
        // do. The next check closes that gap by asking for a definite finding of change.
        EXPECT_EQ(first.covers_latest_revision == morvel::Answer::Yes, test.is_sound);
        EXPECT_EQ(first.modified_after_signing, !test.is_sound) << first.summary;
    }
}

// The second signature has no look of its own here and only the third covers the text, so a
// finding that blamed the next signer rather than the right one would fail.
TEST_F(CoveredPages, TheFindingSaysWhoAndWhere) {
    const auto file = morvel::SignedFile(folder.path())
                          .sign()
                          .sign("second")
                          .show(drawing(over_text, white))
                          .sign("second");
    const auto first = judge(file);
    // ASSERT and not EXPECT, because the lines below read element 0. Pages are counted from 0.
    ASSERT_EQ(first.hidden_content.size(), 1U);
    EXPECT_EQ(first.hidden_content[0].page, 0U);
    EXPECT_EQ(first.hidden_content[0].field_name, "Signature3");
}

// Boxes are mostly empty: one can lie around the names of those who signed before.
TEST_F(CoveredPages, ABoxAroundTheNameOfTheFirstSignerHidesNothing) {
    morvel::SignedFile file(folder.path());
    // Number of the look's object. Each signature gets its own, 90 to 92, so a later one does not
    // rewrite what an earlier one shows.
    int look = 90;
    // The third box, 290 340 470 460, encloses the first but not the second. Its form is 40 high
    // and stretched to 120, so the name starts at 340 + 6 * 3 = 358 and its capitals reach about
    // 382, below the first box, which begins at 400. The boxes overlap but the ink does not.
    for (const char* rect : {beside_text, "300 200 460 240", "290 340 470 460"}) {
        file.show({rect,
                   "/AP<</N " + std::to_string(look) + " 0 R>>",
                   {{look, stream_object("BT /F1 11 Tf 2 6 Td (Jelena Simic) Tj ET",
                                         "/Type/XObject/Subtype/Form/BBox[0 0 160 40]/Resources<<"
                                         "/Font<</F1 5 0 R>>>>")}}});
        // Moves on to the next object number and picks the key in one step: the first round still
        // compares 90 and signs as "signer", the other two as "second".
        file.sign(look++ == 90 ? "signer" : "second");
    }
    const auto first = judge(file);
    EXPECT_FALSE(first.modified_after_signing) << first.summary;
}

// They can say that they are as large as half a page.
TEST_F(CoveredPages, LettersThatAreDrawingsTakeNoMoreRoomThanTheirInk) {
    morvel::SignedFile file(folder.path());
    // Replaces the page's words and its font before signing. The letters claim 20 em to each side,
    // or 240 units at 12 point, so the first one, at x = 72, would reach 312 and cover the frame
    // that starts at 300. Their ink is .4 by .6 em, and with a width of .6 the eight letters end
    // at 72 + 8 * 7.2 = 129.6.
    file.update({{{4, stream_object("BT /F1 12 Tf 72 420 Td (11111111) Tj ET")},
                  {5,
                   "<</Type/Font/Subtype/Type3/FontBBox[-20 -20 20 20]/FontMatrix[1 0 0 1 0 0]"
                   "/FirstChar 49/LastChar 49/Widths[.6]/Encoding<</Differences[49/one]>>"
                   "/CharProcs<</one 60 0 R>>>>"},
                  {60, stream_object(".6 0 -20 -20 20 20 d1 0 0 .4 .6 re f")}}});
    // Lies at the height of the letters but far to the right of their ink. It counts as harm if
    // the boxes that the font declares are believed.
    const Look frame = drawing("300 400 400 435", "0 0 100 35 re S");
    const auto first = judge(file.sign().show(frame).sign("second"));
    EXPECT_FALSE(first.modified_after_signing) << first.summary;
}

// The same file is judged when it is opened, before it is signed, and whenever somebody asks.
TEST_F(CoveredPages, AFileIsComparedOnce) {
    std::atomic<int> count = 0;
    morvel::VerifyOptions options;
    // Wraps the real comparer. The outer call opens a file and is not counted; the returned
    // function counts each comparison and passes it on. It holds count by reference, so count has
    // to outlive options.
    options.comparer = [&](const auto& pdf, const auto& password) {
        return
            [&count, compare = pdf::signed_pages_comparer(engine)(pdf, password)](
                std::uint64_t length, std::span<const morvel::DrawnPage> later, bool others_too) {
                ++count;
                return compare(length, later, others_too);
            };
    };
    auto file = morvel::SignedFile(folder.path()).sign();
    // Reads the bytes anew on each call, so the same lambda serves the file before and after it
    // grows.
    const auto is_changed = [&] {
        return verify_pdf_signatures(options, file.bytes()).signatures.at(0).modified_after_signing;
    };
    EXPECT_FALSE(is_changed());
    EXPECT_EQ(count, 0);  // nothing follows
    file.show(drawing(beside_text, name)).sign("second");
    // Asked twice about the same bytes, the verifier may compare only once. If the result were not
    // kept, the count below would be 2.
    EXPECT_FALSE(is_changed());
    EXPECT_FALSE(is_changed());
    EXPECT_EQ(count, 1);
    // Uses object 91 and not the helper, which always writes object 90: that one holds the second
    // signature's look, and rewriting it would change more than this test is about.
    const std::string box = "/Type/XObject/Subtype/Form/BBox[0 0 100 35]/Resources<<>>";
    file.show({over_text, "/AP<</N 91 0 R>>", {{91, stream_object(white, box)}}}).sign("second");
    // The file has grown, so the earlier result no longer answers for it. Two signatures now have
    // something after them and each needs its own comparison, which takes the count from 1 to 3.
    EXPECT_TRUE(is_changed());
    EXPECT_EQ(count, 3);  // with what each of the first two has signed
}

// Viewers find the end of a stream themselves where its length is wrong.
TEST_F(CoveredPages, SignedTextCountsThoughItsLengthIsWrong) {
    morvel::SignedFile file(folder.path());
    // Written by hand to give it the wrong length. A reader that trusts the 3 keeps only "BT " and
    // finds a page without words, on which the white ground would seem to hide nothing.
    file.update({{{4, "<</Length 3>>stream\nBT /F1 24 Tf 72 700 Td (Pay 100) Tj ET\nendstream"}}});
    file.sign().show(drawing(over_text, white)).sign("second");
    EXPECT_TRUE(judge(file).modified_after_signing);
}

// As handwriting does.
TEST_F(CoveredPages, APenMayCrossWords) {
    // Just as large as the look's box, so the pen's (21, 14) is the page's (321, 414), where each
    // print below begins.
    const std::string rect = "300 400 400 435";
    // Three joined curves that swing up and down across the print. The end, at x = 120, lies
    // outside the box of 100 and is cut off.
    const Look pen =
        drawing(rect, "1.2 w 5 12 m 20 45 30 -5 40 20 c 50 40 60 0 70 15 c 90 30 100 5 120 18 c S");
    const auto text = [](const std::string& word) {
        return "BT /F1 11 Tf 321 414 Td (" + word + ") Tj ET";
    };
    // As in scans, of which nobody knows what they say.
    const std::string letter = "321 414 1.5 8 re 321 414 5 1.5 re f ", moved = "q 1 0 0 1 8 0 cm ";
    // Words and shapes like letters may be crossed. Digits may not, nor may two bare upright bars,
    // since these look just like 11 and a stroke could change the amount.
    const std::pair<std::string, bool> cases[] = {
        {text("signature"), true},
        {text("100"), false},
        {letter + moved + letter + "Q", true},
        {"321 414 1.5 8 re 326 414 1.5 8 re f", false},
    };
    // The print is in the file before the first sign(), the pen comes with the second signature.
    for (const auto& [print, is_sound] : cases) {
        morvel::SignedFile file(folder.path());
        file.update({{{4, stream_object(print)}}});
        const auto first = judge(file.sign().show(pen).sign("second"));
        EXPECT_EQ(first.modified_after_signing, !is_sound) << print << first.summary;
    }
}

TEST_F(CoveredPages, AFieldOverTheTextGivesNobodyTheRightToReplaceIt) {
    // The empty field is shown before the first signature, so the first signer knew of it. That
    // permits signing there, not hiding the words under it.
    morvel::SignedFile file(folder.path());
    file.show(second_field(over_text));
    // White ground first, then black text at (2, 10), so "Pay 900" stands exactly where "Pay 100"
    // was.
    const Look amount = drawing(over_text, white + "0 g BT /F1 24 Tf 2 10 Td (Pay 900) Tj ET");
    const auto first = judge(file.sign().show(amount).sign("second"));
    EXPECT_TRUE(first.modified_after_signing) << first.summary;
}

// Viewers give some empty fields a look of their own: lists an arrow, boxes a frame.
TEST_F(CoveredPages, TheNextSignerMayFillInWhatIsEmpty) {
    // Each case gives a kind of field, its entries while it is empty, and those after the second
    // signer has filled it. Both revisions put the field together in the same way, so they differ
    // by these entries alone.
    struct Case {
        const char* field;
        const char* entries;  // while it is empty
        const char* filled;
    };
    for (const Case& test : {
             Case{"/FT/Ch/Ff 131072/Opt[(small)(large)]", "", "/V(large)/I[1]/AP<</N 51 0 R>>"},
             // Some programs write colours anew, with other digits.
             Case{"/FT/Btn/AP<</N<</Yes 51 0 R>>>>", "/V/Off/AS/Off/MK<</CA(4)/BG[1.0]>>",
                  "/V/Yes/AS/Yes/MK<</CA(4)/BG[1]>>"},
             Case{"/FT/Tx", "", "/V(large)/MK<<>>/AP<</N 51 0 R>>"},
         }) {
        SCOPED_TRACE(test.field);
        morvel::SignedFile file(folder.path());
        // Writes one revision and signs it. Page, field and the field's look are written each
        // time; in the first round of the list and the text field nothing refers to look 51 yet.
        // Object 90 is rewritten too, but with the same content, so the first signer's name stays
        // as it was.
        const auto sign = [&](const std::string& fields, const std::string& entries,
                              const std::string& rect) {
            Look look = drawing(rect, name);
            look.objects[3] = morvel::SignedFile::page_head + ("/Annots[50 0 R " + fields + "]>>");
            look.objects[50] = "<</Subtype/Widget/T(Size)/F 4/Rect[300 300 420 320]" +
                               (test.field + entries) + ">>";
            look.objects[51] =
                stream_object("BT /F1 12 Tf 2 5 Td (large) Tj ET",
                              "/Type/XObject/Subtype/Form/BBox[0 0 120 20]/Resources<<"
                              "/Font<</F1 5 0 R>>>>");
            file.show(look).sign();
        };
        // The first signature is put higher up, at 500, so it touches neither the field at 300 nor
        // the second signature at 400.
        sign("10 0 R", test.entries, "300 500 460 540");
        sign("10 0 R 20 0 R", test.filled, beside_text);
        const auto first = judge(file);
        EXPECT_FALSE(first.modified_after_signing) << first.summary;
        // Filling in is allowed but has to be told. The summary counts pages from 1, unlike the
        // page numbers in the findings.
        EXPECT_NE(first.summary.find("the field \"Size\" on page 1"), std::string::npos)
            << first.summary;
    }
}

// With other programs, too, before the next signer comes, who then vouches for it.
TEST_F(CoveredPages, WhatWasFilledInAfterSigningCanBeSigned) {
    // The same dictionary in both revisions but for the entries, so being filled in is the only
    // change to the field.
    const auto field = [](const std::string& entries) {
        return "<</Subtype/Widget/FT/Tx/T(Size)/F 4/Rect[300 300 420 320]" + entries + ">>";
    };
    const std::string page = stream_object("BT /F1 24 Tf 72 700 Td (Pay 900) Tj ET");
    morvel::SignedFile file(folder.path());
    Look look = drawing("300 500 460 540", name);
    look.objects[3] = morvel::SignedFile::page_head + std::string("/Annots[50 0 R 10 0 R]>>");
    look.objects[50] = field("");
    // The value comes through update after sign(), so no signature covers it yet.
    file.show(look).sign().update(
        {.objects = {{50, field("/V(large)/AP<</N 51 0 R>>")},
                     {51, stream_object("BT /F1 12 Tf 2 5 Td (large) Tj ET",
                                        "/Type/XObject/Subtype/Form/BBox[0 0 120 20]/Resources<<"
                                        "/Font<</F1 5 0 R>>>>")}}});
    const auto first = judge(file);
    EXPECT_FALSE(first.modified_after_signing) << first.summary;
    // The late value is reported as an addition, which is what the next signer gets to see and
    // vouch for.
    EXPECT_EQ(first.later_additions.size(), 1U);
    // Takes the current bytes at each call: first the file with the filled field, then the one
    // whose page was replaced as well.
    const auto require = [&] {
        require_signable({.bytes = file.bytes(), .comparer = pdf::signed_pages_comparer(engine)},
                         "next");
    };
    EXPECT_NO_THROW(require());
    // Now the signed text itself says "Pay 900". That is no filling in, and the next signer must
    // be stopped.
    file.update({.objects = {{4, page}}});
    EXPECT_THROW(require(), AppError);
}

// Nobody forbade it.
TEST_F(CoveredPages, ANoteOnASignedPaperIsToldAndTheNextOneCanSign) {
    morvel::SignedFile file = morvel::SignedFile(folder.path()).sign();
    // Object 50 is a note without a look and is listed beside the signature's widget 10. No second
    // signature follows: the note alone has to be reported and must not count as a change.
    file.update(
        {.objects = {{3, morvel::SignedFile::page_head + std::string("/Annots[10 0 R 50 0 R]>>")},
                     {50,
                      "<</Type/Annot/Subtype/Text/Contents(Call me)/F 4"
                      "/Rect[300 400 320 420]>>"}}});
    const auto first = judge(file);
    EXPECT_FALSE(first.modified_after_signing) << first.summary;
    ASSERT_EQ(first.later_additions.size(), 1U);
    // The kind tells a comment from a field or signature. The place has to be there too, although
    // the file brings no drawing for the note.
    EXPECT_EQ(first.later_additions[0].kind, morvel::LaterAddition::Kind::Comment);
    EXPECT_FALSE(first.later_places.empty());
    EXPECT_NO_THROW(require_signable(
        {.bytes = file.bytes(), .comparer = pdf::signed_pages_comparer(engine)}, "next"));
}

// A list without a value shows its options, and nothing forces it to show them for ever.
TEST_F(CoveredPages, TheNextSignerMayNotReplaceWhatAnEmptyFieldShows) {
    // Both rounds store the same value, 150 EUR, and only the drawn text differs. A check that
    // trusted V would pass both.
    for (const char* chosen : {"150 EUR", "900 EUR"}) {
        morvel::SignedFile file(folder.path());
        // Field and look are written in each revision. The first time there is no V, yet the look
        // already shows the option, so the first signer saw an amount.
        const auto sign = [&](const std::string& fields, const std::string& entries,
                              const std::string& shown, const std::string& rect) {
            Look look = drawing(rect, name);
            look.objects[3] = morvel::SignedFile::page_head + ("/Annots[50 0 R " + fields + "]>>");
            look.objects[50] =
                "<</Subtype/Widget/FT/Ch/T(Sum)/Opt[(150 EUR)]/F 4/Rect[300 300 420 320]" +
                entries + "/AP<</N 51 0 R>>>>";
            look.objects[51] = stream_object("BT /F1 12 Tf 2 5 Td (" + shown + ") Tj ET",
                                             "/Type/XObject/Subtype/Form/BBox[0 0 120 20]"
                                             "/Resources<</Font<</F1 5 0 R>>>>");
            file.show(look).sign();
        };
        sign("10 0 R", "", "150 EUR", "300 500 460 540");
        sign("10 0 R 20 0 R", "/V(150 EUR)/I[0]", chosen, beside_text);
        const auto first = judge(file);
        // Compared through std::string, because two const char* would be compared by address and
        // not by their letters.
        EXPECT_EQ(first.modified_after_signing, chosen != std::string("150 EUR")) << first.summary;
    }
}

// Whatever the file says about its own changes.
TEST_F(CoveredPages, EveryPageIsComparedAsTheViewerShowsIt) {
    struct Case {
        const char* name;
        bool is_changed;
        std::map<int, std::string> objects;
    };
    // A std::string, so the cases can append to it with +.
    const std::string page = morvel::SignedFile::page_head;
    const std::string other = stream_object("BT /F1 24 Tf 72 700 Td (Pay 900) Tj ET");
    // In the third case the key Contents is followed by the byte 0B, which is no white space in
    // PDF and so makes it a different name. A viewer that drops the byte reads a second Contents
    // and may show object 4, while others show object 80. The size 612.001 against 612 is a
    // difference that nobody could see.
    for (const Case& test : {
             Case{"the same words from other bytes",
                  false,
                  {{4, stream_object("BT /F1 24.0 Tf 72 700 Td (Pay) Tj ( 100) Tj ET")}}},
             Case{"other words", true, {{4, other}}},
             Case{"a name with a sign that some leave out",
                  true,
                  {{3, page + " /Contents 80 0 R/Contents\x0B 4 0 R/Annots[10 0 R]>>"},
                   {80, other}}},
             Case{"one page less", true, {{2, "<</Type/Pages/Kids[]/Count 0>>"}}},
             Case{"a size with fewer digits",
                  false,
                  {{3,
                    "<</Type/Page/Parent 2 0 R/MediaBox[0 0 612.001 792]/Resources<</Font<<"
                    "/F1 5 0 R>>>>/Contents 4 0 R/Annots[10 0 R]>>"}}},
         }) {
        SCOPED_TRACE(test.name);
        morvel::SignedFile file = morvel::SignedFile(folder.path()).sign();
        const std::size_t length = file.bytes()->size();
        file.update({test.objects});
        // The list of later drawings is empty: nothing is admitted, so the change has to be found
        // by comparing the pages themselves.
        const auto compared =
            pdf::signed_pages_comparer(engine)(file.bytes(), std::nullopt)(length, {}, true);
        ASSERT_TRUE(compared);
        // Stays 1 even where the page is gone: the signed page counts as compared, and its loss is
        // the harm.
        EXPECT_EQ(compared->compared_count, 1U);
        EXPECT_EQ(compared->harms.size(), test.is_changed ? 1U : 0U);
    }
}

TEST_F(CoveredPages, NobodyKnowsWhatLaterLooksDoUnlessTheyAreDrawn) {
    const auto file =
        morvel::SignedFile(folder.path()).sign().show(drawing(beside_text, name)).sign("second");
    // Empty options have no comparer. The verifier must then not answer Yes, although a look of
    // this kind is harmless once it is compared.
    EXPECT_EQ(
        morvel::verify_pdf_signatures({}, file.bytes()).signatures.at(0).covers_latest_revision,
        morvel::Answer::NotDetermined);
}

// "Draft" in light grey, or what stands beyond the part that most viewers show.
TEST_F(CoveredPages, PaleAndCroppedTextCounts) {
    // Grey of 0.95 is only a twentieth away from white, so a coarse test for ink would miss it and
    // let the white ground pass.
    for (const std::string ink : {"0.9", "0.95"}) {
        morvel::SignedFile pale(folder.path());
        pale.update({{{4, stream_object(ink + " g BT /F1 24 Tf 72 700 Td (Pay 100) Tj ET")}}});
        pale.sign().show(drawing(over_text, white)).sign("second");
        EXPECT_TRUE(judge(pale).modified_after_signing);
    }

    morvel::SignedFile cropped(folder.path());
    // The box is set on the parent, from which pages inherit it. It ends at y = 600, so the words
    // at 700 are in the file but outside what is shown.
    cropped.update({{{2, "<</Type/Pages/Kids[3 0 R]/Count 1/CropBox[0 0 612 600]>>"}}}).sign();
    EXPECT_TRUE(
        judge(cropped.show(drawing(over_text, white)).sign("second")).modified_after_signing);
}

// What is allowed, but people should know of.
TEST_F(CoveredPages, WhatLaterSignersMayAddIsNamedAndMarked) {
    struct Case {
        const char* name;
        std::string page, look;
    };
    // The look lies at 300 400 400 435 with unchanged units, so its y = 20 is the line at 420.
    // Distances decide most cases: "Buyer:" from 250 ends at 284.7 and leaves 15 units, "Buyer"
    // from 266 ends at 297.3 and leaves under 3. The new 9 ends at 326.7, over 23 units before the
    // signed 1 at 350, so the two do not read as one number.
    for (const Case& test : {
             Case{"on blank paper", "", name},
             Case{"through a line", "280 420 m 480 420 l S", name},
             Case{"over a line", "280 420 m 480 420 l S", white + name},
             Case{"in a tinted box", "0.95 g 290 390 120 60 re f", white + name},
             Case{"over the edge of one", "0.9 g 290 390 60 60 re f", white + name},
             Case{"a box beside its label", "BT /F1 12 Tf 250 410 Td (Buyer:) Tj ET",
                  "0 0 100 35 re S " + name},
             Case{"a box close to its label", "BT /F1 12 Tf 266 410 Td (Buyer) Tj ET",
                  "0 0 100 35 re S BT /F1 8 Tf 8 6 Td (Signed by B) Tj ET"},
             Case{"a long line of which little is seen", "BT /F1 9 Tf 300 394 Td (Ina) Tj ET",
                  "1 G 0 0 m 100 0 l S 0 G 0 0 m 5 0 l S"},
             Case{"a digit made of two", "",
                  "BT /F1 12 Tf 20 10 Td (3) Tj -1 0 0 1 27 10 Tm (3) Tj ET"},
             Case{"a digit in the next cell", "BT /F1 12 Tf 350 410 Td (1) Tj ET",
                  "BT /F1 12 Tf 20 10 Td (9) Tj ET"},
             Case{"an amount in a column of others", "BT /F1 12 Tf 320 430 Td (100) Tj ET",
                  "BT /F1 12 Tf 20 10 Td (900) Tj ET"},
             Case{"a word in the blank of a sentence",
                  "BT /F1 12 Tf 250 410 Td (a rent of) Tj 110 0 Td (euros) Tj ET",
                  "BT /F1 12 Tf 20 10 Td (nine) Tj ET"},
             Case{"a number on the line of a sentence",
                  "BT /F1 12 Tf 250 410 Td (Pay ______________ euros) Tj ET",
                  "BT /F1 12 Tf 40 10 Td (900) Tj ET"},
             Case{"beside the ink of a scan, which may be an amount", "280 404 5 9 re f", name},
             // What stands apart is marked on its page, and that is all.
             Case{"a word apart from a label", "BT /F1 12 Tf 250 410 Td (Buyer:) Tj ET", name},
             Case{"a tick in a box", "300 400 18 18 re S BT /F1 12 Tf 330 405 Td (I agree) Tj ET",
                  "2 w 2 9 m 7 2 l 17 17 l S"},
             Case{"an amount in the next cell",
                  "200 400 90 20 re 290 400 90 20 re S BT /F1 12 Tf 210 405 Td (Total) Tj ET",
                  "BT /F1 12 Tf 20 5 Td (900) Tj ET"},
             Case{"a date on a line", "BT /F1 12 Tf 250 410 Td (Due on ____________) Tj ET",
                  "BT /F1 12 Tf 10 11 Td (1 May) Tj ET"},
             Case{"an amount below the head of a column", "BT /F1 12 Tf 320 430 Td (Total) Tj ET",
                  "BT /F1 12 Tf 20 10 Td (900) Tj ET"},
             Case{"on a line between words",
                  "BT /F1 11 Tf 268 410 Td (Buyer: __________________ Ana) Tj ET", name},
             Case{"a frame on the letters below",
                  "BT /F1 9 Tf 300 394 Td (Buyer, place and date) Tj ET",
                  "0 0 100 35 re S " + name},
         }) {
        SCOPED_TRACE(test.name);
        morvel::SignedFile file(folder.path());
        // A case with an empty page text signs a blank page.
        file.update({{{4, stream_object(test.page)}}}).sign();
        const auto first = judge(file.show(drawing("300 400 400 435", test.look)).sign("second"));
        EXPECT_FALSE(first.modified_after_signing) << first.summary;
        // Exactly one: the second signature is named once, by field and page, and the signed print
        // is not reported with it.
        ASSERT_EQ(first.later_additions.size(), 1U) << first.summary;
        EXPECT_EQ(first.later_additions[0].field_name, "Signature2");
        EXPECT_EQ(first.later_additions[0].page, 0U);
        EXPECT_FALSE(first.later_places.empty());
    }
}

// "900" in a state of its own.
Look in_state(const std::string& state) {
    // Puts the text one form deeper, so the graphics state applies to the inner content and not to
    // the signature's own form. state has to bring its own brackets.
    Look look = drawing(beside_text, "/X Do", "", "/XObject<</X 91 0 R>>");
    look.objects[91] =
        stream_object("/Z gs BT /F1 12 Tf 4 6 Td (900) Tj ET",
                      "/Type/XObject/Subtype/Form/BBox[0 0 100 35]/Resources<</Font<</F1 5 0 R>>"
                      "/ExtGState<</Z" +
                          state + ">>>>");
    return look;
}

TEST_F(CoveredPages, WhatOtherProgramsMayShowOtherwiseIsUnclear) {
    struct Case {
        const char* name;
        bool is_unclear;
        Look look;
    };
    // Draws "900" after the given operators, on blank paper. Whatever they do to the colour or
    // leave invalid is all that differs between the cases.
    const auto coloured = [](const std::string& colour, const std::string& spaces = "") {
        return drawing(beside_text, colour + " BT /F1 12 Tf 4 6 Td (900) Tj ET", "",
                       "/ColorSpace<<" + spaces + ">>");
    };
    const std::string grey = "[/CalGray<</WhitePoint[1 1 1]>>]";
    // A case is unclear where viewers may reasonably differ. "cs" sets the colour back to black,
    // so "1 g /DeviceGray cs" is white to a viewer that skips this. The indexed space has entries
    // 0 and 1, so 5 lies outside its table. letter_between saves and restores the state within a
    // text, which PDF does not allow: it does the first signature no harm, as tested above, but
    // remains unclear.
    for (const Case& test : {
             Case{"blue", false, coloured("0 0 1 rg")},
             Case{"a space with its colour", false, coloured("/DeviceRGB cs 0 0 1 sc")},
             Case{"a space that begins with black", true, coloured("1 g /DeviceGray cs")},
             Case{"a colour that the table lacks", true,
                  coloured("/I cs 5 sc", "/I[/Indexed/DeviceGray 1<00FF>]")},
             Case{"another grey for all", true, coloured("0.5 g", "/DefaultGray" + grey)},
             Case{"words with a tag", false, coloured("/Span<</MCID 0>>BDC EMC")},
             Case{"a space without a name", true, coloured("cs")},
             Case{"a text without letters", true, coloured("Tj")},
             Case{"properties of nothing", true, coloured("BDC EMC")},
             Case{"a letter in another font", true, drawing(beside_text, letter_between)},
             Case{"half clear", false, in_state("<</ca 0.5/BM/Normal/SMask/None>>")},
             Case{"under a mask", true, in_state("<</SMask<</S/Alpha/G 90 0 R>>>>")},
             Case{"turned round", true, in_state("<</TR<</FunctionType 2/Domain[0 1]/N 1>>>>")},
             Case{"with an unknown entry", true, in_state("<</New 1>>")},
             Case{"under a veil that is no number", true, in_state("<</ca(1)>>")},
             Case{"another colour by the name of grey", true,
                  coloured("/DeviceGray cs 0 sc", "/DeviceGray" + grey)},
             Case{"of which nothing is seen", true, coloured("1 g")},
         }) {
        SCOPED_TRACE(test.name);
        const auto first =
            judge(morvel::SignedFile(folder.path()).sign().show(test.look).sign("second"));
        // An unclear look is still a single addition. The flag qualifies it and neither replaces
        // nor doubles it.
        ASSERT_EQ(first.later_additions.size(), 1U) << first.summary;
        EXPECT_EQ(first.later_additions[0].is_unclear, test.is_unclear);
    }
}

// Where the form asks for it, other programs draw what a field's look does not say.
TEST_F(CoveredPages, ValuesThatOtherProgramsDrawAnewAreUnclear) {
    // The box has a look for each state, the list keeps one look for all values, and the text
    // field gets its look only when it is filled.
    const std::string box = "/FT/Btn/AP<</N<</Yes 51 0 R/Off 52 0 R>>>>", text = "/FT/Tx",
                      list = "/FT/Ch/Ff 131072/Opt[(100)(900)]/AP<</N 51 0 R>>";
    struct Case {
        std::string field;
        const char *empty, *filled;
        bool is_unclear;
    };
    // Unclear means that value and look disagree or that a script has a say. The second box has
    // the value Yes but shows Off; the list selects option 1, "900", while its look still says
    // 100. A viewer that draws fields anew would show something else than what was compared.
    for (const Case& test : {
             Case{box, "/V/Off/AS/Off", "/V/Yes/AS/Yes", false},
             Case{box, "/V/Off/AS/Off", "/V/Yes/AS/Off", true},
             Case{text, "", "/V(100)/AP<</N 51 0 R>>", false},
             Case{text + "/AA<</F<</S/JavaScript/JS(event.value=\"900\")>>>>", "",
                  "/V(900)/AP<</N 51 0 R>>", true},
             Case{list, "", "/I[1]", true},
         }) {
        SCOPED_TRACE(test.field + test.filled);
        const auto field = [&](const char* entries) {
            return "<</Subtype/Widget/T(Sum)/F 4/Rect[300 300 420 320]" + test.field + entries +
                   ">>";
        };
        const auto look = [](const std::string& content) {
            return stream_object(content,
                                 "/Type/XObject/Subtype/Form/BBox[0 0 120 20]/Resources<<"
                                 "/Font<</F1 5 0 R>>>>");
        };
        morvel::SignedFile file(folder.path());
        Look draft;
        // The form sets NeedAppearances, which asks viewers to build the looks of fields
        // themselves. It has to be in the signed revision too, or the test would also see that
        // setting change.
        draft.objects = {
            {3, morvel::SignedFile::page_head + std::string("/Annots[50 0 R 10 0 R]>>")},
            {6, "<</Fields[50 0 R 10 0 R]/SigFlags 3/NeedAppearances true>>"},
            {50, field(test.empty)},
            {51, look("BT /F1 12 Tf 2 5 Td (100) Tj ET")},
            {52, look("")}};
        file.show(draft).sign();
        // A fresh look for the second signature. Objects 51 and 52 are not repeated: they stay
        // valid from the earlier revision, so the field's looks are the same before and after.
        draft = drawing(beside_text, name);
        draft.objects[3] =
            morvel::SignedFile::page_head + std::string("/Annots[50 0 R 10 0 R 20 0 R]>>");
        draft.objects[6] = "<</Fields[50 0 R 10 0 R 20 0 R]/SigFlags 3/NeedAppearances true>>";
        draft.objects[50] = field(test.filled);
        file.show(draft).sign("second");
        const auto first = judge(file);
        EXPECT_FALSE(first.modified_after_signing) << first.summary;
        // Looked up by name, since the list also holds the second signature itself and its order
        // is not what is tested.
        const auto found =
            std::ranges::find(first.later_additions, "Sum", &morvel::LaterAddition::field_name);
        ASSERT_NE(found, first.later_additions.end()) << first.summary;
        EXPECT_EQ(found->is_unclear, test.is_unclear);
    }
}

// Ink that is no text can be an amount in a scan.
TEST_F(CoveredPages, OnlyWordsMayBeTouched) {
    struct Case {
        const char* name;
        bool is_sound;
        std::string print, look;
    };
    // At 9 point the capitals of this text reach about 400.5, so the frame's lower edge at 400
    // runs just through their tops. The outlines reach from 392 to 401 and are touched in the same
    // way.
    const std::string text = "BT /F1 9 Tf 300 394 Td ",
                      outlines = "300 392 3 9 re 306 392 3 9 re f";
    // The same stroke can be fine or not, depending on what it meets: a frame may graze a word but
    // not digits, and a short line on outlines could add to a number. The letter "a" is sound
    // because it falls into a gap: "is" ends near 309, "it" begins near 329, and the letter fills
    // 316 to 323.
    for (const Case& test : {
             Case{"a frame on a word", true, text + "(Buyer) Tj ET", "0 0 100 35 re S"},
             Case{"a frame on digits", false, text + "(1 March) Tj ET", "0 0 100 35 re S"},
             Case{"a line through a word", false, "BT /F1 12 Tf 300 414 Td (is not liable) Tj ET",
                  "11 17 m 30 17 l S"},
             Case{"a wave through a word", false, "BT /F1 12 Tf 300 414 Td (is not liable) Tj ET",
                  "11 17 m 15 19 l 20 16 l 25 19 l 30 16 l S"},
             Case{"a letter between words", true, "BT /F1 12 Tf 300 414 Td (is      it) Tj ET",
                  "BT /F1 12 Tf 16 14 Td (a) Tj ET"},
             Case{"a frame on outlines", true, outlines, "0 0 100 35 re S"},
             Case{"a short line on outlines", false, outlines, "0 0 m 5 0 l S"},
             Case{"a ground that hides the tops of letters", false,
                  "BT /F1 9 Tf 300 394.5 Td (Time) Tj ET", white},
         }) {
        SCOPED_TRACE(test.name);
        morvel::SignedFile file(folder.path());
        file.update({{{4, stream_object(test.print)}}}).sign();
        const auto first = judge(file.show(drawing("300 400 400 435", test.look)).sign("second"));
        EXPECT_EQ(first.modified_after_signing, !test.is_sound) << first.summary;
    }
}

// A clause that comes below what was signed looks like a part of it.
TEST_F(CoveredPages, WhatIsNewIsMarkedAndNothingElse) {
    const std::string clause = "BT /F1 4 Tf 2 10 Td (5. Ana pays the rest) Tj ET";
    // Marks are given as shares of the visible part of the page, counted from its top. With 300
    // cut off below, that part is 492 high and no longer 792, so a mark scaled by the whole page
    // would fail in the second round.
    for (const double bottom : {0.0, 300.0}) {  // of the part of the page that people see
        SCOPED_TRACE(bottom);
        morvel::SignedFile file(folder.path());
        file.update({{{2, "<</Type/Pages/Kids[3 0 R]/Count 1/CropBox[0 " + std::to_string(bottom) +
                              " 612 792]>>"}}});
        // The frame surrounds the signed words as well; only the clause in it is new. It is
        // stretched 4 times in height, so the clause has its baseline at 600 + 10 * 4 = 640 and is
        // 16 point tall.
        const auto first =
            judge(file.sign().show(drawing("60 600 600 740", clause)).sign("second"));
        EXPECT_FALSE(first.modified_after_signing) << first.summary;
        ASSERT_FALSE(first.later_places.empty());
        // The "y" of the signed words reaches down to about 695, and the clause stays above 630.
        // Marks have to lie between the two, and be less than 30 high although the frame is 140.
        const double height = 792 - bottom, end_of_text = (792 - 695) / height;
        const double end_of_clause = (792 - 630) / height;
        for (const morvel::LaterPlace& place : first.later_places) {
            EXPECT_GT(place.rect.y, end_of_text);
            EXPECT_LT(place.rect.y + place.rect.height, end_of_clause);
            EXPECT_LT(place.rect.height, 30 / height);
        }
    }
}

// Nothing but the marks tells people of it: a stroke makes a 3 of an 8, and a point a thousand of
// one.
TEST_F(CoveredPages, HoweverSmallItIsItIsMarked) {
    // Each content covers or surrounds the point (50, 17), from a speck of .4 to white patches
    // that turn a new 8 into a 3.
    for (const char* content : {
             "49.8 16.8 .4 .4 re f",
             "0.1 w 48 17 m 52 17 l S",
             "0.93 g 49 15 2 4 re f",
             "1 g 49.5 15 1 4 re f",
             "BT /F1 12 Tf 47 13 Td (8) Tj ET 1 g 46 15 2 1.5 re 46 18 2 1.5 re f",
         }) {
        SCOPED_TRACE(content);
        const auto first = judge(morvel::SignedFile(folder.path())
                                     .sign()
                                     .show(drawing("300 400 400 435", content))
                                     .sign("second"));
        EXPECT_FALSE(first.modified_after_signing) << first.summary;
        ASSERT_EQ(first.later_places.size(), 1U) << first.summary;
        // The frame starts at (300, 400) with unchanged units, so the point is (350, 417) on a
        // page of 612 by 792. y is turned round, because places are measured from the top.
        const NormRect place = first.later_places[0].rect;
        const double x = 350.0 / 612, y = (792 - 417.0) / 792;
        EXPECT_TRUE(place.x < x && x < place.x + place.width) << place.x << " " << place.width;
        EXPECT_TRUE(place.y < y && y < place.y + place.height) << place.y << " " << place.height;
    }
}

// Each is two bytes in the fonts that this program puts into signatures.
TEST_F(CoveredPages, LettersAreMarkedAsWideAsTheyAre) {
    // Stretches 100 units to 540, so 4 point type becomes 21.6 units wide per em.
    Look look = drawing("60 600 600 740", "/X Do", "", "/XObject<</X 91 0 R>>");
    // Three letters of two bytes each: 0024, 0025 and 0026. Read byte by byte they would be six,
    // and the mark would grow too wide.
    look.objects[91] = stream_object("BT /C 4 Tf 2 10 Td <002400250026> Tj ET",
                                     "/Type/XObject/Subtype/Form/BBox[0 0 100 35]/Resources<<"
                                     "/Font<</C 92 0 R>>>>");
    // The width table starts at 36, which is hexadecimal 24, so the three widths belong to the
    // three codes above. Together they make 2.068 em, or about 44.7 units on the page.
    look.objects[92] =
        "<</Type/Font/Subtype/Type0/BaseFont/DejaVuSans/Encoding/Identity-H/DescendantFonts["
        "<</Type/Font/Subtype/CIDFontType2/BaseFont/DejaVuSans/CIDToGIDMap/Identity"
        "/CIDSystemInfo<</Registry(Adobe)/Ordering(Identity)/Supplement 0>>"
        "/W[36[684 686 698]]/FontDescriptor 93 0 R>>]>>";
    look.objects[93] =
        "<</Type/FontDescriptor/FontName/DejaVuSans/Flags 4/FontBBox[-1021 -463 1793 1232]"
        "/ItalicAngle 0/Ascent 928/Descent -236/CapHeight 729/StemV 80/FontFile2 94 0 R>>";
    look.objects[94] = stream_object(std::string(as_text(fonts::dejavu_sans())));
    const auto first = judge(morvel::SignedFile(folder.path()).sign().show(look).sign("second"));
    ASSERT_EQ(first.later_places.size(), 1u) << first.summary;
    // Whole numbers are divided here, which gives 21. The limit is thus 63, above the 44.7 that
    // the letters take.
    const double widest_letter = 4 * 540 / 100;
    EXPECT_LT(first.later_places[0].rect.width * 612, 3 * widest_letter);
}

TEST_F(CoveredPages, WhatCanBePaintedIsMarkedThoughNobodySeesItHere) {
    // White on white paper, and a line pressed to almost no width. Over signed text both kinds
    // count as harm; on blank paper they are allowed, but a mark has to show that something was
    // put there.
    for (const char* content :
         {"1 g 5 5 80 20 re f", ".00001 .01 .0000001 13 52 10 cm 0 0 m 0 1 l S"}) {
        const auto first = judge(morvel::SignedFile(folder.path())
                                     .sign()
                                     .show(drawing(beside_text, content))
                                     .sign("second"));
        EXPECT_FALSE(first.modified_after_signing) << first.summary;
        EXPECT_FALSE(first.later_places.empty());
    }
}

// As in scans, in print that is turned, and where a font says that its digits are none.
TEST_F(CoveredPages, AnAmountIsFoundByItsInk) {
    struct Case {
        const char* name;
        std::string print, look;
    };
    // Tells programs that the codes 30 to 39, the digits, mean the characters from 005F on: 0
    // becomes an underscore and 1 a grave accent. Extracted text then holds no digits, though the
    // page plainly shows them.
    const std::string misleading = stream_object(
        "begincmap 1 begincodespacerange <00><FF> endcodespacerange "
        "1 beginbfrange <30><39><005F> endbfrange endcmap");
    // Each look adds one more digit right behind two signed ones. "11" from 300 ends at 313.3 and
    // the new 1 starts at 314. The turned print runs upwards from 404 to 417.3, where the new one
    // begins. The outlines have no text at all and can be recognised by their shape only.
    for (const Case& test : {
             Case{"called underscores", "BT /F1 12 Tf 300 410 Td (11) Tj ET",
                  "BT /F1 12 Tf 14 10 Td (1) Tj ET"},
             Case{"outlines", "300 410 3 9 re 305 410 3 9 re f", "12 10 3 9 re f"},
             Case{"turned", "BT /F1 12 Tf 0 1 -1 0 350 404 Tm (11) Tj ET",
                  "BT /F1 12 Tf 0 1 -1 0 50 17.3 Tm (1) Tj ET"},
         }) {
        SCOPED_TRACE(test.name);
        morvel::SignedFile file(folder.path());
        file.update({{{4, stream_object(test.print)},
                      {5, "<</Type/Font/Subtype/Type1/BaseFont/Helvetica/ToUnicode 60 0 R>>"},
                      {60, misleading}}});
        file.sign();
        const auto first = judge(file.show(drawing("300 400 400 435", test.look)).sign("second"));
        EXPECT_TRUE(first.modified_after_signing) << first.summary;
    }
}

// Other viewers draw a note that has no look.
TEST_F(CoveredPages, ALaterSignatureMayNotHideANote) {
    // The first rectangle encloses the note at 300 400 460 440 and covers it; the second is as
    // large but lies 50 units above it.
    for (const auto& [rect, is_sound] :
         {std::pair("290 390 470 450", false), std::pair("290 490 470 550", true)}) {
        morvel::SignedFile file(folder.path());
        // Takes the look by value, since it adds the page object to it. The note is listed first
        // in both revisions, and so lies beneath the signature.
        const auto sign = [&](const std::string& fields, Look look) {
            look.objects[3] = morvel::SignedFile::page_head + ("/Annots[50 0 R " + fields + "]>>");
            file.show(look).sign();
        };
        // The note has no AP and comes with the first signature, whose own rectangle is empty.
        // What it says is therefore signed, though the file holds no drawing of it.
        sign("10 0 R", {"0 0 0 0",
                        "",
                        {{50,
                          "<</Subtype/FreeText/DA(/Helv 12 Tf)/F 4"
                          "/Contents(For 100 euros)/Rect[300 400 460 440]>>"}}});
        sign("10 0 R 20 0 R", drawing(rect, white + name));
        const auto first = judge(file);
        EXPECT_EQ(first.modified_after_signing, !is_sound) << first.summary;
    }
}

// Whatever it is: an amount can be changed by anything.
TEST_F(CoveredPages, WhatComesIntoALineIsMarked) {
    struct Case {
        const char* name;
        std::string annotation;
        std::string pages = {};  // what they inherit
    };
    // Ends in the bare key V so that a case can append its value. The signed revision cuts off
    // these last two characters to get the same field without a value.
    const std::string field = "/Subtype/Widget/FT/Tx/T(Note)/F 4/DA(/F1 18 Tf 0 g)/V";
    // In 18 point the blank between "Pay" and "100" runs from about 103 to 123. Ten spaces of 5
    // units move the field's 9 to about 110, into that blank, and the ink stroke near x = 112
    // falls there too, although its Rect is elsewhere. "euros" ends near 203, so the note at 207
    // follows directly.
    for (const Case& test : {
             Case{"a digit in a field across the line",
                  field + "(          9)/Rect[60 690 400 720]"},
             Case{"a value below it", field + "(9)/Rect[60 600 400 625]"},
             Case{"a digit that other viewers draw",
                  "/Subtype/Ink/InkList[[115 700 110 712]]/Rect[300 690 364 715]"},
             Case{"a note that other viewers draw elsewhere",
                  "/Subtype/FreeText/DA(/F1 9 Tf)/Contents(Agreed)/Rect[300 20 364 45]"},
             Case{"a note that some viewers do not turn with its page",
                  "/Subtype/Text/Contents(more)/Rect[60 600 200 612]", "/Rotate 90"},
             Case{"words close behind", "/Subtype/FreeText/Contents(more)/Rect[207 690 267 720]"},
         }) {
        SCOPED_TRACE(test.name);
        morvel::SignedFile file(folder.path());
        // Object 50 is an empty field here, but the page does not list it until the later
        // revision, which may also turn it into another kind of annotation.
        file.update({{{4, stream_object("BT /F1 18 Tf 72 700 Td (Pay    100 euros) Tj "
                                        "0 -40 Td (until March) Tj ET")},
                      {2, "<</Type/Pages/Kids[3 0 R]/Count 1" + test.pages + ">>"},
                      {50, "<<" + field.substr(0, field.size() - 2) + "/Rect[60 600 400 625]>>"}}});
        file.sign();
        const std::size_t length = file.bytes()->size();
        file.update({{{3, morvel::SignedFile::page_head + std::string("/Annots[10 0 R 50 0 R]>>")},
                      {50, "<<" + test.annotation + ">>"}}});
        const std::vector<morvel::DrawnPage> later{{0, {{{50, 0}, true}}}};
        const auto compared =
            pdf::signed_pages_comparer(engine)(file.bytes(), std::nullopt)(length, later, true);
        ASSERT_TRUE(compared);
        ASSERT_EQ(compared->harms.size(), 1U);
        ASSERT_EQ(compared->harms[0].additions.size(), 1U);
        EXPECT_FALSE(compared->harms[0].places.empty());  // whoever draws it
        // Additions of this kind have to be told and marked, but they leave the signed words as
        // they were, so the verdict must stay below Changed.
        EXPECT_NE(compared->harms[0].harm, morvel::Harm::Changed);
    }
}

// They lie on words by their nature. But a look can say something itself, and viewers who do not
// take it draw the mark in its own colour.
TEST_F(CoveredPages, MarkersMayLieOnWords) {
    struct Case {
        const char* name;
        const char* entries;
        const char* look;
        morvel::Harm harm;
    };
    // Multiplied with what lies beneath, so black print under the yellow stays black.
    const char* yellow = "/H gs 1 1 0 rg 0 0 100 35 re f";
    // entries begins with the subtype's name, since the text before it ends in the key Subtype.
    // Beside the look, the colour in C counts: a black highlight is Changed even with a yellow
    // look that some viewers do not find, because these would draw a black bar. Odd lines and
    // digits are Added, so people are told of them.
    for (const Case& test : {
             Case{"marker", "/Highlight/C[1 1 0]/AP<</N 51 0 R>>", yellow, morvel::Harm::Added},
             Case{"underline", "/Underline/C[1 0 0]/AP<</N 51 0 R>>", "1 0 0 RG 0 5 m 100 5 l S",
                  morvel::Harm::Added},
             Case{"wave", "/Squiggly/C[1 0 0]/AP<</N 51 0 R>>",
                  "1 0 0 RG 0 3 m 20 6 l 40 3 l 60 6 l 80 3 l 100 6 l S", morvel::Harm::Added},
             Case{"struck out", "/StrikeOut/C[1 0 0]/AP<</N 51 0 R>>",
                  "q 1 0 0 RG 0 0 100 35 re W n 0 14 m 100 14 l S Q", morvel::Harm::Added},
             Case{"struck out without a look", "/StrikeOut/C[1 0 0]", "", morvel::Harm::Added},
             Case{"without a look", "/Underline/C[1 0 0]", "", morvel::Harm::Added},
             Case{"an underline that strikes out", "/Underline/C[1 0 0]/AP<</N 51 0 R>>",
                  "1 0 0 RG 0 17 m 100 17 l S", morvel::Harm::Added},
             Case{"a short line", "/StrikeOut/C[1 0 0]/AP<</N 51 0 R>>",
                  "1 0 0 RG 40 14 m 48 14 l S", morvel::Harm::Added},
             Case{"a line that is cut off", "/StrikeOut/C[1 0 0]/AP<</N 51 0 R>>",
                  "1 0 0 RG 40 0 8 35 re W n 0 14 m 100 14 l S", morvel::Harm::Added},
             Case{"a line like paper", "/StrikeOut/C[1 1 1]/AP<</N 51 0 R>>",
                  "1 G 0 14 m 100 14 l S", morvel::Harm::Added},
             Case{"a light digit", "/Highlight/C[1 1 0]/AP<</N 51 0 R>>",
                  "/H gs 1 0.8 0 rg BT /F1 24 Tf 88 10 Td (0) Tj ET", morvel::Harm::Added},
             Case{"black to some", "/Highlight/C[0 0 0]/AP<</N 51 0 R>>", "",
                  morvel::Harm::Changed},
             Case{"in another colour", "/Highlight/C[0 1 0]/AP<</N 51 0 R>>",
                  "/H gs 0 1 0 rg 0 0 100 35 re f", morvel::Harm::Added},
             Case{"black without a look", "/Highlight/C[0 0 0]", "", morvel::Harm::Changed},
             Case{"a look that some do not find", "/Highlight/C[0 0 0]/AP<</N<</A 51 0 R>>>>",
                  yellow, morvel::Harm::Changed},
         }) {
        SCOPED_TRACE(test.name);
        // The comment lies exactly over the signed words, and QuadPoints gives the same rectangle
        // as its four corners.
        const auto compared = compare_with_comment(
            "<</F 4/Rect[70 690 170 725]/QuadPoints[70 725 170 725 70 690 170 690]/Subtype" +
                std::string(test.entries) + ">>",
            test.look);
        ASSERT_TRUE(compared);
        ASSERT_EQ(compared->harms.size(), 1U);
        EXPECT_EQ(compared->harms[0].harm, test.harm);
        ASSERT_EQ(compared->harms[0].additions.size(), 1U);
        EXPECT_FALSE(compared->harms[0].places.empty());
    }
}

// Else nobody could tell a new digit from the signed ones beside it.
TEST_F(CoveredPages, MarksLeaveOutSignedPrint) {
    // The comment is 200 wide and its form 100, so x = 46 becomes 70 + 2 * 46 = 162, just behind
    // the signed text that ends at 160.06. A reader would see "Pay 1000".
    const std::string digit = "BT /F1 24 Tf 46 10 Td (0) Tj ET ";
    // Two ways to spread the drawing over the signed words without showing it: white that is
    // multiplied changes nothing, and the six specks lie between x = 72 and x = 152. Neither may
    // pull a mark over the signed print.
    for (const std::string& unseen :
         {std::string("/H gs 1 g 0 0 100 35 re f "),
          std::string("0.93 g 1 3 .2 .2 re 9 3 .2 .2 re 17 3 .2 .2 re "
                      "25 3 .2 .2 re 33 3 .2 .2 re 41 3 .2 .2 re f ")}) {
        const auto compared = compare_with_comment(
            "<</F 4/Rect[70 690 270 725]/Subtype/Stamp/AP<</N 51 0 R>>>>", unseen + "0 g " + digit);
        ASSERT_TRUE(compared);
        ASSERT_EQ(compared->harms.size(), 1U);
        ASSERT_FALSE(compared->harms[0].places.empty());
        // In page units. Places are shares of the width, so they are multiplied by 612 before they
        // are compared.
        constexpr double end_of_signed_words = 160;
        for (const NormRect& place : compared->harms[0].places)
            EXPECT_GT(place.x * 612, end_of_signed_words) << unseen;
    }
}

// A stroke can make an 8 of a 0: people have to see that this isn't the letter that was signed.
TEST_F(CoveredPages, ALetterThatNewInkTouchesIsMarkedWhole) {
    // The form has the size of the comment, 13 by 27, so the stroke is 1 unit high and crosses the
    // whole "1" at about 708.
    const auto compared =
        compare_with_comment("<</F 4/Rect[119 695 132 722]/Subtype/StrikeOut/AP<</N 51 0 R>>>>",
                             "0 g 0 13 13 1 re f", "0 0 13 27");
    ASSERT_TRUE(compared);
    ASSERT_EQ(compared->harms.size(), 1U);
    ASSERT_FALSE(compared->harms[0].places.empty());
    // Digits of 24 point are nearly 17 high. A mark for the stroke alone would be far lower, so
    // passing this limit means that the whole letter is marked.
    constexpr double height_of_digit = 16;
    EXPECT_GT(compared->harms[0].places[0].height * 792, height_of_digit);
}

// A marker over the whole line could hide which digit is new.
TEST_F(CoveredPages, NewInkIsMarkedByItselfWithinAMarker) {
    // The marker covers 70 to 270 and the new 0 again starts at 162. Stretched twofold, the digit
    // is 26.7 wide.
    const auto compared = compare_with_comment(
        "<</F 4/Rect[70 690 270 725]/C[1 1 0]/Subtype/Highlight/AP<</N 51 0 R>>>>",
        "/H gs 1 1 0 rg 0 0 100 35 re f 0 g BT /F1 24 Tf 46 10 Td (0) Tj ET");
    ASSERT_TRUE(compared);
    ASSERT_EQ(compared->harms.size(), 1U);
    constexpr double end_of_signed_words = 160;
    // One place has to start behind the signed words and be narrower than 40. The marker's own
    // place, 200 wide, starts too early and is too wide, so it cannot satisfy this by itself.
    EXPECT_TRUE(std::ranges::any_of(compared->harms[0].places, [](const NormRect& place) {
        return place.x * 612 > end_of_signed_words && place.width * 612 < 40;
    }));
}

// What people saw there is compared with what they see now.
TEST_F(CoveredPages, AFieldThatSaidOrHidSomethingIsNotJustFilledIn) {
    // former and filled are the entries of the same field before and after. harm defaults to
    // Changed, so the cases without it are those where filling in took something away or altered
    // it.
    struct Case {
        const char* name;
        const char* rect;
        const char* former;
        const char* filled;
        morvel::Harm harm = morvel::Harm::Changed;
    };
    // Makes the look of a field. F1 is plain; F2 draws the same letters but reports an 8 as a 0,
    // so "8.88" in it is read as "0.00" while people see 8.88.
    const auto drawn = [](const std::string& content) {
        return stream_object(content,
                             "/Type/XObject/Subtype/Form/BBox[0 0 100 35]/Resources<<"
                             "/Font<</F1 5 0 R/F2 7 0 R>>>>");
    };
    const auto written = [&](const std::string& text) {
        return drawn("BT /F1 12 Tf 2 6 Td (" + text + ") Tj ET");
    };
    // A frame with four upright lines, which gives five cells 20 units wide. Such ruling may go
    // when the field is filled; object 84 adds a slanting stroke in the third cell, which could be
    // a number.
    const std::string cells =
        ".5 .5 99 34 re 20 0 m 20 35 l 40 0 m 40 35 l 60 0 m 60 35 l 80 0 m 80 35 l S ";
    // Four-part outline around (18, 17), closed by two curves. The filled state draws it again and
    // adds a dot inside, so the tick takes nothing away.
    const std::string circle = "1 w 12 17 m 12 25 24 25 24 17 c 24 9 12 9 12 17 c S ";
    // What was seen decides, not what the entries say. Blank fields, grounds, "Sign here" and a
    // zero total may give way. Words, a real amount and options that vanish may not. A list may be
    // redrawn smaller as long as both options stay visible; object 69 paints "nine" in white and
    // fails. The field at 133 lies on a signed 0, and the one at 172 starts 12 units behind the
    // amount.
    for (const Case& test : {
             Case{"empty", beside_text, "/FT/Tx", "/FT/Tx/V(one)/AP<</N 61 0 R>>",
                  morvel::Harm::Added},
             Case{"white ground", beside_text, "/FT/Tx/MK<</BG[1 1 1]>>",
                  "/FT/Tx/MK<</BG[1 1 1]>>/V(one)/AP<</N 61 0 R>>", morvel::Harm::Added},
             Case{"tinted ground", beside_text, "/FT/Tx/MK<</BG[.8 .9 1]>>",
                  "/FT/Tx/MK<</BG[.8 .9 1]>>/V(one)/AP<</N 61 0 R>>", morvel::Harm::Added},
             Case{"tick in a circle", beside_text,
                  "/FT/Btn/AS/Off/AP<</N<</Off 62 0 R/Yes 63 0 R>>>>",
                  "/FT/Btn/V/Yes/AS/Yes/AP<</N<</Off 62 0 R/Yes 63 0 R>>>>", morvel::Harm::Added},
             Case{"a list that is drawn anew", beside_text,
                  "/FT/Ch/Opt[(nine)(one)]/AP<</N 67 0 R>>",
                  "/FT/Ch/Opt[(nine)(one)]/V(one)/AP<</N 68 0 R>>", morvel::Harm::Added},
             Case{"a list that hides an option", beside_text,
                  "/FT/Ch/Opt[(nine)(one)]/AP<</N 67 0 R>>",
                  "/FT/Ch/Opt[(nine)(one)]/V(one)/AP<</N 69 0 R>>"},
             Case{"a list that drew something else", beside_text,
                  "/FT/Ch/Opt[(nine)(one)]/AP<</N 74 0 R>>",
                  "/FT/Ch/Opt[(nine)(one)]/V(one)/AP<</N 68 0 R>>"},
             Case{"a list that said something else", beside_text,
                  "/FT/Ch/Opt[(one)]/AP<</N 60 0 R>>", "/FT/Ch/Opt[(one)]/V(one)/AP<</N 61 0 R>>"},
             Case{"words in a field without a value", beside_text, "/FT/Tx/AP<</N 60 0 R>>",
                  "/FT/Tx/V(one)/AP<</N 61 0 R>>"},
             Case{"a chosen line that says more", beside_text, "/FT/Ch/Opt[(one)]/AP<</N 70 0 R>>",
                  "/FT/Ch/Opt[(one)]/V(one)/AP<</N 72 0 R>>"},
             Case{"where to sign", beside_text, "/FT/Sig/AP<</N 73 0 R>>",
                  "/FT/Sig/V<<>>/AP<</N 61 0 R>>", morvel::Harm::Added},
             Case{"who is to sign", beside_text, "/FT/Sig/AP<</N 76 0 R>>",
                  "/FT/Sig/V<<>>/AP<</N 61 0 R>>", morvel::Harm::Added},
             Case{"until when to sign", beside_text, "/FT/Sig/AP<</N 77 0 R>>",
                  "/FT/Sig/V<<>>/AP<</N 61 0 R>>"},
             Case{"that nobody need sign", beside_text, "/FT/Sig/AP<</N 85 0 R>>",
                  "/FT/Sig/V<<>>/AP<</N 61 0 R>>"},
             Case{"words that stand apart from where to sign", beside_text,
                  "/FT/Sig/AP<</N 78 0 R>>", "/FT/Sig/V<<>>/AP<</N 61 0 R>>"},
             Case{"other words where to sign", beside_text, "/FT/Sig/AP<</N 60 0 R>>",
                  "/FT/Sig/V<<>>/AP<</N 61 0 R>>"},
             Case{"an amount where to sign", beside_text, "/FT/Sig/AP<</N 65 0 R>>",
                  "/FT/Sig/V<<>>/AP<</N 61 0 R>>"},
             Case{"a chosen line of a list", beside_text, "/FT/Ch/Opt[(one)]/AP<</N 70 0 R>>",
                  "/FT/Ch/Opt[(one)]/V(one)/AP<</N 71 0 R>>", morvel::Harm::Added},
             Case{"words that vanish", beside_text, "/FT/Tx/AP<</N 60 0 R>>",
                  "/FT/Tx/V(x)/AP<</N 64 0 R>>"},
             Case{"words until a tick comes", beside_text,
                  "/FT/Btn/AS/Off/AP<</N<</Off 60 0 R/Yes 61 0 R>>>>",
                  "/FT/Btn/V/Yes/AS/Yes/AP<</N<</Off 60 0 R/Yes 61 0 R>>>>"},
             Case{"a calculated total", beside_text,
                  "/FT/Tx/AA<</C<</S/JavaScript/JS(x)>>>>/V(100)/AP<</N 65 0 R>>",
                  "/FT/Tx/AA<</C<</S/JavaScript/JS(x)>>>>/V(900)/AP<</N 66 0 R>>"},
             Case{"a sum of nothing", beside_text,
                  "/FT/Tx/AA<</C<</S/JavaScript/JS(x)>>>>/V(0.00)/AP<</N 75 0 R>>",
                  "/FT/Tx/AA<</C<</S/JavaScript/JS(x)>>>>/V(900)/AP<</N 66 0 R>>",
                  morvel::Harm::Added},
             Case{"a share of nothing", beside_text,
                  "/FT/Tx/AA<</F<</S/JavaScript/JS(x)>>>>/AP<</N 79 0 R>>",
                  "/FT/Tx/AA<</F<</S/JavaScript/JS(x)>>>>/V(900)/AP<</N 66 0 R>>",
                  morvel::Harm::Added},
             Case{"a sum that a font calls nothing", beside_text,
                  "/FT/Tx/AA<</C<</S/JavaScript/JS(x)>>>>/V(0.00)/AP<</N 80 0 R>>",
                  "/FT/Tx/AA<</C<</S/JavaScript/JS(x)>>>>/V(900)/AP<</N 66 0 R>>"},
             Case{"a small one", beside_text,
                  "/FT/Tx/AA<</C<</S/JavaScript/JS(x)>>>>/V(0.00)/AP<</N 81 0 R>>",
                  "/FT/Tx/AA<</C<</S/JavaScript/JS(x)>>>>/V(900)/AP<</N 66 0 R>>"},
             Case{"a sum of nothing behind a number", "133 695 145 722",
                  "/FT/Tx/AA<</C<</S/JavaScript/JS(x)>>>>/AP<</N 82 0 R>>",
                  "/FT/Tx/AA<</C<</S/JavaScript/JS(x)>>>>/AP<</N 64 0 R>>"},
             Case{"cells for letters", beside_text, "/FT/Tx/Ff 16777216/MaxLen 5/AP<</N 83 0 R>>",
                  "/FT/Tx/Ff 16777216/MaxLen 5/V(one)/AP<</N 61 0 R>>", morvel::Harm::Added},
             Case{"cells with a number", beside_text, "/FT/Tx/Ff 16777216/MaxLen 5/AP<</N 84 0 R>>",
                  "/FT/Tx/Ff 16777216/MaxLen 5/V(one)/AP<</N 61 0 R>>"},
             Case{"without a look", beside_text, "/FT/Tx/DA(/F1 12 Tf)/MaxLen 3",
                  "/FT/Tx/DA(/F1 12 Tf)/MaxLen 3/V(900000)", morvel::Harm::Added},
             Case{"a digit under a white ground", over_digit, "/FT/Tx/MK<</BG[1 1 1]>>",
                  "/FT/Tx/MK<</BG[1 1 1]>>/V(x)/AP<</N 64 0 R>>"},
             Case{"a value that nobody sees", beside_text, "/FT/Tx", "/FT/Tx/V(x)/AP<</N 64 0 R>>"},
             Case{"a number behind an amount", "172 690 272 725", "/FT/Tx",
                  "/FT/Tx/V(900)/AP<</N 66 0 R>>", morvel::Harm::Added},
             Case{"half a digit under a white ground", "119 695 126 722", "/FT/Tx/MK<</BG[1 1 1]>>",
                  "/FT/Tx/MK<</BG[1 1 1]>>/V(x)/AP<</N 64 0 R>>"},
             Case{"a field that is a line through words", "70 707 170 708",
                  "/FT/Tx/MK<</BG[0 0 0]>>", "/FT/Tx/MK<</BG[0 0 0]>>/V(x)/AP<</N 64 0 R>>"},
             Case{"a field that is a black square", beside_text, "/FT/Tx/MK<</BG[0 0 0]>>",
                  "/FT/Tx/MK<</BG[0 0 0]>>/V(x)/AP<</N 64 0 R>>"},
         }) {
        SCOPED_TRACE(test.name);
        // Leaves all but the entries alike, so position and font of the field cannot be the reason
        // for a verdict.
        const auto field = [&](const char* entries) {
            return "<</Type/Annot/Subtype/Widget/T(w)/F 4/DA(/F1 12 Tf 0 g)/Rect[" +
                   std::string(test.rect) + "]" + entries + ">>";
        };
        morvel::SignedFile file(folder.path());
        // The looks for both states are in the file from the start. The later revision changes
        // object 50 alone, which picks a look by its number.
        file.update({{{3, morvel::SignedFile::page_head + std::string("/Annots[50 0 R]>>")},
                      {5,
                       "<</Type/Font/Subtype/Type1/BaseFont/Helvetica"
                       "/Encoding/WinAnsiEncoding>>"},
                      {6, "<</Fields[50 0 R]/DR<</Font<</F1 5 0 R>>>>>>"},
                      {50, field(test.former)},
                      {7,
                       "<</Type/Font/Subtype/Type1/BaseFont/Helvetica"
                       "/Encoding/WinAnsiEncoding/ToUnicode 8 0 R>>"},
                      {8, stream_object("begincmap 1 begincodespacerange <00><FF> "
                                        "endcodespacerange 1 beginbfchar <38><0030> endbfchar "
                                        "endcmap")},
                      {60, written("nine")},
                      {61, written("one")},
                      {62, drawn(circle)},
                      {63, drawn(circle + "15 14 6 6 re f")},
                      {64, drawn("")},
                      {65, written("100")},
                      {73, written("Sign here")},
                      {74, drawn("20 12 3 9 re 25 12 3 9 re f")},
                      {75, written("0.00")},
                      {76, written("Potpis kupca")},
                      {77, written("Before signature")},
                      {78, drawn("BT /F1 9 Tf 2 6 Td (Sign) Tj 60 0 Td (free) Tj ET")},
                      {79, written("0%")},
                      {80, drawn("BT /F2 12 Tf 2 6 Td (8.88) Tj ET")},
                      {81, drawn("BT /F2 5 Tf 2 6 Td (8.88) Tj ET")},
                      {82, written("0")},
                      {83, drawn(cells)},
                      {85, written("Potpis nije potreban")},
                      {84, drawn(cells + "47 9 m 51 26 l S")},
                      {66, written("900")},
                      {67, drawn("BT /F1 12 Tf 2 22 Td (nine) Tj 0 -14 Td (one) Tj ET")},
                      {68, drawn("BT /F1 9 Tf 12 20 Td (nine) Tj 0 -12 Td (one) Tj ET")},
                      {70, drawn("0 0 0 0 re f BT /F1 12 Tf 2 6 Td (one) Tj ET")},
                      {71, drawn("0 0 100 35 re f 1 g BT /F1 12 Tf 2 6 Td (one) Tj ET")},
                      {72, drawn("0 0 100 35 re f 1 g BT /F1 12 Tf 2 6 Td (ones) Tj ET")},
                      {69, drawn("1 g BT /F1 12 Tf 2 22 Td (nine) Tj 0 g 0 -14 Td (one) Tj ET")}}});
        // No signature is needed here: the length marks where the earlier revision ends, and the
        // comparer takes what lies before it as the state to compare with.
        const std::size_t length = file.bytes()->size();
        file.update({{{50, field(test.filled)}}});
        const std::vector<morvel::DrawnPage> later{{0, {{{50, 0}, true}}}};
        const auto compared =
            pdf::signed_pages_comparer(engine)(file.bytes(), std::nullopt)(length, later, true);
        ASSERT_TRUE(compared);
        ASSERT_EQ(compared->harms.size(), 1U);
        // The one harm on the page has to be of the expected kind, so a case that is allowed must
        // still be reported as Added.
        EXPECT_EQ(compared->harms[0].harm, test.harm);
    }
}

// A signature line goes under the box that is put on it.
TEST_F(CoveredPages, RuledLinesMayGo) {
    // A drawn line at y = 420 and a row of dots at 402, both under the box that reaches from 400
    // to 440. The white ground hides part of each, but neither says anything, so covering them is
    // no harm.
    const std::string lines =
        "72 420 m 500 420 l S BT /F1 12 Tf 300 402 Td (...................."
        "....................) Tj ET";
    morvel::SignedFile file(folder.path());
    file.update({{{4, stream_object(lines)}}}).sign();
    // Uses white as well as the name, so the lines are really painted over and not just crossed.
    EXPECT_FALSE(
        judge(file.show(drawing(beside_text, white + name)).sign("second")).modified_after_signing);
}

}  // namespace
}  // namespace orvan::sign
