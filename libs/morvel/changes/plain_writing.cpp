#include "plain_writing.h"

#include <algorithm>

#include "pdfobj/syntax.h"

namespace morvel {

using orvan::pdfobj::end_of_word;
using orvan::pdfobj::is_digit;
using orvan::pdfobj::ObjectId;
using orvan::pdfobj::ObjectStart;
using orvan::pdfobj::read_number;
using orvan::pdfobj::skip_space;

namespace {

bool is_letter(char c) {
    return c >= 'a' && c <= 'z';
}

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

bool is_clear_number(std::string_view word) {
    if (word.starts_with('-')) word.remove_prefix(1);
    return std::ranges::count(word, '.') <= 1 && std::ranges::any_of(word, is_digit) &&
           word.find_first_not_of("0123456789.") == word.npos;
}

bool is_clear(std::string_view word, const std::function<bool(ObjectId)>& exists) {
    constexpr std::size_t longest_word = 127;                 // the limit for names
    if (word[0] == '(') return word.find('\r') == word.npos;  // to some "\r\n" is two characters
    if (word[0] == '<') return true;
    if (word.size() > longest_word) return false;
    // Some take these two bytes for blanks, and find nothing under a name without letters.
    if (word[0] == '/') return word.size() > 1 && word.find_first_of("\x80\xFF") == word.npos;
    if (std::ranges::all_of(word, is_letter)) return true;
    if (!word.ends_with('R')) return is_clear_number(word);
    std::size_t at = 0;
    const auto number = read_number(word, at, &at);
    const auto generation = read_number(word, at, &at);
    return word.find('%') == word.npos && number && generation && *number <= UINT32_MAX &&
           *generation <= UINT16_MAX &&
           exists({static_cast<std::uint32_t>(*number), static_cast<std::uint16_t>(*generation)});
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

std::vector<std::string_view> find_unclear_words(std::string_view text, std::size_t at,
                                                 const std::function<bool(ObjectId)>& exists) {
    std::vector<std::string_view> found;
    orvan::pdfobj::read_raw_value(text, at, [&](std::string_view word, bool is_entry) {
        if (!is_clear(word, exists) || (is_entry && word == "null")) found.push_back(word);
    });
    return found;
}

bool is_plain_gap(std::string_view gap) {
    if (gap == " ") return true;
    if (gap.starts_with(' ')) gap.remove_prefix(1);
    return gap == "\n" || gap == "\r" || gap == "\r\n";
}

}  // namespace morvel
