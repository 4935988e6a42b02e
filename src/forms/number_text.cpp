#include "number_text.h"

#include <unicode/uchar.h>

#include <algorithm>
#include <charconv>
#include <cmath>
#include <limits>

#include "base/numbers.h"
#include "base/unicode.h"
#include "pdfobj/syntax.h"

namespace orvan::forms {

namespace {

using pdfobj::is_digit;

// Such as people set between thousands, and two of them before decimals.
bool is_mark(char c) {
    return c == '.' || c == ',' || c == ' ' || c == '\'';
}

// "1,234,567": one to three digits, and then threes behind marks that are alike.
bool is_grouped(std::string_view number) {
    const std::size_t first = number.size() % 4;
    if (number.size() < 5 || first == 0 || number.front() == '0') return false;
    for (std::size_t i = 0; i < number.size(); ++i) {
        const bool is_as_expected =
            i % 4 == first ? is_mark(number[i]) && number[i] == number[first] : is_digit(number[i]);
        if (!is_as_expected) return false;
    }
    return true;
}

// Office programs write blanks that keep a number on its line, and a longer minus.
std::string with_plain_marks(std::string_view text) {
    std::string plain;
    for (const char32_t c : code_points(trimmed(text))) {
        const bool is_blank = u_isUWhiteSpace(static_cast<UChar32>(c)) != 0;
        plain += is_blank         ? ' '
                 : c == U'\u2019' ? '\''
                 : c == U'\u2212' ? '-'
                 : c < 0x80       ? static_cast<char>(c)
                                  : '?';
    }
    return plain;
}

}  // namespace

std::optional<double> parse_decimal(std::string_view text) {
    const bool has_plus = text.starts_with('+');
    const std::string_view number = has_plus ? text.substr(1) : text;
    if (has_plus && number.starts_with('-')) return std::nullopt;
    if (number.find('(') != std::string_view::npos) return std::nullopt;  // "nan(1)"
    double value = 0;
    const char* const text_end = number.data() + number.size();
    const auto [end, error] = std::from_chars(number.data(), text_end, value);
    if (end != text_end || error == std::errc::invalid_argument) return std::nullopt;
    if (error == std::errc{}) return value;
    // It doesn't tell whether the number is too large or too small.
    long double wide = std::numeric_limits<long double>::infinity();
    std::from_chars(number.data(), text_end, wide);
    return static_cast<double>(wide);
}

WrittenNumber read_written_number(std::string_view text, char thousands, std::size_t decimals) {
    std::string number = with_plain_marks(text);
    const std::string sign =
        number.starts_with('-') || number.starts_with('+') ? number.substr(0, 1) : "";
    number.erase(0, sign.size());
    const std::size_t last = number.find_last_of(".,");
    const bool is_lone = last != number.npos && number.find(number[last]) == last;
    const bool has_threes = is_grouped(number);
    const bool has_point = is_lone && !(has_threes && number[last] == thousands);
    std::string whole = number.substr(0, has_point ? last : number.npos);
    const bool is_whole_clear = std::ranges::none_of(whole, is_mark) || is_grouped(whole);
    const bool is_point_clear = !has_point || !has_threes || decimals >= 3;
    std::erase_if(whole, is_mark);
    return {sign + whole + (has_point ? "." + number.substr(last + 1) : ""),
            is_whole_clear && is_point_clear};
}

std::optional<double> parse_numeric_field_value(std::string_view value) {
    std::string_view text = trimmed(value);
    const bool in_brackets = text.size() > 1 && text.front() == '(' && text.back() == ')';
    if (in_brackets) text = text.substr(1, text.size() - 2);
    // The letter of an exponent, as in "1e-5", but not that of "12 EUR".
    const auto is_exponent = [&](std::size_t at) {
        if ((text[at] != 'e' && text[at] != 'E') || at == 0 || !is_digit(text[at - 1]))
            return false;
        const std::string_view rest = text.substr(at + 1);
        const std::size_t sign = rest.starts_with('+') || rest.starts_with('-') ? 1 : 0;
        return rest.size() > sign && is_digit(rest[sign]);
    };
    std::string kept;
    for (std::size_t i = 0; i < text.size(); ++i) {
        const bool is_part = is_digit(text[i]) || text[i] == '+' || text[i] == '-' ||
                             text[i] == '.' || text[i] == ',' || is_exponent(i);
        if (is_part) kept += text[i];
    }
    const std::optional<double> number = parse_decimal(read_written_number(kept, ',', 0).plain);
    if (!number || !std::isfinite(*number)) return std::nullopt;
    return in_brackets ? -std::abs(*number) : *number;
}

std::string plain_decimal(double value) {
    if (value == 0) return "0";
    if (!std::isfinite(value)) return std::isnan(value) ? "NaN" : value < 0 ? "-inf" : "inf";
    if (std::abs(value) < 1e22) return pdf_real(value);
    // Fixed notation would write out all the digits of the binary number: 1e23 has 23 of them.
    char buffer[32];
    const char* const end =
        std::to_chars(buffer, buffer + sizeof buffer, value, std::chars_format::scientific).ptr;
    const std::string_view written(buffer, end);
    const std::size_t mark = written.find("e+");
    const std::size_t sign = value < 0 ? 1 : 0;
    std::string digits(written.substr(0, mark));
    std::erase(digits, '.');
    digits.resize(sign + 1 + parse_number<std::size_t>(written.substr(mark + 2)).value_or(0), '0');
    return digits;
}

}  // namespace orvan::forms
