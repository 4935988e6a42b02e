/*
 * Paints short content on a one-page document, asks for changes to its texts and shapes, and
 * compares the rewritten operations with the expected ones. paint() must come first: it reads the
 * content into painting_ and sets up changes_, where a test records changes by index before
 * result() reads the new content back. The expected strings also show what has to stay put: the
 * text behind a changed one, the graphics state and the shapes beside it.
 */
#include "pdfobj/painting_changes.h"

#include <gtest/gtest.h>

#include "pdfobj/content_stream.h"
#include "pdfobj/page_tree.h"
#include "support/pdf_builder.h"

namespace orvan::pdfobj {
namespace {

// Every letter of /F1 and /F2 is half an em wide.
class PaintingChangesTest : public testing::Test {
  protected:
    void paint(const std::string& content) {
        const std::string font =
            "<</Type/Font/Subtype/Type1/BaseFont/Helvetica/Encoding/WinAnsiEncoding>>";
        // The page gets no /Contents, since the content is handed over as a string. The old
        // /ActualText stands in two places that marked content can lead to: the properties /P1
        // and, through the parent tree, structure element 4 for MCID 0.
        document_.emplace(Document::open(share(build_pdf({
            "<</Type/Catalog/Pages 2 0 R/StructTreeRoot<</ParentTree<</Nums[0[4 0 R]]>>>>>>",
            "<</Type/Pages/Kids[3 0 R]/Count 1>>",
            "<</Type/Page/Parent 2 0 R/StructParents 0/Resources<</Font<</F1 " + font + "/F2 " +
                font + ">>/ExtGState<</G1<</Font[" + font +
                " 10]>>>>/Properties<</P1<</ActualText(old)/MCID 3>>>>>>>>",
            "<</S/P/K 0/ActualText(old)>>",
        }))));
        // Held in members because the tests go on using the painting after this call. Painting
        // again replaces it, so references into the former one end there.
        content_ = content;
        painting_ = read_painting(page(), content_, fonts_);
        changes_.emplace(*document_, page(), content_, painting_);
    }
    QPDFObjectHandle page() { return page_at(*document_, 0); }

    static std::vector<TextElement> letters(std::string_view text) {
        std::vector<TextElement> elements;
        for (const char c : text)
            elements.push_back({.is_letter = true, .code = static_cast<std::uint8_t>(c)});
        return elements;
    }

    // The operations of the changed content, each with one blank behind every part.
    std::string result() {
        std::string out;
        const std::string content = changes_->content();
        // Reading the operations back evens out the white space between them.
        for_each_operation(content, [&](const Operation& operation) {
            for (const std::string_view operand : operation.operands)
                out += std::string(operand) + ' ';
            out += std::string(operation.name) + ' ';
            return true;
        });
        return out;
    }

