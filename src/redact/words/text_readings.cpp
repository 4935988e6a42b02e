/*
 * Undoes the ways in which files encode letters, and picks words out of binary data.
 * other_readings() looks for the signs of each encoding and runs the decoders that fit, all on the
 * same text, so none builds on another's result. Escapes of two digits go through unescaped() in
 * mail, encoded words and addresses alike, and base64() serves both encoded words and packed data.
 * Results can hold bytes of any character set, or numeric references for decoded_letters() to
 * read.
 */
#include "text_readings.h"

#include <algorithm>
#include <cctype>
#include <charconv>
#include <optional>

#include "base/unicode.h"
#include "base/word_list.h"

namespace orvan::redact {

namespace {

constexpr std::string_view alphabet =
    "ABCDEFGHIJKLMNOPQRSTUVWXYZabcdefghijklmnopqrstuvwxyz0123456789+/";

std::optional<char> byte_of(std::string_view digits) {
    if (digits.size() < 2) return std::nullopt;
    unsigned code = 0;
    const char* const end = digits.data() + 2;
    // Both digits must be read: "4G" stops behind the first and gives nothing.
    if (std::from_chars(digits.data(), end, code, 16).ptr != end) return std::nullopt;
    return static_cast<char>(code);
}

// Cuts the line off `text`, with its end, and returns it without. A last line that has no "\n"
// leaves `text` empty, which ends the callers' loops.
std::string_view take_line(std::string_view& text) {
    const std::size_t end = std::min(text.find('\n'), text.size());
    std::string_view line = text.substr(0, end);
    text.remove_prefix(std::min(end + 1, text.size()));
    if (line.ends_with('\r')) line.remove_suffix(1);
    return line;
}

// With "=", and with lines that go on behind one.
std::string quoted_printable(std::string_view text) {
    std::string joined;
    while (!text.empty()) {
        // Has to be asked before the line is taken; otherwise a text without a line end at its
        // close would gain one.
        const bool is_last = text.find('\n') == text.npos;
        std::string_view line = take_line(text);
        // Blanks behind the "=" would hide that the line goes on: "Tay= " and "lor" are "Taylor".
        while (line.ends_with(' ') || line.ends_with('\t'))
            line.remove_suffix(1);
        const bool goes_on = line.ends_with('=');
        joined += goes_on ? line.substr(0, line.size() - 1) : line;
        if (!goes_on && !is_last) joined += '\n';
    }
    return unescaped(joined, '=');
}

// Whatever else stands between the letters means nothing.
std::string base64(std::string_view text) {
    std::string out;
    std::uint32_t bits = 0;
    int count = 0;
    for (const char c : text) {
        const std::size_t value = alphabet.find(c);
        // Padding ends a piece of data. The bits left over are dropped, so that a piece behind it
        // starts in step.
        if (c == '=') count = 0;
        if (value == alphabet.npos) continue;
        // Old bits are not cleared: they run out at the top, and the mask below takes the eight
        // that are due. "UG" has 12 bits, which give "P" and leave 4 waiting.
        bits = bits << 6 | static_cast<std::uint32_t>(value);
        count += 6;
        if (count < 8) continue;
        count -= 8;
        out += static_cast<char>(bits >> count & 0xFF);
    }
    return out;
}

// "=?utf-8?B?UGVyacSH?=". A word may go on in the next one, even in the middle of a letter.
std::string decoded_words(std::string_view text) {
    std::string out, bytes, charset;
    // Bytes are held back until a word with another character set or other text comes, since a
    // letter may be divided: "=?utf-8?Q?=C4?= =?utf-8?Q?=87?=" is "ć". Bytes that cannot be
    // decoded are put out as they are.
    const auto finish = [&] {
        out += decoded(bytes, charset.c_str()).value_or(bytes);
        bytes.clear();
    };
    while (!text.empty()) {
        const std::size_t begin = std::min(text.find("=?"), text.size());
        const std::size_t type = text.find('?', begin + 2);
        const std::size_t words = type == text.npos ? type : text.find('?', type + 1);
        const std::size_t end = words == text.npos ? words : text.find("?=", words + 1);
        const std::string_view between = text.substr(0, end == text.npos ? text.size() : begin);
        // White space between two encoded words is dropped, as it only parts them. Other text is
        // kept, and so is all that is left when no complete word follows.
        if (bytes.empty() || end == text.npos || !is_all_white_space(between)) {
            finish();
            out += between;
        }
        if (end == text.npos) break;
        const std::string next(text.substr(begin + 2, type - begin - 2));
        if (next != charset) finish();
        charset = next.substr(0, next.find('*'));  // a language may follow
        std::string part(text.substr(words + 1, end - words - 1));
        const char kind = text[type + 1];
        // Comes before the escapes are read, so that an underscore written as "=5F" stays one.
        if (kind == 'Q' || kind == 'q') std::ranges::replace(part, '_', ' ');
        bytes += kind == 'B' || kind == 'b' ? base64(part) : unescaped(part, '=');
        text.remove_prefix(end + 2);
    }
    finish();
    return out;
}

// Of a file that begins with "{\\rtf": "Peri\\u263 ?", "Peri\\'e6", "Pe{\\b ri\\'e6}". Its letters
// may be those of any character set.
std::string without_commands(std::string_view text) {
    constexpr std::string_view blanks =
        "par line tab cell row sect page emspace enspace column footnote annotation";
    std::string out;
    // A size beyond the end takes what is left, so a file that breaks off within a command does no
    // harm here.
    const auto take = [&](std::size_t size) {
        const std::string_view taken = text.substr(0, size);
        text.remove_prefix(taken.size());
        return taken;
    };
    const auto take_all = [&](std::string_view signs) {
        return take(std::min(text.find_first_not_of(signs), text.size()));
    };
    while (!text.empty()) {
        const std::string_view sign = take(1);
        if (sign != "\\") {
            if (!has_word("{ } \r \n", sign)) out += sign;
            continue;
        }
        const std::string_view word =
            take_all("abcdefghijklmnopqrstuvwxyzABCDEFGHIJKLMNOPQRSTUVWXYZ");
        const std::string_view number = word.empty() ? "" : take_all("-0123456789");
        // One blank belongs to the command before it and is no text: "{\b ri" gives "ri". A second
        // one would be kept.
        if (!word.empty() && text.starts_with(' ')) take(1);
        if (word == "u") {
            int code = 0;  // below 0 in the upper half
            std::from_chars(number.data(), number.data() + number.size(), code);
            out += "&#" + std::to_string(code & 0xFFFF) + ";";
            take(text.starts_with("\\'") ? 4 : 1);  // for older readers
        } else if (has_word(blanks, word)) {
            // Without the blank, the words on both sides of a paragraph or cell would grow
            // together.
            out += ' ';
        } else if (word.empty() && text.starts_with('\'')) {
            // The byte goes out undecoded, in the character set of the file; one that cannot be
            // read becomes a blank.
            out += byte_of(text.substr(1)).value_or(' ');
            take(3);
        } else if (word.empty() && take(1) == "~") {  // others are places to break a word
            out += ' ';
        }
    }
    return out;
}

// "\\u0107", as in JSON and scripts.
std::string without_letter_codes(std::string_view text) {
    constexpr std::size_t digits = 4;
    std::u16string units;
    std::string out;
    // Codes in a row are converted together, because a letter beyond U+FFFF is written as two of
    // them.
    const auto finish = [&] {
        if (!units.empty()) out += repaired_utf8_from_utf16(units);
        units.clear();
    };
    for (std::size_t i = 0; i < text.size(); ++i) {
        unsigned code = 0;
        const std::string_view rest = text.substr(i);
        const bool can_be = rest.starts_with("\\u") && rest.size() >= 2 + digits;
        const char* const end = text.data() + i + (can_be ? 2 + digits : 0);
        const bool is_code = can_be && std::from_chars(end - digits, end, code, 16).ptr == end;
        if (is_code) {
            units += static_cast<char16_t>(code);
            i += 1 + digits;
        } else {
            finish();
            out += text[i];
        }
    }
    finish();
    return out;
}

std::string unfolded(std::string_view text) {
    std::string out;
    while (!text.empty()) {
        const std::string_view line = take_line(text);
        const bool goes_on = line.starts_with(' ') || line.starts_with('\t');
        // The line end is written once the next line turns out to begin anew, so a folded one is
        // joined without its first blank: "Tay" and " lor" are "Taylor".
        if (!goes_on && !out.empty()) out += '\n';
        out += goes_on ? line.substr(1) : line;
    }
    return out;
}

}  // namespace

// An escape without two digits behind it stays, as in "100% of". What was decoded is not read
// again: "%2541" gives "%41".
std::string unescaped(std::string_view text, char escape) {
    std::string out;
    for (std::size_t i = 0; i < text.size(); ++i) {
        const auto byte = text[i] == escape ? byte_of(text.substr(i + 1)) : std::nullopt;
        out += byte.value_or(text[i]);
        if (byte) i += 2;
    }
    return out;
}

std::string decoded_letters(std::string_view text) {
    std::string out;
    while (true) {
        const std::size_t begin = text.find("&#");
        out += text.substr(0, begin);
        if (begin == text.npos) return out;
        text.remove_prefix(begin);
        const bool is_hexadecimal = text.size() > 2 && (text[2] == 'x' || text[2] == 'X');
        const char* const digits = text.data() + (is_hexadecimal ? 3 : 2);
        const char* const end = text.data() + text.size();
        std::uint32_t code = 0;
        const auto read = std::from_chars(digits, end, code, is_hexadecimal ? 16 : 10);
        // Codes up to 0x2F, with "&" and the quotes among them, could change how XML is read, as
        // could "<" and ">". Halves of surrogate pairs and numbers beyond Unicode are no letters.
        const bool is_letter = read.ec == std::errc() && read.ptr != end && *read.ptr == ';' &&
                               code > 0x2F && code != '<' && code != '>' && code <= 0x10FFFF &&
                               (code < 0xD800 || code > 0xDFFF);
        if (is_letter) append_utf8(out, code);
        // If it is no letter, "&#" alone is copied and passed over, so the search moves on and the
        // rest is still looked through.
        const std::size_t length =
            is_letter ? static_cast<std::size_t>(read.ptr + 1 - text.data()) : 2;
        if (!is_letter) out += "&#";
        text.remove_prefix(length);
    }
}

// Several tests may fit one text, which then has a reading for each; "=?" brings the first two.
// The text itself is not added.
std::vector<std::string> other_readings(const std::string& text) {
    std::vector<std::string> readings;
    if (text.find('=') != text.npos) readings.push_back(quoted_printable(text));
    if (text.find("=?") != text.npos) readings.push_back(decoded_words(text));
    if (text.starts_with("{\\rtf")) readings.push_back(without_commands(text));
    if (text.find('%') != text.npos) readings.push_back(unescaped(text, '%'));
    if (text.find("\\u") != text.npos) readings.push_back(without_letter_codes(text));
    const bool is_folded = text.find("\n ") != text.npos || text.find("\n\t") != text.npos;
    if (is_folded) readings.push_back(unfolded(text));
    return readings;
}

std::string narrow_words(std::string_view data) {
    constexpr std::size_t shortest = 3;
    std::string words;
    for (std::size_t begin = 0; begin < data.size();) {
        std::size_t end = begin, in_a_row = 0, longest_row = 0;
        // Control characters part the pieces. Without the cast, bytes from 0x80 on would be
        // negative where char is signed, and would part them, too.
        for (; end < data.size() && static_cast<unsigned char>(data[end]) >= ' '; ++end) {
            in_a_row = std::isalnum(static_cast<unsigned char>(data[end])) != 0 ? in_a_row + 1 : 0;
            longest_row = std::max(longest_row, in_a_row);
        }
        // A piece is kept whole if three letters or figures stand side by side in it: "ab-c" is
        // dropped, "Peri" with a byte 0xE6 behind it stays.
        if (longest_row >= shortest) words += std::string(data.substr(begin, end - begin)) + '\n';
        begin = end + 1;
    }
    return words;
}

std::string wide_words(std::string_view data, char32_t last) {
    constexpr std::size_t shortest = 3;
    const auto letter_at = [&](std::size_t at) {
        const auto byte = [&](std::size_t i) {
            return char32_t{static_cast<unsigned char>(data[i])};
        };
        // The low byte comes first. The 0 at the end of the data stops the loops below before they
        // read beyond it.
        const char32_t letter = at + 1 < data.size() ? byte(at) | byte(at + 1) << 8 : 0;
        const bool is_half = letter >= 0xD800 && letter < 0xE000;
        return letter >= U' ' && letter <= last && !is_half ? letter : 0;
    };
    std::string words;
    for (std::size_t begin = 0; begin < data.size();) {
        std::size_t end = begin;
        while (letter_at(end) != 0)
            end += 2;
        if (end - begin < 2 * shortest) {
            // One byte on, not two, as words may begin at odd places. With `last` at 0x24F, the
            // bytes 01 41 00 42 00 43 00 give nothing at 0, but "ABC" from 1.
            ++begin;
            continue;
        }
        for (; begin < end; begin += 2)
            append_utf8(words, letter_at(begin));
        words += '\n';
    }
    return words;
}

std::vector<std::string> packed_data(std::string_view text) {
    constexpr std::size_t shortest = 8;
    std::vector<std::string> found;
    const auto is_letter = [](char c) { return alphabet.find(c) != alphabet.npos; };
    for (std::size_t begin = 0; begin < text.size();) {
        if (!is_letter(text[begin])) {
            ++begin;
            continue;
        }
        // In lines of the same length, mostly.
        std::size_t end = begin, letters = 0;
        for (; end < text.size(); ++end) {
            const bool is_line_end = text[end] == '\r' || text[end] == '\n' || text[end] == ' ';
            // A line may end only behind whole groups of four letters; elsewhere white space ends
            // the data.
            if (!is_letter(text[end]) && !(is_line_end && letters % 4 == 0)) break;
            letters += is_line_end ? 0 : 1;
        }
        const bool is_padded = end < text.size() && text[end] == '=';
        // Eight letters such as "UGVyacSH" are enough and give "Perić". A number that four does
        // not divide needs a "=" right behind.
        if (letters >= shortest && (letters % 4 == 0 || is_padded)) {
            found.push_back(base64(text.substr(begin, end - begin)));
        }
        begin = end + 1;
    }
    return found;
}

}  // namespace orvan::redact
