#include "pdf/page_objects.h"

#include <gtest/gtest.h>

#include "base/fonts/dejavu.h"
#include "pdf/handlers/opening.h"
#include "pdf/handlers/saving.h"
#include "samples.h"
#include "support/pdf_reading.h"

namespace orvan::pdf {
namespace {

TEST(PageObjects, ComeToAPageAndGo) {
    Engine engine;
    engine_load_document(engine, "a", share(text_pdf({"old"})), std::nullopt);
    engine.request(RequestKind::ApplyWatermark, "a", [](EngineDocument& document) {
        FPDF_DOCUMENT handle = document.change_pdfium().get();
        const Page page = document.pdfium().load_page(0);
        const ByteView file = fonts::dejavu_sans();
        constexpr int truetype = 2;
        const PdfiumOwner<FPDF_FONT, FPDFFont_Close> font(FPDFText_LoadFont(
            handle, file.data(), static_cast<std::uint32_t>(file.size()), truetype, 1));
        const auto add = [&](const char* text, Point origin) {
            return new_text_object_at(handle, page, font.get(), 20, text, origin);
        };
        ASSERT_NE(add("gone", {0, 0}), nullptr);
        const FPDF_PAGEOBJECT text = add("Šuma", {72, 500});
        ASSERT_NE(text, nullptr);
        FPDFPageObj_Transform(text, 0, 1, -1, 0, 600, 0);  // a quarter turn
        const std::optional<Rect> box = page_object_quad_bounds(text);
        ASSERT_TRUE(box);
        EXPECT_GT(box->height(), 2 * box->width());
        EXPECT_NEAR(box->bottom, 72, 3);
        const std::optional<Matrix> matrix = page_object_matrix(text);
        ASSERT_TRUE(matrix);
        EXPECT_EQ(matrix->b, 1);
        EXPECT_EQ(matrix->e, 100);
        ASSERT_NE(add("", {0, 0}), nullptr);
        EXPECT_TRUE(page_object_at(page, 1));
        EXPECT_FALSE(page_object_at(page, 3));
        EXPECT_TRUE(regenerate_page_content(page));
    });
    std::string words = pages_of(*engine_save_document(engine, "a"));
    std::erase(words, ' ');
    EXPECT_EQ(words, "Šumaold|");
}

}  // namespace
}  // namespace orvan::pdf
