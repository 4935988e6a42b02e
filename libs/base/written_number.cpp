/*
 * Reads numbers with the marks of different countries into a plain form with a point, and writes a
 * plain number back in other styles. Blanks, apostrophes and minus signs are first brought to
 * ASCII, then the last point or comma is judged to be a decimal mark or a thousands mark. The
 * reverse direction builds on that reading and gives up where it is unclear.
 */
#include "written_number.h"

#include <unicode/uchar.h>

#include <algorithm>

#include "unicode.h"

namespace orvan {

namespace {

bool is_digit(char c) {
    return c >= '0' && c <= '9';
}

// Such as people set between thousands, and two of them before decimals.
bool is_number_mark(char c) {
    return c == '.' || c == ',' || c == ' ' || c == '\'';
}

// "1,234,567": one to three digits, and then threes behind marks that are alike.
bool is_grouped(std::string_view number) {
    // Every group of three brings one mark, so the length modulo 4 is the size of the first group:
    // "1,234,567" has 9 characters, which gives 1, and marks at 1 and 5. A remainder of 0 would
    // put four digits or none before the first mark.
    const std::size_t first = number.size() % 4;
    if (number.size() < 5 || first == 0 || number.front() == '0') return false;
    for (std::size_t i = 0; i < number.size(); ++i) {
        const bool is_as_expected = i % 4 == first
                                        ? is_number_mark(number[i]) && number[i] == number[first]
                                        : is_digit(number[i]);
        if (!is_as_expected) return false;
    }
    return true;
}

// Office programs write blanks that keep a number on its line, and a longer minus.
std::string with_plain_marks(std::string_view text) {
    std::string plain;
    for (const char32_t c : code_points(trimmed(text))) {
        const bool is_blank = u_isUWhiteSpace(static_cast<UChar32>(c)) != 0;
        // Anything else outside ASCII becomes '?', which later fails the test for digits instead
        // of vanishing from the number.
        plain += is_blank         ? ' '
                 : c == U'\u2019' ? '\''
                 : c == U'\u2212' ? '-'
                 : c < 0x80       ? static_cast<char>(c)
                                  : '?';
    }
    return plain;
}

}  // namespace

WrittenNumber read_written_number(std::string_view text, char thousands, std::size_t decimals) {
    std::string number = with_plain_marks(text);
    const std::string sign =
        number.starts_with('-') || number.starts_with('+') ? number.substr(0, 1) : "";
    number.erase(0, sign.size());
    const std::size_t last = number.find_last_of(".,");
    const bool is_lone = last != number.npos && number.find(number[last]) == last;
    const bool has_threes = is_grouped(number);
    // "12.000" is lone and grouped: with '.' for thousands it becomes "12000", else it stays
    // "12.000" and is clear only from three decimals on. In "1.234.567" the mark repeats, so there
    // is no point.
    const bool has_point = is_lone && !(has_threes && number[last] == thousands);
    std::string whole = number.substr(0, has_point ? last : number.npos);
    const bool is_whole_clear = std::ranges::none_of(whole, is_number_mark) || is_grouped(whole);
    const bool is_point_clear = !has_point || !has_threes || decimals >= 3;
    std::erase_if(whole, is_number_mark);
    return {sign + whole + (has_point ? "." + number.substr(last + 1) : ""),
            is_whole_clear && is_point_clear};
}

std::vector<std::string> other_writings(std::string_view number) {
    const std::size_t mark = number.find_last_of(".,");
    // Handing over the number's own last mark as the one for thousands makes "1,234" read as 1234
    // and not as a decimal.
    const auto [plain, is_clear] =
        read_written_number(number, mark == number.npos ? ',' : number[mark], 0);
    const std::string whole = plain.substr(0, plain.find('.'));
    const std::string decimals = plain.substr(std::min(whole.size() + 1, plain.size()));
    // A sign is no digit either, so signed numbers get no other writings.
    if (!is_clear || whole.empty() || !std::ranges::all_of(whole + decimals, is_digit)) return {};
    std::vector<std::string> writings;
    // The last character of each entry goes before the decimals; a first of two goes between
    // thousands.
    for (const std::string_view marks : {",", ".", ".,", ",.", " ,", " .", "',", "'."}) {
        std::string text = whole;
        // Works from the right: "1234567" gets marks at 4 and then 1, and stops before one could
        // lead the number.
        for (std::size_t place = whole.size(); marks.size() > 1 && place > 3;)
            text.insert(place -= 3, 1, marks.front());
        if (!decimals.empty()) text += marks.back() + decimals;
        if (text != number && std::ranges::find(writings, text) == writings.end())
            writings.push_back(std::move(text));
    }
    return writings;
}

}  // namespace orvan
