#pragma once

#include <optional>
#include <string>
#include <string_view>

namespace orvan::forms {

// A number as scripts and people write it: "+1.5", ".5", "1e3", "inf", "nan". What is too large is
// infinite. None when anything is left over.
std::optional<double> parse_decimal(std::string_view text);

// A number as people write it in any country: "1,234.50", "1.234,5", "1 234", "12,5".
struct WrittenNumber {
    std::string plain;  // for parse_decimal(), which reads no number where there is none
    bool is_clear = true;
};

// Two numbers may be meant only where a single mark has three digits behind it, as in "12.000". It
// stands between thousands if that is what the form has it for. Else it is a decimal mark, which is
// clear where the form has so many decimals.
WrittenNumber read_written_number(std::string_view text, char thousands, std::size_t decimals);

// The number that is in a text with other things around it: "$ 1,234.50", "(5)" for -5, "12 EUR".
// Finite.
std::optional<double> parse_numeric_field_value(std::string_view text);

// The shortest text that reads back as the same number, with no exponent however long it gets.
std::string plain_decimal(double value);

}  // namespace orvan::forms
