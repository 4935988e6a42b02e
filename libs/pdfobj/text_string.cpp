/*
 * Converts between UTF-8 and the text strings of PDF, and between Unix time and PDF dates.
 * decode_text() tells the encoding by its byte order mark and guesses when there is none;
 * encode_text() writes plain ASCII where that is unambiguous and leaves the rest to
 * encode_info_text(), which writes UTF-16 with a mark. Dates are written with the offset of their
 * zone, and parse_pdf_date() takes that offset off again, so the same moment comes back.
 * DateReader does the reading and remembers an error until the end.
 */
#include "text_string.h"

#include <algorithm>
#include <array>
#include <charconv>
#include <chrono>
#include <cstdlib>
#include <ctime>

#include "base/unicode.h"
#include "syntax.h"

namespace orvan::pdfobj {

namespace {

constexpr std::string_view utf16be_mark = "\xFE\xFF";
constexpr std::string_view utf16le_mark = "\xFF\xFE";
constexpr std::string_view utf8_mark = "\xEF\xBB\xBF";

// The Unicode replacement character, for codes that PDFDocEncoding leaves undefined.
constexpr char16_t none = 0xFFFD;

// PDFDocEncoding where it differs from ISO 8859-1.
constexpr std::array<char16_t, 8> codes_from_18 = {0x02D8, 0x02C7, 0x02C6, 0x02D9,
                                                   0x02DD, 0x02DB, 0x02DA, 0x02DC};
constexpr std::array<char16_t, 33> codes_from_80 = {
    0x2022, 0x2020, 0x2021, 0x2026, 0x2014, 0x2013, 0x0192, 0x2044, 0x2039, 0x203A, 0x2212,
    0x2030, 0x201E, 0x201C, 0x201D, 0x2018, 0x2019, 0x201A, 0x2122, 0xFB01, 0xFB02, 0x0141,
    0x0152, 0x0160, 0x0178, 0x017D, 0x0131, 0x0142, 0x0153, 0x0161, 0x017E, none,   0x20AC};

// Each table starts at its own first code, hence the subtraction: 0x80 reads entry 0, and 0xA0
// entry 32. Codes outside the tables are equal to their Unicode values.
char16_t from_pdf_doc_encoding(unsigned char code) {
    if (code >= 0x18 && code < 0x20) return codes_from_18[code - 0x18];
    if (code >= 0x80 && code <= 0xA0) return codes_from_80[code - 0x80];
    if (code == 0x7F || code == 0xAD) return none;
    return code;
}

// An odd byte at the end is dropped by the division. The bytes 00 41 give 0x0041 in big-endian
// order, and 41 00 give the same in little-endian order.
std::u16string utf16_units(std::string_view bytes, bool little_endian) {
    std::u16string units(bytes.size() / 2, u'\0');
    for (std::size_t i = 0; i < units.size(); ++i) {
        const auto first = static_cast<unsigned char>(bytes[2 * i]);
        const auto second = static_cast<unsigned char>(bytes[2 * i + 1]);
        units[i] = static_cast<char16_t>(little_endian ? second << 8 | first : first << 8 | second);
    }
    return units;
}

void append_two_digits(std::string& out, int value) {
    // Takes the last two digits of larger values as well, which the year relies on: 2024 / 100
    // gives "20", and 2024 itself gives "24".
    out += static_cast<char>('0' + value / 10 % 10);
    out += static_cast<char>('0' + value % 10);
}

// Reads the parts of a date from left to right.
class DateReader {
  public:
    // Keeps a view and no copy, so the text has to outlive the reader.
    explicit DateReader(std::string_view text) : rest_(text) {}

    bool at_end() const { return rest_.empty(); }
    bool failed() const { return failed_; }

    // Takes one character if it is among those given. Otherwise it answers zero and leaves the
    // text as it was, which makes separators optional.
    char take_any_of(std::string_view characters) {
        if (rest_.empty() || characters.find(rest_[0]) == std::string_view::npos) return '\0';
        const char taken = rest_[0];
        rest_.remove_prefix(1);
        return taken;
    }

