/*
 * Tells phone numbers from other groups of digits by how they are written. is_phone wants a
 * fitting count of digits and a match of the whole text with one of the patterns, then turns down
 * look-alikes such as years, IP addresses, amounts and rows that count up. is_surely_phone asks
 * more: the number must also start as a dialled one does and must not look like a row of a table.
 * The other public checks each answer for one trait alone and do not call is_phone.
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

// Called from abroad: "+33 1 23 45 67 89", "+49 (0)221 / 12345-0", "00381 11 3248-555",
// "+44(0)1632960001", "(+381) 64 123 4567".
const std::string foreign_phone =
    R"((?:\(\+ ?\d{1,3}\)|(?:\+ ?|00)\d{1,3})[ .\-/]{0,3})"
    R"((?:(?:\(0\) ?)?(?:\(\d{1,5}\)|\d{1,5})(?: ?[/\-] ?|[ .])\d{2,8}|)"
    R"(\(0\) ?\d{6,12})(?:[ .\-/]\d{2,8}){0,4}(?:-\d{1,4}| - ?0| 0)?)";
// Called within the country: "0221 / 12 34 56", "011 - 3248 555", "0221 12345-0",
// "0221 12345 0".
const std::string home_phone =
    R"((?:\(0\d{1,4}\)|0\d{1,4})(?: ?[/\-] ?| )\d{2,8}(?:[ .\-/]\d{2,8}){0,4}(?:-\d{1,4}| - ?0| 0)?)";

// "064 / 123 - 4567", "011 3 248 555", "06 1 234 5678".
const std::string wide_home_phone =
    R"(0\d{1,3} ?[ /\-] ?(?:\d{2,4} - \d{2,4}|\d[ .\-]\d{3}[ .\-]\d{3,4}))";

// Called from one part of North America to another: "1-800-555-0199", "1 (800) 555-0199".
const std::string american_phone =
    R"(1[ .\-]?(?:\([2-9]\d\d\)[ .\-]?|[2-9]\d\d[ .\-])[2-9]\d\d[ .\-]\d{4})";

// The loosest form: groups with an optional "+" code, or 7 to 15 digits in one run. It also fits
// dates, amounts and IP addresses, so is_phone has to rule those out afterwards.
const std::string any_phone =
    R"((?:\+\d{1,3}[ .\-]?)?(?:\(\d{1,4}\)[ .\-]?|\d{2,4}[ .\-/])\d{2,8}(?:[ .\-/]\d{2,8}){0,3}|)"
    R"((?:\+\d{1,3}[ .\-]?)?\d{7,15})";

bool has_form_of_phone(std::string_view text) {
    // The group around the alternatives makes \A and \z hold for each of them; without it, \A
    // would bind to the first form only and \z to the last.
    static const Expression expression(R"(\A(?:)" + foreign_phone + "|" + wide_home_phone + "|" +
                                       home_phone + "|" + american_phone + "|" + any_phone +
                                       R"()\z)");
    return expression.find(text, 0).end > 0;
}

bool has_digits_of_phone(std::string_view number) {
    // The two zeros count as digits, here and in the upper limit: "00381 11 3248-555" has 14.
    constexpr std::size_t fewest_from_abroad = 10;  // with "00"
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

// "2023/2024", "567/2023".
bool ends_in_a_year(std::string_view number) {
    const auto [values, lengths] = digit_runs(number);
    // The size is tested first, as the subtraction would wrap around for shorter texts. Behind a
    // slash only the second number has to be a year, as in "567/2023"; with another separator both
    // have to be.
    const bool is_slash = number.size() > 5 && number[number.size() - 5] == '/';
    return values.size() == 2 && lengths[0] <= 4 && lengths[1] == 4 && number.front() != '0' &&
           is_year(values[1]) && (is_slash || is_year(values[0]));
}

// "14 250.00"
bool is_amount(std::string_view number) {
    // In "14 250.00" the last blank is at 2 and the point at 6, and 6 + 3 is the size of 9:
    // exactly two decimals.
    const std::size_t blank = number.rfind(' '), point = number.find('.', blank);
    return blank != number.npos && point != number.npos && point + 3 == number.size();
}

// "01 02 03 04": of a table, unless they are the five pairs of a French phone number.
bool is_row_of_figures(std::string_view number) {
    const auto [values, lengths] = digit_runs(number);
    const bool are_pairs = std::ranges::all_of(lengths, [](auto length) { return length <= 2; });
    // Five pairs such as "01 23 45 67 89" pass as a phone number, but "01 02 03 04 05" counts up
    // and stays a row.
    return is_digit(number.front()) && values.size() > 1 && are_pairs &&
           (counts_up(number) || values.size() != 5);
}

}  // namespace

bool is_phone(std::string_view number) {
    const bool is_citizen = number.size() == jmbg_digits && accept_jmbg_text(number);
    // The form needs a digit, so the checks behind it can read the first character.
    return has_digits_of_phone(number) && has_form_of_phone(number) && !ends_in_a_year(number) &&
           !is_ip_address(number) && !is_amount(number) && !is_citizen && !counts_up(number);
}

bool is_surely_phone(std::string_view number) {
    // is_dialled is false for an empty text, so it has to come before is_row_of_figures, which
    // reads the first character.
    return is_dialled(number) && !is_row_of_figures(number) && is_phone(number);
}

bool has_usual_length(std::string_view phone) {
    const std::size_t count = count_digits(phone);
    // The limits for "00" are those for "+" with the two zeros added: 10 to 13 become 12 to 15.
    if (phone.starts_with("00")) return count >= 12 && count <= 15;
    const bool is_from_abroad = phone.find('+') != phone.npos;
    return is_from_abroad ? count >= 10 && count <= 13 : count >= 9 && count <= 12;
}

bool is_dialled(std::string_view number) {
    if (number.starts_with('+') || number.starts_with("(0") || number.starts_with("(+"))
        return true;
    const std::vector<std::size_t> american{1, 3, 3, 4};
    if (number.starts_with('1') && digit_runs(number).lengths == american) return true;
    // Counts the leading zeros. One or two must be followed directly by another digit, so "0221"
    // passes, but "0.50", "000123" and a bare "00" do not.
    const std::size_t first = std::min(number.find_first_not_of('0'), number.size());
    return first >= 1 && first <= 2 && first < number.size() && is_digit(number[first]);
}

bool is_local_phone(std::string_view number) {
    using Lengths = std::vector<std::size_t>;
    const auto [values, lengths] = digit_runs(number);
    const bool is_like_it =
        lengths == Lengths{3, 4} || lengths == Lengths{4, 3} || lengths == Lengths{3, 3, 4};
    // The lengths are tested first, so there is a first value to read. "2023 123" has the lengths
    // of a local number, but starts with a year.
    return is_like_it && !is_year(values[0]);
}

bool lacks_pairs(std::string_view number) {
    const std::vector<std::size_t> lengths = digit_runs(number).lengths;
    // Two to four pairs behind a zero, as in "01 23 45", are fewer than the five of a French
    // number. The text must not be empty.
    return number.front() == '0' && lengths.size() > 1 && lengths.size() < 5 &&
           std::ranges::all_of(lengths, [](auto length) { return length == 2; });
}

bool counts_up(std::string_view number) {
    const std::vector<std::uint32_t> values = digit_runs(number).values;
    const auto is_other = [](std::uint32_t one, std::uint32_t next) { return next != one + 1; };
    // Looks for the first neighbours that are not one apart; finding none means that it counts up.
    // Values count, not lengths, so "09 10" does as well.
    return values.size() > 1 && std::ranges::adjacent_find(values, is_other) == values.end();
}

}  // namespace orvan::redact
