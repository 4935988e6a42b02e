/*
 * Fills 16 bytes from the kernel's random source, stamps the version and variant bits into them
 * and writes them as dashed lowercase hex.
 */
#include "uuid.h"

#include <unistd.h>

#include <array>
#include <cerrno>
#include <system_error>

#include "bytes.h"

namespace orvan {

std::string random_uuid() {
    std::array<std::uint8_t, 16> bytes;
    if (::getentropy(bytes.data(), bytes.size()) != 0) {
        throw std::system_error(errno, std::generic_category(), "no random numbers");
    }
    bytes[6] = (bytes[6] & 0x0F) | 0x40;
    bytes[8] = (bytes[8] & 0x3F) | 0x80;
    std::string text = hex_lower(bytes);
    // The places count the dashes already put in, so they must ascend.
    for (const std::size_t dash : {8, 13, 18, 23})
        text.insert(dash, 1, '-');
    return text;
}

}  // namespace orvan
