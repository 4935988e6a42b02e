#pragma once

#include <optional>
#include <string>
#include <string_view>

namespace orvan::forms {

// A number as scripts and people write it: "+1.5", ".5", "1e3", "inf", "nan". What is too large is
// infinite. None when anything is left over.
std::optional<double> parse_decimal(std::string_view text);

// The number that is in a text with other things around it: "$ 1,234.50", "(5)" for -5, "12 EUR".
// Finite.
std::optional<double> parse_numeric_field_value(std::string_view text);

// The shortest text that reads back as the same number, with no exponent however long it gets.
std::string plain_decimal(double value);

}  // namespace orvan::forms
