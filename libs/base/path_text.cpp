/*
 * Turns a path's bytes into valid UTF-8 text and back, by moving each byte that cannot stay to a
 * private character and undoing that later.
 */
#include "path_text.h"

#include <unicode/utf8.h>

#include <cstdint>

#include "unicode.h"

namespace orvan {

namespace {

constexpr UChar32 private_range = 0x10FE00;  // the byte is added

bool stands_for_byte(UChar32 c) {
    // Bytes below 0x80 are valid UTF-8 on their own, so only 0x80 to 0xFF need a place.
    return c >= private_range + 0x80 && c <= private_range + 0xFF;
}

}  // namespace

std::string text_of_path(std::string_view path) {
    std::string text;
    const auto length = static_cast<std::int64_t>(path.size());
    for (std::int64_t i = 0; i < length;) {
        const std::int64_t start = i;
        UChar32 c;
        U8_NEXT(path.data(), i, length, c);
        // U8_NEXT gives a negative c for a broken sequence and may step over several bytes of it.
        if (c >= 0 && !stands_for_byte(c)) {
            text += path.substr(start, i - start);
            continue;
        }
        // Also a name that has such a character of its own gets it back.
        for (const char byte : path.substr(start, i - start)) {
            // Byte 0xE9 becomes U+10FEE9, which path_of_text() turns into 0xE9 again.
            append_utf8(text, private_range + static_cast<unsigned char>(byte));
        }
    }
    return text;
}

std::string path_of_text(std::string_view text) {
    std::string path;
    for (const char32_t c : code_points(text)) {
        if (stands_for_byte(static_cast<UChar32>(c))) {
            path += static_cast<char>(c - private_range);
        } else {
            append_utf8(path, c);
        }
    }
    return path;
}

}  // namespace orvan
