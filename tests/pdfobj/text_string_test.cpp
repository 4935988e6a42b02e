/*
 * Checks how PDF text strings and dates are decoded from raw bytes and written back. The round
 * trip feeds the encoder's output to the decoder, so the two must agree on when text is marked as
 * UTF-16.
 */
#include "pdfobj/text_string.h"

#include <gtest/gtest.h>

namespace orvan::pdfobj {
namespace {

using namespace std::string_literals;

TEST(DecodeText, KnowsEveryEncodingThatFilesUse) {
    // Bytes with a mark are UTF-16 or UTF-8. Those without are read as UTF-8 where that is valid,
    // as C5 A0, and else as PDFDocEncoding, where 97 is Š. D83D DE00 is a surrogate pair: 10000 +
    // (3D << 10) + 200 = 1F600 in hex.
    const std::pair<std::string, std::string> cases[] = {
        {"", ""},
        {"plain", "plain"},
        {"\xFE\xFF\x01\x60\xD8\x3D\xDE\x00"s, "Š😀"},
        {"\xFE\xFF\xD8\x00\x00\x41\x00"s, "\uFFFDA"},  // a lone surrogate, an odd last byte
        {"\xFF\xFE\x60\x01"s, "Š"},
        {"\xEF\xBB\xBF\xC5\xA0", "Š"},
        {"Potpis \xC5\xA0", "Potpis Š"},
        {"caf\xE9 \x97\x80\xA0\x18", "café Š•€\u02D8"},
        {"\x9F", "\uFFFD"},
    };
    for (const auto& [bytes, text] : cases)
        EXPECT_EQ(decode_text(bytes), text);
}

TEST(EncodeText, LeavesAsciiAndMarksTheRest) {
    EXPECT_EQ(encode_text("Reason (1)"), "Reason (1)");
    EXPECT_EQ(encode_text("Š"), "\xFE\xFF\x01\x60");
    for (const std::string text : {"Đorđe 😀", "tab\tline\n", "\x1F\x7F"}) {
        EXPECT_EQ(decode_text(encode_text(text)), text);
    }
}

TEST(InfoText, IsNoneWhereNothingCanBeRead) {
    const auto decoded = [](const std::string& bytes) {
        return decode_info_text(QPDFObjectHandle::newString(bytes));
    };
    EXPECT_EQ(decoded("\xFE\xFF\x00H\x00i\x00"s), "Hi");
    // The literal is split because a, b and c are hex digits and would run on into the escape
    // before them.
    EXPECT_EQ(decoded("\x8Akola \x85 \x8B"
                      "abac"),
              decode_text("\x8Akola \x85 \x8B"
                          "abac"));
    EXPECT_EQ(decoded(" a "), " a ");
    EXPECT_EQ(decoded("   "), std::nullopt);
    EXPECT_EQ(decoded("\xFE\xFF"), std::nullopt);
    EXPECT_EQ(decode_info_text(QPDFObjectHandle::newName("/Title")), std::nullopt);
    // Info text is marked as UTF-16 even when it is plain ASCII, unlike what encode_text gives.
    EXPECT_EQ(encode_info_text("Q3"), "\xFE\xFF\x00Q\x00\x33"s);
}

TEST(PdfDate, WritesAndReads) {
    EXPECT_EQ(format_pdf_date(1798187400, 60), "D:20261225093000+01'00'");
    EXPECT_EQ(format_pdf_date(0), "D:19700101000000+00'00'");
    // An offset of -210 minutes is 3 h 30 min behind UTC, so midnight becomes 20:30 on the day
    // before.
    EXPECT_EQ(format_pdf_date(0, -210), "D:19691231203000-03'30'");

    // Parts left out take their lowest value, so D:1970 is second 0, but a part cut short, as in
    // D:197, is refused. 05:00 at -0330 is 08:30 UTC.
    const std::pair<std::string, std::optional<std::int64_t>> cases[] = {
        {"D:20261225093000+01'00'", 1798187400},
        {"D:20261225093000+01'00", 1798187400},
        {"20261225083000Z", 1798187400},
        {"D:20261225083000Z00'00'", 1798187400},
        {"D:20261225050000-0330", 1798187400},
        {"D:1970", 0},
        {"D:19700102", 86400},
        {"D:20260230", std::nullopt},
        {"D:20261225250000", std::nullopt},
        {"D:197", std::nullopt},
        {"D:1970010", std::nullopt},
        {"yesterday", std::nullopt},
        {"", std::nullopt},
    };
    for (const auto& [text, seconds] : cases)
        EXPECT_EQ(parse_pdf_date(text), seconds) << text;
}

}  // namespace
}  // namespace orvan::pdfobj
