#pragma once

#include <optional>
#include <qpdf/QPDFObjectHandle.hh>
#include <string>
#include <string_view>
#include <vector>

namespace orvan::pdfobj {

// The scripts of a document as texts, read without running them.

constexpr std::size_t longest_script = 1 << 20;

// None for what is no script.
std::optional<std::string> read_action_javascript(QPDFObjectHandle action);

constexpr bool is_quote(char c) {
    return c == '"' || c == '\'';
}

constexpr bool is_name_part(char c) {
    return (c >= 'a' && c <= 'z') || (c >= 'A' && c <= 'Z') || (c >= '0' && c <= '9') || c == '_' ||
           c == '$';
}

// Behind the quoted text that begins here; none when it never ends.
std::optional<std::size_t> end_of_quoted(std::string_view text, std::size_t begin);

std::string_view without_quotes(std::string_view text);

// What is in quotes, with its escapes resolved; none for anything else.
std::optional<std::string> parse_js_string_literal(std::string_view argument);

// Of a list of fields in one text: "a, b".
std::vector<std::string> names_between_commas(std::string_view text);

}  // namespace orvan::pdfobj
