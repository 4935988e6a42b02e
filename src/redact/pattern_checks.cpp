/*
 * Decides whether text that looks like a phone number, card number, date or other personal data is
 * accepted as such. The checks of a match count its digits and test ranges and check digits,
 * whatever separators stand in between. The checks of a context get the whole text with the match
 * as byte offsets and decode the UTF-8 characters around it, so that no piece of something longer
 * is taken.
 */
#include "pattern_checks.h"

#include <unicode/uchar.h>
#include <unicode/utf8.h>

#include <cstdint>
#include <tuple>
#include <vector>

#include "base/numbers.h"

namespace orvan::redact {

namespace {

bool is_digit(UChar32 c) {
    return c >= '0' && c <= '9';
}

std::vector<int> ascii_digits(std::string_view text) {
    std::vector<int> digits;
    for (const char c : text) {
        if (is_digit(c)) digits.push_back(c - '0');
    }
    return digits;
}

// A run too long for 32 bits has a length but no value, so the same index means the same run only
// if all of them fit.
struct DigitRuns {
    std::vector<std::uint32_t> values;  // of those that fit
    std::vector<std::size_t> lengths;
};

DigitRuns digit_runs(std::string_view text) {
    DigitRuns runs;
    for (std::size_t at = 0; at < text.size(); ++at) {
        if (!is_digit(text[at])) continue;
        std::size_t end = at;
        while (end < text.size() && is_digit(text[end]))
            ++end;
        runs.lengths.push_back(end - at);
        if (const auto value = parse_number<std::uint32_t>(text.substr(at, end - at))) {
            runs.values.push_back(*value);
        }
        // The loop then steps over the character after the run, which is no digit.
        at = end;
    }
    return runs;
}

// Also what ICU's macros give for malformed UTF-8 is negative, so such bytes are treated like the
// edge of the text.
constexpr UChar32 none = -1;

// Moves `position` over the character that it answers.
UChar32 char_before(std::string_view text, std::size_t& position) {
    if (position == 0) return none;
    auto at = static_cast<std::int32_t>(position);
    UChar32 c = none;
    U8_PREV(reinterpret_cast<const std::uint8_t*>(text.data()), 0, at, c);
    position = static_cast<std::size_t>(at);
    return c;
}

// Moves `position` past the character, so a second call answers the one after it.
UChar32 char_at(std::string_view text, std::size_t& position) {
    if (position >= text.size()) return none;
    auto at = static_cast<std::int32_t>(position);
    UChar32 c = none;
    U8_NEXT(reinterpret_cast<const std::uint8_t*>(text.data()), at,
            static_cast<std::int32_t>(text.size()), c);
    position = static_cast<std::size_t>(at);
    return c;
}

// Takes in all kinds of Unicode numbers, such as "²", not just decimal digits.
bool is_alphanumeric(UChar32 c) {
    return c >= 0 && (u_isUAlphabetic(c) || (U_GET_GC_MASK(c) & U_GC_N_MASK) != 0);
}

bool is_separator(UChar32 c) {
    return c == ' ' || c == '-' || c == '.' || c == '/';
}

}  // namespace

bool has_digits_of_phone(std::string_view match) {
    const std::size_t count = ascii_digits(match).size();
    return count >= 7 && count <= 15;
}

bool accept_card_text(std::string_view match) {
    const std::vector<int> digits = ascii_digits(match);
    if (digits.size() < 13 || digits.size() > 19) return false;
    int sum = 0;
    for (std::size_t i = 0; i < digits.size(); ++i) {
        const int digit = digits[digits.size() - 1 - i];
        // Every second digit from the right is doubled, and the digits of the result are added up:
        // 7 becomes 14 and counts as 5, which is 14 - 9.
        const int doubled = digit * 2 > 9 ? digit * 2 - 9 : digit * 2;
        sum += i % 2 == 1 ? doubled : digit;
    }
    return sum % 10 == 0;
}

bool accept_ssn_text(std::string_view match) {
    const std::vector<int> d = ascii_digits(match);
    if (d.size() != 9) return false;
    const int area = 100 * d[0] + 10 * d[1] + d[2];
    const bool has_group = d[3] != 0 || d[4] != 0;
    const bool has_serial = d[5] != 0 || d[6] != 0 || d[7] != 0 || d[8] != 0;
    // Refuses 000, 666 and 900 to 999 in front, and groups of nothing but zeros: 123-00-4567
    // fails.
    return area != 0 && area != 666 && area <= 899 && has_group && has_serial;
}

bool accept_email_text(std::string_view match) {
    return match.find('@') != std::string_view::npos;
}

bool accept_date_text(std::string_view match) {
    const DigitRuns runs = digit_runs(match);
    const std::vector<std::uint32_t>& values = runs.values;
    if (values.size() == 3) {
        const auto [a, b, c] = std::tuple(values[0], values[1], values[2]);
        // Four digits in front are a year, followed by month and day.
        if (runs.lengths[0] == 4) return b >= 1 && b <= 12 && c >= 1 && c <= 31 && a != 0;
        // Day or month may come first: 31.12.2026 passes by `b <= 12`, 12/31/2026 by the other way
        // round, and 13/31/2026 by neither.
        return a >= 1 && a <= 31 && b != 0 && (b <= 12 || (a <= 12 && b <= 31)) && c != 0;
    }
    if (values.size() != 2) return false;  // beside the name of a month
    const auto [a, b] = std::tuple(values[0], values[1]);
    // "15 December 2026" passes here, "2026 December 15" in the next line. The length keeps a year
    // from being taken for a day.
    const bool day_first = a >= 1 && a <= 31 && runs.lengths[0] <= 2 && b != 0;
    return day_first || (runs.lengths[1] <= 2 && a != 0 && b >= 1 && b <= 31);
}

bool accept_jmbg_text(std::string_view match) {
    const std::vector<int> d = ascii_digits(match);
    if (d.size() != 13) return false;
    const int day = 10 * d[0] + d[1];
    const int month = 10 * d[2] + d[3];
    if (day < 1 || day > 31 || month < 1 || month > 12) return false;
    int sum = 0;
    for (std::size_t i = 0; i < 6; ++i)
        sum += (7 - static_cast<int>(i)) * (d[i] + d[i + 6]);
    const int rest = sum % 11;
    return d[12] == (rest < 2 ? 0 : 11 - rest);
}

// The offsets are copies, so callers can go on from the same places.
bool accept_word_boundary(std::string_view text, std::size_t begin, std::size_t end) {
    return !is_alphanumeric(char_before(text, begin)) && !is_alphanumeric(char_at(text, end));
}

bool accept_phone_context(std::string_view text, std::size_t begin, std::size_t end) {
    if (!accept_word_boundary(text, begin, end)) return false;
    // A part of a longer group of numbers is none.
    if (is_separator(char_before(text, begin)) && is_digit(char_before(text, begin))) return false;
    return !(is_separator(char_at(text, end)) && is_digit(char_at(text, end)));
}

bool accept_email_context(std::string_view text, std::size_t begin, std::size_t end) {
    if (!accept_word_boundary(text, begin, end)) return false;
    const UChar32 before = char_before(text, begin);
    return before < 0 || before > 0x7F ||
           std::string_view("!#$%&'*+-./=?^_`{|}~").find(static_cast<char>(before)) ==
               std::string_view::npos;
}

bool accept_date_context(std::string_view text, std::size_t begin, std::size_t end) {
    // A letter may follow, as in "2026-08-01T10:00", but not another digit.
    return !is_alphanumeric(char_before(text, begin)) && !is_digit(char_at(text, end));
}

}  // namespace orvan::redact
