/*
 * Reads and writes DER elements with tags of one octet. The readers cut an element off the front
 * of a view without copying, check its length against the octets present and throw DerError; the
 * decoders for object identifiers and times work on the content found that way. The writers return
 * new buffers with the shortest length form, so that nested calls build a structure from the
 * inside out. Indefinite lengths are refused except in first_element, which has to find where such
 * an element ends.
 */
#include "der.h"

#include <openssl/objects.h>

#include <algorithm>
#include <charconv>
#include <cstdio>
#include <memory>

#include "base/unicode.h"
#include "der_tags.h"

namespace morvel {

namespace {

using OwnedObjectName = std::unique_ptr<ASN1_OBJECT, decltype(&ASN1_OBJECT_free)>;

int read_field(std::string_view text, std::size_t position, std::size_t length, const char* name) {
    const std::string_view digits = text.substr(position, length);
    int value = 0;
    // Checked beforehand because from_chars would accept a minus sign and stop quietly at the
    // first other character, reading "1x" as 1.
    const bool all_digits =
        std::all_of(digits.begin(), digits.end(), [](char c) { return c >= '0' && c <= '9'; });
    if (!all_digits) throw DerError(std::string(name) + ": invalid digit found in string");
    std::from_chars(digits.data(), digits.data() + digits.size(), value);
    return value;
}

// The text of a time without its final "Z".
std::string_view time_text(ByteView content, const char* type) {
    std::string_view text = orvan::as_text(content);
    if (!orvan::is_utf8(text)) {
        throw DerError(std::string(type) + ": invalid UTF-8: broken byte sequence");
    }
    if (text.ends_with('Z')) text.remove_suffix(1);
    return text;
}

// Month, day, hour, minute and second, two digits each, behind a year that was read already.
UtcTime read_time(int year, std::string_view text) {
    // The callers' size checks guarantee the ten characters read here: 12 less a year of two
    // digits, or 14 less one of four.
    const int month = read_field(text, 0, 2, "month");
    const int day = read_field(text, 2, 2, "day");
    const int hour = read_field(text, 4, 2, "hour");
    const int minute = read_field(text, 6, 2, "minute");
    const int second = read_field(text, 8, 2, "second");

    const std::chrono::year_month_day date{std::chrono::year(year),
                                           std::chrono::month(static_cast<unsigned>(month)),
                                           std::chrono::day(static_cast<unsigned>(day))};
    // Catches month 0 as well as days that a month does not have, such as February 30.
    if (!date.ok()) {
        throw DerError("invalid date: " + std::to_string(year) + "-" + std::to_string(month) + "-" +
                       std::to_string(day));
    }
    // A leap second, written as 60, is refused too.
    if (hour > 23 || minute > 59 || second > 59) {
        throw DerError("invalid time: " + std::to_string(hour) + ":" + std::to_string(minute) +
                       ":" + std::to_string(second));
    }
    return std::chrono::sys_days(date) + std::chrono::hours(hour) + std::chrono::minutes(minute) +
           std::chrono::seconds(second);
}

void append_header(Bytes& out, std::uint8_t tag, std::size_t length) {
    out.push_back(tag);
    // A length below 128 is its own single octet. Otherwise the first octet gives the number of
    // octets that follow, highest first: 300 is 0x012C and becomes 82 01 2C.
    if (length < 0x80) {
        out.push_back(static_cast<std::uint8_t>(length));
        return;
    }
    std::uint8_t octets = 0;
    for (std::size_t rest = length; rest != 0; rest >>= 8)
        ++octets;
    out.push_back(0x80 | octets);
    for (int shift = 8 * (octets - 1); shift >= 0; shift -= 8) {
        out.push_back(static_cast<std::uint8_t>(length >> shift));
    }
}

}  // namespace

DerLength read_der_length(ByteView input) {
    if (input.empty()) throw DerError("empty length");
    const std::uint8_t first = input[0];
    if (first < 0x80) return {first, 1};
    if (first == indefinite_length) throw DerError("indefinite length not supported");

    // The low seven bits count the octets that follow. With four at most, the value fits into 32
    // bits and the shifts below lose nothing.
    const std::size_t octets = first & 0x7F;
    if (octets > 4) {
        throw DerError("length too large: " + std::to_string(octets) + " bytes");
    }
    if (input.size() - 1 < octets) throw DerError("insufficient data for length");
    std::size_t value = 0;
    for (std::size_t i = 1; i <= octets; ++i)
        value = value << 8 | input[i];
    // The second number is the size of the length field itself: 82 01 2C gives 300 and 3.
    return {value, 1 + octets};
}

DerTlv read_der_tlv(ByteView input) {
    if (input.empty()) throw DerError("empty input");
    const DerLength length = read_der_length(input.subspan(1));
    const std::size_t header = 1 + length.octets;
    // Compared by subtraction, since adding a huge length to the header could wrap around. The
    // subtraction cannot, as read_der_length has made sure that the header is there.
    if (length.value > input.size() - header) {
        throw DerError("TLV length exceeds data: header=" + std::to_string(header) +
                       ", len=" + std::to_string(length.value) +
                       ", available=" + std::to_string(input.size()));
    }
    const std::size_t total = header + length.value;
    // For 04 02 AA BB 05 00 the value is AA BB, the rest 05 00 and the whole the first four
    // octets. All three are views into the input and live no longer than it does.
    return {input[0], input.subspan(header, length.value), input.subspan(total),
            input.first(total)};
}

std::string read_oid(ByteView content) {
    // OpenSSL's decoder wants a complete element, so the content gets its header back.
    const Bytes element = der(oid_tag, content);
    const std::uint8_t* position = element.data();
    const OwnedObjectName object(
        d2i_ASN1_OBJECT(nullptr, &position, static_cast<long>(element.size())), ASN1_OBJECT_free);
    // The first call, without a buffer, gives the length. The final 1 asks for dotted digits even
    // where OpenSSL knows a name. A null object ends in the same error as an empty text.
    const int length = object ? OBJ_obj2txt(nullptr, 0, object.get(), 1) : 0;
    if (length <= 0) throw DerError("invalid object identifier");
    // OBJ_obj2txt writes a terminating zero as well; it needs the extra place and is removed again
    // afterwards.
    std::string text(static_cast<std::size_t>(length) + 1, '\0');
    OBJ_obj2txt(text.data(), length + 1, object.get(), 1);
    text.pop_back();
    return text;
}

UtcTime parse_utc_time(ByteView content) {
    const std::string_view text = time_text(content, "UTCTime");
    if (text.size() < 12) throw DerError("UTCTime too short: " + std::string(text));
    const int year = read_field(text, 0, 2, "year");
    // Two digits stand for 1950 to 2049: 49 is 2049, and 50 is 1950.
    return read_time(year < 50 ? 2000 + year : 1900 + year, text.substr(2));
}

UtcTime parse_generalized_time(ByteView content) {
    std::string_view text = time_text(content, "GeneralizedTime");
    // Cuts off fractions of a second together with what follows them; without a dot, the whole
    // text stays.
    text = text.substr(0, text.find('.'));
    if (text.size() < 14) throw DerError("GeneralizedTime too short: " + std::string(text));
    return read_time(read_field(text, 0, 4, "year"), text.substr(4));
}

UtcTime parse_time(const DerTlv& element) {
    if (element.tag == utc_time_tag) return parse_utc_time(element.value);
    if (element.tag == generalized_time_tag) return parse_generalized_time(element.value);
    throw DerError("expected UTCTime (0x17) or GeneralizedTime (0x18), got 0x" +
                   orvan::hex_lower({&element.tag, 1}));
}

std::string display_text(UtcTime time) {
    // Rounds down instead of towards zero, so that a time before 1970 gets its own day and a clock
    // that is not negative.
    const auto day = std::chrono::floor<std::chrono::days>(time);
    const std::chrono::year_month_day date(day);
    const std::chrono::hh_mm_ss clock(time - day);
    char text[40];
    // The signing time in signed_data.cpp relies on this form having 20 characters for years of
    // four digits.
    std::snprintf(text, sizeof text, "%02d-%02u-%02uT%02d:%02d:%02dZ", int(date.year()),
                  unsigned(date.month()), unsigned(date.day()), int(clock.hours().count()),
                  int(clock.minutes().count()), int(clock.seconds().count()));
    return text;
}

Bytes der(std::uint8_t tag, ByteView content) {
    Bytes out;
    // Room for the tag and up to five length octets. It just saves a reallocation; longer content
    // works as well.
    out.reserve(content.size() + 6);
    append_header(out, tag, content.size());
    orvan::append(out, content);
    return out;
}

// The parts are views, so their owners have to live until the call returns. An empty part adds
// nothing, which is how callers leave out an optional field.
Bytes der_sequence(std::initializer_list<ByteView> parts) {
    std::size_t length = 0;
    for (const ByteView part : parts)
        length += part.size();
    Bytes out;
    out.reserve(length + 6);
    append_header(out, sequence_tag, length);
    for (const ByteView part : parts)
        orvan::append(out, part);
    return out;
}

Bytes der_set_of(std::vector<Bytes> elements) {
    // DER wants the elements of a SET OF in ascending order of their encodings. Equal elements are
    // all kept.
    std::sort(elements.begin(), elements.end());
    Bytes content;
    for (const Bytes& element : elements)
        orvan::append(content, element);
    return der(set_tag, content);
}

Bytes der_oid(std::string_view dotted) {
    // The 1 admits dotted numbers only, not names such as "sha256".
    const OwnedObjectName object(OBJ_txt2obj(std::string(dotted).c_str(), 1), ASN1_OBJECT_free);
    if (!object) throw DerError("invalid object identifier: " + std::string(dotted));
    // The octets belong to the object, so they are copied into the result before it is freed.
    return der(oid_tag, {OBJ_get0_data(object.get()), OBJ_length(object.get())});
}

Bytes der_integer(ByteView magnitude) {
    // Takes an unsigned number, highest octet first. Superfluous zeros go, but one comes back
    // where the top bit is set, as the number would otherwise read as negative: 80 becomes 02 02
    // 00 80. Empty input becomes zero, 02 01 00.
    while (magnitude.size() > 1 && magnitude[0] == 0)
        magnitude = magnitude.subspan(1);
    Bytes content;
    if (magnitude.empty() || magnitude[0] >= 0x80) content.push_back(0);
    orvan::append(content, magnitude);
    return der(integer_tag, content);
}

Bytes der_integer(std::uint64_t value) {
    std::uint8_t magnitude[8];
    // Spreads the value over eight octets, highest first, and leaves it to the other overload to
    // strip the zeros: 1 becomes 02 01 01.
    for (int i = 0; i < 8; ++i)
        magnitude[i] = static_cast<std::uint8_t>(value >> (56 - 8 * i));
    return der_integer(ByteView(magnitude));
}

Bytes der_octet_string(ByteView content) {
    return der(octet_string_tag, content);
}

Bytes der_null() {
    return {null_tag, 0};
}

ByteView first_element(ByteView input) {
    // Two zero octets would otherwise pass as an empty element with tag 0.
    if (!input.empty() && input[0] == 0) throw DerError("no element before the padding");
    // Definite elements are stepped over whole; only the indefinite ones around them, which end
    // with two zero octets, have to be counted.
    std::size_t position = 0;
    std::size_t open = 0;
    // With 30 80 04 01 AA 00 00 and zeros behind it, the position goes to 2, 5 and 7, where
    // nothing is open any more; the padding stays outside. If the input ends too early,
    // read_der_tlv throws on the empty rest. Counting instead of recursing means that deep nesting
    // takes no stack.
    do {
        const ByteView rest = input.subspan(position);
        if (open > 0 && rest.size() >= 2 && rest[0] == 0 && rest[1] == 0) {
            --open;
            position += 2;
        } else if (rest.size() >= 2 && rest[1] == indefinite_length) {
            if (!(rest[0] & constructed_bit)) throw DerError("primitive element without length");
            ++open;
            position += 2;
        } else {
            position += read_der_tlv(rest).whole.size();
        }
    } while (open > 0);
    return input.first(position);
}

}  // namespace morvel
