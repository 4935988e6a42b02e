/*
 * Turns hex digits into bytes, two digits for each, so "0aff" gives 10 and 255.
 */
#pragma once

#include <string>

#include "base/bytes.h"

namespace orvan::test {

inline Bytes from_hex(const std::string& text) {
    Bytes out;
    for (std::size_t i = 0; i < text.size(); i += 2) {
        out.push_back(static_cast<std::uint8_t>(std::stoi(text.substr(i, 2), nullptr, 16)));
    }
    return out;
}

}  // namespace orvan::test
