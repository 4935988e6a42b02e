#include "json_writer.h"

#include <cmath>

#include "unicode.h"

namespace orvan {

namespace {

template <typename Real>
void append_json_real(std::string& out, Real number) {
    if (!std::isfinite(number)) {
        out += "null";
        return;
    }
    char buffer[40];
    const auto end = std::to_chars(buffer, buffer + sizeof buffer, number).ptr;
    const std::string_view digits(buffer, static_cast<std::size_t>(end - buffer));
    out += digits;
    if (digits.find_first_of(".e") == std::string_view::npos) out += ".0";
}

void append_escaped(std::string& out, std::string_view text) {
    for (const char c : text) {
        switch (c) {
            case '"':
                out += "\\\"";
                break;
            case '\\':
                out += "\\\\";
                break;
            case '\n':
                out += "\\n";
                break;
            case '\r':
                out += "\\r";
                break;
            case '\t':
                out += "\\t";
                break;
            case '\b':
                out += "\\b";
                break;
            case '\f':
                out += "\\f";
                break;
            default:
                if (static_cast<unsigned char>(c) >= 0x20) {
                    out += c;
                } else {
                    const auto code = static_cast<unsigned char>(c);
                    out += "\\u00";
                    out += "0123456789abcdef"[code >> 4];
                    out += "0123456789abcdef"[code & 15];
                }
        }
    }
}

std::string number_list(ByteView bytes) {
    std::string text(bytes.size() * 4 + 2, '\0');
    char* out = text.data();
    *out++ = '[';
    for (const std::uint8_t byte : bytes) {
        if (byte >= 100) *out++ = static_cast<char>('0' + byte / 100);
        if (byte >= 10) *out++ = static_cast<char>('0' + byte / 10 % 10);
        *out++ = static_cast<char>('0' + byte % 10);
        *out++ = ',';
    }
    if (!bytes.empty()) --out;
    *out++ = ']';
    text.resize(static_cast<std::size_t>(out - text.data()));
    return text;
}

}  // namespace

std::string JsonText::expanded() const {
    return joined([](const SharedBytes& bytes) { return number_list(*bytes); });
}

void JsonWriter::separate() {
    if (needs_comma_) json_.text += ',';
    needs_comma_ = true;
}

JsonWriter& JsonWriter::begin_object() {
    separate();
    json_.text += '{';
    needs_comma_ = false;
    return *this;
}

JsonWriter& JsonWriter::end_object() {
    json_.text += '}';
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
    const std::size_t start = json_.text.size() - json.text.size();
    for (const JsonText::ByteArray& array : json.byte_arrays) {
        json_.byte_arrays.push_back({start + array.position, array.bytes});
    }
    return *this;
}

}  // namespace orvan
