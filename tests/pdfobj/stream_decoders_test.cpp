#include <gtest/gtest.h>

#include "base/deflate.h"
#include "pdfobj/stream_data.h"
#include "support/pdf_builder.h"

namespace orvan::pdfobj {
namespace {

// None when the data does not come out whole.
std::optional<Bytes> decoded(const Bytes& data, const std::string& filter,
                             const std::string& parameters) {
    const std::string entries = "/Filter/" + filter + "/DecodeParms<<" + parameters + ">>";
    const Document document =
        Document::open(share(build_pdf({"<</Type/Catalog/Pages 2 0 R>>", "<</Kids[]/Count 0>>",
                                        stream_object(std::string(as_text(data)), entries)})));
    Bytes out;
    if (!append_decoded_data(out, document.object({3, 0}))) return std::nullopt;
    return out;
}

// The example of the PDF standard.
TEST(StreamDecoders, ReadLzw) {
    const Bytes data{0x80, 0x0B, 0x60, 0x50, 0x22, 0x0C, 0x0C, 0x85, 0x01};
    EXPECT_EQ(decoded(data, "LZWDecode", ""), (Bytes{45, 45, 45, 45, 45, 65, 45, 45, 45, 66}));
    EXPECT_FALSE(decoded({0x80, 0x7F, 0xFF}, "LZWDecode", "")) << "a code that has no text yet";
}

TEST(StreamDecoders, UndoPredictions) {
    struct Case {
        const char* parameters;
        Bytes stored;
        Bytes samples;
    };
    const Case cases[] = {
        {"/Predictor 1/Columns 0", {1, 2, 3}, {1, 2, 3}},
        {"/Predictor 2/Columns 2/Colors 2", {1, 2, 3, 4, 5, 6, 7, 8}, {1, 2, 4, 6, 5, 6, 12, 14}},
        {"/Predictor 2/Columns 4/BitsPerComponent 4", {0x12, 0x3F}, {0x13, 0x65}},
        {"/Predictor 2/Columns 2/BitsPerComponent 16", {0, 255, 0, 1}, {0, 255, 1, 0}},
        // One row in each of PNG's ways: as it is, left, above, the mean, Paeth; then half a row.
        {"/Predictor 15/Columns 3",
         {0, 1, 2, 3, 1, 1, 1, 1, 2, 1, 1, 1, 3, 1, 1, 1, 4, 1, 1, 1, 2, 1},
         {1, 2, 3, 1, 2, 3, 2, 3, 4, 2, 3, 4, 3, 4, 5, 4}},
    };
    for (const Case& c : cases)
        EXPECT_EQ(decoded(deflate(c.stored), "FlateDecode", c.parameters), c.samples)
            << c.parameters;
}

// Two such rows used to be set aside before the first byte was read, even to open the file.
TEST(StreamDecoders, RefuseRowsOfGigabytes) {
    const Bytes data = deflate(Bytes{2, 0, 0});
    EXPECT_FALSE(decoded(data, "FlateDecode", "/Predictor 12/Columns 2000000000"));
    EXPECT_FALSE(decoded(data, "FlateDecode", "/Predictor 12/Columns 9900000000000000000"));
    EXPECT_FALSE(decoded(data, "LZWDecode", "/Predictor 2/Columns 60000000/Colors 32"));
}

}  // namespace
}  // namespace orvan::pdfobj
