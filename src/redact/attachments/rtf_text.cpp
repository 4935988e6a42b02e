/*
 * Reads the words out of an RTF file in one pass over its bytes. Braces save and restore the
 * settings of a group, control words change them or add blanks and letters, and other bytes are
 * collected until their charset matters. finish_bytes then decodes them, so it has to run before
 * the font, the charset or the group changes and before anything else is added to the words. The
 * data of pictures and objects is left out and only noted.
 */
#include "rtf_text.h"

#include <algorithm>
#include <charconv>
#include <map>
#include <vector>

#include "base/unicode.h"
#include "base/word_list.h"

namespace orvan::redact {

namespace {

bool is_letter(char c) {
    return (c >= 'a' && c <= 'z') || (c >= 'A' && c <= 'Z');
}

// Of the letters of a font, by its \fcharset. The others are those of the whole file.
const char* charset_of_font(int number) {
    static const std::map<int, const char*> charsets{
        {77, "macintosh"},     {128, "windows-932"},  {129, "windows-949"},  {134, "windows-936"},
        {136, "windows-950"},  {161, "windows-1253"}, {162, "windows-1254"}, {163, "windows-1258"},
        {177, "windows-1255"}, {178, "windows-1256"}, {186, "windows-1257"}, {204, "windows-1251"},
        {222, "windows-874"},  {238, "windows-1250"}};
    const auto known = charsets.find(number);
    // Null for an unlisted number, for which finish_bytes falls back to the charset of the file.
    return known == charsets.end() ? nullptr : known->second;
}

class RtfReader {
  public:
    explicit RtfReader(std::string_view data) : data_(data) {}

    RtfText read() {
        while (place_ < data_.size()) {
            const char c = data_[place_++];
            if (c == '{') {
                // The new group begins with a copy of the settings, so text in groups within a
                // picture is left out too.
                groups_.push_back(group_);
            } else if (c == '}') {
                end_group();
            } else if (c == '\\') {
                read_control();
            } else if (c != '\r' && c != '\n') {
                add_byte(c);
            }
        }
        finish_bytes();
        return std::move(text_);
    }

  private:
    struct Group {
        int font = -1;
        int replaced = 1;  // letters that follow a \u for older readers
        bool is_data = false;
    };

    void end_group() {
        // Comes before the old settings return, since the bytes belong to the font of the group
        // that ends.
        finish_bytes();
        if (groups_.empty()) return;
        // What stands in a group of its own, such as a note, is no part of the word before it.
        if (group_.is_data) text_.has_pictures = true;
        group_ = groups_.back();
        groups_.pop_back();
    }

    void read_control() {
        if (place_ >= data_.size()) return;
        const char sign = data_[place_];
        if (!is_letter(sign)) {
            ++place_;
            if (sign == '\'') return read_hexadecimal();
            if (sign == '~' || sign == '\r' || sign == '\n') add_blank();
            if (sign == '_') add_byte('-');
            if (sign == '\\' || sign == '{' || sign == '}') add_byte(sign);
            return;  // "\-" is where a word may be broken
        }
        const std::size_t begin = place_;
        while (place_ < data_.size() && is_letter(data_[place_]))
            ++place_;
        const std::string_view word = data_.substr(begin, place_ - begin);
        // Stays 1 when no digits follow, as from_chars then changes nothing and the place doesn't
        // move.
        int number = 1;
        const char* const digits = data_.data() + place_;
        const auto read = std::from_chars(digits, data_.data() + data_.size(), number);
        place_ += static_cast<std::size_t>(read.ptr - digits);
        // One blank ends a control word and is no text: "An\b0 a" reads as "Ana".
        if (place_ < data_.size() && data_[place_] == ' ') ++place_;
        obey(word, number);
    }

