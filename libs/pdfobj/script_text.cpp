/*
 * Gets the script of an action as text and takes apart small pieces of script source without a
 * full parser. read_action_javascript handles both forms of a script, a string or a stream. The
 * other functions work on views of the text: they find where a quoted part ends, undo its quotes
 * and escapes, or split a list of names.
 */
#include "script_text.h"

#include <charconv>

#include "base/unicode.h"
#include "stream_data.h"
#include "structure/dictionary_parts.h"
#include "text_string.h"

namespace orvan::pdfobj {

namespace {

// The character of "\u0041" and, as it came, what stands for none. `digits` are at most four
// characters.
void append_unicode_escape(std::string& out, std::string_view digits) {
    // from_chars takes no plus sign, so "+041" is read as 041, which is "A".
    std::string_view number = digits.starts_with('+') ? digits.substr(1) : digits;
    std::uint32_t character = 0;
    const char* const text_end = number.data() + number.size();
    const auto [end, error] = std::from_chars(number.data(), text_end, character, 16);
    const bool is_character =
        error == std::errc{} && end == text_end && (character < 0xD800 || character > 0xDFFF);
    if (is_character) {
        append_utf8(out, character);
    } else {
        out += 'u';
        out += digits;
    }
}

// As many bytes as hold `count` characters.
std::string_view first_characters(std::string_view text, int count) {
    std::size_t end = 0;
    while (end < text.size()) {
        // Bytes of the form 10xxxxxx continue a character and are not counted, so the cut never
        // falls within one.
        const bool is_start = (text[end] & 0xC0) != 0x80;
        if (is_start && count-- == 0) break;
        ++end;
    }
    return text.substr(0, end);
}

}  // namespace

std::optional<std::string> read_action_javascript(QPDFObjectHandle action) {
    QPDFObjectHandle script = entry_of(action, "/JS");
    if (!script.isStream()) return pdf_object_text(script);
    Bytes data;
    if (!append_decoded_data(data, script, longest_script)) {
        // A failed decoding may have left a part behind, which must not stand before the stored
        // bytes.
        data.clear();
        append_stored_data(data, script);
    }
    return repaired_utf8(as_text(data));
}

std::optional<std::size_t> end_of_quoted(std::string_view text, std::size_t begin) {
    for (std::size_t i = begin + 1; i < text.size(); ++i) {
        if (text[i] == '\\') {
            // Passes over the escaped character, so that \" does not end the text.
            ++i;
        } else if (text[i] == text[begin]) {
            return i + 1;
        }
    }
    return std::nullopt;
}

std::string_view without_quotes(std::string_view text) {
    // A lone quote would be its own front and back, hence the size.
    const bool is_quoted = text.size() > 1 && is_quote(text.front()) && text.front() == text.back();
    return is_quoted ? text.substr(1, text.size() - 2) : text;
}

std::optional<std::string> parse_js_string_literal(std::string_view argument) {
    const std::string_view literal = trimmed(argument);
    const std::string_view text = without_quotes(literal);
    // The same length means that no quotes were taken off. An empty literal has lost two
    // characters and gives an empty string, not none.
    if (text.size() == literal.size()) return std::nullopt;
    std::string out;
    for (std::size_t i = 0; i < text.size(); ++i) {
        if (text[i] != '\\') {
            out += text[i];
            continue;
        }
        if (++i == text.size()) break;
        if (text[i] == 'u') {
            const std::string_view digits = first_characters(text.substr(i + 1), 4);
            append_unicode_escape(out, digits);
            // Stops on the last digit; the loop's own step leads behind it.
            i += digits.size();
            continue;
        }
        constexpr std::string_view letters = "nrt", meant = "\n\r\t";
        const std::size_t known = letters.find(text[i]);
        // An escape not listed stands for the character itself, as with quotes and the backslash.
        out += known == letters.npos ? text[i] : meant[known];
    }
    return out;
}

std::vector<std::string> names_between_commas(std::string_view text) {
    std::vector<std::string> names;
    // At the end of the text `begin` becomes size + 1, which ends the loop. Empty pieces are
    // dropped: "a, ,b" gives two names.
    for (std::size_t begin = 0; begin <= text.size();) {
        const std::size_t end = std::min(text.find(',', begin), text.size());
        const std::string_view name = trimmed(text.substr(begin, end - begin));
        if (!name.empty()) names.emplace_back(name);
        begin = end + 1;
    }
    return names;
}

}  // namespace orvan::pdfobj
