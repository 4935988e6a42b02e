/*
 * Pins the DER reader and writer to literal octets and exact messages, so an expectation can be
 * worked out by hand. Readers report bad input by throwing DerError, which the tests turn into
 * text or expect as it is. Tables hold input beside outcome, and a loop runs the cases. The last
 * test leaves DER and looks at the text of the error types and at the key derived from signature
 * octets.
 */
#include "morvel/core/der.h"

#include <gtest/gtest.h>

#include "morvel/core/errors.h"

namespace morvel {

namespace {

using orvan::as_bytes;
using orvan::hex_lower;

// Catches DerError alone, so an exception of another type still fails the test. The fixed text "no
// error" makes a call that wrongly succeeds show up as a mismatch.
template <typename Call>
std::string error_of(Call call) {
    try {
        call();
    } catch (const DerError& error) {
        return error.what();
    }
    return "no error";
}

Bytes repeated(std::size_t count, std::initializer_list<std::uint8_t> octets) {
    Bytes out;
    for (std::size_t i = 0; i < count; ++i)
        out.insert(out.end(), octets);
    return out;
}

TEST(Der, ReadsOneElementOffTheFront) {
    const Bytes input{0x04, 0x81, 0x02, 0xAA, 0xBB, 0x05, 0x00};
    // 81 announces one further length octet, here 02. The value is therefore aa bb, the element
    // takes five octets, and 05 00 stays in rest for the next read. The longer length form is
    // accepted though 2 would fit the short one.
    const DerTlv element = read_der_tlv(input);
    EXPECT_EQ(element.tag, 0x04);
    EXPECT_EQ(hex_lower(element.value), "aabb");
    EXPECT_EQ(hex_lower(element.rest), "0500");
    EXPECT_EQ(hex_lower(element.whole), "048102aabb");
}

TEST(Der, RefusesBrokenElements) {
    // The available count includes the header: 30 05 01 has three octets and would need 2 + 5. In
    // the last case 6 + 4294967295 does not fit 32 bits, so a sum that wrapped would let the
    // element through.
    const std::pair<Bytes, const char*> cases[] = {
        {{}, "empty input"},
        {{0x30}, "empty length"},
        {{0x30, 0x80}, "indefinite length not supported"},
        {{0x30, 0x85}, "length too large: 5 bytes"},
        {{0x30, 0x82, 0x01}, "insufficient data for length"},
        {{0x30, 0x05, 0x01}, "TLV length exceeds data: header=2, len=5, available=3"},
        {{0x30, 0x84, 0xFF, 0xFF, 0xFF, 0xFF, 0x01},
         "TLV length exceeds data: header=6, len=4294967295, available=7"},
    };
    for (const auto& [input, text] : cases) {
        EXPECT_EQ(error_of([&] { read_der_tlv(input); }), text);
    }
}

TEST(Der, ReadsTimes) {
    // Two-digit years turn at 50: 49 is 2049 and 50 is 1950. A fraction is cut off before the
    // length is judged, which is why ".5Z" leaves nothing to show after the colon.
    const std::tuple<char, const char*, const char*> cases[] = {
        {'U', "491231235959Z", "2049-12-31T23:59:59Z"},
        {'U', "500101000000Z", "1950-01-01T00:00:00Z"},
        {'U', "240229120000+0100", "2024-02-29T12:00:00Z"},
        {'U', "230229120000Z", "invalid date: 2023-2-29"},
        {'U', "240101246000Z", "invalid time: 24:60:0"},
        {'U', "2401011200Z", "UTCTime too short: 2401011200"},
        {'U', "24x101120000Z", "month: invalid digit found in string"},
        {'G', "20240101120000.123Z", "2024-01-01T12:00:00Z"},
        {'G', "202401011200Z", "GeneralizedTime too short: 202401011200"},
        {'G', ".5Z", "GeneralizedTime too short: "},
        {'G', "20240101 20000Z", "hour: invalid digit found in string"},
    };
    for (const auto& [type, text, expected] : cases) {
        std::string result;
        try {
            result = display_text(type == 'U' ? parse_utc_time(as_bytes(text))
                                              : parse_generalized_time(as_bytes(text)));
        } catch (const DerError& error) {
            result = error.what();
        }
        EXPECT_EQ(result, expected) << text;
    }
}

TEST(Der, WritesElements) {
    // An INTEGER is signed, so 128 (80) needs a leading 00 while 127 does not. Surplus leading
    // zeros of a given number are dropped, and zero itself keeps one octet.
    EXPECT_EQ(hex_lower(der_integer(0)), "020100");
    EXPECT_EQ(hex_lower(der_integer(127)), "02017f");
    EXPECT_EQ(hex_lower(der_integer(128)), "02020080");
    EXPECT_EQ(hex_lower(der_integer(Bytes{0, 0, 0x12})), "020112");
    // DER orders the members of a SET OF by their encoding, so 2, 1 comes out as 1, 2.
    EXPECT_EQ(hex_lower(der_set_of({der_integer(2), der_integer(1)})), "3106020101020102");
    // Lengths from 128 on need the long form: 200 is 81 c8, and 256 takes two octets, 82 01 00.
    EXPECT_EQ(hex_lower(der_octet_string(Bytes(200))).substr(0, 8), "0481c800");
    EXPECT_EQ(hex_lower(der_octet_string(Bytes(256))).substr(0, 10), "0482010000");
}

TEST(Der, CarriesObjectIdentifiersBothWays) {
    // The last arc of the third identifier exceeds 64 bits, so arcs cannot be held in a machine
    // integer.
    for (const char* text :
         {"1.2.840.113549.1.1.11", "2.5.4.3", "2.25.329800735698586629295641978511506172918"}) {
        EXPECT_EQ(read_oid(read_der_tlv(der_oid(text)).value), text);
    }
    // 84 has its continuation bit set, yet no octet follows to finish the arc.
    EXPECT_EQ(error_of([] { read_oid(Bytes{0x55, 0x84}); }), "invalid object identifier");
}

// Signature values are padded with zeros, and a signature may itself end in one.
TEST(Der, FindsTheElementBeforeThePadding) {
    // Cutting trailing zeros would damage both: the first element ends in the 00 of 05 00. The
    // second has indefinite lengths, so its 2 + 2 + 3 octets are followed by two end marks of two
    // zeros, 11 in total, before three zeros of padding.
    const std::pair<Bytes, std::size_t> cases[] = {
        {{0x30, 0x02, 0x05, 0x00, 0, 0, 0}, 4},
        {{0x30, 0x80, 0x24, 0x80, 0x04, 0x01, 0x00, 0, 0, 0, 0, 0, 0, 0}, 11},
    };
    for (const auto& [input, length] : cases)
        EXPECT_EQ(first_element(input).size(), length);

    EXPECT_THROW(first_element(Bytes(8)), DerError);
    EXPECT_THROW(first_element({}), DerError);
    // One zero after 05 00 is half an end mark, so the outer element stays open.
    EXPECT_THROW(first_element(Bytes{0x30, 0x80, 0x05, 0x00, 0x00}), DerError);
    // A million nested openings must end in an error, not in an exhausted stack.
    EXPECT_THROW(first_element(repeated(1'000'000, {0x30, 0x80})), DerError);
}

TEST(Errors, ShowTheLayerBeforeTheText) {
    EXPECT_EQ(CoreError::signature_too_large(9000, 8192).display(),
              "PDF core error: Signature exceeds allocated /Contents placeholder size "
              "(9000 > 8192)");
    EXPECT_EQ(TspError(TspError::Kind::Request, "timeout").display(),
              "TSP error: TSA HTTP request failed: timeout");
    // The key is the SHA-1 of the octets in upper-case hex; this is the well-known value for
    // "abc".
    EXPECT_EQ(compute_vri_key(as_bytes("abc")), "A9993E364706816ABA3E25717850C26C9CD0D89D");
}

}  // namespace

}  // namespace morvel
