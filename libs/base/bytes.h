#pragma once

#include <cstdint>
#include <memory>
#include <span>
#include <string>
#include <string_view>
#include <vector>

namespace orvan {

using Bytes = std::vector<std::uint8_t>;
using ByteView = std::span<const std::uint8_t>;

// A whole file in memory, shared by everything that reads it: documents can be hundreds of
// megabytes, so they are handed on, never copied.
using SharedBytes = std::shared_ptr<const Bytes>;

inline SharedBytes share(Bytes bytes) {
    return std::make_shared<const Bytes>(std::move(bytes));
}

inline ByteView as_bytes(std::string_view text) {
    return {reinterpret_cast<const std::uint8_t*>(text.data()), text.size()};
}

inline std::string_view as_text(ByteView bytes) {
    return {reinterpret_cast<const char*>(bytes.data()), bytes.size()};
}

inline Bytes to_bytes(std::string_view text) {
    return Bytes(text.begin(), text.end());
}

inline Bytes to_bytes(ByteView bytes) {
    return {bytes.begin(), bytes.end()};
}

inline void append(Bytes& out, ByteView more) {
    out.insert(out.end(), more.begin(), more.end());
}

inline void append(Bytes& out, std::string_view more) {
    append(out, as_bytes(more));
}

// The value's lowest `width` bytes, the highest first.
void append_big_endian(Bytes& out, std::uint64_t value, std::size_t width);

std::string hex_upper(ByteView bytes);
std::string hex_lower(ByteView bytes);

std::string base64_encode(ByteView bytes);

// Throws std::invalid_argument on anything but well-formed, padded base64.
Bytes base64_decode(std::string_view text);

}  // namespace orvan
