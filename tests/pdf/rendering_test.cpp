/*
 * Draws small documents built in memory and judges the pictures by their size, single pixels or
 * amount of ink. A test loads a document into an engine under an id, then either calls render_page
 * within a RenderPage request or lets render_page_png make the request itself. Pixels are compared
 * through pixels_of, which copies a part of a picture without the padding of its rows. The last
 * tests look at the engine around the drawing: its time limit, closing a document in the middle of
 * a drawing, and the descriptors that stay open.
 */
#include "pdf/handlers/rendering.h"

#include <ft2build.h>
#include <gtest/gtest.h>
#include FT_FREETYPE_H
#include FT_OUTLINE_H

#include <climits>
#include <filesystem>
#include <future>

#include "base/fonts/dejavu.h"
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
    // An error thrown within the request arrives here as an AppError, and its text becomes the
    // result, so that sizes and refusals can be compared alike.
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
    // 10.06 points at 8 pixels are 80.48, which gives 80 columns.
    EXPECT_EQ(drawn("0 0 10.06 20"), "80x160");
    // 0.01 points would be 0.08 pixels, but a side keeps at least one.
    EXPECT_EQ(drawn("0 0 100 0.01"), "800x1");
    // 72000 by 72000 pixels fit into an int side by side, but not as a product.
    EXPECT_EQ(drawn("0 0 9000 9000"), "Failed to render this page.");
    // Here a side alone, 16000000000 pixels, is already beyond an int.
    EXPECT_EQ(drawn("0 0 2000000000 0.01"), "Failed to render this page.");
}

// PDFium asks FreeType for small letters in this way.
TEST(Rendering, FontsCannotChangeTheirLettersWithTheirSize) {
    FT_Library library = nullptr;
    FT_Face face = nullptr;
    ASSERT_EQ(FT_Init_FreeType(&library), 0);
    const ByteView font = fonts::dejavu_sans();
    ASSERT_EQ(FT_New_Memory_Face(library, font.data(), static_cast<FT_Long>(font.size()), 0, &face),
              0);
    // A width of 0 means the same as the height. At 11 pixels, hinting would move the top of an x
    // to a whole pixel, which makes a change easy to see.
    FT_Set_Pixel_Sizes(face, 0, 11);
    const auto height = [&](FT_Int32 flags) {
        EXPECT_EQ(FT_Load_Glyph(face, FT_Get_Char_Index(face, 'x'), flags), 0);
        FT_BBox box;
        FT_Outline_Get_CBox(&face->glyph->outline, &box);
        // The outline is measured in 1/64 of a pixel, so even a shift far smaller than a pixel
        // makes the two heights differ.
        return box.yMax;
    };
    EXPECT_EQ(height(FT_LOAD_NO_BITMAP), height(FT_LOAD_NO_HINTING));
    // This frees the face as well.
    FT_Done_FreeType(library);
}

// The part must lie within the image, as nothing is checked here. The result has three bytes a
// pixel and no gaps between rows, so parts of pictures with different strides can be compared
// directly.
Bytes pixels_of(const ImageView& image, const PixelArea& part) {
    Bytes pixels;
    for (int row = part.top; row < part.top + part.height; ++row) {
        // With a stride of 27, row 4 and column 4 begin at byte 4 * 27 + 4 * 3 = 120.
        const std::uint8_t* start = image.pixels + row * image.stride + part.left * 3;
        pixels.insert(pixels.end(), start, start + part.width * 3);
    }
    return pixels;
}