    void obey(std::string_view word, int number) {
        if (word == "u") return read_unicode(number);
        if (word == "bin") {
            // The bytes behind \bin are raw and may hold braces and backslashes, so they are
            // jumped over. A negative number counts as 0, and a large one stops at the end of the
            // data.
            place_ +=
                std::min(static_cast<std::size_t>(std::max(number, 0)), data_.size() - place_);
            text_.has_pictures = true;
            return;
        }
        finish_bytes();
        if (word == "uc") group_.replaced = number;
        if (word == "ansicpg") charset_ = "windows-" + std::to_string(number);
        if (word == "mac") charset_ = "macintosh";
        if (word == "pc") charset_ = "ibm-437";
        if (word == "pca") charset_ = "ibm-850";
        if (word == "f" || word == "deff") group_.font = number;
        // In a font table "\f0\fcharset238" stores windows-1250 for font 0, and text set in \f0
        // later is decoded with it. This needs \f to stand before \fcharset.
        if (word == "fcharset") fonts_[group_.font] = charset_of_font(number);
        if (word == "pict" || word == "objdata") group_.is_data = true;
        constexpr std::string_view blanks =
            "par line tab cell row sect page emspace enspace column footnote annotation";
        if (has_word(blanks, word)) add_blank();
        if (word == "emdash" || word == "endash") add_byte('-');
        if (word == "rquote" || word == "lquote") add_byte('\'');
    }

    void read_hexadecimal() {
        unsigned code = 0;
        const char* const digits = data_.data() + place_;
        const char* const end = digits + std::min<std::size_t>(2, data_.size() - place_);
        if (std::from_chars(digits, end, code, 16).ptr != end) return;
        place_ += 2;
        // Added as a byte and not as a letter: "\'e6" is "ć" in windows-1250 but "æ" in
        // windows-1252.
        add_byte(static_cast<char>(code));
    }

    void read_unicode(int code) {
        finish_bytes();
        // RTF writes these numbers as signed 16 bits, so -10179 stands for 0xD83D. With -8704,
        // which is 0xDE00, as the second half, the letter is U+1F600.
        if (code < 0) code += 0x10000;
        // Letters beyond the first 65536 come in two halves.
        if (code >= 0xD800 && code < 0xDC00) {
            half_ = static_cast<char32_t>(code);
        } else if (!group_.is_data) {
            const auto letter = static_cast<char32_t>(code);
            const bool is_second = half_ != 0 && letter >= 0xDC00 && letter < 0xE000;
            append_utf8(text_.words, is_second
                                         ? 0x10000 + ((half_ - 0xD800) << 10) + (letter - 0xDC00)
                                         : letter);
            half_ = 0;
        }
        for (int i = 0; i < group_.replaced && place_ < data_.size(); ++i) {
            const std::string_view rest = data_.substr(place_);
            if (rest.starts_with('{') || rest.starts_with('}')) return;
            if (rest.starts_with("\\'")) {
                place_ += std::min<std::size_t>(4, rest.size());
            } else if (rest.starts_with('\\')) {
                return;
            } else {
                ++place_;
            }
        }
    }

    void add_byte(char byte) {
        if (!group_.is_data) bytes_ += byte;
    }

    void add_blank() {
        // The bytes come first, or the blank would end up before the word that it follows.
        finish_bytes();
        text_.words += ' ';
    }

    // Letters of some languages have two bytes, which stand apart in the file.
    void finish_bytes() {
        if (bytes_.empty()) return;
        // Looked up only now, with the font that the bytes were collected under. In windows-932
        // the bytes 82 A0 are the one letter "あ", which decoding them singly would lose. If
        // decoding fails, the bytes are kept as they are.
        const auto font = fonts_.find(group_.font);
        const char* charset =
            font != fonts_.end() && font->second ? font->second : charset_.c_str();
        text_.words += decoded(bytes_, charset).value_or(bytes_);
        bytes_.clear();
    }

    std::string_view data_;
    std::size_t place_ = 0;
    RtfText text_;
    std::string bytes_;
    std::string charset_ = "windows-1252";
    std::map<int, const char*> fonts_;
    Group group_;
    std::vector<Group> groups_;
    // The first half of a letter that waits for its second; 0 when none does.
    char32_t half_ = 0;
};

}  // namespace

RtfText read_rtf(std::string_view data) {
    return RtfReader(data).read();
}

}  // namespace orvan::redact
