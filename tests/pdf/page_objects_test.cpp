/*
 * Loads a page whose second text is turned a quarter to the left, and checks within an engine
 * request that its bounds and matrix tell where the letters stand on the page.
 */
#include "pdf/page_objects.h"

#include <gtest/gtest.h>

#include "pdf/handlers/opening.h"
#include "samples.h"

namespace orvan::pdf {
namespace {

TEST(PageObjects, TurnedTextStandsInAnUprightBox) {
    Engine engine;
    // The bracket in "old)" ends the sample's own text early, and the sample's tail closes
    // "(Forest". The matrix takes (x, y) to (100 - y, 72 + x), so the word climbs from 72 and the
    // turned text is object 1.
    const std::string turned = "q 0 1 -1 0 100 72 cm BT /F1 20 Tf (Forest";
    engine_load_document(engine, "a", share(text_pdf({"old) Tj ET " + turned})), std::nullopt);
    engine.request(RequestKind::ReadDocument, "a", [](EngineDocument& document) {
        const Page page = document.pdfium().load_page(0);
        const FPDF_PAGEOBJECT text = FPDFPage_GetObject(page.get(), 1);
        const std::optional<Rect> box = page_object_quad_bounds(text);
        ASSERT_TRUE(box);
        EXPECT_GT(box->height(), 2 * box->width());
        EXPECT_NEAR(box->bottom, 72, 3);
        const std::optional<Matrix> matrix = page_object_matrix(text);
        ASSERT_TRUE(matrix);
        EXPECT_EQ(matrix->b, 1);
        EXPECT_EQ(matrix->e, 100);
    });
}

}  // namespace
}  // namespace orvan::pdf
