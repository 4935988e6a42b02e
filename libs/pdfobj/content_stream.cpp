/*
 * Splits decoded page content into operators with their operands, and reads and replaces the
 * content of a page. A Scanner walks the text and yields tokens as views into it;
 * for_each_operation gathers operands until an operator comes and hands both to the visitor, so
 * the text must outlive whatever views the visitor keeps. Inline images go another way: the
 * entries between "BI" and "ID" become the operands, and the size they imply helps to find where
 * the picture data ends. Content that breaks off is remembered by the scanner and makes the final
 * answer false.
 */
#include "content_stream.h"

#include <algorithm>
#include <array>
#include <map>

#include "base/main_process.h"
#include "base/numbers.h"
#include "base/short_reading.h"
#include "stream_data.h"
#include "syntax.h"

namespace orvan::pdfobj {

// The dictionary is a flat list of keys and values in turn. The first match wins, a last key
// without a value is never looked at, and a missing entry gives an empty view.
std::string_view image_entry(const std::vector<std::string_view>& dictionary, std::string_view name,
                             std::string_view short_name) {
    for (std::size_t i = 0; i + 1 < dictionary.size(); i += 2) {
        if (dictionary[i] == name || dictionary[i] == short_name) return dictionary[i + 1];
    }
    return {};
}

// A stated length wins. Without one, filtered data has no size that could be computed. Raw data is
// counted in rows of whole bytes: 10 pixels of one channel with 1 bit are (10 + 7) / 8 = 2 bytes a
// row. Unknown color spaces count as one channel and a missing depth as 1 bit, which keeps the
// result a lower bound.
std::size_t known_image_size(const std::vector<std::string_view>& dictionary) {
    const auto number = [&](std::string_view name, std::string_view short_name) {
        return parse_number<std::uint32_t>(image_entry(dictionary, name, short_name)).value_or(0);
    };
    if (const std::uint32_t length = number("/Length", "/L")) return length;
    if (!image_entry(dictionary, "/Filter", "/F").empty()) return 0;
    const std::string_view space = image_entry(dictionary, "/ColorSpace", "/CS");
    const std::uint64_t channels = space == "/RGB" || space == "/DeviceRGB"     ? 3
                                   : space == "/CMYK" || space == "/DeviceCMYK" ? 4
                                                                                : 1;
    // The limits on depth here and on height below keep the product within 64 bits, whatever
    // numbers the dictionary names.
    const std::uint64_t depth = std::max(number("/BitsPerComponent", "/BPC"), 1U);
    const std::uint64_t row_bits = number("/Width", "/W") * channels * std::min(depth, 16UL);
    return (row_bits + 7) / 8 * std::min(number("/Height", "/H"), 1U << 20);
}

namespace {

constexpr std::size_t npos = std::string_view::npos;

// Viewers keep only the latest operands too, so a flood of them ends here.
constexpr std::size_t max_operands = 128;

bool is_regular(char c) {
    return !is_white_space(c) && !is_delimiter(c);
}

bool is_of_number(char c) {
    return is_digit(c) || c == '+' || c == '-' || c == '.';
}

// Steps over tokens without unpacking them. Once something is found without its end, broken_off_
// stays set, so it can be asked for after the scan.
class Scanner {
  public:
    explicit Scanner(std::string_view text) : text_(text) {}

    bool at_end() const { return at_ >= text_.size(); }
    bool broken_off() const { return broken_off_; }
    std::size_t position() const { return at_; }

    // The next operand or operator with its nested parts, empty at the end. Brackets that close
    // nothing are garbage.
    std::string_view next() {
        for (;;) {
            at_ = skip_space(text_, at_);
            if (at_end()) return {};
            const std::size_t begin = at_;
            switch (text_[at_]) {
                case '(':
                    skip_string();
                    break;
                case '/':
                    // The slash is a delimiter itself, so the scan for regular characters has to
                    // start behind it.
                    skip_regular(at_ + 1);
                    break;
                case '[':
                    skip_nested();
                    break;
                case '<':
                    if (text_.substr(at_, 2) == "<<") {
                        skip_nested();
                    } else {
                        skip_to('>');
                    }
                    break;
                case ')':
                case ']':
                case '>':
                case '{':
                case '}':
                    ++at_;
                    continue;
                default:
                    skip_regular(at_);
            }
            return text_.substr(begin, at_ - begin);
        }
    }