    std::optional<Document> document_;
    FontTable fonts_{[](const std::string&, char32_t) { return 0.5; }};
    std::string content_;
    PagePainting painting_;
    std::optional<PaintingChanges> changes_;
};

TEST_F(PaintingChangesTest, ATextChangesInItsPlace) {
    // "abc" is 1.5 em wide where "x" took 0.5, so text that follows directly would start 1 em too
    // late, and [1000] TJ goes back by 1000 thousandths. After Td or ' this is not needed, as they
    // count from the start of the line. The operator " is taken apart, so that its spacing stays
    // set for later texts.
    const struct {
        const char* what;
        std::string content;
        std::string changed;  // once its first text reads "abc"
    } cases[] = {
        {"what comes next has a place of its own", "BT /F1 10 Tf 5 5 Td (x) Tj 0 -12 Td (y) Tj ET",
         "BT /F1 10 Tf 5 5 Td [<616263>] TJ 0 -12 Td (y) Tj ET "},
        {"what comes next begins where the text ended", "BT /F1 10 Tf(x)Tj(y)Tj ET",
         "BT /F1 10 Tf [<616263>] TJ [1000] TJ (y) Tj ET "},
        {"the operation also moves to the next line and sets the spacing",
         "BT /F1 10 Tf 12 TL 1 2 (x) \" (y) ' ET",
         "BT /F1 10 Tf 12 TL 1 Tw 2 Tc T* [<616263>] TJ (y) ' ET "},
        {"a text that is told for the letters says nothing old",
         "/Span /P1 BDC BT /F1 10 Tf (x) Tj ET EMC",
         "/Span /Orvan1 BDC BT /F1 10 Tf [<616263>] TJ ET EMC "},
    };
    for (const auto& [what, content, changed] : cases) {
        paint(content);
        changes_->text(0).elements = letters("abc");
        EXPECT_EQ(result(), changed) << what;
    }
    // Reads the document of the last case, which must therefore stay last. /MCID is kept, as it
    // ties the text to the structure, while the old /ActualText goes.
    const QPDFObjectHandle properties = page().getKey("/Resources").getKey("/Properties");
    EXPECT_EQ(QPDFObjectHandle(properties).getKey("/Orvan1").unparse(), "<< /MCID 3 >>");
}

TEST_F(PaintingChangesTest, WhatIsSaidOfLettersIsSaidOfTheNewOnes) {
    // The first span holds one text, so its /ActualText can be replaced whole. The second speaks
    // for x and y together, and as y does not change, the entry is dropped.
    paint(
        "/Span <</ActualText(N)>> BDC BT /F1 10 Tf (n) Tj ET EMC "
        "/Span <</ActualText(ab)>> BDC BT (x) Tj (y) Tj ET EMC");
    for (const std::size_t text : {0, 1}) {
        changes_->text(text).elements = letters("abc");
        changes_->text(text).reads_as = "aBc";
    }
    EXPECT_EQ(result(),
              "/Span << /ActualText (aBc) >> BDC BT /F1 10 Tf [<616263>] TJ ET EMC "
              "/Span << >> BDC BT [<616263>] TJ [1000] TJ (y) Tj ET EMC ");
}

TEST_F(PaintingChangesTest, StylesAreSetBackForTheRest) {
    paint("0.5 g BT /F1 10 Tf (x) Tj (y) Tj ET");
    // At size 20 the x is 10 units wide where it took 5. The old font comes back before the gap is
    // closed, because TJ measures in the current size: 5 units at size 10 are 500 thousandths.
    TextChange& change = changes_->text(0);
    change.font = painting_.texts[0].state->font;
    change.font_name = "/F2";
    change.font_size = 20;
    change.fill = "1 0 0 rg";
    change.render_mode = 2;
    EXPECT_EQ(result(),
              "0.5 g BT /F1 10 Tf /F2 20 Tf 1 0 0 rg 2 Tr (x) Tj "
              "/F1 10 Tf 0.5 g 0 Tr [500] TJ (y) Tj ET ");
}

TEST_F(PaintingChangesTest, ThingsMoveAloneOnThePage) {
    paint("2 0 0 2 0 0 cm 0 0 m 9 9 l S BT /F1 10 Tf 1 0 0 1 7 7 Tm (x) Tj (y) Tj ET");
    // Shifts are in units of the page, and the content is scaled by 2, so {4, -6} becomes 2 -3.
    // The y starts 5 units into its line, which makes 7 -3 Td; the Td behind it restores the start
    // of the line.
    changes_->shift_text(1, {4, -6});
    changes_->place_shape(0, {{1, 0, 0, 1, 4, -6}});
    EXPECT_EQ(result(),
              "2 0 0 2 0 0 cm q 1 0 0 1 2 -3 cm 0 0 m 9 9 l S Q "
              "BT /F1 10 Tf 1 0 0 1 7 7 Tm (x) Tj 7 -3 Td (y) Tj -7 3 Td ET ");
}

TEST_F(PaintingChangesTest, TextsInTheMiddleOfAPathChangeOnTheirOwn) {
    const char* content = "1 2 3 4 re BT /F1 10 Tf (x) Tj ET 1 0 0 RG S";
    paint(content);
    changes_->text(0).elements = letters("a");
    // A q and cm around the path would also move the text inside it, and the Q would undo the RG
    // for what follows. So the path's own number changes, 1 + 5 = 6.
    changes_->place_shape(0, {{1, 0, 0, 1, 5, 0}});
    EXPECT_EQ(result(), "6 2 3 4 re BT /F1 10 Tf [<61>] TJ ET 1 0 0 RG S ");
}

TEST_F(PaintingChangesTest, FramesGrowWithTheSameLines) {
    paint("+1 2 3 4 re S");
    // The second placement comes on top of the first: y is 2 * 2 + 5 = 9, the height 4 * 2 = 8.
    // Scaling the numbers and not the coordinate system keeps the line width.
    const Matrix twice_as_high{1, 0, 0, 2, 0, 0};
    changes_->place_shape(0, {twice_as_high});
    changes_->place_shape(0, {{1, 0, 0, 1, 0, 5}});
    EXPECT_EQ(result(), "q 1 9 3 8 re S Q ");
}

// Programs draw rules of a table and boxes to tick, or whole tables, in one path.
TEST_F(PaintingChangesTest, FiguresOfATableMoveAlone) {
    paint("0 0 m 40 0 l 5 8 8 8 re 0 9 m 0 0 l S");
    ASSERT_EQ(painting_.shapes.size(), 3U);
    // The box, shape 1, stays as it is. The vertical rule is doubled and then moved by -9, so its
    // upper end remains at 18 - 9 = 9 and the lower one goes to -9.
    changes_->place_shape(0, {{1, 0, 0, 1, 0, -5}});
    changes_->place_shape(2, {{1, 0, 0, 2, 0, -9}});
    EXPECT_EQ(result(), "0 -5 m 40 -5 l 5 8 8 8 re 0 9 m 0 -9 l S ");

    paint("0 0 m 4 0 l 1 2 m 4 5 l S");
    EXPECT_EQ(painting_.shapes.size(), 1U) << "a drawing";
}

// Who copies, searches or hears the page gets its texts in the order in which they are painted.
TEST_F(PaintingChangesTest, NewTextsArePaintedBesideThoseThatTheyAreLike) {
    const struct {
        const char* what;
        std::string content;
        std::string changed;  // with "a" before its first text and "b" on the line below, behind it
    } cases[] = {
        {"what comes next has a place of its own", "BT /F1 10 Tf 5 5 Td (x) Tj 0 -30 Td (y) Tj ET",
         "BT /F1 10 Tf 5 5 Td "
         "/Span <</OrvanText (7)>> BDC 0 0 Td [<61>] TJ 0 0 Td EMC (x) Tj "
         "/Span <</OrvanText (8)>> BDC 0 -12 Td [<62>] TJ 0 12 Td EMC 0 -30 Td (y) Tj ET "},
        {"what comes next begins where the text ended, in the same part of the structure",
         "q 2 0 0 2 0 0 cm /P <</MCID 0>> BDC BT /F1 10 Tf (x) Tj (y) Tj ET EMC Q",
         "q 2 0 0 2 0 0 cm /P <</MCID 0>> BDC BT /F1 10 Tf "
         "/Span <</OrvanText (7)>> BDC 0 0 Td [<61>] TJ 0 0 Td EMC (x) Tj "
         "/Span <</OrvanText (8)>> BDC 0 -6 Td [<62>] TJ 0 6 Td EMC [-500] TJ (y) Tj ET EMC Q "},
    };
    for (const auto& [what, content, changed] : cases) {
        paint(content);
        // Placements are in units of the page, so -12 becomes -6 under the scale of 2. Td moves
        // the start of the line, hence the second Td that takes it back; where y follows x
        // directly, [-500] TJ then skips the half em of x.
        NewText before{.is_before = true, .id = 7}, behind{.id = 8};
        before.change.elements = letters("a");
        behind.change.elements = letters("b");
        behind.change.placement = {1, 0, 0, 1, 0, -12};
        changes_->add_text(0, before);
        changes_->add_text(0, behind);
        EXPECT_EQ(result(), changed) << what;
    }
}

TEST_F(PaintingChangesTest, RefusesWhatWouldHarmOthers) {
    for (const char* content : {
             "BT /F1 10 Tf 7 Tr (x) Tj ET 0 0 9 9 re f",  // the letters clip what follows
             "BT /F1 10 Tf (x) Tj (broken off",
         }) {
        paint(content);
        // Recording the change works in both cases; the refusal comes when the content is asked
        // for.
        changes_->text(0).elements = letters("a");
        EXPECT_THROW(changes_->content(), PdfError) << content;
    }
}

}  // namespace
}  // namespace orvan::pdfobj
