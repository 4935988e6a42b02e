/*
 * Decodes small pictures from the fixture folder and compares their samples with the expected
 * colours. The list of Case values feeds both parameterised tests: one wants the right picture
 * from the whole file, the other cuts and changes the same bytes and accepts either a picture or
 * an ImageError. The remaining tests enlarge the sizes in a header or give other formats, where
 * only an ImageError will do.
 */
#include <gtest/gtest.h>

#include "base/file.h"
#include "base/image.h"
#include "build_paths.h"

namespace orvan {
namespace {

// All pictures are 16 x 8 pixels with one colour in each half.
struct Case {
    const char* file;
    std::uint32_t channels;
    std::vector<int> left, right;
};

const std::vector<int> red{200, 30, 40}, blue{20, 90, 220};
const std::vector<int> red_opaque{200, 30, 40, 255}, blue_half{20, 90, 220, 128};

class ImageDecode : public testing::TestWithParam<Case> {};

Bytes fixture(const std::string& name) {
    return read_file(std::string(ORVAN_FIXTURES "/images/") + name);
}

TEST_P(ImageDecode, GivesItsColours) {
    const Case& c = GetParam();
    const Image image = decode_image(fixture(c.file));
    ASSERT_EQ(image.width, 16u);
    ASSERT_EQ(image.height, 8u);
    ASSERT_EQ(image.channels, c.channels);
    // Rows follow each other without padding, so three channels make 384 samples; the loop below
    // relies on this size when it indexes them.
    ASSERT_EQ(image.pixels.size(), 16u * 8 * c.channels);
    for (std::size_t pixel = 0; pixel < 16 * 8; ++pixel) {
        for (std::size_t i = 0; i < c.channels; ++i) {
            // The remainder is the column: pixel 24 lies in column 8 of the second row and so
            // takes the right colour.
            const int expected = (pixel % 16 < 8 ? c.left : c.right)[i];
            ASSERT_NEAR(image.pixels[pixel * c.channels + i], expected, 4) << "pixel " << pixel;
        }
    }
}

// Any cut must end in an error or a picture, never in a crash.
TEST_P(ImageDecode, SurvivesEveryCutAndFlip) {
    const Bytes whole = fixture(GetParam().file);
    const auto try_to_decode = [](ByteView bytes) {
        try {
            decode_image(bytes);
        } catch (const ImageError&) {
        }
    };
    // The length stops one short of the whole, so each cut loses something; the same number also
    // picks the single byte to change.
    for (std::size_t length = 0; length < whole.size(); ++length) {
        try_to_decode(ByteView(whole).first(length));
        Bytes flipped = whole;
        flipped[length] ^= 0x55;
        try_to_decode(flipped);
    }
}

INSTANTIATE_TEST_SUITE_P(
    Files, ImageDecode,
    testing::Values(Case{"rgb.png", 3, red, blue}, Case{"rgb16.png", 3, red, blue},
                    Case{"palette.png", 3, red, blue},
                    Case{"rgba-interlaced.png", 4, red_opaque, blue_half},
                    Case{"grey.png", 1, {60}, {200}}, Case{"rgb.jpg", 3, red, blue},
                    Case{"grey.jpg", 1, {60}, {200}}, Case{"cmyk.jpg", 3, red, blue},
                    Case{"rgb-lzw.tif", 3, red, blue}, Case{"rgba.tif", 4, red_opaque, blue_half},
                    Case{"grey.tif", 1, {60}, {200}}, Case{"cmyk16.tif", 3, red, blue},
                    Case{"cmyk-planes.tif", 3, red, blue}, Case{"rgb.webp", 3, red, blue},
                    Case{"rgba.webp", 4, red_opaque, blue_half}, Case{"palette1.bmp", 3, red, blue},
                    Case{"palette-core.bmp", 3, red, blue}, Case{"rle8.bmp", 3, red, blue},
                    Case{"rgb24.bmp", 3, red, blue}, Case{"rgba-v5.bmp", 4, red_opaque, blue_half}),
    [](const auto& c) {
        // GoogleTest allows only letters, digits and underscores in these names, so "rgba-v5.bmp"
        // becomes "rgba_v5_bmp".
        std::string name = c.param.file;
        for (char& letter : name) {
            if (letter == '.' || letter == '-') letter = '_';
        }
        return name;
    });

TEST(ImageDecodeLimits, RefusesHugePicturesBeforeTakingMemory) {
    Bytes png = fixture("rgb.png");
    png[16] = 0x40;  // a width over a thousand million, with the old check sum
    EXPECT_THROW(decode_image(png), ImageError);

    Bytes bmp = fixture("rgb24.bmp");
    // With the usual 40-byte header these are the third bytes of width and height, which puts both
    // above eight million.
    bmp[20] = bmp[24] = 0x7F;
    EXPECT_THROW(decode_image(bmp), ImageError);
}

TEST(ImageDecodeLimits, RefusesOtherKinds) {
    EXPECT_THROW(decode_image({}), ImageError);
    EXPECT_THROW(decode_image(as_bytes("GIF89a...")), ImageError);
    EXPECT_THROW(decode_image(as_bytes("%PDF-1.4")), ImageError);
}

}  // namespace
}  // namespace orvan
