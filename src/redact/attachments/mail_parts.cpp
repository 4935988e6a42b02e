/*
 * Takes an e-mail, or a file of many, apart into its header texts and its parts with their
 * transfer encoding undone. MailReader cuts the file into mails, and read_part takes the headers
 * off each and either keeps the rest as one part or has read_parts split it at the boundary, which
 * calls read_part again one level deeper. All levels add to the same Mail. The functions before
 * the class read the headers: their lines, their parameters and their encoded words.
 */
#include "mail_parts.h"

#include <algorithm>
#include <array>
#include <optional>

#include "base/unicode.h"
#include "base/word_list.h"
#include "pdfobj/text_string.h"
#include "redact/words/text_readings.h"

namespace orvan::redact {

namespace {

constexpr int most_levels = 20;  // of parts within parts

// Changes only ASCII letters and keeps the length, so a place found in the result is the same
// place in the original. The function parameter relies on that.
std::string lower(std::string_view text) {
    std::string out(text);
    for (char& c : out)
        if (c >= 'A' && c <= 'Z') c = static_cast<char>(c - 'A' + 'a');
    return out;
}

std::string in_utf8(const std::string& bytes, const std::string& charset) {
    const auto text = charset.empty() ? std::nullopt : decoded(bytes, charset.c_str());
    return text ? *text : pdfobj::decode_text(bytes);
}

// "=?utf-8?B?UGVyacSH?=". A word may go on in the next one, even in the middle of a letter.
std::string decoded_words(std::string_view text) {
    // Holds the bytes of neighbouring encoded words until they can be decoded together, as one
    // letter may be split between two of them.
    std::string out, bytes, charset;
    const auto finish = [&] {
        if (!bytes.empty()) out += in_utf8(bytes, charset);
        bytes.clear();
    };
    while (!text.empty()) {
        const std::size_t begin = std::min(text.find("=?"), text.size());
        const std::size_t type = text.find('?', begin + 2);
        const std::size_t words = type == text.npos ? type : text.find('?', type + 1);
        // The search begins behind the "?" before the words, so that in "=?utf-8?Q?=41?=" the "?="
        // in front of "41" isn't taken for the end.
        const std::size_t end = words == text.npos ? words : text.find("?=", words + 1);
        const std::string_view between = text.substr(0, end == text.npos ? text.size() : begin);
        // Blanks between two encoded words only separate them and are dropped. Other text, or the
        // rest when no encoded word follows, first has the collected bytes decoded, so that the
        // order stays.
        if (bytes.empty() || end == text.npos || !is_all_white_space(between)) {
            finish();
            out += between;
        }
        if (end == text.npos) break;
        const std::string next = lower(text.substr(begin + 2, type - begin - 2));
        // Has to come before the new charset is stored, because finish decodes with the one that
        // is set.
        if (next != charset) finish();
        charset = next.substr(0, next.find('*'));  // a language may follow
        std::string part(text.substr(words + 1, end - words - 1));
        const char kind = text[type + 1];
        // An underscore stands for a blank here. This comes before unescaping, so that a real
        // underscore, written "=5F", survives.
        if (kind == 'Q' || kind == 'q') std::ranges::replace(part, '_', ' ');
        bytes += kind == 'B' || kind == 'b' ? base64(part) : unescaped(part, '=');
        text.remove_prefix(end + 2);
    }
    finish();
    return out;
}

struct Header {
    std::string name;  // in small letters
    std::string value;
};

std::optional<Header> read_header(std::string_view line) {
    const std::size_t colon = line.find(':');
    if (colon == line.npos || colon == 0) return std::nullopt;
    const std::string_view name = line.substr(0, colon);
    // Blanks and letters beyond ASCII rule a name out, so "Dear Ana: hello" isn't taken for a
    // header.
    if (std::ranges::any_of(name, [](char c) { return c <= ' ' || c > '~'; })) return std::nullopt;
    return Header{lower(name), std::string(trimmed(line.substr(colon + 1)))};
}

// Ends behind the empty line that follows them.
std::vector<Header> take_headers(std::string_view& text) {
    // "Subject: a", " b", an empty line and "Hi" give one header with the value "a b" and leave
    // "Hi" in the text.
    std::vector<Header> headers;
    while (!text.empty()) {
        std::string_view rest = text;
        const std::string_view line = take_line(rest);
        const bool goes_on = (line.starts_with(' ') || line.starts_with('\t')) && !headers.empty();
        const auto header = goes_on ? std::nullopt : read_header(line);
        const bool is_end = line.empty();
        // Leaves the loop before the text moves on, so a line that is no header stays as the first
        // line of the body.
        if (!goes_on && !header && !is_end && !line.starts_with("From ")) break;
        text = rest;
        if (is_end) break;
        if (goes_on) headers.back().value += line;
        if (header) headers.push_back(*header);
    }
    return headers;
}

std::string value_of(const std::vector<Header>& headers, std::string_view name) {
    const auto found = std::ranges::find(headers, name, &Header::name);
    return found == headers.end() ? "" : found->value;
}

// "text/plain; charset=utf-8; name="a b.txt"": what stands behind "charset=". Long ones come in
// pieces ("name*0*=").
std::string parameter(const std::string& value, const std::string& name) {
    std::string found;
    const std::string searched = lower(value);
    std::size_t place = 0;
    while ((place = searched.find(name, place)) != searched.npos) {
        // Without a check of what stands before, "name" would also be found within "filename=".
        const bool begins =
            place > 0 && (searched[place - 1] == ';' || searched[place - 1] == ' ' ||
                          searched[place - 1] == '\t');
        place += name.size();
        const std::size_t equals = searched.find_first_not_of("*0123456789 ", place);
        if (!begins || equals == searched.npos || searched[equals] != '=') continue;
        const bool is_escaped = searched.substr(place, equals - place).find('*') != searched.npos;
        const std::size_t first = value.find_first_not_of(" \t", equals + 1);
        if (first == value.npos) break;
        const bool is_quoted = value[first] == '"';
        const std::size_t begin = first + (is_quoted ? 1 : 0);
        // In quotes a value may hold blanks and semicolons, and without them it ends at the first.
        const std::size_t end =
            std::min(value.find_first_of(is_quoted ? "\"" : "; \t", begin), value.size());
        std::string part = value.substr(begin, end - begin);
        if (is_escaped) {
            part = unescaped(part, '%');
            const std::size_t language = part.find('\'');
            // The first piece begins with charset and language: "utf-8''Per" becomes "Per". With
            // "name*0*=utf-8''Per;name*1=ic" the result is "Peric", the pieces being joined in the
            // order in which they stand.
            if (found.empty() && language != part.npos) {
                part.erase(0, std::min(part.find('\'', language + 1), part.size() - 1) + 1);
            }
        }
        found += part;
        place = end;
    }
    return found;
}

class MailReader {
  public:
    Mail read(std::string_view data) {
        // Programs keep many mails in one file, with a line before each that begins like this.
        constexpr std::string_view next = "\nFrom ";
        while (!data.empty()) {
            // Searching from 1 keeps an empty piece from being cut off at the start. Only the line
            // break is removed with the piece, so the next one begins with its "From " line, which
            // take_headers passes over.
            const std::size_t end = std::min(data.find(next, 1), data.size());
            read_part(data.substr(0, end), 0);
            data.remove_prefix(std::min(end + 1, data.size()));
        }
        return std::move(mail_);
    }

