/*
 * Judges by digits, groups and signs whether a number can be that of a phone, and how sure this
 * is. is_phone is the gate: it asks for enough digits and a form that phones have, and turns down
 * years, amounts, IP addresses, citizens' numbers and rows that count up. The other tests grade a
 * number by its begin, its groups and its length. add_further_phones works on a list of phones
 * already found, and widens it by extensions and by ends written in the same form.
 */
#include "phone_forms.h"

#include <algorithm>
#include <string>
#include <vector>

#include "digit_runs.h"
#include "expression.h"
#include "pattern_checks.h"

namespace orvan::redact {

namespace {

// How many bytes of `next` are written as the phone number ends: "-85" behind "555 01 84".
std::size_t length_of_other_end(std::string_view phone, std::string_view next) {
    // Tries the ends of `phone` from the longest down and compares forms, in which '0' stands for
    // a digit. Of "555 01 84" the end " 84" has the form " 00"; its sign is made '-', and "-85"
    // has the form "-00" too, so the result is 3. Zero means that no end fits.
    constexpr std::size_t fewest_digits = 6, longest_extension = 5;
    for (std::size_t at = 1; at < phone.size(); ++at) {
        std::string end = form_of(phone.substr(at));
        const bool is_extension =
            !is_digit(end[0]) && end.find_last_not_of('0') == 0 && end.size() <= longest_extension;
        // Has to start where a group does: "555-018" in "021/555-018" has six digits and the form
        // of "555-019".
        const bool is_number =
            is_digit(end[0]) && !is_digit(phone[at - 1]) && count_digits(end) >= fewest_digits;
        if (is_extension) end[0] = '-';
        const bool goes_on = end.size() < next.size() && is_digit(next[end.size()]);
        if ((is_extension || is_number) && !goes_on && form_of(next.substr(0, end.size())) == end)
            return end.size();
    }
    return 0;
}

// Whatever stands between its groups, a number that is dialled from its begin has few of a single
// digit: of the area ("06 1 234 56 78", "(0 30) 1 23 45 67") and of an extension ("0221 12345-0").
bool has_groups_of_phone(std::string_view number) {
    constexpr std::size_t most = 8, longest_area = 6;
    const std::vector<std::size_t> lengths = digit_runs(number).lengths;
    // "0 61 31/5 55 01"
    const std::size_t end_of_area =
        number.find('+') == number.npos && !number.starts_with("0 ") ? 3 : 4;
    for (std::size_t i = 1; i < lengths.size(); ++i) {
        const bool is_last = i + 1 == lengths.size();
        const bool is_of_area = !is_last && i < end_of_area && lengths[i - 1] <= longest_area;
        // Where the last group is a single digit, this looks at the sign before it: "12345-0" has
        // an extension, "12345.0" hasn't.
        const bool is_extension = is_last && number[number.size() - 2] != '.';
        if (lengths[i] == 1 && !is_of_area && !is_extension) return false;
    }
    return lengths.size() > 1 && lengths.size() <= most;
}

// "555 0199", "3248557", "212.555.0187"
bool has_form_of_phone(std::string_view text) {
    static const Expression expression(
        R"(\A(?:(?:\+\d{1,3}[ .\-]?)?(?:\(\d{1,4}\)[ .\-]?|\d{2,4}[ .\-/])\d{2,8})"
        R"((?:[ .\-/]\d{2,8}){0,3}|(?:\+\d{1,3}[ .\-]?)?\d{7,15})\z)");
    return (is_dialled(text) && has_groups_of_phone(text)) || expression.find(text, 0).end > 0;
}

bool has_digits_of_phone(std::string_view number) {
    constexpr std::size_t fewest_from_abroad = 11;  // with "00"
    const std::size_t count = count_digits(number);
    return count >= (number.starts_with("00") ? fewest_from_abroad : fewest_phone_digits) &&
           count <= 15;
}

// "192.168.1.20", but not "62.12.34.56": some write phone numbers so.
bool is_ip_address(std::string_view number) {
    const auto [values, lengths] = digit_runs(number);
    const bool are_bytes = std::ranges::all_of(values, [](auto value) { return value <= 255; });
    const bool are_pairs = std::ranges::all_of(lengths, [](auto length) { return length == 2; });
    return std::ranges::count(number, '.') == 3 && values.size() == 4 && are_bytes && !are_pairs &&
           number.find_first_not_of("0123456789.") == number.npos && number.front() != '0';
}

// "030 5550184 (9 to 17)", "(call 0732 555 018) 2011". But "(030 5550184".
bool cuts_bracket(std::string_view number) {
    // A bracket at the very first byte isn't asked for its end, so "(030 5550184" passes, while
    // "030 5550184 (9" leaves one open and is cut.
    const std::size_t open = number.find('(', 1), close = number.find(')');
    const bool is_closed = open == number.npos || number.find(')', open) != number.npos;
    const bool was_opened = close == number.npos || number.find('(') < close;
    return !is_closed || !was_opened;
}

// "2023/2024", "567/2023", "03-412/2024".
bool ends_in_a_year(std::string_view number) {
    const auto [values, lengths] = digit_runs(number);
    if (values.size() < 2 || lengths.back() != 4 || !is_year(values.back())) return false;
    const bool is_slash = number[number.size() - 5] == '/';
    // Of two groups, "567/2023" ends in a year by its slash and "2023-2024" because both are
    // years; "0341/2024" doesn't, for its zero in front. With more groups only the slash tells.
    return values.size() > 2
               ? is_slash
               : number.front() != '0' && lengths[0] <= 4 && (is_slash || is_year(values[0]));
}

// "06188 0345", a postcode and the begin of a number. But "0800 0888 888".
bool begins_twice(std::string_view number) {
    static const Expression expression(R"(\A0(?![89]00|180)\d{2,4}[ \-/.]+0\d{3})");
    return expression.find(number, 0).end > 0;
}

// "04 12 20 28 36": calendars, timetables and lotteries have such rows. Few phone numbers grow from
// pair to pair, and end so early.
bool are_days_or_minutes(std::string_view number) {
    constexpr std::uint32_t most = 60;
    const auto [values, lengths] = digit_runs(number);
    const bool are_pairs = std::ranges::all_of(lengths, [](auto length) { return length == 2; });
    // In a rising row the last value is the greatest, so testing that one is enough. "01 42 18"
    // falls after 42 and is no such row.
    return are_pairs && values.back() < most &&
           std::ranges::adjacent_find(values, std::greater_equal()) == values.end();
}

// "5998-6008"
bool are_pages(std::string_view number) {
    constexpr std::uint32_t most = 1000;
    const auto [values, lengths] = digit_runs(number);
    return lengths == std::vector<std::size_t>{4, 4} && number.size() == 9 && number[4] == '-' &&
           values[0] < values[1] && values[1] - values[0] < most;
}

}  // namespace

bool is_phone(std::string_view number) {
    const bool is_of_citizen = number.size() == jmbg_digits && is_citizen(number);
    // has_digits_of_phone has to stand first: tests behind it read the first character or the last
    // value, which an empty number hasn't.
    return has_digits_of_phone(number) && has_form_of_phone(number) && !ends_in_a_year(number) &&
           !cuts_bracket(number) && !is_ip_address(number) && !is_amount(number) &&
           !is_of_citizen && !counts_up(number) && !begins_twice(number);
}

bool is_amount(std::string_view number) {
    const std::size_t blank = number.rfind(' '), point = number.find('.');
    // In "14 250.00" the blank is at 2 and the point at 6, and 6 + 3 is the size, 9: just two
    // digits follow.
    return blank != number.npos && point != number.npos && point > blank &&
           point + 3 == number.size();
}

bool is_surely_phone(std::string_view number) {
    const bool is_local = is_local_phone(number) && number.find_first_of("-(") != number.npos;
    return (is_dialled(number) || is_local) && is_phone(number);
}

bool needs_name(std::string_view number) {
    // `\1` and `(?2)` go by the count of captured groups: the sign between thousands is the first,
    // the hour the second. Another one captured before them would shift both.
    static const Expression known(
        // Sums, coordinates.
        R"(\A(?:(?!800 |3[2-9]\d\.\d{7}\z)[1-9]\d{0,2}(?:([ .])\d{3}(?:\1\d{3})?|\.\d{5,})|)"
        R"([1-9]\d* [1-9]\d{0,2}\.\d{3}|)"                              // "176 98.560"
        R"(([01]\d|2[0-4])\.[0-5]\d(?:(?: ?- ?| )(?2)\.[0-5]\d)+|)"     // hours
        R"((?:19|20)\d\d(?:[\-/ ]\d+)+|\d+[\-/ ](?:19|20)\d\d|)"        // "2024-00117"
        R"([1-9]\d{2,3}(?:/\d{3,4})+|)"                                 // shares, measures
        R"(\d\d\d?/\d{3}/\d{5}|\d{3}/\d{4}/\d{4}|0\d{2,4}[\-/ ]\d\d|)"  // of taxes, of lists
        R"(\d{1,3}-\d{2,4}\.\d{1,3}|\d\d-\d{5}|)"                       // of laws, of courts
        R"(\d{3}\.\d{4}|(?:.*\D)?\d\.\d{4,}(?:\D.*)?|)"                 // "2.8163 1.5054"
        R"(\d{3}[ \-]\d\d[ \-]\d{4}|\d\d-\d{7})\z)");                   // of Americans
    static const Expression from_abroad(R"(\A(?:1|[34]\d\d?)(?:(?: \d+)+|\d{9,10})\z)");
    const std::size_t digits = count_digits(number);
    // A country code without its plus allows for two digits more: "49 341 5550184" has 12 and
    // needs no name, "55 341 5550184" does.
    const std::size_t most_digits = from_abroad.find(number, 0).end > 0 ? 12 : 10;
    return known.find(number, 0).end > 0 || are_days_or_minutes(number) || are_pages(number) ||
           (digits > most_digits && !is_dialled(number));
}

// Takes a country code for two digits and counts the zero it replaces: "+49 341 5550184" has 12
// digits and gives 11, as "0341 5550184" does, and with "0049" it is 14 less 3. A "(0)" is one
// digit more in the text, so it is taken off as well.
std::size_t national_digits(std::string_view phone) {
    const std::size_t count = count_digits(phone);
    const std::size_t zero = phone.find("(0)") == phone.npos ? 0 : 1;  // "+49 (0)341"
    if (phone.starts_with("00")) return count - std::min<std::size_t>(count, 3 + zero);
    return phone.find('+') == phone.npos ? count : count - 1 - zero;
}

bool has_usual_length(std::string_view phone) {
    // Mobile phones of Germans, and most numbers of Britons.
    static const Expression long_one(R"(\A(?:(?:\+|00)49\D*(?:0\D*)?|0)1[567]\d)");
    const std::size_t count = national_digits(phone);
    const std::size_t most = phone.find("(0)") == phone.npos ? 12 : 11;
    const std::size_t extension = phone.find('-') == phone.npos ? 0 : 1;
    // German mobile phones need 11 digits: "0171 5550184" has them, "0171 555018" hasn't. A hyphen
    // allows for one digit more at the end.
    return count >= (long_one.find(phone, 0).end > 0 ? 11 : 9) && count <= most + extension;
}

bool is_dialled(std::string_view number) {
    // Alternatives without `\z` test the begin only and leave the rest to is_phone. A bracket that
    // begins with 19 or 20 isn't taken for an area, as it may hold a year.
    static const Expression expression(
        R"(\A(?:\(?\+|\(?00?[1-9]|00 (?:1 |[2-9])|\(0 [1-9]|0 \d{3} \d{3} |\((?!19|20)\d{2,4}\)|)"
        R"(0 [1-9]\d\d?(?: \d\d?)? ?/|0 [1-9]\d [\d ]{4,}-|3[2-9]\d[ .\-/]\d{7}\z|)"
        R"(\(\d\) ?\d{3}-|800 \d{3} ?\d{3}\z|)"
        R"(1\D{0,2}\d{3}\D{1,2}\d{3}\D\d{4}\z))");
    return expression.find(number, 0).end > 0;
}

bool is_local_phone(std::string_view number) {
    using Lengths = std::vector<std::size_t>;
    const auto [values, lengths] = digit_runs(number);
    const bool is_like_it =
        lengths == Lengths{3, 4} || lengths == Lengths{4, 3} || lengths == Lengths{3, 3, 4};
    // "2024-555" has the lengths 4 and 3, but begins with a year.
    return is_like_it && !is_year(values[0]);
}

bool lacks_pairs(std::string_view number) {
    const std::vector<std::size_t> lengths = digit_runs(number).lengths;
    return number.front() == '0' && lengths.size() > 1 && lengths.size() < 5 &&
           std::ranges::all_of(lengths, [](auto length) { return length == 2; });
}

bool counts_up(std::string_view number) {
    const std::vector<std::uint32_t> values = digit_runs(number).values;
    // Looks for a step other than one; where there is none, the row counts up. A single value has
    // no step and doesn't count.
    const auto is_other = [](std::uint32_t one, std::uint32_t next) { return next != one + 1; };
    return values.size() > 1 && std::ranges::adjacent_find(values, is_other) == values.end();
}

void add_further_phones(std::string_view text, std::vector<PatternMatch>& phones) {
    static const Expression extension(
        R"((?i)\A,? ?(?:ext\.?|extension|x|durchwahl|dw\.?|poste|interno|int\.|lokal|lok\.) ?)"
        R"(\d{1,5}(?!\d))");
    static const Expression joint(
        R"((?i)\A ?(?:[,/]|bis|do|to|a|und|oder|and|or|i|ili|et|ou|e|o)(?: ?(?:Tele)?fax:?)? ?)"
        R"((?=-?\d))");
    std::string line(text);
    // '\n', '\v' and '\f' follow each other in ASCII. Each becomes one blank, so positions hold in
    // `text` too.
    std::ranges::replace_if(
        line, [](char c) { return c >= '\n' && c <= '\f'; }, ' ');
    const std::string_view plain = line;
    const auto is_free = [&](const PatternMatch& place) {
        return std::ranges::none_of(phones, [&](const PatternMatch& phone) {
            return phone.begin < place.end && place.begin < phone.end;
        });
    };
    // Goes by index, as the list grows meanwhile: a number added here is visited as well and can
    // get an extension of its own.
    for (std::size_t i = 0; i < phones.size(); ++i) {
        // A copy, which keeps the old end that `behind` starts from when the extension is added.
        const PatternMatch phone = phones[i];
        const std::string_view behind = plain.substr(phone.end);
        const PatternMatch own{phone.end, phone.end + extension.find(behind, 0).end};
        if (is_free(own)) phones[i].end = own.end;
        const std::size_t begin = joint.find(behind, 0).end;
        const std::size_t length = length_of_other_end(
            plain.substr(phone.begin, phone.end - phone.begin), behind.substr(begin));
        const PatternMatch further{phone.end + begin, phone.end + begin + length};
        if (begin > 0 && length > 0 && is_free(further)) phones.push_back(further);
    }
}

}  // namespace orvan::redact
