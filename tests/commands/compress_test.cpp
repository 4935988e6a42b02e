/*
 * Builds a one-page PDF around a JPEG 2000 picture, compresses it by command and inspects the
 * result with pdfimages and pdftoppm. Both rounds share one input and one output path, so the
 * input must be written before each call. The first round expects a smaller JPEG with the same
 * colours, the second that a damaged picture is not recompressed.
 */
#include <gtest/gtest.h>

#include "build_paths.h"
#include "support/command_caller.h"
#include "support/pdf_builder.h"
#include "support/pdf_reading.h"

namespace orvan::commands {
namespace {

// Blue on the left, red on the right.
std::string jpeg2000_picture() {
    std::string picture(as_text(read_file(ORVAN_FIXTURES "/images/rgb.jp2")));
    return picture.append(20'000, '\0');  // small pictures are left alone
}

// Objects are numbered by their place in this list, so the picture is object 5, which the page's
// resources call X.
Bytes page_with(const std::string& picture) {
    return build_pdf({"<</Type/Catalog/Pages 2 0 R>>", "<</Type/Pages/Kids[3 0 R]/Count 1>>",
                      "<</Type/Page/Parent 2 0 R/MediaBox[0 0 20 20]/Contents 4 0 R"
                      "/Resources<</XObject<</X 5 0 R>>>>>>",
                      stream_object("20 0 0 20 0 0 cm /X Do"),
                      stream_object(picture,
                                    "/Type/XObject/Subtype/Image/Width 64/Height 64"
                                    "/ColorSpace/DeviceRGB/Filter/JPXDecode")});
}

TEST(CompressCommand, Jpeg2000PicturesGetSmallerAndLookTheSame) {
    const TempFolder folder;
    const std::string pdf = folder / "a.pdf";
    const std::string out = folder / "out.pdf";
    CommandCaller program;
    const auto recompressed = [&] {
        return program.json("compress_document", {{"request",
                                                   {{"inputPath", pdf},
                                                    {"outputPath", out},
                                                    {"level", "strong"}}}})["imagesRecompressed"];
    };
    write_file(pdf, page_with(jpeg2000_picture()));
    EXPECT_EQ(recompressed(), 1);
    // 28 pixels across 20 points are 28 / 20 * 72 = 100.8 to the inch, down from 64 / 20 * 72 =
    // 230.4.
    EXPECT_NE(output_of("pdfimages", {"-list", out}).find(" 28    28  rgb     3   8  jpeg"),
              std::string::npos);
    const std::string drawn = output_of("pdftoppm", {"-r", "72", out});
    constexpr std::size_t pixels = std::string_view("P6\n20 20\n255\n").size();
    ASSERT_EQ(drawn.size(), pixels + 20 * 20 * 3);
    // Reads from row 10 of 20, behind the 13 bytes of header: pixel(3, 0) is byte 13 + 203 * 3 =
    // 622.
    const auto pixel = [&](std::size_t x, std::size_t channel) {
        return static_cast<std::uint8_t>(drawn[pixels + (10 * 20 + x) * 3 + channel]);
    };
    EXPECT_LT(pixel(3, 0), 30);
    EXPECT_GT(pixel(3, 2), 220);
    EXPECT_GT(pixel(16, 0), 220);
    EXPECT_LT(pixel(16, 2), 30);

    // What cannot be read must not turn white.
    std::string broken = jpeg2000_picture();
    const std::size_t header = broken.find("\xFF\x4F\xFF\x51");
    ASSERT_NE(header, std::string::npos);
    // The length stays the same, so the damaged picture is still large enough to be considered.
    std::fill(broken.begin() + static_cast<std::ptrdiff_t>(header) + 49, broken.end(), '\xFF');
    write_file(pdf, page_with(broken));
    EXPECT_EQ(recompressed(), 0);
}

}  // namespace
}  // namespace orvan::commands
