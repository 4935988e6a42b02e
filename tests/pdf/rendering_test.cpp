#include "pdf/handlers/rendering.h"

#include <gtest/gtest.h>

#include "pdf/handlers/opening.h"
#include "samples.h"

namespace orvan::pdf {
namespace {

// The picture's size at 8 pixels a point, or the error.
std::string drawn(const std::string& media_box) {
    Engine engine;
    const SharedBytes file =
        share(build_pdf({"<</Type/Catalog/Pages 2 0 R>>", "<</Type/Pages/Kids[3 0 R]/Count 1>>",
                         "<</Type/Page/Parent 2 0 R/MediaBox[" + media_box + "]>>"}));
    engine_load_document(engine, "a", file, {});
    try {
        const PngCanvas page = engine.request(
            RequestKind::RenderPage, "a",
            [](EngineDocument& document) { return render_page(document.pdfium(), 0, 8); });
        return std::to_string(page.width()) + "x" + std::to_string(page.height());
    } catch (const AppError& error) {
        return error.what();
    }
}

TEST(Rendering, PagesOfAnySize) {
    EXPECT_EQ(drawn("0 0 10.06 20"), "80x160");
    EXPECT_EQ(drawn("0 0 100 0.01"), "800x1");
    EXPECT_EQ(drawn("0 0 9000 9000"), "Failed to render this page.");
    EXPECT_EQ(drawn("0 0 2000000000 0.01"), "Failed to render this page.");
}

}  // namespace
}  // namespace orvan::pdf
