#pragma once

#include <cstddef>
#include <cstdint>
#include <string>
#include <string_view>
#include <vector>

namespace orvan::redact {

inline bool is_digit(char c) {
    return c >= '0' && c <= '9';
}

// The groups of digits in a text.
struct DigitRuns {
    std::vector<std::uint32_t> values;  // of those that fit
    std::vector<std::size_t> lengths;
};
DigitRuns digit_runs(std::string_view text);

std::size_t count_digits(std::string_view text);

// Without the values of its digits: "000-000".
std::string form_of(std::string_view number);

bool is_year(std::uint32_t value);

}  // namespace orvan::redact
