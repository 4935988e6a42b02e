/*
 * Compares drawing operators, byte for byte where it matters, with what a visible signature should
 * contain for text, frames, images and custom renderers. Two helpers carry most of the tests: one
 * makes a text box of a given size, the other builds the appearance and hands back its content
 * stream. The remaining tests cover the steps around the drawing: refusing boxes and fonts,
 * turning lengths into page coordinates, and preparing image data. Expected numbers are fixed
 * text, so a change in spacing, rounding or operator order shows up here.
 */
#include "morvel/appearance/visible_appearance.h"

#include <gtest/gtest.h>

#include <cmath>

#include "base/file.h"
#include "build_paths.h"
#include "morvel/core/errors.h"

namespace morvel {
namespace {

using orvan::as_text;

std::string content_of(const VisibleAppearance& options, const AppearancePage& page = {}) {
    return std::string(as_text(build_visible_appearance(options, {}, page).content));
}

VisibleAppearance text_box(AppearanceText text, float width, float height) {
    // The corner lies at (100, 100) and not at the origin, so expected coordinates that start from
    // 0 show that the content is drawn relative to the box.
    return {std::move(text), RectPlacement{100, 100, 100 + width, 100 + height}};
}

TEST(VisibleAppearance, CentresLinesVertically) {
    // The lines are 12 apart at size 10, so both take 24 of the 50 and leave 13 above and below.
    // The second Td takes back the first, since Td moves from the start of the current line.
    // Parentheses and the backslash are escaped, é becomes the single byte E9, and € comes out as
    // a question mark. The flag on the second line selects F2.
    const AppearanceText text{{{"First (1)"}, {"Two\\é€", {}, {}, true}}};
    EXPECT_EQ(content_of(text_box(text, 200, 50)),
              "q\nBT\n/F1 10.0 Tf\n0.000 0.000 0.000 rg\n2.00 29.82 Td\n(First \\(1\\)) Tj\n"
              "-2.00 -29.82 Td\n/F2 10.0 Tf\n0.000 0.000 0.000 rg\n2.00 17.82 Td\n"
              "(Two\\\\\xE9?) Tj\nET\nQ\n");
}

TEST(VisibleAppearance, AlignsByTheFontsWidths) {
    AppearanceText text{{{"AB"}}};
    // Without padding the expected places are plain differences: 100 - 13.34 = 86.66 for the right
    // edge and half of that, 43.33, for the centre.
    text.padding = 0;
    text.align = TextAlign::Right;  // 13.34 wide
    EXPECT_NE(content_of(text_box(text, 100, 20)).find("\n86.66 "), std::string::npos);
    text.align = TextAlign::Center;
    EXPECT_NE(content_of(text_box(text, 100, 20)).find("\n43.33 "), std::string::npos);
}

TEST(VisibleAppearance, FrameAndTurnedDrawing) {
    // With no lines there is no text block at all. The fill has to come before the border, which
    // would otherwise be half covered, and a border without a colour is black.
    VisibleAppearance options = text_box({}, 200, 60);
    options.background = Color{1, 0.5, 0};
    options.border = Border{0.5, {}};
    EXPECT_EQ(content_of(options),
              "q\n1.000 0.500 0.000 rg\n0 0 200.00 60.00 re f\n"
              "0.000 0.000 0.000 RG\n0.50 w 0 0 200.00 60.00 re S\nQ\n");

    // The matrix takes (x, y) to (40 - y, x). A drawing 200 wide and 40 high therefore fills the
    // box of 40 by 200: its far corner (200, 40) lands on (0, 200).
    options = text_box({{{"x"}}}, 40, 200);
    const std::string turned = content_of(options, {792, 1});
    EXPECT_TRUE(turned.starts_with("q\n0 1 -1 0 40.000 0 cm\nBT\n")) << turned;
}

TEST(VisibleAppearance, PlacesImagesBesideText) {
    const Bytes png = orvan::read_file(ORVAN_FIXTURES "/images/rgb.png");  // 16 x 8
    // The image keeps its ratio of 2 to 1 at a height of 40, is centred by (200 - 80) / 2 = 60 and
    // ends at the top edge, 60 + 40 = 100. The empty q and Q after it belong to the text, which
    // has no lines.
    VisibleAppearance options{ImageAndText{{png}, {}, ImageTextLayout::ImageTop},
                              RectPlacement{0, 0, 200, 100}};
    const Appearance appearance = build_visible_appearance(options, {}, {});
    EXPECT_EQ(as_text(appearance.content),
              "q\n80.0000 0.0000 0.0000 40.0000 60.0000 60.0000 cm\n/Im1 Do\nQ\nq\nQ\n");
    ASSERT_EQ(appearance.images.size(), 1u);

    // A fixed size is taken as it is: the image is neither shrunk to the box of 40 by 40 nor
    // centred, and its own ratio does not count.
    options.content = AppearanceImage{png, FixedFit{80, 80}};
    options.placement = RectPlacement{0, 0, 40, 40};
    EXPECT_EQ(content_of(options),
              "q\n80.0000 0.0000 0.0000 80.0000 0.0000 0.0000 cm\n/Im1 Do\nQ\n");
}

class OneOperator : public AppearanceRenderer {
  public:
    // Passes the reason through as operators, so the test can recognise its own bytes. The caller
    // has to set a reason, as it is dereferenced without a check.
    RenderedAppearance render(const AppearanceDetails& details, float, float) const override {
        return {orvan::to_bytes(*details.reason), {{"F1", "Courier"}}, {}};
    }
};

TEST(VisibleAppearance, LeavesTheDrawingToARenderer) {
    const VisibleAppearance options{std::make_shared<OneOperator>(), RectPlacement{0, 0, 9, 9}};
    // The page is turned, yet no matrix is expected: the renderer's content is only wrapped in q
    // and Q. Its font list arrives in the appearance as well.
    const Appearance appearance = build_visible_appearance(options, {.reason = "1 2 m "}, {792, 1});
    EXPECT_EQ(as_text(appearance.content), "q\n1 2 m Q\n");
    EXPECT_EQ(appearance.standard_fonts.at(0).second, "Courier");
}

TEST(VisibleAppearance, RefusesAnEmptyBox) {
    // Widths of zero, of -50 and of no number. Every ordered comparison with NaN is false, so a
    // check that only asks whether the width is at most zero would let the last one through.
    for (const float x2 : {100.0f, 50.0f, std::nanf("")}) {
        const VisibleAppearance options{AppearanceText{}, RectPlacement{100, 0, x2, 50}};
        try {
            build_visible_appearance(options, {}, {});
            ADD_FAILURE();
        } catch (const AppearanceError& error) {
            EXPECT_STREQ(error.what(),
                         "invalid signature dimensions: Visible signature rect has zero or "
                         "negative dimensions");
        }
    }
}

TEST(VisibleAppearance, NamesTheFontThatCannotBeRead) {
    const AppearanceText text{
        {{"a"}}, EmbeddedFont{std::make_shared<Bytes>(orvan::to_bytes("no font")), "Mine"}};
    try {
        content_of(text_box(text, 100, 50));
        ADD_FAILURE();
    } catch (const AppearanceError& error) {
        // The kind lets callers tell a bad font from a bad box without reading the message, which
        // names the font as the caller called it.
        EXPECT_EQ(error.kind(), AppearanceError::Kind::FontParsing);
        EXPECT_NE(std::string(error.what()).find("failed to parse font 'Mine': "),
                  std::string::npos);
    }
}

TEST(Placement, BoxCountsFromTheTop) {
    // The box is 10 mm from the left, 20 mm from the top, 50 mm wide and 15 mm high. At 72 points
    // to 25.4 mm its top is 842 - 56.693 = 785.307, its bottom, 35 mm down, 842 - 99.213 =
    // 742.787, and its right edge 60 mm or 170.079.
    const BoxPlacement box{
        {LengthUnit::Mm, 10}, {LengthUnit::Mm, 20}, {LengthUnit::Mm, 50}, {LengthUnit::Mm, 15}};
    const auto rect = placement_to_rect(box, 842);
    EXPECT_NEAR(rect[0], 28.346, 0.001);
    EXPECT_NEAR(rect[1], 742.787, 0.001);
    EXPECT_NEAR(rect[2], 170.079, 0.001);
    EXPECT_NEAR(rect[3], 785.307, 0.001);
}

TEST(ImageXObject, KeepsJpegFilesAndSplitsTransparency) {
    const auto read = [](const char* name) {
        return orvan::read_file(std::string(ORVAN_FIXTURES "/images/") + name);
    };
    const Bytes grey = read("grey.jpg");
    ImageXObject image = build_image_xobject(grey, ImageFormat::Jpeg);
    // The file itself becomes the stream data, without being decoded and encoded again.
    EXPECT_EQ(image.data, grey);
    EXPECT_EQ(image.color_space + " " + image.filter, "DeviceGray DCTDecode");

    image = build_image_xobject(read("rgba.webp"), ImageFormat::Png);
    // Three bytes for each of the 16 x 8 pixels: the fourth channel has been moved out into the
    // separate alpha samples.
    EXPECT_EQ(image.data.size(), 16u * 8 * 3);
    ASSERT_TRUE(image.has_alpha);
    EXPECT_EQ(image.alpha->front(), 255);
    EXPECT_NEAR(image.alpha->back(), 128, 1);

    // What a reader would not show under the JPEG filter is stored as samples.
    for (const char* name : {"cmyk.jpg", "rgb.png"}) {
        image = build_image_xobject(read(name), ImageFormat::Jpeg);
        EXPECT_EQ(image.filter, "FlateDecode") << name;
        // The data has its full size of 384 bytes although the filter is FlateDecode, so at this
        // point it is not yet compressed.
        EXPECT_EQ(image.data.size(), 16u * 8 * 3) << name;
    }
    // Nine bytes are the start of a JPEG file without an image. The size is asked first because
    // taking nine bytes of a shorter view would be undefined.
    EXPECT_THROW(build_image_xobject(grey.size() > 9 ? orvan::ByteView(grey).first(9) : grey,
                                     ImageFormat::Jpeg),
                 AppearanceError);
}

}  // namespace
}  // namespace morvel