// How much ink a letter of this name has, in a font that the document leaves to its viewers.
std::ptrdiff_t ink_of(const std::string& glyph, const std::string& font) {
    Engine engine;
    // The page draws code 97, the letter a, and Differences gives that code the name under test.
    // The font has no file of its own in the document.
    const SharedBytes file = share(build_pdf(
        {"<</Type/Catalog/Pages 2 0 R>>", "<</Type/Pages/Kids[3 0 R]/Count 1/MediaBox[0 0 90 90]>>",
         "<</Type/Page/Parent 2 0 R/Contents 4 0 R/Resources<</Font<</F 5 0 R>>>>>>",
         stream_object("BT /F 60 Tf 20 20 Td (a) Tj ET"),
         "<</Type/Font/Encoding<</Differences[97/" + glyph + "]>>" + font + ">>"}));
    engine_load_document(engine, "a", file, {});
    return engine.request(RequestKind::RenderPage, "a", [](EngineDocument& document) {
        const PngCanvas page = render_page(document.pdfium(), 0, 2);
        // 90 points at a scale of 2 are 180 pixels, so this is the whole page.
        const Bytes pixels = pixels_of(page.view(), {0, 0, 180, 180});
        // Counts bytes and not pixels: a black pixel counts three times, a grey one at a letter's
        // edge not at all.
        return std::ranges::count(pixels, 0);
    });
}

TEST(Rendering, LettersOfAllOfEuropeAreSeenInFontsThatAreNotEmbedded) {
    // Verdana is none of PDF's standard fonts, so it comes with widths and a descriptor.
    const std::string widths =
        "/FirstChar 97/LastChar 97/Widths[600]/FontDescriptor<<"
        "/Type/FontDescriptor/FontName/Verdana/Flags 32/StemV 80>>";
    for (const std::string& font : {std::string("/Subtype/Type1/BaseFont/Helvetica"),
                                    std::string("/Subtype/Type1/BaseFont/Times-BoldItalic"),
                                    std::string("/Subtype/TrueType/BaseFont/CourierNew"),
                                    "/Subtype/Type1/BaseFont/Verdana" + widths,
                                    "/Subtype/TrueType/BaseFont/Verdana" + widths}) {
        for (const auto& [letter, plain] : {std::pair{"ccaron", "c"}, std::pair{"dcroat", "d"},
                                            std::pair{"eogonek", "e"}, std::pair{"Cacute", "C"}}) {
            // A letter that lost its mark would have just as much ink as the plain one, and one
            // that is missing would have less.
            EXPECT_GT(ink_of(letter, font), ink_of(plain, font)) << letter << font;
        }
        // These have no plain letter to be compared with, so it must do that they leave some ink.
        for (const char* letter : {"afii10026", "uni0452", "Omega"})
            EXPECT_GT(ink_of(letter, font), 0) << letter << font;
    }
}

// The word stands at 72 to 130 points from the left, 73 to 97 from the top; the field is red.
TEST(Rendering, PartsFitIntoThePageToThePixel) {
    Engine engine;
    engine_load_document(engine, "text", share(text_pdf({"Part"})), {});
    engine_load_document(engine, "field", form_pdf("4 0 R"), {});
    // At 4 pixels a point the word covers columns 288 to 520 and rows 292 to 388, so its part,
    // columns 301 to 501 and rows 290 to 385, cuts through letters on three sides. The field
    // covers rows 40 to 360, and its part ends at 317.
    for (const auto& [id, part] : {std::pair{"text", PixelArea{301, 290, 200, 95}},
                                   std::pair{"field", PixelArea{0, 17, 800, 300}}}) {
        engine.request(RequestKind::RenderPage, id, [&](EngineDocument& document) {
            const PngCanvas page = render_page(document.pdfium(), 0, 4);
            const PngCanvas drawn = render_page(document.pdfium(), 0, 4, part);
            const Bytes expected = pixels_of(page.view(), part);
            // Without ink in the part, two white pictures would be equal and prove nothing. Red
            // counts as well, since its green and blue are 0.
            EXPECT_NE(std::ranges::count(expected, 0), 0) << id;
            // The edges of letters are rounded anew.
            const auto is_same = [](int a, int b) { return std::abs(a - b) <= 1; };
            EXPECT_TRUE(std::ranges::equal(pixels_of(drawn.view(), {0, 0, part.width, part.height}),
                                           expected, is_same))
                << id;
        });
    }
}

