/*
 * Puts small encoded inputs into a PDF built in memory and checks what append_decoded_data makes
 * of them: the right bytes, or a refusal. Filter names and parameters pass through the parser on
 * the way, as in a file from disk. The last test turns to object streams and asks whether a small
 * file unfolds beyond measure.
 */
#include <gtest/gtest.h>

#include "base/deflate.h"
#include "pdfobj/object_streams.h"
#include "pdfobj/stream_data.h"
#include "support/pdf_builder.h"

namespace orvan::pdfobj {
namespace {

// None when the data does not come out whole.
std::optional<Bytes> decoded(const Bytes& data, const std::string& filter,
                             const std::string& parameters) {
    const std::string entries = "/Filter/" + filter + "/DecodeParms<<" + parameters + ">>";
    // The strings are numbered from 1, so the stream becomes object 3, which is looked up below.
    const Document document =
        Document::open(share(build_pdf({"<</Type/Catalog/Pages 2 0 R>>", "<</Kids[]/Count 0>>",
                                        stream_object(std::string(as_text(data)), entries)})));
    Bytes out;
    if (!append_decoded_data(out, document.object({3, 0}))) return std::nullopt;
    return out;
}

// The example of the PDF standard.
TEST(StreamDecoders, ReadLzw) {
    // As nine-bit codes: 256 (clear), 45, 258, 258, 65, 259, 66, 257 (end). 258 stands for 45 45
    // and 259 for 45 45 45. The first 258 comes before its entry is complete, the special case of
    // LZW.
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
    // Predictor 2 adds the sample to the left, per colour and modulo the sample size: four-bit 1,
    // 2, 3, 15 become 1, 3, 6 and 21 - 16 = 5, while at 16 bits 255 + 1 carries into the high
    // byte. From 12 on, the first byte of a row picks the way, so 12 takes a row tagged 1 too.
    const Case cases[] = {
        {"/Predictor 1/Columns 0", {1, 2, 3}, {1, 2, 3}},
        {"/Predictor 0", {1, 2, 3}, {1, 2, 3}},
        {"/Predictor 3/Columns 2", {1, 2, 3}, {1, 2, 3}},
        {"/Predictor 12.0/Columns 2.0", {1, 1, 1, 2, 1, 1}, {1, 2, 2, 3}},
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

TEST(StreamDecoders, ReadWhatHasMoreParametersThanFilters) {
    const std::string data(as_text(deflate(Bytes{2, 1, 2, 1, 1, 1})));
    for (const char* parameters :
         {"[<</Predictor 15/Columns 2>>null]", "[<</Predictor 15/Columns 2>>]"}) {
        const Document document = Document::open(share(build_pdf(
            {"<</Type/Catalog/Pages 2 0 R>>", "<</Kids[]/Count 0>>",
             stream_object(data, std::string("/Filter/FlateDecode/DecodeParms") + parameters)})));
        Bytes out;
        EXPECT_TRUE(append_decoded_data(out, document.object({3, 0})));
        EXPECT_EQ(out, (Bytes{1, 2, 1, 2}));
    }
}

// Two such rows used to be set aside before the first byte was read, even to open the file.
TEST(StreamDecoders, RefuseRowsOfGigabytes) {
    const Bytes data = deflate(Bytes{2, 0, 0});
    EXPECT_FALSE(decoded(data, "FlateDecode", "/Predictor 12/Columns 2000000000"));
    // More than a signed 64-bit integer holds, which ends near 9.22e18.
    EXPECT_FALSE(decoded(data, "FlateDecode", "/Predictor 12/Columns 9900000000000000000"));
    EXPECT_FALSE(decoded(data, "LZWDecode", "/Predictor 2/Columns 60000000/Colors 32"));
}

TEST(StreamDecoders, ReadRunLengthsToTheirEnd) {
    const Bytes text{'a', 'b', 'c', 'c', 'c'};
    // Length 1 copies two bytes, and 254 repeats the next one 257 - 254 = 3 times. The end mark
    // 128 may be absent.
    EXPECT_EQ(decoded({1, 'a', 'b', 254, 'c'}, "RunLengthDecode", ""), text);
    EXPECT_EQ(decoded({1, 'a', 'b', 254, 'c', 128, '\r', '\n'}, "RunLengthDecode", ""), text);
}

TEST(StreamDecoders, ReadLetters) {
    struct Case {
        const char* filter;
        const char* letters;
        std::optional<std::string> text;
    };
    // An odd last hex digit gets a zero: 7 becomes 0x70, 'p'. In base 85, z is four zero bytes,
    // two last letters make one byte, and > is a digit unless ~ precedes it. G and v lie outside
    // their alphabets, which fails the whole stream.
    const Case cases[] = {
        {"ASCIIHexDecode", "48 65\n6c6C 6f7>junk", "Hellop"},
        {"ASCIIHexDecode", "4G>", std::nullopt},
        {"ASCII85Decode", "z87cUR\nDZ~>", std::string("\0\0\0\0Hello", 9)},
        {"ASCII85Decode", "87cUR\vDZ", "Hello"},
        {"ASCII85Decode", "G&h>>~>87", "vrjt"},
        {"ASCII85Decode", "87cUv~>", std::nullopt},
    };
    for (const Case& c : cases) {
        const std::optional<Bytes> out = decoded(to_bytes(c.letters), c.filter, "");
        EXPECT_EQ(out ? std::optional(std::string(as_text(*out))) : std::nullopt, c.text)
            << c.letters;
    }
}

// Each would take its part of the stack.
TEST(StreamDecoders, AreNotPutBehindEachOtherWithoutEnd) {
    std::string filters = "/Filter[";
    for (int i = 0; i < 500'000; ++i)
        filters += "/AHx";
    const Document document =
        Document::open(share(build_pdf({"<</Type/Catalog/Pages 2 0 R>>", "<</Kids[]/Count 0>>",
                                        stream_object("41>", filters + "]")})));
    Bytes out;
    EXPECT_FALSE(append_decoded_data(out, document.object({3, 0})));
}

// Its object stream holds one object, and this many blanks behind it.
Bytes file_with_pack(std::size_t blanks) {
    // "4 0 " is the header, object 4 at offset 0, and its four bytes are what /First 4 skips.
    Bytes objects = to_bytes("4 0 <<>>");
    objects.resize(objects.size() + blanks, ' ');
    const std::string pack = stream_object(std::string(as_text(deflate(objects))),
                                           "/Type/ObjStm/N 1/First 4/Filter/FlateDecode");
    Bytes file = build_pdf({"<</Type/Catalog/Pages 2 0 R>>", "<</Kids[]/Count 0>>", pack});
    // An update whose table says so.
    const std::string_view text = as_text(file);
    // Ten characters are "startxref" and its line break, so this begins at the old table's offset.
    // It is a copy because the append below may move the bytes that text looks at.
    const std::string previous(text.substr(text.rfind("startxref") + 10));
    const std::size_t table = file.size();
    // The entry 2, 3, 0 says that object 4 lies in object stream 3 at index 0. /Prev leads to the
    // old table for the other objects.
    append(file, "5 0 obj\n" +
                     stream_object(std::string("\2\3\0", 3),
                                   "/Type/XRef/Size 6/W[1 1 1]/Index[4 1]/Root 1 0 R/Prev " +
                                       previous.substr(0, previous.find('\n'))) +
                     "\nendobj\nstartxref\n" + std::to_string(table) + "\n%%EOF\n");
    return file;
}

TEST(ObjectStreams, AreRecognisedWhenTheyUnfoldWithoutEnd) {
    EXPECT_FALSE(is_packed_without_end(Document::open(share(file_with_pack(1 << 20)))));
    // 200 MiB of blanks deflate to little, so the size of the file gives no hint.
    const Document document = Document::open(share(file_with_pack(200 << 20)));
    EXPECT_TRUE(is_packed_without_end(document));
    EXPECT_TRUE(document.object({4, 0}).isNull()) << "not read either";
}

}  // namespace
}  // namespace orvan::pdfobj