    // Called right behind "ID". Looks for the closing "EI" first from where the data must at least
    // reach, which jumps over the same letters within the pixels, then from the start of the data.
    // Leaves the position behind "EI", or at the end of the text when there is none.
    void skip_image_data(const std::vector<std::string_view>& dictionary) {
        const std::size_t data = at_ + 1;  // one white space stands behind "ID"
        const std::size_t known_end = data + known_image_size(dictionary);
        // A size that leads nowhere is a wrong one.
        for (const std::size_t from : {known_end, data}) {
            for (std::size_t at = text_.find("EI", from); at != npos;
                 at = text_.find("EI", at + 1)) {
                // White space belongs before it; a ">" ends encodings in letters.
                const char before = text_[at - 1];
                // With a known size, "EI" may follow the last pixel directly.
                const bool apart = is_white_space(before) || before == '>' || at == known_end;
                if (!apart || !ends_image(at)) continue;
                at_ = at + 2;
                return;
            }
        }
        at_ = text_.size();
        broken_off_ = true;
    }

  private:
    void skip_regular(std::size_t from) {
        at_ = from;
        while (!at_end() && is_regular(text_[at_]))
            ++at_;
    }

    void skip_to(char last) {
        const std::size_t found = text_.find(last, at_);
        broken_off_ |= found == npos;
        at_ = found == npos ? text_.size() : found + 1;
    }

    // Starts at the opening bracket, which brings the depth to 1. Inner pairs are counted, so
    // "(a(b)c)" is one string, and a character behind a backslash never counts.
    void skip_string() {
        std::size_t depth = 0;
        for (; !at_end(); ++at_) {
            const char c = text_[at_];
            if (c == '\\') {
                ++at_;
            } else if (c == '(') {
                ++depth;
            } else if (c == ')' && --depth == 0) {
                ++at_;
                return;
            }
        }
        // A backslash as the last character has moved the position past the text; this brings it
        // back.
        at_ = text_.size();
        broken_off_ = true;
    }

    // An array or a dictionary. Counts brackets of both kinds together: no recursion, and one wrong
    // bracket does not swallow the rest.
    void skip_nested() {
        std::size_t depth = 0;
        do {
            at_ = skip_space(text_, at_);
            if (at_end()) break;
            const std::string_view two = text_.substr(at_, 2);
            if (two == "<<" || two == ">>") {
                at_ += 2;
                // Adding -1 to the unsigned depth wraps around to one less. The callers start at
                // an opening bracket, so it does not fall below zero: "[<</A 1]>>" goes 1, 2, 1,
                // 0.
                depth += two == "<<" ? 1 : -1;
            } else if (two[0] == '[' || two[0] == ']') {
                ++at_;
                depth += two[0] == '[' ? 1 : -1;
            } else if (two[0] == '(') {
                skip_string();
            } else if (two[0] == '<') {
                skip_to('>');
            } else {
                // Steps over at least one character, so that a stray delimiter cannot hold up the
                // loop.
                skip_regular(at_ + 1);
            }
        } while (depth > 0);
        broken_off_ |= depth > 0;
    }

    // Whether "EI" stands there as a word with text behind it, not with more picture data.
    bool ends_image(std::size_t at) const {
        const std::string_view after = text_.substr(at + 2, 12);
        if (!after.empty() && !is_white_space(after[0])) return false;
        return std::all_of(after.begin(), after.end(),
                           [](char c) { return (c >= ' ' && c < '\x7F') || is_white_space(c); });
    }

