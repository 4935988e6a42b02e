/*
 * Turns field values into the text people read, turns what they type into what the field keeps,
 * and words the messages for values that don't suit. Numbers and percentages share one path:
 * number_format() reduces both to a NumberFormat, then typed_number() reads what people type and
 * stored_number() reads values to be shown or compared. Both give plain digits with a point, which
 * format_grouped_number() rounds and groups. Dates and times go to format_date() together with the
 * current year. An empty result means that there is no formatted text, and kept_value() then falls
 * back on the text as typed.
 */
#include "value_format.h"

#include <unicode/uchar.h>

#include <algorithm>
#include <cmath>
#include <ctime>
#include <iterator>

#include "base/numbers.h"
#include "base/unicode.h"
#include "base/written_number.h"
#include "date_picture.h"
#include "number_text.h"
#include "pdfobj/syntax.h"

namespace orvan::forms {

namespace {

struct Separators {
    char thousands;
    char decimal;
    bool are_written = true;  // those between thousands, which people may write all the same
};

// The style is the index into the list, and styles past its end count as the last one. Styles 1
// and 3 still name a mark for thousands, because typed_number() has to recognise it in what people
// write.
Separators separators_of(std::uint8_t style) {
    constexpr Separators styles[] = {
        {',', '.'}, {',', '.', false}, {'.', ','}, {'.', ',', false}, {'\'', '.'}};
    return styles[std::min<std::size_t>(style, std::size(styles) - 1)];
}

// As far as it tells how people write numbers there; none where a field has no numbers.
std::optional<NumberFormat> number_format(const FieldBehaviour& format) {
    if (const auto* number = std::get_if<NumberFormat>(&format)) return *number;
    const auto* percent = std::get_if<PercentFormat>(&format);
    if (!percent) return std::nullopt;
    NumberFormat number;
    // A percentage is kept as a fraction, so it needs two more decimals than it shows: 12.5% with
    // one decimal is 0.125 with three. The cap keeps the sum within eight bits.
    number.decimals = static_cast<std::uint8_t>(std::min(percent->decimals + 2, 255));  // of 0.125
    number.separator_style = percent->separator_style;
    return number;
}

// Numbers too large for a double may come out as infinity, which can be neither written as digits
// nor compared usefully, so they count as no number.
std::optional<double> finite(std::optional<double> number) {
    return number && std::isfinite(*number) ? number : std::nullopt;
}

// Takes out every occurrence, not just the first: "$1,500$" without "$" is "1,500". An empty part
// skips the loop, which would otherwise find it at once and never move on, and the text comes back
// whole.
std::string without(std::string_view text, std::string_view part) {
    std::string kept;
    while (!part.empty() && !text.empty()) {
        const std::size_t at = std::min(text.find(part), text.size());
        kept += text.substr(0, at);
        text.remove_prefix(std::min(at + part.size(), text.size()));
    }
    return kept += text;
}

// Reads the text strictly by the marks of the field. The currency is trimmed first, so that a
// format with " EUR" also matches "5EUR", typed without the space.
WrittenNumber typed_number(const NumberFormat& format, std::string_view text) {
    return read_written_number(without(text, trimmed(format.currency)),
                               separators_of(format.separator_style).thousands, format.decimals);
}

// For parse_decimal(). Calculations store plain numbers, whatever marks the field has.
std::string stored_number(const NumberFormat& format, std::string_view value) {
    // A plain number with a point wins over the field's own marks: where the comma is the decimal
    // mark, "1234.5" is still read as it stands, and "1234,5" goes on to typed_number(). Text just
    // typed must not come this way first, or "1.234" would lose its meaning of a thousand and more
    // in such a field; kept_value() therefore calls typed_number() directly.
    const std::string text = without(value, trimmed(format.currency));
    return parse_decimal(trimmed(text)) ? std::string(trimmed(text))
                                        : typed_number(format, value).plain;
}

// Of a number without a sign. Its digits are rounded as people do it: account numbers and the like
// have more of them than a floating-point number holds.
std::string format_grouped_number(std::string_view number, std::size_t decimals,
                                  std::uint8_t style) {
    const std::size_t point = std::min(number.find('.'), number.size());
    std::string fraction(number.substr(std::min(point + 1, number.size())));
    // Exactly one digit more than is shown remains, and it alone decides the rounding. Shorter
    // fractions are filled up with zeros.
    fraction.resize(decimals + 1, '0');
    // The zero in front gives a carry somewhere to go: 9.99 with one decimal becomes "0999", then
    // "1000", shown as "10.0".
    std::string digits = "0" + std::string(number.substr(0, point)) + fraction;
    if (digits.back() >= '5') {
        // Rounding up is a carry through nines. With two decimals 1.995 is "01995"; the last digit
        // becomes 9, the last digit that is not 9 goes from 1 to 2 and the rest turns to zeros:
        // "02000", hence "2.00". The zero in front guarantees that such a digit exists.
        digits.back() = '9';
        const std::size_t last = digits.find_last_not_of('9');
        ++digits[last];
        std::fill(digits.begin() + static_cast<std::ptrdiff_t>(last) + 1, digits.end(), '0');
    }
    // Where the decimals begin: everything but them and the rounding digit belongs to the whole
    // part.
    const std::size_t end = digits.size() - 1 - decimals;
    std::string whole = digits.substr(0, end);
    // Zeros in front go, but one digit stays, so that ".5" is shown as "0.5".
    whole.erase(0, std::min(whole.find_first_not_of('0'), end - 1));
    const Separators separators = separators_of(style);
    if (separators.are_written) {
        // Goes from the right, so insertions do not move the places still to come: "1234567"
        // becomes "1234,567", then "1,234,567". The condition keeps the unsigned position from
        // passing below zero and "123456" from getting a mark in front.
        for (std::size_t at = whole.size(); at > 3;)
            whole.insert(at -= 3, 1, separators.thousands);
    }
    return decimals > 0 ? whole + separators.decimal + digits.substr(end, decimals) : whole;
}

// With two decimals, style 0, "$" in front and negative style 2, "-1234.5" becomes "($1,234.50)".
// The sign is cut off before the digits are grouped and expressed again at the end, outside of the
// currency.
std::optional<std::string> format_number(const NumberFormat& format, const std::string& value) {
    const std::string plain = stored_number(format, value);
    const std::optional<double> number = finite(parse_decimal(plain));
    if (!number) return std::nullopt;
    const std::string_view digits = std::string_view(plain).substr(plain.find_first_not_of("+-"));
    const bool is_short = digits.find_first_not_of("0123456789.") != digits.npos;  // such as 1e16
    // The digits go on as text, so long numbers keep them all. The double serves for the sign, and
    // for the digits only where an exponent has to be written out.
    std::string text = format_grouped_number(is_short ? plain_decimal(std::abs(*number)) : digits,
                                             format.decimals, format.separator_style);
    text = format.currency_prepend ? format.currency + text : text + format.currency;
    if (*number >= 0) return text;
    if (format.negative_style == 0) return "-" + text;
    const bool has_brackets = format.negative_style == 2 || format.negative_style == 3;
    return has_brackets ? "(" + text + ")" : text;
}

std::optional<std::string> format_percentage(const PercentFormat& format,
                                             const std::string& value) {
    const auto number = parse_decimal(stored_number(*number_format(format), value));
    // Checked after the multiplication, since a number that is finite itself can overflow when it
    // becomes a percentage.
    const std::optional<double> percentage = finite(number ? *number * 100 : number);
    if (!percentage) return std::nullopt;
    return (*percentage < 0 ? "-" : "") +
           format_grouped_number(plain_decimal(std::abs(*percentage)), format.decimals,
                                 format.separator_style) +
           "%";
}

// A value that does not fit stays as it was typed: a telephone number that lacks its last digits
// looks like one.
std::optional<std::string> format_special(std::uint8_t kind, std::string_view value) {
    constexpr std::uint8_t short_zip = 0;  // also shown of a long one
    const auto is_letter = [](char32_t c) { return u_isalpha(static_cast<UChar32>(c)) != 0; };
    // Letters of any script count, not only Latin ones. A postal code such as "K1A 0B1" would
    // otherwise lose its letters and pass for digits.
    if (std::ranges::any_of(code_points(value), is_letter)) return std::nullopt;
    std::string digits;
    std::ranges::copy_if(value, std::back_inserter(digits), pdfobj::is_digit);
    // From ten digits on the area code is part of the picture. With eight or nine, the shorter
    // picture leaves digits over and the value is refused below.
    const std::string_view telephone = digits.size() > 9 ? "(999) 999-9999" : "999-9999";
    const std::string_view pictures[] = {"99999", "99999-9999", telephone, "999-99-9999"};
    std::string text;
    std::size_t next = 0;
    // Each 9 of the picture takes the next digit, other characters are copied. Whatever marks the
    // value had are gone by now, so "123456789" and "12345-6789" give the same text.
    for (const char c : pictures[kind]) {
        if (c == '9' && next == digits.size()) return std::nullopt;
        text += c == '9' ? digits[next++] : c;
    }
    // Digits left over mean a value of another kind, except that the short postal code shows
    // "12345" of "123456789".
    if (next < digits.size() && kind != short_zip) return std::nullopt;
    return text;
}

// Concerns values that can be read as a number but also in another way. The example has the
// field's own decimal mark, such as "1500,25" for style 2.
std::optional<std::string> unclear_number_message(const FieldBehaviour& format,
                                                  std::string_view value) {
    const std::optional<NumberFormat> number = number_format(format);
    if (!number || typed_number(*number, value).is_clear) return std::nullopt;
    const std::string example =
        std::string("1500") + separators_of(number->separator_style).decimal + "25";
    return "It is not clear which number that is. Write it without marks between the thousands, "
           "such as " +
           example + ".";
}

int current_year() {
    const std::time_t now = std::time(nullptr);
    // localtime_r() fills this struct of the caller, while localtime() shares one among all
    // threads.
    std::tm local{};
    ::localtime_r(&now, &local);
    return local.tm_year + 1900;
}

}  // namespace

std::optional<std::string> format_field_value(const FieldBehaviour& format,
                                              std::string_view value) {
    const std::string text(trimmed(value));
    if (text.empty()) return std::nullopt;
    if (const auto* number = std::get_if<NumberFormat>(&format))
        return format_number(*number, text);
    if (const auto* percent = std::get_if<PercentFormat>(&format)) {
        return format_percentage(*percent, text);
    }
    if (const auto* special = std::get_if<SpecialFormat>(&format)) {
        return format_special(special->kind, text);
    }
    if (const auto* date = std::get_if<DateFormat>(&format)) {
        return format_date(date->picture, text, current_year());
    }
    if (const auto* time = std::get_if<TimeFormat>(&format)) {
        return format_date(time->picture, text, current_year());
    }
    // Behaviours that are no format, as far as display goes, leave the value alone.
    return std::nullopt;
}

std::string kept_value(const FieldBehaviour& format, std::string_view typed, std::size_t limit) {
    std::string text(typed);
    if (const std::optional<NumberFormat> number = number_format(format)) {
        std::string plain = typed_number(*number, text).plain;
        // What is no number stays as typed, so that format_violation_message() can still explain
        // it.
        if (!finite(parse_decimal(plain))) return text;
        // "1.234,5" in a field of style 2 is read as 1234.5 and kept as "1234,5".
        std::ranges::replace(plain, '.', separators_of(number->separator_style).decimal);
        return plain;
    }
    // Other viewers would read a date in the order of the field.
    const auto* date = std::get_if<DateFormat>(&format);
    if (date && names_whole_date(date->picture)) {
        const std::string shown = format_field_value(format, text).value_or(text);
        // The formatted date may be longer than the field allows; the typed text is kept then
        // rather than a date cut short.
        return limit > 0 && shown.size() > limit ? text : shown;
    }
    const auto* special = std::get_if<SpecialFormat>(&format);
    // Marks are dropped only from a value that is too long and fits its picture. With a limit of
    // 9, "12345-6789" is kept as "123456789", and display puts the hyphen back.
    if (limit > 0 && code_points(text).size() > limit && special &&
        format_special(special->kind, text))
        std::erase_if(text, [](char c) { return !pdfobj::is_digit(c); });
    return text;
}

bool is_shown_in_red(const FieldBehaviour& format, std::string_view value) {
    const auto* number = std::get_if<NumberFormat>(&format);
    if (!number || (number->negative_style != 1 && number->negative_style != 3)) return false;
    // A value that can't be read counts as zero and is not red.
    return parse_decimal(stored_number(*number, value)).value_or(0) < 0;
}

std::optional<double> numeric_field_value(const std::optional<FieldBehaviour>& format,
                                          std::string_view value) {
    const auto own = format ? number_format(*format) : std::nullopt;
    const auto number = own ? finite(parse_decimal(stored_number(*own, value))) : std::nullopt;
    // Also reached when the field has a numeric format but the value does not suit it.
    return number ? number : parse_numeric_field_value(value);
}

std::optional<std::string> range_violation_message(const RangeValidate& range,
                                                   const std::optional<FieldBehaviour>& format,
                                                   std::string_view value) {
    const std::optional<double> number = numeric_field_value(format, value);
    // No number is no matter of range; format_violation_message() deals with it.
    if (!number) return std::nullopt;
    const bool is_below = range.check_minimum && *number < range.minimum;
    const bool is_above = range.check_maximum && *number > range.maximum;
    if (!is_below && !is_above) return std::nullopt;
    const std::string minimum = plain_decimal(range.minimum);
    const std::string maximum = plain_decimal(range.maximum);
    // Both limits are named even if just one is broken: 12 in a range from 0 to 10 is told about
    // the 0, too.
    if (range.check_minimum && range.check_maximum) {
        return "The value must be greater than or equal to " + minimum +
               " and less than or equal to " + maximum + ".";
    }
    if (range.check_minimum) return "The value must be greater than or equal to " + minimum + ".";
    return "The value must be less than or equal to " + maximum + ".";
}

std::optional<std::string> format_violation_message(const FieldBehaviour& format,
                                                    std::string_view value) {
    if (trimmed(value).empty()) return std::nullopt;
    // A value that can be formatted may still be ambiguous, so the message for that comes before
    // all others.
    if (format_field_value(format, value)) return unclear_number_message(format, value);
    // Examples go through the field's own format, so people see its currency, marks and order of
    // day and month.
    const auto as_shown = [&](std::string_view example) {
        return format_field_value(format, example).value_or("");
    };
    if (std::holds_alternative<NumberFormat>(format))
        return "The value must be a number, such as " + as_shown("25") + ".";
    if (const auto* percent = std::get_if<PercentFormat>(&format)) {
        // The fraction to type is shown next to what it becomes, such as "0,25" for "25%" where
        // the comma is the decimal mark.
        const std::string number = format_grouped_number("0.25", 2, percent->separator_style);
        const std::string shown = as_shown("0.25");
        return "The value must be a number, such as " + number + " for " + shown + ".";
    }
    if (std::holds_alternative<DateFormat>(format)) {
        // The time is there for pictures that show hours as well.
        std::string date = as_shown("2025-12-31 15:30");
        // Dates such as "31.12." bring their own full stop, which would double that of the
        // sentence.
        if (date.ends_with('.')) date.pop_back();
        return "The value must be a date, such as " + date + ".";
    }
    if (std::holds_alternative<TimeFormat>(format)) {
        const std::string time = as_shown("15:30");
        return "The value must be a time, such as " + time + ".";
    }
    return std::nullopt;
}

}  // namespace orvan::forms
