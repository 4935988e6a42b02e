/*
 * Encodes a gradient as PNG, TIFF and JPEG and checks the files. PNG and TIFF are read back with
 * libpng and libtiff, so the encoders are not judged by this program's own decoder, and must match
 * opaque_rows() byte for byte. JPEG loses detail, so one test looks only at its frame header and
 * another compares flat colours within a tolerance.
 */
#include <gtest/gtest.h>
#include <png.h>
#include <tiffio.h>

#include "base/file.h"
#include "base/image.h"
#include "base/images/jpeg.h"
#include "support/temp_folder.h"

namespace orvan {
namespace {

// A gradient with padded rows and a fourth channel that must not reach the file.
struct Sample {
    std::uint32_t width, height, channels;
    Bytes pixels;
    // Five spare bytes end each row: 37 pixels of three channels take 111 bytes, but the next row
    // starts at 116. An encoder that ignored the stride would drift by five bytes a row.
    std::size_t stride() const { return std::size_t{width} * channels + 5; }
    // The view points into pixels, so the Sample must outlive it.
    ImageView view() const { return {width, height, channels, stride(), pixels.data()}; }
    Bytes opaque_rows() const {
        Bytes rows;
        const std::uint32_t kept = channels == 1 ? 1 : 3;
        for (std::uint32_t y = 0; y < height; ++y) {
            for (std::uint32_t x = 0; x < width; ++x) {
                const std::uint8_t* pixel = pixels.data() + y * stride() + x * channels;
                append(rows, ByteView(pixel, kept));
            }
        }
        return rows;
    }
};

Sample sample(std::uint32_t channels) {
    Sample image{37, 23, channels, {}};
    image.pixels.resize(image.stride() * image.height);
    for (std::size_t i = 0; i < image.pixels.size(); ++i) {
        // The cast wraps at 256: byte 100 is 700 + 1 = 701, stored as 189. The slow second term
        // keeps the pattern from repeating every 256 bytes.
        image.pixels[i] = static_cast<std::uint8_t>(i * 7 + i / 100);
    }
    return image;
}

class ImageEncode : public testing::TestWithParam<std::uint32_t> {};
INSTANTIATE_TEST_SUITE_P(Channels, ImageEncode, testing::Values(1, 3, 4));

TEST_P(ImageEncode, PngReadsBackExactly) {
    const Sample image = sample(GetParam());
    const Bytes file = encode_png(image.view());

    png_image decoded{};
    // The simplified libpng interface wants the version set and the rest zeroed before the first
    // call.
    decoded.version = PNG_IMAGE_VERSION;
    ASSERT_TRUE(png_image_begin_read_from_memory(&decoded, file.data(), file.size()));
    EXPECT_EQ(decoded.width, image.width);
    EXPECT_EQ(decoded.height, image.height);
    EXPECT_EQ(decoded.format, GetParam() == 1 ? PNG_FORMAT_GRAY : PNG_FORMAT_RGB);
    // The format stays as the file gave it, so libpng converts nothing and the comparison sees the
    // stored samples.
    Bytes rows(PNG_IMAGE_SIZE(decoded));
    ASSERT_TRUE(png_image_finish_read(&decoded, nullptr, rows.data(), 0, nullptr));
    EXPECT_EQ(rows, image.opaque_rows());
}

TEST_P(ImageEncode, TiffReadsBackExactly) {
    const Sample image = sample(GetParam());
    const TempFolder folder;
    write_file(folder / "a.tiff", encode_tiff(image.view()));

    TIFF* tiff = TIFFOpen((folder / "a.tiff").c_str(), "r");
    ASSERT_NE(tiff, nullptr);
    Bytes rows;
    // The row length comes from the file, so a wrong channel count shows up as a difference in the
    // joined rows.
    Bytes row(static_cast<std::size_t>(TIFFScanlineSize(tiff)));
    for (std::uint32_t y = 0; y < image.height; ++y) {
        ASSERT_EQ(TIFFReadScanline(tiff, row.data(), y), 1);
        append(rows, row);
    }
    TIFFClose(tiff);
    EXPECT_EQ(rows, image.opaque_rows());
}

TEST_P(ImageEncode, JpegStatesItsSizeAndChannels) {
    const Sample image = sample(GetParam());
    const Bytes file = encode_jpeg(image.view(), 75);
    // The frame header: marker, length, 8 bits, height, width, components.
    const std::uint8_t components = GetParam() == 1 ? 1 : 3;
    // The length counts itself and what follows: 17 for three components, 11 for one.
    const Bytes frame{
        0xFF, 0xC0, 0, static_cast<std::uint8_t>(8 + 3 * components), 8, 0, 23, 0, 37, components};
    EXPECT_NE(as_text(file).find(as_text(frame)), std::string_view::npos);
}

TEST(ImageEncode, RefusesEmptyImages) {
    EXPECT_THROW(encode_png({}), ImageError);
    EXPECT_THROW(encode_jpeg({}, 75), ImageError);
    EXPECT_THROW(encode_tiff({}), ImageError);
}

TEST(JpegSamples, EveryColourComesBackWithAndWithoutTheAdobeMarker) {
    using Four = images::JpegSettings::FourChannels;
    for (const std::uint32_t channels : {1u, 3u, 4u}) {
        for (const Four marker : {Four::Cmyk, Four::CmykWithAdobeMarker}) {
            Bytes pixels;
            // All pixels are alike, so there is no fine detail to lose and a tolerance of 3 is
            // enough; first(channels) keeps one, three or four of the numbers.
            for (int i = 0; i < 16 * 16; ++i)
                append(pixels, ByteView(Bytes{30, 90, 160, 220}).first(channels));
            const Bytes file = images::encode_jpeg({16, 16, channels, 16 * channels, pixels.data()},
                                                   {95, true, marker});
            const images::JpegSamples read = images::decode_jpeg_samples(file);
            ASSERT_EQ(read.image.channels, channels);
            for (std::size_t i = 0; i < pixels.size(); ++i) {
                ASSERT_NEAR(read.image.pixels[i], pixels[i], 3) << channels << " " << i;
            }
        }
    }
}

}  // namespace
}  // namespace orvan
