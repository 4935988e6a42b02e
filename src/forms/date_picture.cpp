/*
 * Rewrites a typed date or time in the form that a picture such as "mm/dd/yyyy" asks for. The
 * picture is cut into tokens and the value into numbers, a month name and am or pm; the order of
 * the tokens then says which number is day, month or year, and numbers left over are the time. The
 * result must exist in the calendar before it is written token by token. If the first reading
 * fails, day and month may change places for a second one. A value that can't be read gives no
 * text, not a guess.
 */
#include "date_picture.h"

#include <unicode/dtfmtsym.h>
#include <unicode/uchar.h>

#include <algorithm>
#include <array>
#include <chrono>
#include <cstdint>
#include <span>
#include <vector>

#include "base/numbers.h"
#include "base/unicode.h"
#include "pdfobj/syntax.h"

namespace orvan::forms {

namespace {

// In small letters, in the languages that the program speaks. Fields show the first.
using Names = std::vector<std::vector<std::u32string>>;

Names read_names(const icu::UnicodeString* (icu::DateFormatSymbols::*names)(std::int32_t&) const) {
    Names all;
    // English has to stay first: token_text takes its names from there.
    for (const char* language : {"en", "sr_Latn", "sr_Cyrl"}) {
        UErrorCode status = U_ZERO_ERROR;
        const icu::DateFormatSymbols symbols(icu::Locale::createCanonical(language), status);
        std::int32_t count = 0;
        const icu::UnicodeString* const first = (symbols.*names)(count);
        std::vector<std::u32string>& own = all.emplace_back();
        for (icu::UnicodeString name : std::span(first, static_cast<std::size_t>(count))) {
            std::string text;
            // The list of weekdays starts with an empty name, since ICU counts from 1. Dropping it
            // puts Sunday at 0.
            if (!name.isEmpty()) own.push_back(code_points(name.toLower().toUTF8String(text)));
        }
    }
    return all;
}

const Names& months() {
    // Read on the first call and kept from then on.
    static const Names names = read_names(&icu::DateFormatSymbols::getMonths);
    return names;
}

const Names& weekdays() {  // from Sunday on
    static const Names names = read_names(&icu::DateFormatSymbols::getWeekdays);
    return names;
}

// Longer ones before those that they begin with. Many authors write all of them in capitals.
constexpr auto picture_tokens = std::to_array<std::string_view>(
    {"mmmm", "mmm", "mm", "m", "dddd", "ddd", "dd", "d", "yyyy", "yy",
     "HH",   "H",   "hh", "h", "ss",   "s",   "tt", "t", "SS",   "TT",
     "MMMM", "MMM", "MM", "M", "DDDD", "DDD", "DD", "D", "YYYY", "YY"});

// What begins_word takes for more of the picture. Another letter behind a capital means an
// ordinary word.
constexpr std::string_view picture_letters = "dmyhstDMYHST";

enum class Part { Day, Month, Year };
enum class Meridiem { None, Morning, Afternoon };

struct PictureToken {
    std::string text;
    bool is_literal = false;
};

struct Number {
    std::uint32_t value = 0;
    // The value loses leading zeros, the count does not: "05122025" has 8 digits, which is what
    // lets it be split.
    std::size_t digits = 0;
};

struct TypedParts {
    std::vector<Number> numbers;
    std::optional<int> month;  // by its name
    // Only the character behind the first number decides this.
    bool has_dots = false;     // "5.12.2026"
    Meridiem meridiem = Meridiem::None;
};

struct Moment {
    std::chrono::year_month_day date;
    std::uint32_t hour = 0;
    std::uint32_t minute = 0;
    std::uint32_t second = 0;
};

// Serbian ones lose an "a" at one place and get one at another: "decembar", but "5. decembra".
std::u32string stem_of(std::u32string word) {
    // Both forms come down to "decembr". The second letter is the Cyrillic one that looks the
    // same.
    std::erase_if(word, [](char32_t letter) { return letter == U'a' || letter == U'\u0430'; });
    return word;
}

// Which of the names begins with the word, counted from 1.
std::optional<int> place_among(const Names& languages, const std::u32string& word) {
    // One or two letters could begin several names, or be a word such as "at".
    if (word.size() < 3) return std::nullopt;
    for (const std::vector<std::u32string>& names : languages) {
        const auto name = std::ranges::find_if(names, [&](const std::u32string& own) {
            return own.starts_with(word) || stem_of(own) == stem_of(word);
        });
        // The first match counts, so "jun" gives 6.
        if (name != names.end()) return static_cast<int>(name - names.begin()) + 1;
    }
    return std::nullopt;
}

// Answers whether it may stand in a date. Of "2 boxes" no time is to be made: other words than
// these would vanish from the field. Short ones are such as "5th" or "at".
bool take_word(TypedParts& parts, const std::u32string& word) {
    if (word == U"a" || word == U"am") parts.meridiem = Meridiem::Morning;
    if (word == U"p" || word == U"pm") parts.meridiem = Meridiem::Afternoon;
    const std::optional<int> month = place_among(months(), word);
    // The first month named stays; later ones are accepted but change nothing.
    if (!parts.month) parts.month = month;
    // A weekday is let through but not compared with the date.
    return word.size() < 3 || month || place_among(weekdays(), word);
}

bool is_letter(char32_t character) {
    // Below 170 Unicode has no letters but the plain Latin ones.
    if (character < 170) {
        return (character >= 'a' && character <= 'z') || (character >= 'A' && character <= 'Z');
    }
    return u_isUAlphabetic(static_cast<UChar32>(character));
}

std::optional<TypedParts> read_typed(std::string_view value) {
    TypedParts parts;
    const std::u32string characters = code_points(value);
    const auto is_number = [](char32_t c) { return c >= '0' && c <= '9'; };
    // Each branch moves the end on by at least one character, so the loop comes to its end.
    for (std::size_t at = 0; at < characters.size();) {
        std::u32string run;
        std::size_t end = at;
        if (is_number(characters[at])) {
            for (; end < characters.size() && is_number(characters[end]); ++end)
                run += characters[end];
            const auto number = parse_number<std::uint32_t>(utf8_of(run));
            // One unreadable number refuses the whole value; dropping it would move the others to
            // wrong places.
            if (!number) return std::nullopt;
            parts.numbers.push_back({*number, run.size()});
            if (parts.numbers.size() == 1)
                parts.has_dots = end < characters.size() && characters[end] == '.';
        } else if (is_letter(characters[at])) {
            for (; end < characters.size() && is_letter(characters[end]); ++end)
                run += static_cast<char32_t>(u_tolower(static_cast<UChar32>(characters[end])));
            if (!take_word(parts, run)) return std::nullopt;
        } else {
            // Spaces, slashes and other signs only part the runs.
            ++end;
        }
        at = end;
    }
    // A weekday alone makes no date, nor does an empty field.
    if (parts.numbers.empty() && !parts.month) return std::nullopt;
    return parts;
}

// "Day" in a picture is no day that "ay" follows.
bool begins_word(std::string_view picture, std::string_view token) {
    // Small letters always count as part of the picture; only capitals are looked at further.
    const bool is_capital = token[0] >= 'A' && token[0] <= 'Z';
    if (!is_capital || token.size() >= picture.size()) return false;
    const char next = picture[token.size()];
    return is_letter(static_cast<char32_t>(next)) &&
           picture_letters.find(next) == picture_letters.npos;
}

// An m is a minute beside hours or seconds, and a month elsewhere, however it is written. Hours are
// the only ones whose capitals say something: the day has 24 of them then.
void read_as_meant(std::vector<PictureToken>& tokens) {
    // Literals are left out so that the parts of "HH:MM" are neighbours. The pointers lead into
    // the tokens, whose number must not change meanwhile.
    std::vector<std::string*> parts;
    for (PictureToken& token : tokens) {
        if (!token.is_literal) parts.push_back(&token.text);
    }
    const auto begins_with = [&](std::size_t part, char letter) {
        return part < parts.size() && ((*parts[part])[0] | 0x20) == letter;
    };
    for (std::size_t i = 0; i < parts.size(); ++i) {
        std::string& text = *parts[i];
        const bool is_minute = begins_with(i, 'm') && text.size() < 3 &&
                               ((i > 0 && begins_with(i - 1, 'h')) || begins_with(i + 1, 's'));
        // From here on a small m is a month and a capital one a minute: "MM/DD/YYYY HH:MM" becomes
        // "mm/dd/yyyy HH:MM". The later steps depend on it.
        if (!begins_with(i, 'h')) text.assign(text.size(), is_minute ? 'M' : char(text[0] | 0x20));
    }
}

std::vector<Part> date_order(const std::vector<PictureToken>& tokens) {
    std::vector<Part> order;
    for (const PictureToken& token : tokens) {
        // A weekday is shown but not typed as a number, so it takes no place in the order.
        if (token.is_literal || token.text == "ddd" || token.text == "dddd") continue;
        const char letter = token.text[0];
        if (letter != 'd' && letter != 'm' && letter != 'y') continue;
        const Part part = letter == 'd' ? Part::Day : letter == 'm' ? Part::Month : Part::Year;
        if (std::ranges::find(order, part) == order.end()) order.push_back(part);
    }
    return order;
}

std::uint32_t full_year(std::uint32_t year) {
    // 49 becomes 2049, 50 becomes 1950, and 1999 stays.
    return year < 50 ? 2000 + year : year < 100 ? 1900 + year : year;
}

struct DateNumbers {
    std::optional<std::uint32_t> day;
    std::optional<std::uint32_t> month;
    std::optional<std::uint32_t> year;
    std::size_t count = 0;  // the numbers after these are the time
};

DateNumbers assign(const TypedParts& typed, std::vector<Part> order) {
    // A month given by name needs no number, so the numbers go to the other parts.
    if (typed.month) std::erase(order, Part::Month);
    DateNumbers date;
    date.count = std::min(order.size(), typed.numbers.size());
    const auto begin = typed.numbers.begin();
    const auto end = begin + static_cast<std::ptrdiff_t>(date.count);
    // A year gives itself away by four digits or a value above 31, wherever it stands.
    const auto year = std::find_if(
        begin, end, [](const Number& number) { return number.digits == 4 || number.value > 31; });
    if (year != end) {
        date.year = full_year(year->value);
        std::erase(order, Part::Year);
    }
    auto next = begin;
    for (const Part part : order) {
        // The year's number is already used. For month, day and year, "5 2024 12" gives month 5,
        // skips 2024 and gives day 12.
        if (next == year) ++next;
        if (next >= end) break;
        const std::uint32_t value = next++->value;
        if (part == Part::Day) date.day = value;
        if (part == Part::Month) date.month = value;
        if (part == Part::Year) date.year = full_year(value);
    }
    return date;
}

// "12312025" where the field wants month, day and year: two digits each, and the rest is the year.
// Empty when it can't be read so.
std::vector<Number> written_together(const Number& number, const std::vector<Part>& order) {
    const bool has_year = std::ranges::find(order, Part::Year) != order.end();
    const std::size_t others = 2 * (order.size() - (has_year ? 1 : 0));
    // The minimum keeps the subtraction from wrapping round when there are too few digits.
    const std::size_t year_digits = number.digits - std::min(others, number.digits);
    const bool fits = has_year ? year_digits == 2 || year_digits == 4 : number.digits == others;
    if (order.size() < 2 || !fits) return {};
    std::vector<Number> parts;
    std::uint32_t rest = number.value;
    // Taken from the end: 12312025 gives 2025 and leaves 1231, then 31, then 12. A lost leading
    // zero does no harm this way.
    for (auto part = order.rbegin(); part != order.rend(); ++part) {
        const std::size_t digits = *part == Part::Year ? year_digits : 2;
        const std::uint32_t end = digits == 4 ? 10'000 : 100;
        parts.insert(parts.begin(), {rest % end, digits});
        rest /= end;
    }
    return parts;
}

bool set_time(Moment& moment, std::span<const Number> numbers, Meridiem meridiem) {
    if (numbers.size() > 3) return false;
    // Missing minutes and seconds are zero.
    const auto number = [&](std::size_t i) { return i < numbers.size() ? numbers[i].value : 0; };
    moment.hour = number(0);
    moment.minute = number(1);
    moment.second = number(2);
    // 12 am is hour 0, 12 pm stays 12 and 3 pm becomes 15. An hour of 15 with pm stays as well.
    if (meridiem == Meridiem::Morning && moment.hour == 12) moment.hour = 0;
    if (meridiem == Meridiem::Afternoon && moment.hour < 12) moment.hour += 12;
    return moment.hour <= 23 && moment.minute <= 59 && moment.second <= 59;
}

std::optional<Moment> read_moment(TypedParts typed, const std::vector<Part>& order,
                                  int current_year) {
    // A lone number may be a whole date without separators. The split numbers replace it in this
    // function's own copy.
    if (typed.numbers.size() == 1 && !typed.month) {
        const std::vector<Number> parts = written_together(typed.numbers[0], order);
        if (!parts.empty()) typed.numbers = parts;
    }
    // "2025-12-31" is read as year, month, day whatever the picture says.
    const bool is_year_first = typed.numbers.size() > 1 && typed.numbers[0].digits == 4;
    DateNumbers date =
        assign(typed, is_year_first ? std::vector{Part::Year, Part::Month, Part::Day} : order);
    if (typed.month) date.month = static_cast<std::uint32_t>(*typed.month);
    const auto needs = [&](Part part) { return std::ranges::find(order, part) != order.end(); };
    // What the picture shows must have been typed, except for the year, which falls back to the
    // current one. Parts that it does not show become 1, so a time alone still has a valid date.
    if (!date.month && needs(Part::Month)) return std::nullopt;
    if (!date.day && needs(Part::Day)) return std::nullopt;
    const std::uint32_t year = date.year.value_or(static_cast<std::uint32_t>(current_year));
    const std::uint32_t month = date.month.value_or(1);
    const std::uint32_t day = date.day.value_or(1);
    if (year > 32767 || month > 12 || day > 31) return std::nullopt;  // the calendar's own limits
    Moment moment{.date = {std::chrono::year(static_cast<int>(year)), std::chrono::month(month),
                           std::chrono::day(day)}};
    // Refuses days such as 31 February, and 29 February outside leap years.
    if (!moment.date.ok()) return std::nullopt;
    const auto times = std::span(typed.numbers).subspan(date.count);
    if (!set_time(moment, times, typed.meridiem)) return std::nullopt;
    return moment;
}

std::string padded(std::uint32_t value, std::size_t width) {
    const std::string digits = std::to_string(value);
    // A longer value is not cut: 12 at width 1 stays "12".
    return std::string(width - std::min(width, digits.size()), '0') + digits;
}

std::string token_text(const std::string& token, const Moment& moment) {
    const auto named = [&](const std::u32string& name) {
        std::string text = utf8_of(token.size() == 3 ? name.substr(0, 3) : name);
        // Plain ASCII arithmetic, which works because the names are English and in small letters.
        text[0] = static_cast<char>(text[0] - 'a' + 'A');
        return text;
    };
    const auto year = static_cast<std::uint32_t>(static_cast<int>(moment.date.year()));
    switch (token[0]) {
        case 'd':
            if (token.size() < 3) return padded(unsigned(moment.date.day()), token.size());
            // The encoding counts from Sunday as 0, as the list of names does.
            return named(
                weekdays()[0]
                          [std::chrono::weekday(std::chrono::sys_days(moment.date)).c_encoding()]);
        case 'm':
            if (token.size() < 3) return padded(unsigned(moment.date.month()), token.size());
            return named(months()[0][unsigned(moment.date.month()) - 1]);
        case 'y':
            return token.size() == 2 ? padded(year % 100, 2) : padded(year, 4);
        case 'H':
            return padded(moment.hour, token.size());
        case 'h':
            // Hour 0 gives 12, and 13 gives 1.
            return padded((moment.hour + 11) % 12 + 1, token.size());
        case 'M':
            return padded(moment.minute, token.size());
        case 's':
            return padded(moment.second, token.size());
        default:
            // What remains is "tt" or "t": the latter shows just "a" or "p".
            return std::string(moment.hour < 12 ? "am" : "pm").substr(0, token.size());
    }
}

std::vector<PictureToken> tokenize_date_picture(std::string_view picture) {
    std::vector<PictureToken> tokens;
    while (!picture.empty()) {
        // The character behind a backslash is copied even if it could begin a token. A backslash
        // at the very end is dropped.
        if (picture[0] == '\\') {
            picture.remove_prefix(1);
            if (picture.empty()) break;
        } else {
            const auto* const token = std::ranges::find_if(
                picture_tokens, [&](std::string_view text) { return picture.starts_with(text); });
            if (token != picture_tokens.end() && !begins_word(picture, *token)) {
                tokens.push_back({std::string(*token), false});
                picture.remove_prefix(token->size());
                continue;
            }
        }
        // Byte by byte does as well: literals are copied as they come.
        tokens.push_back({std::string(1, picture[0]), true});
        picture.remove_prefix(1);
    }
    // Needs the complete list, since what an m means depends on its neighbours on both sides.
    read_as_meant(tokens);
    return tokens;
}

}  // namespace

bool names_whole_date(std::string_view picture) {
    // "mm/yyyy" has two parts and does not count; a repeated part counts once.
    return date_order(tokenize_date_picture(picture)).size() == 3;
}

std::optional<std::string> format_date(std::string_view picture, std::string_view value,
                                       int current_year) {
    const std::vector<PictureToken> tokens = tokenize_date_picture(picture);
    const std::optional<TypedParts> typed = read_typed(value);
    if (!typed) return std::nullopt;
    std::vector<Part> order = date_order(tokens);
    std::vector<Part> other = order;  // with the day where the month stands
    for (Part& part : other)
        part = part == Part::Day ? Part::Month : part == Part::Month ? Part::Day : part;
    // Dots part a day from the month behind it wherever people write them.
    const bool is_month_first =
        std::ranges::find(order, Part::Month) < std::ranges::find(order, Part::Day);
    // With "mm/dd/yyyy", "5.12.2026" is therefore 5 December. A picture that has dots itself keeps
    // its own order.
    if (typed->has_dots && is_month_first && picture.find('.') == picture.npos)
        std::swap(order, other);
    // With "mm/dd/yyyy", "31/12/2025" asks for month 31 and fails here; the second try then reads
    // the day first.
    std::optional<Moment> moment = read_moment(*typed, order, current_year);
    // "31/12" is clear everywhere, and "5.13." a slip.
    if (!moment && typed->numbers.size() > 1 && (is_month_first || !typed->has_dots))
        moment = read_moment(*typed, other, current_year);
    if (!moment) return std::nullopt;
    std::string text;
    for (const PictureToken& token : tokens)
        text += token.is_literal ? token.text : token_text(token.text, *moment);
    return text;
}

}  // namespace orvan::forms