    // `missing` when no digit follows; anything but the full number of digits is an error.
    int number(std::size_t digits, int missing) {
        const auto is_digit = [](char c) { return c >= '0' && c <= '9'; };
        if (rest_.empty() || !is_digit(rest_[0])) return missing;
        const std::string_view text = rest_.substr(0, digits);
        // In "2024053" the year and 05 are read, then a lone 3 is left where two digits are due.
        // Nothing is consumed then, and the error stays set, so callers can read on and ask once
        // at the end.
        if (text.size() < digits || !std::all_of(text.begin(), text.end(), is_digit)) {
            failed_ = true;
            return missing;
        }
        rest_.remove_prefix(digits);
        int value = 0;
        std::from_chars(text.data(), text.data() + text.size(), value);
        return value;
    }

  private:
    std::string_view rest_;
    bool failed_ = false;
};

}  // namespace

std::string decode_text(const std::string& bytes) {
    const std::string_view text = bytes;
    if (text.starts_with(utf16be_mark))
        return repaired_utf8_from_utf16(utf16_units(text.substr(2), false));
    // Not in the standard, yet written by some programs and read by all viewers.
    if (text.starts_with(utf16le_mark))
        return repaired_utf8_from_utf16(utf16_units(text.substr(2), true));
    if (text.starts_with(utf8_mark)) return repaired_utf8(text.substr(3));

    // These codes are valid ASCII and would pass as UTF-8, yet they stand for other characters in
    // PDFDocEncoding. A text that has one of them is decoded by the tables.
    const bool ascii_codes_only = std::none_of(text.begin(), text.end(), [](unsigned char c) {
        return (c >= 0x18 && c < 0x20) || c == 0x7F;
    });
    // UTF-8 without a mark is tried first: C3 A9 is read as one letter é and not as two
    // characters. A lone E9 is no valid UTF-8 and becomes é through PDFDocEncoding.
    if (ascii_codes_only && is_utf8(text)) return bytes;
    std::string out;
    for (const char c : text)
        append_utf8(out, from_pdf_doc_encoding(static_cast<unsigned char>(c)));
    return out;
}

std::optional<std::string> pdf_object_text(QPDFObjectHandle object) {
    // Names are taken as UTF-8 and have no byte order mark to look for, unlike strings.
    if (object.isName()) return repaired_utf8(name_text(object.getName()));
    if (object.isString()) return decode_text(object.getStringValue());
    return std::nullopt;
}

std::string encode_text(const std::string& utf8) {
    // Letters such as é have a code in PDFDocEncoding but still go out as UTF-16, because
    // decode_text() tries UTF-8 before that encoding. Codes from 0x18 to 0x1F and 0x7F differ from
    // ASCII there.
    const bool same_in_pdf_doc_encoding =
        std::all_of(utf8.begin(), utf8.end(),
                    [](unsigned char c) { return c < 0x18 || (c >= 0x20 && c < 0x7F); });
    return same_in_pdf_doc_encoding ? utf8 : encode_info_text(utf8);
}

QPDFObjectHandle text_object(const std::string& utf8) {
    return QPDFObjectHandle::newString(encode_text(utf8));
}

std::optional<std::string> decode_info_text(QPDFObjectHandle object) {
    if (!object.isString()) return std::nullopt;
    std::string text = decode_text(object.getStringValue());
    // A text of nothing but white space counts as missing, so callers need not tell the two apart.
    if (is_all_white_space(text)) return std::nullopt;
    return text;
}

std::string encode_info_text(const std::string& utf8) {
    // The mark is written even for plain or empty text. "é" becomes FE FF 00 E9; a character
    // beyond 0xFFFF takes two units, which is four bytes.
    std::string bytes(utf16be_mark);
    for (const char16_t unit : utf16_from_utf8(repaired_utf8(utf8))) {
        bytes += static_cast<char>(unit >> 8);
        bytes += static_cast<char>(unit & 0xFF);
    }
    return bytes;
}

std::string format_pdf_date(std::int64_t unix_seconds, int utc_offset_minutes) {
    using namespace std::chrono;
    // The offset is added first, and the sum is then split as if it were UTC. Second 0 with an
    // offset of 60 gives D:19700101010000+01'00'.
    const sys_seconds local{seconds{unix_seconds} + minutes{utc_offset_minutes}};
    // Rounds down before 1970 too, so the time of day is never negative: second -1 is 23:59:59 on
    // the last day of 1969.
    const auto day = floor<days>(local);
    const year_month_day date{day};
    const hh_mm_ss time{local - day};

    std::string text = "D:";
    const int year = static_cast<int>(date.year());
    append_two_digits(text, year / 100);
    append_two_digits(text, year);
    append_two_digits(text, static_cast<int>(static_cast<unsigned>(date.month())));
    append_two_digits(text, static_cast<int>(static_cast<unsigned>(date.day())));
    append_two_digits(text, static_cast<int>(time.hours().count()));
    append_two_digits(text, static_cast<int>(time.minutes().count()));
    append_two_digits(text, static_cast<int>(time.seconds().count()));
    // The sign is written on its own and the digits come from the absolute value, so -90 becomes
    // -01'30'.
    text += utc_offset_minutes < 0 ? '-' : '+';
    append_two_digits(text, std::abs(utc_offset_minutes) / 60);
    text += '\'';
    append_two_digits(text, std::abs(utc_offset_minutes) % 60);
    text += '\'';
    return text;
}

std::string local_pdf_date(std::int64_t unix_seconds) {
    const std::time_t time = unix_seconds;
    std::tm local{};
    ::localtime_r(&time, &local);
    // The offset holds for the given moment, daylight saving included, and not for today. It comes
    // in seconds.
    return format_pdf_date(unix_seconds, static_cast<int>(local.tm_gmtoff / 60));
}

std::string pdf_date_now() {
    return local_pdf_date(std::time(nullptr));
}

std::optional<std::int64_t> parse_pdf_date(const std::string& text) {
    using namespace std::chrono;
    DateReader reader(std::string_view(text).substr(text.starts_with("D:") ? 2 : 0));
    // Parts may be missing from the right: "D:2024" is the start of 1 January 2024. Only the year
    // has no default, and -1 marks it as missing.
    const int year_number = reader.number(4, -1);
    const int month_number = reader.number(2, 1);
    const int day_number = reader.number(2, 1);
    const int hour = reader.number(2, 0);
    const int minute = reader.number(2, 0);
    const int second = reader.number(2, 0);

    int offset_minutes = 0;
    // Without a sign or Z the time is taken as UTC. The apostrophes may be missing, and a colon
    // may stand between hours and minutes.
    if (const char sign = reader.take_any_of("+-Z"); sign != '\0') {
        offset_minutes = reader.number(2, 0) * 60;
        reader.take_any_of("':");
        offset_minutes += reader.number(2, 0);
        reader.take_any_of("'");
        if (sign == '-') offset_minutes = -offset_minutes;
    }

    const year_month_day date{year{year_number}, month{static_cast<unsigned>(month_number)},
                              day{static_cast<unsigned>(day_number)}};
    // Leftover text is an error too. ok() turns down days such as 30 February, which has to happen
    // before the date is converted to days below.
    if (reader.failed() || !reader.at_end() || year_number < 0 || !date.ok()) return std::nullopt;
    if (hour > 23 || minute > 59 || second > 59) return std::nullopt;
    // A zone ahead of UTC reaches the same clock time earlier, so its offset is subtracted:
    // 01:00:00 at +01'00' on 1 January 1970 gives 3600 - 3600 = 0.
    const seconds since_1970 = sys_days{date}.time_since_epoch() + hours{hour} + minutes{minute} +
                               seconds{second} - minutes{offset_minutes};
    return since_1970.count();
}

}  // namespace orvan::pdfobj
