/*
 * Turns the text of operands into numbers, names and bytes, and a matrix back into text. Strings
 * go through a small reader that walks the text once with a single position and gathers the bytes
 * of each string it meets. Input that breaks off or makes no sense gives what could be read of it.
 */
#include "operand.h"

#include <charconv>

#include "base/numbers.h"
#include "syntax.h"

namespace orvan::pdfobj {

namespace {

// Reads strings off the front of a text.
class StringReader {
  public:
    explicit StringReader(std::string_view text) : text_(text) {}

    std::string read_all() {
        // Whatever stands between strings is passed over, so the numbers in "[(A) -120 (B)]" leave
        // no trace and the result is "AB".
        while (at_ < text_.size()) {
            const char c = text_[at_++];
            if (c == '(') read_literal();
            if (c == '<') read_hexadecimal();
        }
        return std::move(out_);
    }

  private:
    void read_hexadecimal() {
        int high = -1;
        for (; at_ < text_.size() && text_[at_] != '>'; ++at_) {
            const int value = hex_digit(text_[at_]);
            if (value < 0) continue;
            if (high < 0) {
                high = value;
            } else {
                out_ += static_cast<char>(high << 4 | value);
                high = -1;
            }
        }
        // An odd last digit counts as if a 0 followed: "<417>" gives the bytes 41 and 70.
        if (high >= 0) out_ += static_cast<char>(high << 4);
        ++at_;
    }

    void read_literal() {
        for (int depth = 1; at_ < text_.size();) {
            const char c = text_[at_++];
            if (c == '\\') {
                read_escape();
                continue;
            }
            // Inner brackets that pair up belong to the string: "(a(b)c)" gives "a(b)c", as only
            // the last ")" brings the depth to 0.
            if (c == '(') ++depth;
            if (c == ')' && --depth == 0) return;
            // A line end inside a string counts as one "\n", however it is written.
            if (c == '\r') {
                if (next_is('\n')) ++at_;
                out_ += '\n';
                continue;
            }
            out_ += c;
        }
    }

    void read_escape() {
        if (at_ >= text_.size()) return;
        const char c = text_[at_++];
        if (c == '\r' || c == '\n') {  // a line that goes on
            if (c == '\r' && next_is('\n')) ++at_;
            return;
        }
        if (c < '0' || c > '7') {
            // The two texts match letter by letter. A character without a meaning stands for
            // itself, which is how "\(" and "\\" come out.
            constexpr std::string_view letters = "nrtbf", meant = "\n\r\t\b\f";
            const std::size_t known = letters.find(c);
            out_ += known == letters.npos ? c : meant[known];
            return;
        }
        int code = c - '0';
        for (int i = 0; i < 2 && at_ < text_.size() && text_[at_] >= '0' && text_[at_] <= '7';
             ++i) {
            code = code * 8 + (text_[at_++] - '0');
        }
        // At most three digits are taken, so "\1012" is "A" and then "2". The cast keeps the low
        // eight bits of a code above 255.
        out_ += static_cast<char>(code);
    }

    bool next_is(char c) const { return at_ < text_.size() && text_[at_] == c; }

    std::string_view text_;
    std::size_t at_ = 0;
    std::string out_;
};

}  // namespace

double number_operand(std::string_view text) {
    // from_chars takes a minus but no plus.
    if (text.starts_with('+')) text.remove_prefix(1);
    double value = 0;
    // A failure leaves the 0 in place. Reading stops at the first character that does not fit, so
    // "12x" gives 12.
    std::from_chars(text.data(), text.data() + text.size(), value, std::chars_format::fixed);
    return value;
}

std::vector<double> number_operands(const std::vector<std::string_view>& operands) {
    std::vector<double> numbers;
    for (const std::string_view operand : operands)
        numbers.push_back(number_operand(operand));
    return numbers;
}

std::string name_operand(std::string_view text) {
    std::string name;
    for (std::size_t i = 0; i < text.size(); ++i) {
        const bool code = text[i] == '#' && i + 2 < text.size() && hex_digit(text[i + 1]) >= 0 &&
                          hex_digit(text[i + 2]) >= 0;
        if (!code) {
            name += text[i];
            continue;
        }
        name += static_cast<char>(hex_digit(text[i + 1]) << 4 | hex_digit(text[i + 2]));
        i += 2;
    }
    return name;
}

std::string string_operand(std::string_view text) {
    return StringReader(text).read_all();
}

std::string matrix_operands(const Matrix& matrix) {
    std::string text;
    for (const double number : {matrix.a, matrix.b, matrix.c, matrix.d, matrix.e, matrix.f}) {
        append_pdf_real(text, static_cast<float>(number));
        text += ' ';
    }
    return text;
}

}  // namespace orvan::pdfobj
