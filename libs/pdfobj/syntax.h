#pragma once

#include <algorithm>
#include <concepts>
#include <optional>
#include <string>
#include <string_view>

#include "base/bytes.h"
#include "base/numbers.h"

namespace orvan::pdfobj {

// The text forms of single PDF tokens, shared by all writers.

void append_name(Bytes& out, std::string_view name);  // without its slash
void append_literal_string(Bytes& out, std::string_view bytes);
void append_hexadecimal_string(Bytes& out, std::string_view bytes);

void append_integer(Bytes& out, std::integral auto value) {
    char buffer[24];
    append(out, std::string_view(buffer, std::to_chars(buffer, buffer + sizeof buffer, value).ptr));
}

// QPDF puts a zero byte where a name has a "#" that starts no code; the result stands for the "#"
// itself. Comes without the slash.
std::string name_text(std::string_view qpdf_name);

// With leading zeros up to `width`, as cross-reference tables need it.
void append_padded(Bytes& out, std::uint64_t value, std::size_t width);

// The number that ends before `end`, which then moves to its first digit.
std::optional<std::uint32_t> number_before(std::string_view text, std::size_t& end);

constexpr bool is_white_space(char c) {
    return c == '\0' || c == '\t' || c == '\n' || c == '\f' || c == '\r' || c == ' ';
}

// Where the white space from `at` on ends.
constexpr std::size_t skip_white_space(std::string_view text, std::size_t at) {
    while (at < text.size() && is_white_space(text[at]))
        ++at;
    return at;
}

// Behind white space and comments.
constexpr std::size_t skip_space(std::string_view text, std::size_t at) {
    while (at < text.size()) {
        if (text[at] == '%') {
            at = std::min(text.find_first_of("\r\n", at), text.size());
        } else if (is_white_space(text[at])) {
            ++at;
        } else {
            break;
        }
    }
    return at;
}

// Asked for each character of each file.
constexpr bool is_delimiter(char c) {
    return c == '(' || c == ')' || c == '<' || c == '>' || c == '[' || c == ']' || c == '{' ||
           c == '}' || c == '/' || c == '%';
}

constexpr bool is_digit(char c) {
    return c >= '0' && c <= '9';
}

// -1 for what is none.
constexpr int hex_digit(char c) {
    if (is_digit(c)) return c - '0';
    const int lower = c | 0x20;
    return lower >= 'a' && lower <= 'f' ? lower - 'a' + 10 : -1;
}

}  // namespace orvan::pdfobj
