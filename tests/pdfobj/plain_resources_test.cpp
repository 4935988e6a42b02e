/*
 * Puts a single resource into a small document and checks whether it is taken as plain; colour
 * spaces are asked for the number of their parts instead. Several refused cases are an accepted
 * one with a detail changed.
 */
#include "pdfobj/plain_resources.h"

#include <gtest/gtest.h>

#include "support/pdf_builder.h"

namespace orvan::pdfobj {
namespace {

// The group is the key under /Resources where the thing would stand. Without data it becomes a
// dictionary, otherwise a stream with these entries.
struct Case {
    const char* group;
    std::string thing;
    std::string data = "";  // of a stream
};

bool is_plain(const Case& test) {
    const std::string thing =
        test.data.empty() ? "<<" + test.thing + ">>" : stream_object(test.data, test.thing);
    // The thing is object 3, so a case can refer to itself as 3 0 R. Object 4 is the DeviceRGB
    // image that one case names as its /SMask.
    const auto document = Document::open(
        share(build_pdf({"<</Type/Catalog/Pages 2 0 R>>", "<</Type/Pages/Kids[]/Count 0>>", thing,
                         stream_object("\xff",
                                       "/Subtype/Image/Width 1/Height 1/BitsPerComponent 8"
                                       "/ColorSpace/DeviceRGB")})));
    return is_plain_resource(test.group, document.object({3, 0}));
}

// Ends with the key, so that a case goes on with the colour space as its value.
const std::string pixel = "/Subtype/Image/Width 1/Height 1/BitsPerComponent 8/ColorSpace";
const std::string font = "/Subtype/Type1/BaseFont/Helvetica";

TEST(PlainResources, TakeWhatHonestProgramsWrite) {
    // In the indexed image the highest index is 1, the table has two grey bytes and the pixel is
    // 1, so they agree. The font has two widths for the codes 32 to 33.
    for (const Case& test : {
             Case{"/XObject", pixel + "/DeviceGray/PTEX.FileName(a)", "x"},
             Case{"/XObject", pixel + "/DeviceGray/Decode[1 0]", "x"},
             Case{"/XObject", pixel + "[/Indexed/DeviceGray 1<00ff>]", "\x01"},
             Case{"/XObject", "/Subtype/Image/Width 1/Height 1/ImageMask true", "x"},
             Case{"/XObject", "/Subtype/Form/BBox[0 0 9 9]", "f"},
             Case{"/ExtGState", "/ca .5/BM/Multiply/TR/Identity"},
             Case{"/Font", font + "/Encoding<</Differences[32/space 65/A/afii10017 200/.notdef]>>"
                                  "/FirstChar 32/LastChar 33/Widths[600 600]"},
         })
        EXPECT_TRUE(is_plain(test)) << test.thing;
}

TEST(PlainResources, RefuseWhatReadersTakeInDifferentWays) {
    // In some cases the numbers disagree: one byte for an RGB pixel that needs three, a pixel of
    // 120 (x) where the highest index is 1, one table byte for two indexes, a last code below the
    // first.
    for (const Case& test : {
             Case{"/XObject", pixel + "/DeviceGray/D[1 0]", "x"},
             Case{"/XObject", pixel + "/DeviceGray/SMask 4 0 R", "x"},
             Case{"/XObject", pixel + "/DeviceRGB", "x"},
             Case{"/XObject", pixel + "[/Indexed/DeviceGray 1<00ff>]", "x"},
             Case{"/XObject", pixel + "[/Indexed/DeviceGray 1<00>]", "\x01"},
             Case{"/XObject", "/Subtype/Image/Width 1/Height 1/ImageMask 1", "x"},
             Case{"/XObject", "/Subtype/Form/BBox[0 0 9 9]/Resources<</XObject<</A 3 0 R>>>>", "f"},
             Case{"/XObject", "/Subtype/Form", "f"},
             Case{"/ExtGState", "/ca(0)"},
             Case{"/ExtGState", "/Font[5 0 R 9]"},
             Case{"/Font", font + "/Encoding<</Differences[49/one.alt]>>"},
             Case{"/Font", font + "/Encoding<</Differences[49/.notdef]>>"},
             Case{"/Font", "/Subtype/Type1"},
             Case{"/Font", font + "/FirstChar 32/LastChar 0/Widths[600 600]"},
         })
        EXPECT_FALSE(is_plain(test)) << test.thing;
}

TEST(PlainResources, KnowHowManyNumbersAColourHas) {
    // Closes the array that its case begins. Without /C0 and /C1 the function runs from 0 to 1, so
    // the full tint of /Black comes out as grey 1, which is white.
    const std::string grey = "/DeviceGray<</FunctionType 2/Domain[0 1]/N 1>>]";
    for (const auto& [space, parts] :
         {std::pair<std::string, std::optional<std::size_t>>{"/DeviceCMYK", 4},
          {"[/Pattern/DeviceRGB]", 3},
          {"[/CalGray<</WhitePoint[1 1 1]>>]", 1},
          {"[/CalGray<</WhitePoint[1 1 1]/Gamma 0>>]", std::nullopt},
          {"[/Separation/None/DeviceCMYK null]", std::nullopt},
          {"[/Separation/Black" + grey, std::nullopt},
          {"/Odd", std::nullopt}})
        EXPECT_EQ(colour_parts(QPDFObjectHandle::parse(space)), parts) << space;
}

}  // namespace
}  // namespace orvan::pdfobj
