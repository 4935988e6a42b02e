/*
 * Checks, repairs, trims and converts text between UTF-8, UTF-16, UTF-32 and other charsets, with
 * ICU's macros and converters. Malformed input is treated differently: is_utf8 reports it,
 * utf16_from_utf8 throws, and code_points and repaired_utf8_from_utf16 put U+FFFD in its place.
 * Whoever needs valid UTF-8 has to pick the function by that.
 */
#include "unicode.h"

#include <unicode/uchar.h>
#include <unicode/ucnv.h>
#include <unicode/unistr.h>
#include <unicode/utf16.h>
#include <unicode/utf8.h>

#include <algorithm>
#include <memory>
#include <stdexcept>

namespace orvan {

bool is_utf8(std::string_view text) {
    const auto length = static_cast<std::int64_t>(text.size());
    for (std::int64_t i = 0; i < length;) {
        // ASCII bytes are not negative as signed char and need no decoding.
        if (static_cast<signed char>(text[static_cast<std::size_t>(i)]) >= 0) {
            ++i;
            continue;
        }
        UChar32 c;
        // Moves i past the sequence; c is negative for one that is cut off, overlong or a
        // surrogate.
        U8_NEXT(text.data(), i, length, c);
        if (c < 0) return false;
    }
    return true;
}

std::string utf8_of(std::u32string_view characters) {
    std::string out;
    for (const char32_t c : characters)
        append_utf8(out, c);
    return out;
}

std::string seen_text(std::string_view utf8) {
    std::string out;
    for (const char32_t character : code_points(utf8)) {
        const auto c = static_cast<UChar32>(character);
        const int type = u_charType(c);
        // Joiners are format characters themselves but change how neighbouring letters look, so
        // they are kept while other invisible characters are dropped. Controls and line breaks
        // become a space each: "\r\n" gives two.
        const bool is_joiner = c == 0x200C || c == 0x200D;
        if (type == U_CONTROL_CHAR || type == U_LINE_SEPARATOR || type == U_PARAGRAPH_SEPARATOR) {
            out += ' ';
        } else if (is_joiner || (type != U_FORMAT_CHAR &&
                                 !u_hasBinaryProperty(c, UCHAR_DEFAULT_IGNORABLE_CODE_POINT))) {
            append_utf8(out, character);
        }
    }
    return out;
}

std::string repaired_utf8(std::string_view text) {
    return utf8_of(code_points(text));
}

std::u16string utf16_from_utf8(std::string_view text) {
    std::u16string out;
    // UTF-16 never takes more units than UTF-8 takes bytes.
    out.reserve(text.size());
    const auto length = static_cast<std::int64_t>(text.size());
    for (std::int64_t i = 0; i < length;) {
        UChar32 c;
        U8_NEXT(text.data(), i, length, c);
        if (c < 0) throw std::invalid_argument("text is not UTF-8");
        // Such characters need two units: U+1F600 becomes D83D DE00.
        if (c > 0xFFFF) {
            out += static_cast<char16_t>(U16_LEAD(c));
            out += static_cast<char16_t>(U16_TRAIL(c));
        } else {
            out += static_cast<char16_t>(c);
        }
    }
    return out;
}

std::u32string code_points(std::string_view utf8) {
    std::u32string out;
    out.reserve(utf8.size());
    const auto length = static_cast<std::int64_t>(utf8.size());
    for (std::int64_t i = 0; i < length;) {
        UChar32 c;
        U8_NEXT(utf8.data(), i, length, c);
        out += c < 0 ? U'\uFFFD' : static_cast<char32_t>(c);
    }
    return out;
}

std::string repaired_utf8_from_utf16(std::u16string_view text) {
    std::string out;
    out.reserve(text.size());
    for (std::size_t i = 0; i < text.size();) {
        UChar32 c;
        // Joins a proper pair into one character, so a surrogate that is left in c stands alone.
        U16_NEXT(text.data(), i, text.size(), c);
        append_utf8(out, U_IS_SURROGATE(c) ? U'\uFFFD' : static_cast<char32_t>(c));
    }
    return out;
}

std::optional<std::string> decoded(std::string_view bytes, const char* charset) {
    UErrorCode status = U_ZERO_ERROR;
    const std::unique_ptr<UConverter, decltype(&ucnv_close)> converter(ucnv_open(charset, &status),
                                                                       ucnv_close);
    if (U_FAILURE(status)) return std::nullopt;
    // Bytes that have no meaning in the charset are replaced, as is ICU's default, and do not lead
    // to nullopt.
    const icu::UnicodeString text(bytes.data(), static_cast<std::int32_t>(bytes.size()),
                                  converter.get(), status);
    if (U_FAILURE(status)) return std::nullopt;
    std::string utf8;
    return text.toUTF8String(utf8);
}

std::optional<std::string> encoded(std::string_view utf8, const char* charset) {
    UErrorCode status = U_ZERO_ERROR;
    const std::unique_ptr<UConverter, decltype(&ucnv_close)> converter(ucnv_open(charset, &status),
                                                                       ucnv_close);
    // By default ICU would write a substitute for a character that the charset lacks; now it stops
    // with an error, and the result is nullopt.
    ucnv_setFromUCallBack(converter.get(), UCNV_FROM_U_CALLBACK_STOP, nullptr, nullptr, nullptr,
                          &status);
    const auto text = icu::UnicodeString::fromUTF8(
        icu::StringPiece(utf8.data(), static_cast<std::int32_t>(utf8.size())));
    // Room for the longest possible result, cut to the real size below.
    std::string bytes(
        UCNV_GET_MAX_BYTES_FOR_STRING(text.length(), ucnv_getMaxCharSize(converter.get())), '\0');
    const std::int32_t size =
        ucnv_fromUChars(converter.get(), bytes.data(), static_cast<std::int32_t>(bytes.size()),
                        text.getBuffer(), text.length(), &status);
    if (U_FAILURE(status)) return std::nullopt;
    bytes.resize(static_cast<std::size_t>(size));
    return bytes;
}

void append_utf8(std::string& out, char32_t code_point) {
    char buffer[4];
    std::size_t length = 0;
    // Checks nothing: the caller has to pass a valid code point that is no surrogate, or the text
    // is no longer UTF-8.
    U8_APPEND_UNSAFE(buffer, length, static_cast<std::uint32_t>(code_point));
    out.append(buffer, length);
}

// True for empty text too.
bool is_all_white_space(std::string_view text) {
    return trimmed(text).empty();
}

// The result points into the text and lives no longer than it. A malformed byte is not white
// space, so trimming stops there.
std::string_view trimmed(std::string_view text) {
    const auto length = static_cast<std::int32_t>(text.size());
    std::int32_t begin = 0;
    while (begin < length) {
        std::int32_t next = begin;
        UChar32 c;
        U8_NEXT(text.data(), next, length, c);
        if (c < 0 || !u_isUWhiteSpace(c)) break;
        begin = next;
    }
    std::int32_t end = length;
    while (end > begin) {
        std::int32_t before = end;
        UChar32 c;
        // Never steps back beyond begin, so the two ends cannot cross.
        U8_PREV(text.data(), begin, before, c);
        if (c < 0 || !u_isUWhiteSpace(c)) break;
        end = before;
    }
    return text.substr(static_cast<std::size_t>(begin), static_cast<std::size_t>(end - begin));
}

// "a\r\n\nb\n" gives "a", "" and "b": trimming takes the "\r", empty lines in between stay, and a
// line break at the end adds none.
std::vector<std::string> lines_of(std::string_view text) {
    std::vector<std::string> lines;
    for (std::size_t begin = 0; begin < text.size();) {
        const std::size_t end = std::min(text.find('\n', begin), text.size());
        lines.emplace_back(trimmed(text.substr(begin, end - begin)));
        begin = end + 1;
    }
    return lines;
}

}  // namespace orvan
