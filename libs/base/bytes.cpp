#include "bytes.h"

#include <array>
#include <stdexcept>

namespace orvan {

namespace {

std::string hex(ByteView bytes, const char* digits) {
    std::string text(bytes.size() * 2, '\0');
    for (std::size_t i = 0; i < bytes.size(); ++i) {
        text[2 * i] = digits[bytes[i] >> 4];
        text[2 * i + 1] = digits[bytes[i] & 15];
    }
    return text;
}

constexpr std::string_view base64_digits =
    "ABCDEFGHIJKLMNOPQRSTUVWXYZabcdefghijklmnopqrstuvwxyz0123456789+/";

constexpr std::array<std::int8_t, 256> make_base64_values() {
    std::array<std::int8_t, 256> values{};
    values.fill(-1);
    for (std::size_t i = 0; i < base64_digits.size(); ++i) {
        values[static_cast<std::uint8_t>(base64_digits[i])] = static_cast<std::int8_t>(i);
    }
    return values;
}

constexpr auto base64_values = make_base64_values();

}  // namespace

void append_big_endian(Bytes& out, std::uint64_t value, std::size_t width) {
    for (std::size_t i = width; i > 0; --i)
        out.push_back(static_cast<std::uint8_t>(value >> (8 * (i - 1))));
}

std::string hex_upper(ByteView bytes) {
    return hex(bytes, "0123456789ABCDEF");
}

std::string hex_lower(ByteView bytes) {
    return hex(bytes, "0123456789abcdef");
}

std::string base64_encode(ByteView bytes) {
    std::string text((bytes.size() + 2) / 3 * 4, '=');
    char* out = text.data();
    std::size_t i = 0;
    for (; i + 2 < bytes.size(); i += 3) {
        const std::uint32_t group = bytes[i] << 16 | bytes[i + 1] << 8 | bytes[i + 2];
        *out++ = base64_digits[group >> 18];
        *out++ = base64_digits[group >> 12 & 63];
        *out++ = base64_digits[group >> 6 & 63];
        *out++ = base64_digits[group & 63];
    }
    if (i == bytes.size()) return text;
    const bool two = i + 1 < bytes.size();
    const std::uint32_t group = bytes[i] << 16 | (two ? bytes[i + 1] << 8 : 0);
    *out++ = base64_digits[group >> 18];
    *out++ = base64_digits[group >> 12 & 63];
    if (two) *out = base64_digits[group >> 6 & 63];
    return text;
}

Bytes base64_decode(std::string_view text) {
    if (text.size() % 4 != 0) throw std::invalid_argument("base64 text is cut off");
    std::size_t padding = 0;
    while (padding < 2 && padding < text.size() && text[text.size() - 1 - padding] == '=') {
        ++padding;
    }
    Bytes bytes(text.size() / 4 * 3 - padding);
    std::uint8_t* out = bytes.data();
    std::uint32_t group = 0;
    for (std::size_t i = 0; i < text.size() - padding; ++i) {
        const int value = base64_values[static_cast<std::uint8_t>(text[i])];
        if (value < 0) throw std::invalid_argument("base64 text holds a foreign character");
        group = group << 6 | static_cast<std::uint32_t>(value);
        if (i % 4 != 3) continue;
        *out++ = static_cast<std::uint8_t>(group >> 16);
        *out++ = static_cast<std::uint8_t>(group >> 8);
        *out++ = static_cast<std::uint8_t>(group);
    }
    if (padding == 1) {
        *out++ = static_cast<std::uint8_t>(group >> 10);
        *out++ = static_cast<std::uint8_t>(group >> 2);
    } else if (padding == 2) {
        *out++ = static_cast<std::uint8_t>(group >> 4);
    }
    return bytes;
}

}  // namespace orvan