    std::string_view text_;
    std::size_t at_ = 0;
    bool broken_off_ = false;
};

// Expects a token that is not empty. Strings, names, arrays and dictionaries show by their first
// character; other words are operators unless they are numbers or one of three constants.
bool is_operand(std::string_view token) {
    if (!is_regular(token[0])) return true;
    if (std::ranges::all_of(token, is_of_number)) return true;
    return token == "true" || token == "false" || token == "null";
}

}  // namespace

bool for_each_operation(std::string_view content,
                        const std::function<bool(const Operation&)>& visit) {
    Scanner scanner(content);
    Operation operation;
    for (std::string_view token = scanner.next(); !token.empty(); token = scanner.next()) {
        // Set at the first operand, not at the operator. When a flood of operands is dropped
        // below, the beginning stays, so the range still covers them.
        if (operation.operands.empty() && operation.name.empty()) {
            operation.begin = static_cast<std::size_t>(token.data() - content.data());
        }
        // Between "BI" and "ID" every token is a dictionary entry, even one that looks like an
        // operator. As max_operands is even, dropping a flood there keeps keys and values paired.
        if (operation.name == "BI" ? token != "ID" : is_operand(token)) {
            if (operation.operands.size() == max_operands) operation.operands.clear();
            operation.operands.push_back(token);
            continue;
        }
        // Operands before "BI" belong to nothing and are left out of the range. The visit waits
        // for the picture data.
        if (token == "BI") {
            operation.begin = static_cast<std::size_t>(token.data() - content.data());
            operation.operands.clear();
            operation.name = token;
            continue;
        }
        // The token is "ID" here. The name stays "BI", and the operands are the entries of the
        // dictionary.
        if (operation.name == "BI") {
            scanner.skip_image_data(operation.operands);
        } else {
            operation.name = token;
        }
        operation.end = scanner.position();
        ShortReading::count(100);  // bytes are unpacked in the time that it takes
        // A stop by the visitor counts as success, even if the rest of the content was never
        // looked at.
        if (!visit(operation)) return true;
        operation.name = {};
        operation.operands.clear();
    }
    // Operands without an operator, or a "BI" without its "ID", also mean that the content broke
    // off.
    return !scanner.broken_off() && operation.operands.empty() && operation.name.empty();
}

bool builds_path(std::string_view name) {
    static constexpr std::array<std::string_view, 7> names{"m", "l", "c", "v", "y", "h", "re"};
    return std::ranges::find(names, name) != names.end();
}

// The clipping operators "W" and "W*" are in neither list: they stand between the path and the
// operator that ends it.
bool ends_path(std::string_view name) {
    static constexpr std::array<std::string_view, 10> names{"S", "s",  "f", "F",  "f*",
                                                            "B", "B*", "b", "b*", "n"};
    return std::ranges::find(names, name) != names.end();
}

// The opening bracket is cut off, and the scanner passes over the closing one as garbage: "[(A)
// -20 (B)]" gives three elements. Anything but an array gives none.
std::vector<std::string_view> array_elements(std::string_view array) {
    std::vector<std::string_view> elements;
    if (!array.starts_with('[')) return elements;
    Scanner scanner(array.substr(1));
    for (std::string_view element = scanner.next(); !element.empty(); element = scanner.next())
        elements.push_back(element);
    return elements;
}

PageContent page_content(QPDFObjectHandle page, std::size_t limit) {
    if (ShortReading::current() == nullptr) MainProcess::must_not_be_here();
    QPDFObjectHandle contents = page.getKey("/Contents");
    PageContent content;
    if (contents.isNull()) return content;
    Bytes text;
    for (QPDFObjectHandle stream :
         contents.isArray() ? contents.getArrayAsVector() : std::vector{contents}) {
        // Noted before the data is added. If the first stream decodes to 10 bytes, the second
        // begins at 11, behind the line feed. A missing stream gets its entry too, so the list
        // keeps step with /Contents.
        content.streams.emplace_back(text.size(), id_of(stream).number);
        content.whole &= stream.isStream() && append_decoded_data(text, stream, limit);
        // Keeps the last token of one stream from running into the first of the next.
        text.push_back('\n');
    }
    content.text = as_text(text);
    return content;
}

// Puts an array of new streams in place of /Contents, in the given order; an empty list leaves an
// empty array.
void set_page_content(const Document& document, QPDFObjectHandle page,
                      const std::vector<std::string>& streams) {
    QPDFObjectHandle contents = QPDFObjectHandle::newArray();
    for (const std::string& text : streams) {
        contents.appendItem(new_stream(document, as_bytes(text)));
    }
    page.replaceKey("/Contents", contents);
}

}  // namespace orvan::pdfobj
