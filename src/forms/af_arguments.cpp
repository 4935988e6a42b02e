/*
 * Reads the arguments of a call in a form's script from its text, without running it.
 * arguments_of_call finds what stands between the parentheses, split_af_arguments cuts that at its
 * outer commas, and AfArguments reads single arguments as numbers, flags, texts or names. The
 * first two answer with views into the text they were given, which must outlive them. What can't
 * be read gives none.
 */
#include "af_arguments.h"

#include "base/unicode.h"
#include "number_text.h"
#include "pdfobj/script_text.h"

namespace orvan::forms {

using pdfobj::end_of_quoted;
using pdfobj::is_quote;
using pdfobj::parse_js_string_literal;
using pdfobj::without_quotes;

namespace {

// An empty list has no names, though split_af_arguments would find one empty argument in it. A
// single item that is no string literal makes the whole list none, so callers don't get a part of
// it.
std::optional<std::vector<std::string>> list_items(std::string_view list) {
    std::vector<std::string> names;
    if (trimmed(list).empty()) return names;
    const auto items = split_af_arguments(list);
    if (!items) return std::nullopt;
    for (const std::string_view item : *items) {
        const std::optional<std::string> name = parse_js_string_literal(item);
        if (!name) return std::nullopt;
        names.push_back(*name);
    }
    return names;
}

}  // namespace

// The text starts behind the function's name. From ("a)", (1)) + 2 it takes "a)", (1): the quoted
// parenthesis is skipped, the inner pair brings the depth to 2 and back to 1, and the next one
// closes the call.
std::optional<std::string_view> arguments_of_call(std::string_view text) {
    const std::size_t open = text.find_first_not_of("\t\n\f\r ");
    if (open == std::string_view::npos || text[open] != '(') return std::nullopt;
    int depth = 0;
    for (std::size_t i = open; i < text.size(); ++i) {
        if (is_quote(text[i])) {
            const std::optional<std::size_t> end = end_of_quoted(text, i);
            if (!end) return std::nullopt;
            // The loop's own step then lands on *end, behind the quotes.
            i = *end - 1;
        } else if (text[i] == '(') {
            ++depth;
        } else if (text[i] == ')' && --depth == 0) {
            return text.substr(open + 1, i - open - 1);
        }
    }
    return std::nullopt;
}

// "a,b", [1, 2], 3 gives three arguments, as commas in quotes or brackets don't separate.
std::optional<std::vector<std::string_view>> split_af_arguments(std::string_view text) {
    std::vector<std::string_view> arguments;
    std::size_t begin = 0;
    int depth = 0;
    for (std::size_t i = 0; i < text.size(); ++i) {
        const char c = text[i];
        if (is_quote(c)) {
            const std::optional<std::size_t> end = end_of_quoted(text, i);
            if (!end) return std::nullopt;
            i = *end - 1;
        } else if (c == '(' || c == '[') {
            ++depth;
        } else if ((c == ')' || c == ']') && depth > 0) {
            --depth;
        } else if (c == ',' && depth == 0) {
            arguments.push_back(trimmed(text.substr(begin, i - begin)));
            begin = i + 1;
        }
    }
    // No comma follows the last argument. Empty text thus gives one empty argument.
    arguments.push_back(trimmed(text.substr(begin)));
    return arguments;
}

// Beyond the end it is empty, so a missing argument reads like an empty one.
std::string_view AfArguments::argument(std::size_t index) const {
    return index < arguments_.size() ? arguments_[index] : std::string_view();
}

std::optional<double> AfArguments::number(std::size_t index) const {
    return parse_decimal(without_quotes(argument(index)));
}

std::optional<std::uint8_t> AfArguments::small_integer(std::size_t index) const {
    const std::optional<double> value = number(index);
    // Written as a negation so that NaN is refused too. Fractions are cut off: 2.9 becomes 2.
    if (!value || !(*value >= 0 && *value <= 255)) return std::nullopt;
    return static_cast<std::uint8_t>(*value);
}

std::optional<bool> AfArguments::flag(std::size_t index) const {
    const std::string_view text = without_quotes(argument(index));
    if (text == "true") return true;
    if (text == "false") return false;
    const std::optional<double> value = number(index);
    if (!value) return std::nullopt;
    return *value != 0;
}

std::optional<std::string> AfArguments::text(std::size_t index) const {
    return parse_js_string_literal(argument(index));
}

// Takes new Array("a", "b"), Array("a", "b"), ["a", "b"] and one string with commas, "a, b".
std::optional<std::vector<std::string>> AfArguments::names(std::size_t index) const {
    std::string_view list = argument(index);
    if (list.starts_with("new")) list = trimmed(list.substr(3));
    const bool is_constructed = list.starts_with("Array");
    if (is_constructed) list = trimmed(list.substr(5));
    const std::string_view brackets = is_constructed ? "()" : "[]";
    // At least two characters, or a lone bracket would count as both ends and size() - 2 would
    // wrap.
    if (list.size() > 1 && list.front() == brackets[0] && list.back() == brackets[1])
        return list_items(list.substr(1, list.size() - 2));
    if (is_constructed) return std::nullopt;
    const std::optional<std::string> names = parse_js_string_literal(list);
    if (!names) return std::nullopt;
    return pdfobj::names_between_commas(*names);
}

}  // namespace orvan::forms
