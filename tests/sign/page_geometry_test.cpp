/*
 * Checks how a page's box and rotation are worked out from the page tree, and how a rectangle in
 * fractions of the page becomes a placement in page coordinates. frames() builds a small PDF from
 * hand-written objects, so that a test can damage one entry and expect a refusal by AppError. The
 * last test makes its page frame directly and needs no file.
 */
#include "sign/page_geometry.h"

#include <gtest/gtest.h>

#include "base/app_error.h"
#include "support/pdf_builder.h"

namespace orvan::sign {
namespace {

std::vector<pdfobj::PageFrame> frames(const std::string& page, const std::string& tree = "",
                                      const std::string& parent = "/Parent 2 0 R") {
    // Objects are numbered by their place: 1 is the catalog, 2 the page tree, 3 the page. Number 4
    // is a tree node outside the catalog's tree, there for a page that names the wrong parent.
    const Bytes file = build_pdf(
        {"<</Type/Catalog/Pages 2 0 R>>", "<</Type/Pages/Kids[3 0 R]/Count 1" + tree + ">>",
         "<</Type/Page" + parent + page + ">>", "<</Type/Pages/Kids[]/Count 0>>"});
    return collect_page_frames(pdfobj::Document::open(share(file)));
}

TEST(PageGeometry, BoxesAndRotationAreInherited) {
    const pdfobj::PageFrame page =
        frames("/CropBox[50 -10 300 300]", "/MediaBox[0 0 200 400]/Rotate -90").at(0);
    // The crop box is cut to the inherited media box: left 50, bottom 0 instead of -10, right 200
    // instead of 300, top 300. A turn by -90 is the same as one by 270, so 3 quarters.
    EXPECT_EQ(page.box, (Rect{50, 0, 200, 300}));
    EXPECT_EQ(page.quarter_turns, 3);
}

TEST(PageGeometry, RefusesWhatReadersCouldUnderstandDifferently) {
    const std::string box = "/MediaBox[0 0 612 792]";
    struct Case {
        std::string page, text;
        std::string parent = "/Parent 2 0 R";
    };
    // Each case breaks one thing, and the full text is compared so that one refusal cannot pass
    // for another. 90.0 equals 90 but is written as a real number, and that is enough to refuse
    // it.
    for (const Case& wrong : {
             Case{"", "The page tree has no MediaBox."},
             Case{"/MediaBox[612 792 0 0]", "An inherited PDF page box is empty or non-finite."},
             Case{"/MediaBox[0 0 612]", "An inherited PDF page box must have four coordinates."},
             Case{box + "/CropBox[612 0 700 792]",
                  "The PDF CropBox does not intersect its MediaBox."},
             Case{box + "/Rotate 45", "A PDF page rotation is not a multiple of 90 degrees."},
             Case{box + "/Rotate 90.0", "An inherited PDF page rotation is not an integer."},
             Case{box, "A PDF page has no parent page-tree node.", ""},
             Case{box, "The PDF page parent chain does not reach the catalog root.",
                  "/Parent 4 0 R"},
             Case{box, "The PDF page tree contains a parent cycle.", "/Parent 3 0 R"},
             Case{box, "A PDF page-tree Parent is not an indirect reference.",
                  "/Parent<</Type/Pages>>"},
         }) {
        try {
            frames(wrong.page, "", wrong.parent);
            ADD_FAILURE() << wrong.text;
        } catch (const AppError& error) {
            EXPECT_EQ(error.what(), wrong.text);
        }
    }
}

TEST(PageGeometry, ABoxReachesThePagesEdgesAndNoFurther) {
    // These decimals have no exact float form, so scaling could round past an edge; the full
    // rectangle must still meet the edges exactly.
    const pdfobj::PageFrame page{{10.1F, 20.3F, 612.7F, 792.9F}, 1};
    const morvel::RectPlacement whole = normalize_signature_rect(page, {0, 0, 1, 1});
    EXPECT_EQ(whole.x1, page.box.left);
    EXPECT_EQ(whole.y2, page.box.top);
    // The first starts at 0.5 and is a hair wider than the 0.5 that is left. NAN needs its own
    // case because every ordered comparison with it is false.
    for (const NormRect& outside : {NormRect{0.5F, 0, 0.5000001F, 1}, NormRect{-0.1F, 0, 0.5F, 1},
                                    NormRect{0, 0, 0, 1}, NormRect{0, 0, NAN, 1}}) {
        EXPECT_THROW(normalize_signature_rect(page, outside), AppError);
    }
}

}  // namespace
}  // namespace orvan::sign
