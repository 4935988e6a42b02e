/*
 * Checks the conversion between PDF rectangles, measured from the bottom left, and fractions of
 * the page as it is shown, measured from the top left, with turned, shifted and empty page boxes.
 */
#include "pdfobj/structure/page_frame.h"

#include <gtest/gtest.h>

namespace orvan::pdfobj {
namespace {

void expect_near(const NormRect& found, const NormRect& expected) {
    EXPECT_NEAR(found.x, expected.x, 1e-6);
    EXPECT_NEAR(found.y, expected.y, 1e-6);
    EXPECT_NEAR(found.width, expected.width, 1e-6);
    EXPECT_NEAR(found.height, expected.height, 1e-6);
}

TEST(PageFrame, PlacesAreTurnedWithThePage) {
    const Rect field{72, 700, 272, 720};
    // Unturned, y is (792 - 720) / 792. A clockwise quarter turn makes the bottom edge the left
    // one, so x becomes 700 / 792.
    const std::pair<int, NormRect> cases[] = {
        {0, {72 / 612.f, 72 / 792.f, 200 / 612.f, 20 / 792.f}},
        {1, {700 / 792.f, 72 / 612.f, 20 / 792.f, 200 / 612.f}},
        {2, {340 / 612.f, 700 / 792.f, 200 / 612.f, 20 / 792.f}},
        {3, {72 / 792.f, 340 / 612.f, 20 / 792.f, 200 / 612.f}},
    };
    for (const auto& [turns, place] : cases) {
        SCOPED_TRACE(turns);
        const PageFrame frame{{0, 0, 612, 792}, turns};
        expect_near(pdf_rect_to_norm(frame, field), place);
        // Swapped corners must give the same place.
        expect_near(pdf_rect_to_norm(frame, {272, 720, 72, 700}), place);
        const Rect back = norm_rect_to_pdf(frame, place);
        EXPECT_NEAR(back.left, 72, 1e-3);
        EXPECT_NEAR(back.bottom, 700, 1e-3);
        EXPECT_NEAR(back.right, 272, 1e-3);
        EXPECT_NEAR(back.top, 720, 1e-3);
    }
}

TEST(PageFrame, MayStandAnywhereAndBeEmpty) {
    const PageFrame shifted{{100, 50, 300, 150}, 0};
    expect_near(pdf_rect_to_norm(shifted, {0, 0, 100, 50}), {-0.5f, 1, 0.5f, 0.5f});
    // A negative width reaches left: 0.5 - 0.25 puts the left edge at 100 + 0.25 * 200 = 150.
    EXPECT_EQ(norm_rect_to_pdf(shifted, {0.5f, 0.5f, -0.25f, 0.5f}), (Rect{150, 50, 200, 100}));
    // An empty box counts as 1 wide, which avoids a division by zero.
    expect_near(pdf_rect_to_norm({{5, 5, 5, 5}, 0}, {5, 5, 7, 5}), {0, 0, 2, 0});
}

}  // namespace
}  // namespace orvan::pdfobj
