#include "number_text.h"

#include <charconv>
#include <cmath>
#include <limits>

#include "base/numbers.h"
#include "base/unicode.h"
#include "pdfobj/syntax.h"

namespace orvan::forms {

namespace {

using pdfobj::is_digit;

// For a number that doesn't fit: from_chars does not tell whether it is too large or too small.
bool is_huge(std::string_view number) {
    long double value = 0;
    const auto error = std::from_chars(number.data(), number.data() + number.size(), value).ec;
    if (error == std::errc{}) return std::abs(value) > 1;
    return number.find("e-") == number.npos && number.find("E-") == number.npos;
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
    const double limit = is_huge(number) ? std::numeric_limits<double>::infinity() : 0;
    return number.starts_with('-') ? -limit : limit;
}

std::string with_decimal_point(std::string_view text) {
    std::string pointed(text);
    const std::size_t comma = text.find(',');
    if (comma == std::string_view::npos || text.find('.') != std::string_view::npos ||
        text.find(',', comma + 1) != std::string_view::npos)
        return pointed;
    std::size_t start = comma;
    while (start > 0 && is_digit(text[start - 1]))
        --start;
    std::size_t end = comma + 1;
    while (end < text.size() && is_digit(text[end]))
        ++end;
    const std::size_t behind = end - comma - 1;
    const bool is_fraction = start < comma && behind > 0 && (behind != 3 || text[start] == '0');
    if (is_fraction) pointed[comma] = '.';
    return pointed;
}

std::optional<double> parse_numeric_field_value(std::string_view value) {
    const std::string pointed = with_decimal_point(trimmed(value));
    std::string_view text = pointed;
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
                             text[i] == '.' || is_exponent(i);
        if (is_part) kept += text[i];
    }
    const std::optional<double> number = parse_decimal(kept);
    if (!number || !std::isfinite(*number)) return std::nullopt;
    return in_brackets ? -std::abs(*number) : *number;
}

std::string plain_decimal(double value) {
    if (value == 0) return "0";
    if (!std::isfinite(value)) return std::isnan(value) ? "NaN" : value < 0 ? "-inf" : "inf";
    // Fixed notation would write out all the digits of the binary number: 1e23 has 23 of them.
    char buffer[32];
    const char* const end = std::to_chars(buffer, buffer + sizeof buffer, std::abs(value),
                                          std::chars_format::scientific)
                                .ptr;
    const std::string_view written(buffer, end);
    const std::size_t mark = written.find('e');
    std::string digits;
    for (const char c : written.substr(0, mark)) {
        if (c != '.') digits += c;
    }
    const std::string_view exponent_text =
        written.substr(mark + (written[mark + 1] == '+' ? 2 : 1));
    const int point = parse_number<int>(exponent_text).value_or(0) + 1;  // after so many digits
    const int count = static_cast<int>(digits.size());
    if (point <= 0) {
        digits = "0." + std::string(static_cast<std::size_t>(-point), '0') + digits;
    } else if (point < count) {
        digits.insert(static_cast<std::size_t>(point), ".");
    } else {
        digits.append(static_cast<std::size_t>(point - count), '0');
    }
    return value < 0 ? "-" + digits : digits;
}

}  // namespace orvan::forms
