/*
 * Builds JSON text piece by piece, while long byte arrays stay out of the text and are noted with
 * the position where they belong. JsonWriter appends to its JsonText, and a single flag,
 * needs_comma_, carries the punctuation from one call to the next. Calls have to come in the order
 * of the JSON itself, with a value after each key and an end for each beginning, as nothing here
 * checks it. JsonText::expand later passes on the text with the arrays written out in their
 * places.
 */
#include "json_writer.h"

#include <algorithm>
#include <array>
#include <cmath>
#include <cstring>

#include "unicode.h"

namespace orvan {

namespace {

// A template, so that a float is printed with the digits a float needs: 0.1f gives 0.1, but turned
// into a double first it would give 0.10000000149011612.
template <typename Real>
void append_json_real(std::string& out, Real number) {
    // JSON has no notation for infinity or NaN.
    if (!std::isfinite(number)) {
        out += "null";
        return;
    }
    // Room enough for the shortest form of a double, which takes up to 24 characters.
    char buffer[40];
    const auto end = std::to_chars(buffer, buffer + sizeof buffer, number).ptr;
    const std::string_view digits(buffer, static_cast<std::size_t>(end - buffer));
    out += digits;
    // Keeps a real number recognisable as one: 1 becomes 1.0, while 1e+20 stays as it is.
    if (digits.find_first_of(".e") == std::string_view::npos) out += ".0";
}

void append_escaped(std::string& out, std::string_view text) {
    // The two strings belong together by index: the newline at 2 in `special` has its letter n at
    // 2 in `names`.
    constexpr std::string_view special = "\"\\\n\r\t\b\f", names = "\"\\nrtbf";
    for (const char c : text) {
        // Unsigned, as the bytes of non-ASCII characters could otherwise be negative and be taken
        // for control characters.
        const auto code = static_cast<unsigned char>(c);
        if (code >= 0x20 && c != '"' && c != '\\') {
            out += c;
        } else if (const std::size_t at = special.find(c); at != special.npos) {
            out += '\\';
            out += names[at];
        } else {
            // Only codes below 0x20 get here, so two hex digits after the zeros are enough.
            out += "\\u00" + hex_lower({&code, 1});
        }
    }
}

// "0," to "255,", each in four characters, as undo snapshots are millions of them.
struct ByteText {
    std::array<char, 4> characters{};
    // Characters in use, with the comma: 2 for "7,", 4 for "255,".
    std::size_t size = 0;
};

// Computed at compile time. The conditions leave out leading zeros: 7 skips the first two digits,
// 105 keeps its middle zero.
constexpr std::array<ByteText, 256> byte_texts = [] {
    std::array<ByteText, 256> texts{};
    for (std::size_t byte = 0; byte < texts.size(); ++byte) {
        ByteText& text = texts[byte];
        if (byte >= 100) text.characters[text.size++] = static_cast<char>('0' + byte / 100);
        if (byte >= 10) text.characters[text.size++] = static_cast<char>('0' + byte / 10 % 10);
        text.characters[text.size++] = static_cast<char>('0' + byte % 10);
        text.characters[text.size++] = ',';
    }
    return texts;
}();

void expand_bytes(ByteView bytes, const JsonText::Taker& take) {
    constexpr std::size_t piece_size = 16'384;
    // Four characters are the most a byte can take, so a full piece always fits. The buffer is
    // used again for the next piece, and the taker has to be done with its view when it returns.
    std::vector<char> piece(4 * piece_size);
    take("[");
    while (!bytes.empty()) {
        const ByteView part = bytes.first(std::min(piece_size, bytes.size()));
        bytes = bytes.subspan(part.size());
        char* out = piece.data();
        for (const std::uint8_t byte : part) {
            // Copies a fixed four characters but advances only by those in use, so the next byte
            // overwrites the rest. For 7 and 42 this leaves "7,42,".
            std::memcpy(out, byte_texts[byte].characters.data(), 4);
            out += byte_texts[byte].size;
        }
        // Only the final piece drops its comma; between pieces it is still needed. An empty array
        // never enters the loop and gives "[]".
        if (bytes.empty()) --out;  // without the last comma
        take({piece.data(), static_cast<std::size_t>(out - piece.data())});
    }
    take("]");
}

}  // namespace

void JsonText::expand(const Taker& take) const {
    const std::string_view all = text;
    std::size_t done = 0;
    for (const ByteArray& array : byte_arrays) {
        // The positions have to ascend, which they do as the writer appends them along with the
        // text. For {"a":,"b":1} with an array at 5, the text up to the colon goes first, then the
        // array, then the rest from the comma on.
        take(all.substr(done, array.position - done));
        expand_bytes(*array.bytes, take);
        done = array.position;
    }
    take(all.substr(done));
}

std::string JsonText::expanded() const {
    std::string out;
    expand([&](std::string_view piece) { out += piece; });
    return out;
}

void JsonWriter::separate() {
    if (needs_comma_) json_.text += ',';
    needs_comma_ = true;
}

JsonWriter& JsonWriter::members(std::initializer_list<JsonMember> members) {
    // The key is written first, then the member's own function writes the value after it.
    for (const JsonMember& member : members)
        member.write_(key(member.name_));
    return *this;
}

JsonWriter& JsonWriter::object(std::initializer_list<JsonMember> members) {
    return begin_object().members(members).end_object();
}

JsonWriter& JsonWriter::begin_object() {
    separate();
    json_.text += '{';
    needs_comma_ = false;
    return *this;
}

JsonWriter& JsonWriter::end_object() {
    json_.text += '}';
    // The closed object is itself a finished value in whatever surrounds it, so a comma is due
    // next. This is why no stack of open objects is needed.
    needs_comma_ = true;
    return *this;
}

JsonWriter& JsonWriter::begin_array() {
    separate();
    json_.text += '[';
    needs_comma_ = false;
    return *this;
}

JsonWriter& JsonWriter::end_array() {
    json_.text += ']';
    needs_comma_ = true;
    return *this;
}

JsonWriter& JsonWriter::key(std::string_view name) {
    // Writing the name as a value gives it the comma before it and the escaping. Clearing the flag
    // afterwards keeps a comma from following the colon.
    value(name);
    json_.text += ':';
    needs_comma_ = false;
    return *this;
}

JsonWriter& JsonWriter::null() {
    return raw("null");
}

JsonWriter& JsonWriter::value(std::string_view text) {
    separate();
    json_.text += '"';
    // Text that is not valid UTF-8 is repaired first, since JSON has to be Unicode.
    if (is_utf8(text)) {
        append_escaped(json_.text, text);
    } else {
        append_escaped(json_.text, repaired_utf8(text));
    }
    json_.text += '"';
    return *this;
}

JsonWriter& JsonWriter::value(float number) {
    separate();
    append_json_real(json_.text, number);
    return *this;
}

JsonWriter& JsonWriter::value(double number) {
    separate();
    append_json_real(json_.text, number);
    return *this;
}

JsonWriter& JsonWriter::byte_array(SharedBytes bytes) {
    separate();
    // The position is taken after separate(), so the array lands behind the comma.
    json_.byte_arrays.push_back({json_.text.size(), std::move(bytes)});
    return *this;
}

JsonWriter& JsonWriter::raw(std::string_view json) {
    separate();
    json_.text += json;
    return *this;
}

JsonWriter& JsonWriter::raw(const JsonText& json) {
    raw(json.text);
    // Counted back from the end, because raw() may have put a comma in front. If 10 characters
    // stood here and a comma was added, the start is 11, and an array at 5 in the inserted text
    // moves to 16.
    const std::size_t start = json_.text.size() - json.text.size();
    for (const JsonText::ByteArray& array : json.byte_arrays) {
        json_.byte_arrays.push_back({start + array.position, array.bytes});
    }
    return *this;
}

}  // namespace orvan