// Other viewers show them, too: who signs would not see what others read.
TEST(Rendering, FieldsThatBelongToNoFormAreSeen) {
    const auto widget = [](const std::string& entries) {
        return "<</Type/Annot/Subtype/Widget/Rect[0 0 9 9]/F 4/AP<</N 5 0 R>>" + entries + ">>";
    };
    const std::string form = "/AcroForm<</Fields[4 0 R]>>", field = widget("/FT/Tx/T(name)");
    // The first is an ordinary field. The others lack the form, the field's name and the field's
    // type, one at a time.
    const std::pair<std::string, std::string> papers[] = {
        {form, field}, {"", field}, {form, widget("/FT/Tx")}, {form, widget("/T(name)")}};
    for (const auto& [form_entry, annotation] : papers) {
        Engine engine;
        engine_load_document(
            engine, "a",
            share(build_pdf({"<</Type/Catalog/Pages 2 0 R" + form_entry + ">>",
                             "<</Type/Pages/Kids[3 0 R]/Count 1>>",
                             "<</Type/Page/Parent 2 0 R/MediaBox[0 0 9 9]/Annots[4 0 R]>>",
                             annotation,
                             stream_object("1 0 0 rg 0 0 9 9 re f",
                                           "/Type/XObject/Subtype/Form/BBox[0 0 9 9]")})),
            {});
        engine.request(RequestKind::RenderPage, "a", [&](EngineDocument& document) {
            // The widget fills the page of 9 by 9 pixels, and this is the pixel in its middle.
            const Bytes pixel =
                pixels_of(render_page(document.pdfium(), 0, 1).view(), {4, 4, 1, 1});
            EXPECT_EQ(pixel, (Bytes{255, 0, 0})) << form_entry << annotation;
        });
    }
}

TEST(Rendering, CommentsWithoutALookAreSeenAsFarAsTheyCover) {
    // The annotation has no AP entry, so what is seen has to be made from its other entries. Pixel
    // 40 of 80 is the middle of the page, 10 points from each side.
    const auto middle_of = [](const std::string& note) {
        Engine engine;
        engine_load_document(
            engine, "a",
            share(build_pdf({"<</Type/Catalog/Pages 2 0 R>>", "<</Type/Pages/Kids[3 0 R]/Count 1>>",
                             "<</Type/Page/Parent 2 0 R/MediaBox[0 0 20 20]/Annots[4 0 R]>>",
                             "<</Type/Annot/F 4/Rect[0 0 20 20]/Subtype/" + note + ">>"})),
            {});
        Bytes pixel;
        engine.request(RequestKind::RenderPage, "a", [&](EngineDocument& document) {
            pixel = pixels_of(render_page(document.pdfium(), 0, 4).view(), {40, 40, 1, 1});
        });
        return pixel;
    };
    // Each of them puts red on the middle. A line one point wide at height 10 covers pixel rows 38
    // to 41, and so row 40.
    for (const std::string note :
         {"FreeText/DA(1 0 0 rg /Helv 30 Tf)/Contents(\xFE\xFF\x25\x88\x25\x88)",
          "FreeText/C[1 0 0]", "Polygon/Vertices[0 0 20 0 20 20 0 20]/IC[1 0 0]",
          "Line/L[0 10 20 10]/C[1 0 0]", "PolyLine/Vertices[0 10 20 10]/C[1 0 0]"}) {
        EXPECT_EQ(middle_of(note), (Bytes{255, 0, 0})) << note;
        // An opacity of 0 must leave the paper white, though the colour is still given.
        EXPECT_EQ(middle_of(note + "/CA 0"), (Bytes{255, 255, 255})) << note;
    }
}

TEST(Rendering, PartsBeginOnThePage) {
    Engine engine;
    engine_load_document(engine, "a", share(text_pdf({"Part"})), {});  // 612 by 792 points
    const auto draw = [&](float scale, const PixelArea& part) {
        return render_page_png(engine, "a", 0, scale, part);
    };
    // The whole page would have 19584 by 25344 pixels at this scale; its last corner can still be
    // drawn by itself.
    EXPECT_FALSE(draw(32, {612 * 32 - 10, 792 * 32 - 10, 10, 10}).empty());
    // In turn: the first column past the right edge, a row above the page, no width at all, and a
    // size where adding the left side to the width would overflow an int.
    for (const PixelArea& part :
         {PixelArea{612, 0, 10, 10}, {0, -1, 10, 10}, {0, 0, 0, 10}, {1, 1, INT_MAX, INT_MAX}}) {
        EXPECT_THROW(draw(1, part), AppError);
    }
}

