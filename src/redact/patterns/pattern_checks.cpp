/*
 * Tests whether something with the form of a card number, date, identity number, account or broken
 * address can be one. Digits are taken out of the match and checked for length, range and check
 * digit, and the signs around it show whether it is part of something longer. Most texts here are
 * UTF-8 and are read through char_at() where letters matter; addresses come as UTF-32, and
 * is_broken_address() puts them to is_unfinished() and then to is_whole(). Nothing but constant
 * tables and expressions outlives a call.
 */
#include "pattern_checks.h"

#include <unicode/uchar.h>
#include <unicode/utf8.h>

#include <algorithm>
#include <cstdint>
#include <iterator>
#include <string>
#include <tuple>
#include <vector>

#include "digit_runs.h"
#include "pdf/text/letters/folding.h"

namespace orvan::redact {

namespace {

bool is_sign(char32_t c) {
    return !u_isalnum(static_cast<UChar32>(c));
}

// Two signs pass as a country, such as "rs", without a list. The other names are compared as they
// stand, so they have to come in lower case.
bool is_domain(std::u32string_view name) {
    static constexpr std::u32string_view known[] = {U"com", U"org",  U"net", U"edu",
                                                    U"gov", U"info", U"biz", U"example"};
    const bool is_country = name.size() == 2 && u_isalpha(static_cast<UChar32>(name[1]));
    return is_country || std::ranges::find(known, name) != std::end(known);
}

// "ana@", "ana.kos@mail", "ana@mail.": the next line can only go on with it, here or with "@" and
// ".rs".
bool is_unfinished(std::u32string_view begun, std::u32string_view rest) {
    if (rest.front() == U'@' || rest.front() == U'.') return true;
    const std::size_t sign = begun.find(U'@');
    if (sign == begun.npos || sign == 0) return false;
    const std::size_t point = begun.rfind(U'.');
    if (point == begun.npos || point < sign) return true;
    if (point + 1 < begun.size()) return false;
    const std::size_t before = begun.find_last_of(U"@.", point - 1);
    return !is_domain(begun.substr(before + 1, point - before - 1)) &&
           is_domain(rest.substr(0, rest.find_first_of(U".,;:)>")));
}

// "ana@kos.rs", with a word below it that is no part of an address.
bool is_whole(std::u32string_view begun, std::u32string_view rest) {
    const bool begins_sentence = u_isupper(static_cast<UChar32>(rest.front()));
    const std::size_t sign = begun.find(U'@');
    if (sign != begun.npos && begins_sentence) return true;
    if (begun.ends_with(U'.')) begun.remove_suffix(1);
    const std::size_t point = begun.rfind(U'.');
    const std::size_t next_point = std::min(rest.find(U'.'), rest.size());
    // Without "@" sign is npos and never below point, so the answer is no. A point inside rest, as
    // in "co.rs", shows that more of an address follows.
    if (sign >= point || next_point + 1 < rest.size()) return false;
    const std::u32string domain(begun.substr(point + 1));
    return is_domain(domain) &&
           (domain.size() > 2 || !is_domain(domain + std::u32string(rest.substr(0, next_point))));
}

std::vector<int> ascii_digits(std::string_view text) {
    std::vector<int> digits;
    for (const char c : text) {
        if (is_digit(c)) digits.push_back(c - '0');
    }
    return digits;
}

// Moves `position` over the character that it answers; a negative one at the end.
UChar32 char_at(std::string_view text, std::size_t& position) {
    if (position >= text.size()) return -1;
    auto at = static_cast<std::int32_t>(position);
    UChar32 c = 0;
    // Broken UTF-8 gives a negative value as well, so is_alphanumeric() treats it like the end of
    // the text.
    U8_NEXT(reinterpret_cast<const std::uint8_t*>(text.data()), at,
            static_cast<std::int32_t>(text.size()), c);
    position = static_cast<std::size_t>(at);
    return c;
}

bool is_alphanumeric(UChar32 c) {
    return c >= 0 && (u_isUAlphabetic(c) || (U_GET_GC_MASK(c) & U_GC_N_MASK) != 0);
}

// Those of 16 digits are the usual ones; others are issued under a few numbers only.
bool has_length_of_card(const std::vector<int>& digits) {
    switch (digits.size()) {
        case 13:
            return digits[0] == 4;
        case 14:
            return digits[0] == 3;
        case 15:
            return digits[0] == 3 && (digits[1] == 4 || digits[1] == 7);
        case 16:
            return true;
        case 17:
        case 18:
        case 19:
            return digits[0] >= 4 && digits[0] <= 6;
        default:
            return false;
    }
}

// Whether the last of 13 digits is the check digit of what stands below a bar code.
bool is_article(const std::vector<int>& digits) {
    // The weights 1 and 3 take turns. "4000000000006" gives 4 + 6 = 10 and is an article, though
    // its length and its 4 would do for a card.
    int sum = 0;
    for (std::size_t i = 0; i < digits.size(); ++i)
        sum += digits[i] * (i % 2 == 0 ? 1 : 3);
    return digits.size() == 13 && sum % 10 == 0;
}

// Whether the numbers can be days, months and years.
bool has_days(std::string_view match) {
    auto [values, lengths] = digit_runs(match);
    if (values.size() == 4 && lengths[1] == 4) return true;  // two months with their years
    // Letters and all bytes beyond ASCII are above '9', so this finds a month's name in other
    // scripts too.
    if (std::ranges::any_of(match, [](char c) { return static_cast<unsigned char>(c) > '9'; })) {
        // Days, and one year at most, beside the name of a month.
        const auto is_no_day = [](std::uint32_t value) { return value > 31; };
        return std::ranges::count_if(values, is_no_day) <= 1 && std::ranges::count(values, 0u) == 0;
    }
    if (values.size() > 3) {
        // "12.-15.03.2024": the first day was found beside the whole date.
        values.erase(values.begin(), values.end() - 3);
        // Both lists are cut alike, so lengths[0] still belongs to values[0]: 12, 15, 3, 2024
        // becomes 15, 3, 2024.
        lengths.erase(lengths.begin(), lengths.end() - 3);
    }
    if (values.size() == 3) {
        const auto [a, b, c] = std::tuple(values[0], values[1], values[2]);
        if (lengths[0] == 4) return b >= 1 && b <= 12 && c >= 1 && c <= 31 && a != 0;
        // Day and month may stand in either order: "03/25/2024" passes, "25/13/2024" does not.
        return a >= 1 && a <= 31 && b != 0 && (b <= 12 || (a <= 12 && b <= 31)) && c != 0;
    }
    return values.size() == 2 && values[0] >= 1 && values[0] <= 31 && values[1] >= 1 &&
           values[1] <= 12;
}

}  // namespace

bool has_card_groups(std::string_view match) {
    using Lengths = std::vector<std::size_t>;
    static const Lengths known[] = {{4, 4, 4, 4}, {4, 4, 4, 4, 3}, {4, 6, 5}, {4, 6, 4}, {16}};
    const Lengths lengths = digit_runs(match).lengths;
    return std::ranges::find(known, lengths) != std::end(known) ||
           (lengths == Lengths{15} && match.front() == '3');
}

bool accept_card_text(std::string_view match) {
    const std::vector<int> digits = ascii_digits(match);
    if (!has_length_of_card(digits) || is_article(digits)) return false;
    const std::vector<std::uint32_t> groups = digit_runs(match).values;
    if (groups.size() > 1 && std::ranges::all_of(groups, is_year)) return false;  // of a table
    int sum = 0;
    for (std::size_t i = 0; i < digits.size(); ++i) {
        const int digit = digits[digits.size() - 1 - i];
        // Every second digit from the right is doubled, and 9 is taken from results above 9: 7
        // gives 14, then 5. "4111 1111 1111 1111" sums to 30 and passes.
        const int doubled = digit * 2 > 9 ? digit * 2 - 9 : digit * 2;
        sum += i % 2 == 1 ? doubled : digit;
    }
    return sum % 10 == 0;
}

bool accept_ssn(std::string_view text, const PatternMatch& match) {
    const std::vector<int> d = ascii_digits(text.substr(match.begin, match.end - match.begin));
    if (d.size() != 9) return false;
    const int area = 100 * d[0] + 10 * d[1] + d[2];
    const bool has_group = d[3] != 0 || d[4] != 0;
    const bool has_serial = d[5] != 0 || d[6] != 0 || d[7] != 0 || d[8] != 0;
    // Numbers are not issued with 000, 666 or 900 to 999 in front, 00 in the middle or 0000 at the
    // end.
    return area != 0 && area != 666 && area <= 899 && has_group && has_serial;
}

bool is_citizen(std::string_view number) {
    const std::vector<int> d = ascii_digits(number);
    if (d.size() != 13) return false;
    const int day = 10 * d[0] + d[1];
    const int month = 10 * d[2] + d[3];
    if (day < 1 || day > 31 || month < 1 || month > 12) return false;
    int sum = 0;
    // Digits i and i + 6 share a weight, from 7 down to 2. "0101000000001" gives 6 + 4 = 10, so
    // its last digit must be 11 - 10 = 1.
    for (std::size_t i = 0; i < 6; ++i)
        sum += (7 - static_cast<int>(i)) * (d[i] + d[i + 6]);
    const int rest = sum % 11;
    return d[12] == (rest < 2 ? 0 : 11 - rest);
}

bool accept_word_boundary(std::string_view text, std::size_t begin, std::size_t end) {
    std::size_t before = begin;
    // Goes back over the later bytes of a UTF-8 character to its first one. Read from its middle,
    // the "é" in "é12" would not be seen as a letter.
    while (before > 0 && (text[--before] & 0xC0) == 0x80)
        continue;
    return (begin == 0 || !is_alphanumeric(char_at(text, before))) &&
           !is_alphanumeric(char_at(text, end));
}

bool numbers_lines(std::string_view text, std::size_t begin, std::size_t end) {
    constexpr std::size_t longest = 6;  // "12.03."
    const std::string_view match = text.substr(begin, end - begin);
    if (match.size() > longest || match.find_first_not_of("0123456789. \n") != match.npos)
        return false;
    if (match.find('\n') != match.npos) return true;
    const bool begins_text = begin == 0 || text[begin - 1] == '\f';
    // A zero in front of a number speaks for a date, as in "12.03.", while "1.2 Scope" at the
    // begin of a text is numbered.
    const bool has_zero = match.front() == '0' || match.find(".0") != match.npos;
    std::size_t next = end;
    if (next < text.size() && text[next] == ' ') ++next;
    return begins_text && !has_zero && u_isalpha(char_at(text, next));
}

bool is_before_name(std::string_view text, std::size_t at) {
    // Each call moves `at` on, so their order matters: from position 5 of "50667 Bonn" they read
    // the blank, "B" and "o".
    return char_at(text, at) == ' ' && u_isupper(char_at(text, at)) && u_isalpha(char_at(text, at));
}

std::vector<PatternMatch> find_accounts(std::string_view text) {
    // How many signs each country's numbers have. One may be misread or left out.
    constexpr std::string_view known =
        "AD24AL28AT20BA20BE16BG22CH21CY28CZ24DE22DK18EE20ES24FI18FR27GB22GR27HR21HU28IE22IS26IT27"
        "LI21LT20LU20LV21MC27ME22MK19MT31NL18NO15PL28PT25RO24RS22SE24SI19SK24SM27TR26UA29XK20";
    // One less than the shortest entry of the table, NO15.
    constexpr int shortest = 14;
    static const Expression begin(R"((?<![\p{L}\p{N}])[A-Z]{2}\d\d[ A-Z0-9])");
    std::vector<PatternMatch> accounts;
    for (PatternMatch match = begin.find(text, 0); match.end > 0;
         match = begin.find(text, match.end)) {
        std::size_t country = 0;
        while (country < known.size() && known.substr(country, 2) != text.substr(match.begin, 2))
            country += 4;
        if (country == known.size()) continue;
        const int length = 10 * (known[country + 2] - '0') + known[country + 3] - '0';
        std::size_t end = match.begin;
        int signs = 0;
        const auto is_sign = [&](std::size_t at) {
            return is_digit(text[at]) || (text[at] >= 'A' && text[at] <= 'Z');
        };
        for (; end < text.size() && (is_sign(end) || text[end] == ' '); ++end) {
            // Blanks are not counted. Once "DE" has its 22 signs, the next blank ends the account
            // and keeps a number behind it out.
            if (signs >= length && text[end] == ' ') break;
            signs += is_sign(end) ? 1 : 0;
        }
        if (signs >= shortest) accounts.push_back({match.begin, end});
    }
    return accounts;
}

bool accept_date(std::string_view text, const PatternMatch& match) {
    const std::string_view date = text.substr(match.begin, match.end - match.begin);
    // "10.20.30" is a part of "10.20.30.40".
    const auto goes_on = [&](std::size_t sign, std::size_t digit) {
        // Near the begin of the text the positions wrap round to huge values, which the
        // comparisons with the size turn down.
        return sign < text.size() && digit < text.size() && is_digit(text[digit]) &&
               std::string_view("./-").find(text[sign]) != std::string_view::npos &&
               date.find(text[sign]) != date.npos;
    };
    const bool is_year_first = digit_runs(date).lengths.front() == 4;  // "2024-01-01-2024-01-31"
    const bool is_part =
        goes_on(match.begin - 1, match.begin - 2) || goes_on(match.end, match.end + 1);
    return has_days(date) && (is_year_first || !is_part);
}

bool is_broken_address(std::u32string_view begun, std::u32string_view rest, const WordEnd& end) {
    if (begun.empty() || rest.empty()) return false;
    const bool are_two = begun.find(U'@') != begun.npos && rest.find(U'@') != rest.npos;
    if (are_two || rest.starts_with(U"www.") || rest.starts_with(U"http")) return false;
    // Has to come before the next check, which would refuse "ana@mail." with "rs" behind it for
    // its last point if no line begins there.
    if (is_unfinished(begun, rest)) return true;
    if (is_whole(begun, rest) || (begun.back() == U'.' && !end.begins_line)) return false;
    // The words alone have not settled it, so the break decides: a new line needs a full one above
    // or a hyphen, other breaks need a sign on either side.
    return end.begins_line ? end.is_full || pdf::is_hyphen(begun.back())
                           : end.flows_on && (is_sign(begun.back()) || is_sign(rest.front()));
}

}  // namespace orvan::redact
