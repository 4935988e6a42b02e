/*
 * Makes a random key of printable characters: OpenSSL gives 16 bytes, and every four of them
 * become five digits in base 85.
 */
#include "invoke_key.h"

#include <openssl/rand.h>

#include <array>
#include <cstdint>
#include <stdexcept>
#include <string_view>

namespace orvan::app {

namespace {

// Z85 of ZeroMQ: no quotes and no backslash, so it can stand in a script.
constexpr std::string_view digits =
    "0123456789abcdefghijklmnopqrstuvwxyzABCDEFGHIJKLMNOPQRSTUVWXYZ.-:+=^!/*?&<>()[]{}@%$#";

}  // namespace

std::string make_invoke_key() {
    std::array<unsigned char, 16> secret;
    // Any result but 1 means that the bytes cannot be relied on as random, so no key is made from
    // them.
    if (RAND_bytes(secret.data(), secret.size()) != 1) {
        throw std::runtime_error("The system gives no random numbers.");
    }
    std::string key;
    for (std::size_t i = 0; i < secret.size(); i += 4) {
        const std::uint32_t group = std::uint32_t{secret[i]} << 24 | secret[i + 1] << 16 |
                                    secret[i + 2] << 8 | secret[i + 3];
        // Five digits hold 32 bits, as 85^5 is more than 2^32. The highest comes first: a group of
        // 86 gives "00011".
        for (std::uint32_t unit : {85u * 85 * 85 * 85, 85u * 85 * 85, 85u * 85, 85u, 1u}) {
            key += digits[group / unit % 85];
        }
    }
    return key;
}

}  // namespace orvan::app