// Ten forms, each drawing the next ten times.
SharedBytes endless_pdf() {
    // Objects 1 to 5 are fixed: the first page draws form 6, the second is blank and serves to
    // show that the engine still answers.
    std::vector<std::string> objects = {
        "<</Type/Catalog/Pages 2 0 R>>", "<</Type/Pages/Kids[3 0 R 4 0 R]/Count 2>>",
        "<</Type/Page/Parent 2 0 R/MediaBox[0 0 99 99]/Contents 5 0 R"
        "/Resources<</XObject<</F 6 0 R>>>>>>",
        "<</Type/Page/Parent 2 0 R/MediaBox[0 0 99 99]>>", stream_object("/F Do", "")};
    // Object 6 draws object 7 and so on up to 15, which draws 16. The last form is thus due 10 to
    // the power of 10 times, from a file of few bytes.
    for (int next = 7; next < 17; ++next) {
        std::string content;
        for (int i = 0; i < 10; ++i)
            content += "/F Do ";
        objects.push_back(stream_object(
            content, "/Type/XObject/Subtype/Form/BBox[0 0 99 99]/Resources<</XObject<</F " +
                         std::to_string(next) + " 0 R>>>>"));
    }
    objects.push_back(stream_object("0 0 9 9 re f", "/Type/XObject/Subtype/Form/BBox[0 0 99 99]"));
    return share(build_pdf(objects));
}

// The drawing runs on its own thread and uses the caller's engine, which must therefore outlive
// the future. The result tells how it ended, "drawn" or the error's debug text.
std::future<std::string> draw_endless_page(Engine& engine) {
    return std::async(std::launch::async, [&] {
        try {
            render_page_png(engine, "a", 0, 1);
            return std::string("drawn");
        } catch (const AppError& error) {
            return error.debug_text();
        }
    });
}

TEST(Rendering, PageWithoutEndStopsNobodyAndEndsWithItsDocument) {
    // The limit is far longer than the test, so that only closing the document can end the
    // drawing.
    Engine engine(std::chrono::minutes(5));
    engine_load_document(engine, "a", endless_pdf(), {});
    auto endless = draw_endless_page(engine);
    // The blank page must come out while the endless one is still being drawn.
    EXPECT_FALSE(render_page_png(engine, "a", 1, 1).empty());
    // A drawing that had already failed or finished would be ready here, and the close below would
    // prove nothing.
    EXPECT_EQ(endless.wait_for(std::chrono::milliseconds(200)), std::future_status::timeout);
    engine.close_document("a");
    EXPECT_EQ(endless.get(), "DocumentNotFound");
}

TEST(Rendering, PageWithoutEndIsGivenUp) {
    Engine engine(std::chrono::seconds(1));
    engine_load_document(engine, "a", endless_pdf(), {});
    // Nobody closes the document here, so the limit of one second has to end the drawing.
    EXPECT_EQ(draw_endless_page(engine).get(), "Msg(\"Failed to render this page.\")");
}

// The iterator's own descriptor is counted too, but in every call alike, so differences are right.
std::size_t open_descriptors() {
    const std::filesystem::directory_iterator all("/proc/self/fd");
    return static_cast<std::size_t>(std::distance(begin(all), end(all)));
}

// Each copy that waits for its document's next page is a process and a connection to it.
TEST(Rendering, ManyDocumentsLeaveFewCopiesBehind) {
    Engine engine;
    const SharedBytes file = share(text_pdf({"one"}));
    const std::size_t before = open_descriptors();
    // With 4 workers the limit is 10 and 20 documents are opened. None is closed, so one
    // descriptor kept for each would exceed the limit.
    const std::size_t limit = 2 * worker_count() + 2;
    for (std::size_t i = 0; i < 2 * limit; ++i) {
        const std::string id = std::to_string(i);
        engine_load_document(engine, id, file, {});
        EXPECT_FALSE(render_page_png(engine, id, 0, 0.1F).empty());
    }
    EXPECT_LE(open_descriptors(), before + limit);
}

}  // namespace
}  // namespace orvan::pdf
