/*
 * What the command line asks for, as read_arguments hands it to the signing.
 */
#pragma once

#include <array>
#include <cstdint>
#include <filesystem>
#include <optional>
#include <stdexcept>
#include <string>

namespace morvel_sign {

class UsageError : public std::runtime_error {
    using std::runtime_error::runtime_error;
};

struct Arguments {
    std::filesystem::path input, output, key_file, password_file;
    std::optional<std::string> reason, location, tsa_url;
    // Counts from 1 and matters only when there is a rect.
    std::uint32_t page = 1;
    std::optional<std::array<float, 4>> rect;  // left, bottom, width, height
};

// Throws UsageError.
Arguments read_arguments(int count, char** words);

}  // namespace morvel_sign