  private:
    void read_part(std::string_view text, int level) {
        const std::vector<Header> headers = take_headers(text);
        for (const Header& header : headers)
            mail_.headers += decoded_words(header.value) + "\n";
        const std::string type = value_of(headers, "content-type");
        const std::string boundary = parameter(type, "boundary");
        const std::string name =
            decoded_words(parameter(type, "name") + " " +
                          parameter(value_of(headers, "content-disposition"), "filename"));
        mail_.headers += name + "\n";
        // Without a boundary, or at level 20, the parts aren't split but kept together as a single
        // one, so their text isn't lost and the recursion ends.
        if (lower(type).starts_with("multipart/") && !boundary.empty() && level < most_levels) {
            return read_parts(text, "--" + boundary, level);
        }
        const std::string packing = lower(trimmed(value_of(headers, "content-transfer-encoding")));
        MailPart part{std::string(trimmed(name)), parameter(type, "charset"), {}, true};
        static constexpr std::array<std::string_view, 4> plain{"", "7bit", "8bit", "binary"};
        if (packing == "base64") {
            part.data = to_bytes(base64(text));
        } else if (packing == "quoted-printable") {
            part.data = to_bytes(quoted_printable(text));
        } else {
            part.data = to_bytes(text);
            // Data packed in an unknown way is kept as it came and marked, so that the caller can
            // tell.
            part.is_readable = std::ranges::find(plain, packing) != plain.end();
        }
        mail_.parts.push_back(std::move(part));
    }

    // What stands before the first part and behind the last counts as well: somebody can read it.
    void read_parts(std::string_view text, const std::string& boundary, int level) {
        // Points into the same characters as text, which take_line moves forward, so a part is
        // what lies between two such pointers.
        const char* begin = text.data();
        bool is_part = false;
        const auto finish = [&](const char* end) {
            const std::string_view part(begin, static_cast<std::size_t>(end - begin));
            if (is_part)
                read_part(part, level + 1);
            else if (!part.empty())
                mail_.parts.push_back({"", "", to_bytes(part), true});
        };
        while (!text.empty()) {
            const char* const line_begin = text.data();
            const std::string_view line = take_line(text);
            if (!line.starts_with(boundary)) continue;
            finish(line_begin);
            begin = text.data();
            // "--" behind the boundary closes the last part; what follows is kept without a name.
            is_part = !line.substr(boundary.size()).starts_with("--");
        }
        // A mail cut short has no closing boundary, and its last part goes up to the end.
        finish(text.data());
    }

    Mail mail_;
};

}  // namespace

bool is_mail(std::string_view data) {
    // Moves only this function's own view, so the caller's data keeps its headers.
    const std::vector<Header> headers = take_headers(data);
    return std::ranges::any_of(headers, [](const Header& header) {
        return has_word("from received mime-version content-type subject", header.name);
    });
}

Mail read_mail(std::string_view data) {
    return MailReader().read(data);
}

}  // namespace orvan::redact
