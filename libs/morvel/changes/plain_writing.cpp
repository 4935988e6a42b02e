/*
 * Judges whether parts of a PDF are written so that different readers take them alike. The two
 * searches are loose and report where a lenient reader might see an object or a trailer; the other
 * checks are strict and accept a narrow range of spellings. find_unclear_words joins the strict
 * ones for a whole value: read_raw_value hands it word after word, is_clear tests each by its
 * kind, and the gaps between them are tested too. No state is kept between calls, and whether an
 * object exists is asked through the callback.
 */
#include "plain_writing.h"

#include <algorithm>
#include <cctype>
#include <charconv>

#include "pdfobj/cursor.h"

namespace morvel {

using orvan::pdfobj::Cursor;
using orvan::pdfobj::end_of_word;
using orvan::pdfobj::is_digit;
using orvan::pdfobj::ObjectId;
using orvan::pdfobj::ObjectStart;
using orvan::pdfobj::read_raw_value;
using orvan::pdfobj::skip_space;

namespace {

bool ends_line(char c) {
    return c == '\n' || c == '\r';
}

// Control characters are white space to some, and signs and points belong to numbers.
bool can_part_numbers(char c) {
    // Without the cast, a byte such as 0xE9 would be negative where char is signed and pass as a
    // control character.
    return static_cast<unsigned char>(c) <= ' ' || c == '+' || c == '-' || c == '.';
}

// Where the comment begins that the line break before `at` ends; else `at`.
std::size_t before_comment(std::string_view text, std::size_t at) {
    // The break itself is at `at - 1`, so the search for the one before it starts at `at - 2`. In
    // "7 % x\n0 obj" with `at` = 6, the line begins at 0 and the result is 2. For "\r\n", the "\n"
    // ends an empty line, and the comment turns up one step later, at the "\r".
    const std::size_t last_break = at < 2 ? text.npos : text.find_last_of("\r\n", at - 2);
    const std::size_t line = last_break == text.npos ? 0 : last_break + 1;
    const std::size_t comment = text.substr(line, at - line).find('%');
    return comment == text.npos ? at : line + comment;
}

// Where the two numbers begin that stand before `at`.
std::optional<std::size_t> two_numbers_before(std::string_view text, std::size_t at,
                                              bool skips_comments) {
    // Goes backwards: in "12 0 obj" from 5 over the 0 at 3 to the 12 at 0. A run of digits is one
    // number, and returning from within that branch lets a number at the very start of the text
    // count.
    for (int numbers = 0; at > 0;) {
        if (is_digit(text[at - 1])) {
            while (at > 0 && is_digit(text[at - 1]))
                --at;
            if (++numbers == 2) return at;
            continue;
        }
        // This is where the "obj" within "endobj" drops out.
        if (!can_part_numbers(text[at - 1])) return std::nullopt;
        const std::size_t comment =
            skips_comments && ends_line(text[at - 1]) ? before_comment(text, at) : at;
        at = comment < at ? comment : at - 1;
    }
    return std::nullopt;
}

// Visible ASCII. Bytes from 0x80 up fail one of the two tests, whether char is signed or not.
bool is_sign(char c) {
    return c > ' ' && c <= '~';
}

// NUL and form feed are white space in PDF too, but do not count as plain.
bool is_plain_space(char c) {
    return c == ' ' || c == '\n' || c == '\r' || c == '\t';
}

// Writers put a code where a byte has a meaning of its own or is none of ASCII, not for letters.
bool is_plain_code(std::string_view digits) {
    int byte = 0;
    const auto [end, error] =
        std::from_chars(digits.data(), digits.data() + digits.size(), byte, 16);
    // Both digits are needed, so "#4" fails. "#20" gives 32 and passes; "#41" is the letter A and
    // fails. from_chars also takes a minus sign, but a negative byte is below the space.
    return error == std::errc() && end == digits.data() + 2 && byte >= ' ' && byte != 0x7F &&
           !std::isalnum(byte);
}

bool is_plain_name(std::string_view name) {
    for (std::size_t at = 1; at < name.size(); ++at) {
        if (!is_sign(name[at])) return false;
        if (name[at] == '#' && !is_plain_code(name.substr(at + 1, 2))) return false;
    }
    return true;
}

bool is_clear_reference(std::string_view word, const std::function<bool(ObjectId)>& exists) {
    Cursor cursor(word);
    const auto number = cursor.take_number();
    const auto generation = cursor.take_number();
    // A leading zero is refused, and object 0 with it. The ranges are tested before `exists` is
    // called, so the casts lose nothing.
    return word[0] != '0' && number && generation && *number <= UINT32_MAX &&
           *generation <= UINT16_MAX &&
           exists({static_cast<std::uint32_t>(*number), static_cast<std::uint16_t>(*generation)});
}

// Some readers cut off digits, larger numbers overflow, and "--5" is anything.
bool is_clear_number(std::string_view word) {
    constexpr std::size_t longest_number = 30;
    constexpr std::uint64_t largest_number = INT32_MAX;
    // One minus sign comes off. "--5" keeps another and fails the test of characters below, as
    // "+5" does.
    if (word.starts_with('-')) word.remove_prefix(1);
    const std::string_view whole = word.substr(0, word.find('.'));
    const bool has_digits = std::ranges::any_of(word, is_digit);
    // A whole part above 2147483647 fails, and so does one that cannot be parsed, as it becomes
    // UINT64_MAX. ".5" has no whole part and passes; "-." has no digits and fails.
    return word.size() <= longest_number && has_digits && std::ranges::count(word, '.') <= 1 &&
           word.find_first_not_of("0123456789.") == word.npos &&
           (whole.empty() ||
            orvan::parse_number<std::uint64_t>(whole).value_or(UINT64_MAX) <= largest_number);
}

bool is_clear(std::string_view word, const std::function<bool(ObjectId)>& exists) {
    constexpr std::size_t longest_name = 127;                 // the limit for names
    if (word[0] == '(') return word.find('\r') == word.npos;  // to some "\r\n" is two characters
    if (word[0] == '/') return word.size() <= longest_name && is_plain_name(word);
    // Strings in parentheses have returned by now, as they may hold bytes that fail here. A
    // percent sign would begin a comment inside a reference or a hexadecimal string.
    if (!std::ranges::all_of(word,
                             [](char c) { return is_plain_space(c) || (is_sign(c) && c != '%'); }))
        return false;
    if (word[0] == '<' || word == "true" || word == "false" || word == "null") return true;
    return word.ends_with('R') ? is_clear_reference(word, exists) : is_clear_number(word);
}

}  // namespace

std::optional<PossibleObject> find_possible_object(std::string_view text, std::size_t begin) {
    constexpr std::string_view word = "obj";
    for (std::size_t at = text.find(word, begin); at != text.npos; at = text.find(word, at + 1)) {
        // Either way can find what the other misses: "% 7 0\nobj" has its numbers only for those
        // who ignore comments, "7 % x\n0 obj" only for those who skip them.
        for (const bool skips_comments : {false, true}) {
            const auto numbers = two_numbers_before(text, at, skips_comments);
            if (numbers) return PossibleObject{*numbers, at + word.size()};
        }
    }
    return std::nullopt;
}

std::optional<std::size_t> find_possible_trailer(std::string_view text, std::size_t begin) {
    constexpr std::string_view word = "trailer";
    for (std::size_t at = text.find(word, begin); at != text.npos; at = text.find(word, at + 1)) {
        std::size_t next = at + word.size();
        // Steps over stray signs, points and control characters one at a time, so "trailer -<<" is
        // found too. The increment in the condition is never zero and so does not end the loop.
        do {
            next = skip_space(text, next);
        } while (next < text.size() && can_part_numbers(text[next]) && ++next);
        if (text.substr(next).starts_with("<<")) return at;
    }
    return std::nullopt;
}

bool begins_plainly(std::string_view text, const ObjectStart& start) {
    // Spelled anew from the parsed id, so "012 0 obj" differs from it although it means the same
    // object.
    const std::string plain =
        std::to_string(start.id.number) + " " + std::to_string(start.id.generation) + " obj";
    return start.begin > 0 && ends_line(text[start.begin - 1]) &&
           text.substr(start.begin).starts_with(plain) &&
           end_of_word(text, start.value) == start.value;
}

bool is_framed_plainly(std::string_view file, const orvan::pdfobj::RawObject& object) {
    Cursor cursor(file, object.value.end);
    cursor.take_while(is_plain_space);
    if (object.stream) {
        if (!cursor.take("stream")) return false;
        // "\n" and "\r\n" may follow, but not "\r" alone, which could be the end of the line or
        // the first byte of the data.
        cursor.take("\r");
        if (!cursor.take("\n")) return false;
        cursor.take(object.stream->size());
        cursor.take_while(is_plain_space);
        if (!cursor.take("endstream")) return false;
        cursor.take_while(is_plain_space);
    }
    return cursor.take("endobj") && cursor.at() == object.end;
}

bool is_plain_white_space(std::string_view text) {
    return std::ranges::all_of(text, is_plain_space);
}

bool is_plain_comment(std::string_view text) {
    return std::ranges::all_of(text, [](char c) { return is_plain_space(c) || is_sign(c); });
}

std::set<std::string> find_unclear_words(std::string_view text, std::size_t at,
                                         const std::function<bool(ObjectId)>& exists) {
    std::set<std::string> found;
    // Where the last word ended. It is kept within the text, as substr throws when it starts
    // beyond the end.
    std::size_t end = std::min(at, text.size());
    const auto take_gap = [&](std::size_t next) {
        const std::string_view gap = text.substr(end, next - end);
        const auto is_plain = [](char c) {
            return is_plain_space(c) || std::string_view("<>[]").find(c) != std::string_view::npos;
        };
        // A comment between two words ends up in the set here.
        if (!std::ranges::all_of(gap, is_plain)) found.emplace(gap);
    };
    // The words are views into `text`, so their pointers give their offsets. As the value of an
    // entry, null is reported because it means the same as no entry at all.
    const auto value = read_raw_value(text, at, [&](std::string_view word, bool is_entry) {
        const auto begin = static_cast<std::size_t>(word.data() - text.data());
        take_gap(begin);
        end = begin + word.size();
        // As the value of an entry, a name without letters is one to all.
        if (!is_clear(word, exists) || (is_entry && word == "null") || (!is_entry && word == "/"))
            found.emplace(word);
    });
    // Words found before the failure are dropped for this one message.
    if (!value) return {"no value"};
    take_gap(value->end);
    if (value->repeats_key) found.insert("a repeated key");
    return found;
}

bool is_plain_gap(std::string_view gap) {
    if (gap == " ") return true;
    // At most one space may stand before a single line break: " \r\n" passes, while "\n\n", two
    // spaces and an empty gap fail.
    if (gap.starts_with(' ')) gap.remove_prefix(1);
    return gap == "\n" || gap == "\r" || gap == "\r\n";
}

}  // namespace morvel
