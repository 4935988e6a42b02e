#pragma once

#include <charconv>
#include <concepts>
#include <optional>
#include <string>
#include <string_view>

namespace orvan {

// Number texts for PDF and JSON. The window toolkit sets the process locale, and under a Serbian
// one printf writes a decimal comma; nothing here looks at the locale.

void append_number(std::string& out, std::integral auto value) {
    char buffer[24];
    const auto end = std::to_chars(buffer, buffer + sizeof buffer, value).ptr;
    out.append(buffer, end);
}

// The shortest text that reads back to the same value, never with an exponent: "612", "0.1".
// PDF has no form for infinity and NaN: throws std::invalid_argument.
void append_pdf_real(std::string& out, float value);
std::string pdf_real(double value);

// With exactly this many decimals, rounded to nearest: "2.50".
void append_fixed(std::string& out, double value, int decimals);

// Reads the whole text as a number; none when anything is left over or it does not fit.
template <typename Number>
std::optional<Number> parse_number(std::string_view text) {
    Number value{};
    const auto [end, error] = std::from_chars(text.data(), text.data() + text.size(), value);
    if (error != std::errc{} || end != text.data() + text.size()) return std::nullopt;
    return value;
}

}  // namespace orvan
