#include "plain_writing.h"

#include "pdfobj/syntax.h"

namespace morvel {

using orvan::pdfobj::end_of_word;
using orvan::pdfobj::is_digit;
using orvan::pdfobj::ObjectId;
using orvan::pdfobj::ObjectStart;
using orvan::pdfobj::read_number;
using orvan::pdfobj::skip_space;

namespace {

bool ends_line(char c) {
    return c == '\n' || c == '\r';
}

// Control characters are white space to some, and signs and points belong to numbers.
bool can_part_numbers(char c) {
    return static_cast<unsigned char>(c) <= ' ' || c == '+' || c == '-' || c == '.';
}

// Where the comment begins that the line break before `at` ends; else `at`.
std::size_t before_comment(std::string_view text, std::size_t at) {
    const std::size_t last_break = at < 2 ? text.npos : text.find_last_of("\r\n", at - 2);
    const std::size_t line = last_break == text.npos ? 0 : last_break + 1;
    const std::size_t comment = text.substr(line, at - line).find('%');
    return comment == text.npos ? at : line + comment;
}

bool follows_two_numbers(std::string_view text, std::size_t at, bool skips_comments) {
    for (int numbers = 0; at > 0;) {
        if (is_digit(text[at - 1])) {
            if (++numbers == 2) return true;
            while (at > 0 && is_digit(text[at - 1]))
                --at;
            continue;
        }
        if (!can_part_numbers(text[at - 1])) return false;
        const std::size_t comment =
            skips_comments && ends_line(text[at - 1]) ? before_comment(text, at) : at;
        at = comment < at ? comment : at - 1;
    }
    return false;
}

}  // namespace

std::optional<std::size_t> find_possible_object(std::string_view text, std::size_t begin,
                                                std::size_t end) {
    text = text.substr(0, end);
    for (std::size_t at = text.find("obj", begin); at != text.npos; at = text.find("obj", at + 3)) {
        if (follows_two_numbers(text, at, false) || follows_two_numbers(text, at, true)) return at;
    }
    return std::nullopt;
}

std::optional<std::size_t> find_possible_trailer(std::string_view text, std::size_t begin,
                                                 std::size_t end) {
    constexpr std::string_view word = "trailer";
    text = text.substr(0, end);
    for (std::size_t at = text.find(word, begin); at != text.npos; at = text.find(word, at + 1)) {
        std::size_t next = at + word.size();
        do {
            next = skip_space(text, next);
        } while (next < text.size() && can_part_numbers(text[next]) && ++next);
        if (text.substr(next).starts_with("<<")) return at;
    }
    return std::nullopt;
}

bool begins_plainly(std::string_view text, const ObjectStart& start) {
    const std::string plain =
        std::to_string(start.id.number) + " " + std::to_string(start.id.generation) + " obj";
    return start.begin > 0 && ends_line(text[start.begin - 1]) &&
           text.substr(start.begin).starts_with(plain) &&
           end_of_word(text, start.value) == start.value;
}

std::optional<ObjectId> find_dead_reference(std::string_view value,
                                            const std::function<bool(ObjectId)>& exists) {
    for (std::size_t at = skip_space(value, 0); at < value.size(); at = skip_space(value, at)) {
        if (value[at] == '(' || (value[at] == '<' && !value.substr(at).starts_with("<<"))) {
            const auto string = orvan::pdfobj::read_raw_value(value, at);
            at = string ? string->end : at + 1;
            continue;
        }
        if (!is_digit(value[at])) {
            const bool is_name = value[at] == '/';
            at = std::max(end_of_word(value, is_name ? at + 1 : at), at + 1);
            continue;
        }
        std::size_t end = at;
        const auto number = read_number(value, at, &end);
        at = end_of_word(value, at);
        if (end != at) continue;  // "1.5"
        const auto generation = read_number(value, end, &end);
        end = skip_space(value, end);
        if (!generation || value.substr(end, end_of_word(value, end) - end) != "R") continue;
        at = end + 1;
        if (!number || *number > UINT32_MAX || *generation > UINT16_MAX) return ObjectId{};
        const ObjectId id{static_cast<std::uint32_t>(*number),
                          static_cast<std::uint16_t>(*generation)};
        if (!exists(id)) return id;
    }
    return std::nullopt;
}

}  // namespace morvel
