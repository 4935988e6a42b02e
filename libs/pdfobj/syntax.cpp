/*
 * Writes single PDF tokens to the end of a byte buffer and reads back a few pieces of them. Each
 * writer escapes what a PDF parser would otherwise take for syntax, so callers pass names and
 * strings as raw bytes. number_before() goes the other way and reads backwards from a position.
 */
#include "syntax.h"

#include <algorithm>

namespace orvan::pdfobj {

namespace {

// Bytes from 0x80 on fail one of the two comparisons, whether char is signed or not, and so get a
// code. "A B" is written as /A#20B.
bool stands_for_itself_in_a_name(char c) {
    return c > ' ' && c < '\x7F' && c != '#' && !is_delimiter(c);
}

// Which parentheses have no partner, in ascending order.
std::vector<std::size_t> unpaired_parentheses(std::string_view bytes) {
    // In "a)b(c(d)" the result is 1 and 3: nothing opens before the first, and the second never
    // closes. The pair at 5 and 7 needs no backslash.
    std::vector<std::size_t> unpaired;
    std::vector<std::size_t> open;
    for (std::size_t i = 0; i < bytes.size(); ++i) {
        if (bytes[i] == '(') open.push_back(i);
        if (bytes[i] != ')') continue;
        if (open.empty()) {
            unpaired.push_back(i);
        } else {
            open.pop_back();
        }
    }
    // An opening one that stays open stands behind every closing one without a partner.
    unpaired.insert(unpaired.end(), open.begin(), open.end());
    return unpaired;
}

}  // namespace

void append_name(Bytes& out, std::string_view name) {
    out.push_back('/');
    for (const char c : name) {
        if (stands_for_itself_in_a_name(c)) {
            out.push_back(static_cast<std::uint8_t>(c));
        } else {
            out.push_back('#');
            append(out, hex_upper(as_bytes({&c, 1})));
        }
    }
}

void append_literal_string(Bytes& out, std::string_view bytes) {
    out.push_back('(');
    if (bytes.find_first_of("()\\\r\n") == std::string_view::npos) {
        append(out, bytes);
    } else {
        const std::vector<std::size_t> unpaired = unpaired_parentheses(bytes);
        // The ascending order lets one iterator keep pace with the loop, without a search for each
        // character.
        auto next_unpaired = unpaired.begin();
        for (std::size_t i = 0; i < bytes.size(); ++i) {
            const bool alone = next_unpaired != unpaired.end() && *next_unpaired == i;
            if (alone) ++next_unpaired;
            // Readers turn a bare carriage return into a line feed, and Ghostscript takes two line
            // feeds in the colours of a picture for one.
            const char letter = bytes[i] == '\r' ? 'r' : bytes[i] == '\n' ? 'n' : bytes[i];
            if (alone || letter != bytes[i] || letter == '\\') out.push_back('\\');
            out.push_back(static_cast<std::uint8_t>(letter));
        }
    }
    out.push_back(')');
}

void append_hexadecimal_string(Bytes& out, std::string_view bytes) {
    out.push_back('<');
    append(out, hex_upper(as_bytes(bytes)));
    out.push_back('>');
}

std::string name_text(std::string_view qpdf_name) {
    // Needs at least the slash: substr(1) throws on an empty view.
    std::string text(qpdf_name.substr(1));
    std::replace(text.begin(), text.end(), '\0', '#');
    return text;
}

void append_padded(Bytes& out, std::uint64_t value, std::size_t width) {
    const std::string digits = std::to_string(value);
    // 7 with a width of 5 becomes 00007. A longer number is written in full and never cut.
    if (digits.size() < width) out.resize(out.size() + width - digits.size(), '0');
    append(out, digits);
}

std::optional<std::uint32_t> number_before(std::string_view text, std::size_t& end) {
    while (end > 0 && is_white_space(text[end - 1]))
        --end;
    std::size_t begin = end;
    // Ten digits are enough for the largest 32-bit number, and the limit keeps a long run of
    // digits from being walked through.
    while (begin > 0 && end - begin < 10 && is_digit(text[begin - 1]))
        --begin;
    const auto number = parse_number<std::uint32_t>(text.substr(begin, end - begin));
    end = begin;
    return number;
}

}  // namespace orvan::pdfobj
