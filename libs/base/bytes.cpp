/*
 * Converts bytes to and from text forms: hexadecimal, base64 and big-endian numbers. OpenSSL does
 * the base64 work, while the code here sizes the buffers and refuses what OpenSSL would let pass.
 */
#include "bytes.h"

#include <openssl/evp.h>

#include <algorithm>
#include <climits>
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

}  // namespace

// Appends behind what `out` holds: 0x1234 with width 2 adds 12, then 34. The width may be 8 at
// most, as a shift by 64 bits or more is undefined.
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
    if (bytes.size() > INT_MAX) throw std::length_error("too long for base64");
    // Four bytes need (4 + 2) / 3 * 4 = 8 characters, plus one for the zero that is dropped again
    // below.
    std::string text((bytes.size() + 2) / 3 * 4 + 1, '\0');  // a zero is written behind it
    EVP_EncodeBlock(reinterpret_cast<unsigned char*>(text.data()), bytes.data(),
                    static_cast<int>(bytes.size()));
    text.pop_back();
    return text;
}

Bytes base64_decode(std::string_view text) {
    const std::size_t end = std::min(text.find('='), text.size());
    const std::size_t padding = text.size() - end;
    Bytes bytes(text.size() / 4 * 3);
    // White space around the text would be passed over, and signs of equality in it read as zeros.
    const bool is_sound = text.size() <= INT_MAX && text.size() % 4 == 0 && padding <= 2 &&
                          text.substr(end) == std::string_view("==").substr(0, padding) &&
                          EVP_DecodeBlock(bytes.data(), as_bytes(text).data(),
                                          static_cast<int>(text.size())) == std::ssize(bytes);
    if (!is_sound) throw std::invalid_argument("base64 text is damaged");
    // OpenSSL counts padding as zero bytes: "TQ==" decodes to three, of which two are cut off
    // here.
    bytes.resize(bytes.size() - padding);
    return bytes;
}

}  // namespace orvan
