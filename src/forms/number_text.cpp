/*
 * Turns text into numbers and numbers into text for form fields. The strict reader takes a text
 * only when all of it is a number. The lenient one drops what stands around a number and hands the
 * rest on to the strict one. The writer spells out even huge numbers digit by digit.
 */
#include "number_text.h"

#include <algorithm>
#include <charconv>
#include <cmath>
#include <limits>

#include "base/numbers.h"
#include "base/unicode.h"
#include "base/written_number.h"
#include "pdfobj/syntax.h"

namespace orvan::forms {

using pdfobj::is_digit;

std::optional<double> parse_decimal(std::string_view text) {
    const bool has_plus = text.starts_with('+');
    const std::string_view number = has_plus ? text.substr(1) : text;
    // from_chars takes no plus, so one is cut off above; without this line "+-5" would pass as -5.
    if (has_plus && number.starts_with('-')) return std::nullopt;
    if (number.find('(') != std::string_view::npos) return std::nullopt;  // "nan(1)"
    double value = 0;
    const char* const text_end = number.data() + number.size();
    const auto [end, error] = std::from_chars(number.data(), text_end, value);
    // from_chars stops at the first character that doesn't fit, so "12 EUR" ends early and gives
    // none.
    if (end != text_end || error == std::errc::invalid_argument) return std::nullopt;
    if (error == std::errc{}) return value;
    // It doesn't tell whether the number is too large or too small.
    long double wide = std::numeric_limits<long double>::infinity();
    std::from_chars(number.data(), text_end, wide);
    return static_cast<double>(wide);
}

std::optional<double> parse_numeric_field_value(std::string_view value) {
    std::string_view text = trimmed(value);
    const bool in_brackets = text.size() > 1 && text.front() == '(' && text.back() == ')';
    if (in_brackets) text = text.substr(1, text.size() - 2);
    // The letter of an exponent, as in "1e-5", but not that of "12 EUR".
    const auto is_exponent = [&](std::size_t at) {
        // In "12EUR" the E follows a digit, but no digit follows it, so it is dropped. In "1e-5"
        // the sign is stepped over and the 5 found.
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
    // "(-5)" gives -5 as well, not 5.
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
    // One digit before the point and as many after it as the exponent says: -1.5e+25 leaves "-15",
    // which grows to 1 + 1 + 25 characters. Nothing is cut off, as the shortest form has at most
    // 17 digits and the exponent is at least 22.
    digits.resize(sign + 1 + parse_number<std::size_t>(written.substr(mark + 2)).value_or(0), '0');
    return digits;
}

}  // namespace orvan::forms
