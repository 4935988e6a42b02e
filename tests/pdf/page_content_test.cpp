/*
 * Puts a given content stream on a one-page PDF, walks the objects of that page and checks the
 * tally of images and texts, together with the class that is drawn from the tally. The font, the
 * image and the two forms are the same for each test, so the content string is all that differs.
 * tally loads the file into an engine of its own and hands back a plain result.
 */
#include "pdf/page_content.h"

#include <gtest/gtest.h>

#include "pdf/handlers/opening.h"
#include "samples.h"

namespace orvan::pdf {
namespace {

// /F is a form that draws an image, a text and /N; /N is a form that draws an image.
PageContentTally tally(const std::string& content) {
    // The page and both forms share these resources, so the names /I, /F1 and /N mean the same
    // wherever they are drawn.
    const std::string resources =
        "/Resources<</Font<</F1 5 0 R>>/XObject<</I 6 0 R/F 7 0 R/N 8 0 R>>>>";
    const std::string form = "/Type/XObject/Subtype/Form/BBox[0 0 99 99]" + resources;
    const SharedBytes file = share(build_pdf(
        {"<</Type/Catalog/Pages 2 0 R>>", "<</Type/Pages/Kids[3 0 R]/Count 1>>",
         "<</Type/Page/Parent 2 0 R/MediaBox[0 0 99 99]/Contents 4 0 R" + resources + ">>",
         stream_object(content), "<</Type/Font/Subtype/Type1/BaseFont/Helvetica>>",
         stream_object("\x7F",
                       "/Type/XObject/Subtype/Image/Width 1/Height 1/ColorSpace/DeviceGray"
                       "/BitsPerComponent 8"),
         stream_object("/I Do BT /F1 9 Tf (inside) Tj ET /N Do", form),
         stream_object("/I Do", form)}));
    Engine engine;
    engine_load_document(engine, "a", file, {});
    return engine.request(RequestKind::ReadDocument, "a", [](EngineDocument& document) {
        return walk_page_objects(document.pdfium().load_page(0));
    });
}

TEST(PageContent, AScanWithAnInvisibleTextLayer) {
    const PageContentTally found = tally("/I Do BT /F1 9 Tf 3 Tr (word) Tj ET");
    EXPECT_EQ(found.image_count, 1U);
    // The index is the place among the objects of the page; the image is drawn before the text,
    // hence 0.
    EXPECT_EQ(found.last_image, 0U);
    EXPECT_TRUE(found.has_invisible_text);
    EXPECT_FALSE(found.has_visible_text);
    EXPECT_EQ(classify_page_content(found), PageContentClass::ImagesWithInvisibleText);
    EXPECT_EQ(classify_page_content(tally("/I Do")), PageContentClass::Images);
}

TEST(PageContent, WhiteSpaceIsNoText) {
    const PageContentTally found = tally("BT /F1 9 Tf (   ) Tj ET 0 0 9 9 re f");
    // Neither three blanks nor the filled rectangle count as content, so the page ends up in the
    // same class as an empty one.
    EXPECT_FALSE(found.has_visible_text);
    EXPECT_EQ(found.image_count, 0U);
    EXPECT_EQ(classify_page_content(found), PageContentClass::Nothing);
}

TEST(PageContent, FormsAreEnteredOnce) {
    const PageContentTally found = tally("/F Do");
    // /F draws /I and then /N, which would draw /I again. One image is counted, so the walk enters
    // /F but not the form inside it. That image is no object of the page itself and has no index
    // there, so last_image stays empty, while the text in /F still makes the page one with visible
    // text.
    EXPECT_EQ(found.image_count, 1U);
    EXPECT_EQ(found.last_image, std::nullopt);
    EXPECT_TRUE(found.has_visible_text);
    EXPECT_EQ(classify_page_content(found), PageContentClass::VisibleText);
}

}  // namespace
}  // namespace orvan::pdf
