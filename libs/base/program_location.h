#pragma once

#include <filesystem>
#include <optional>
#include <string>

namespace orvan {

// Where other programs are that this one calls.

// What an environment variable says; none when it is not set or not UTF-8.
std::optional<std::string> environment_text(const char* variable);

bool is_file(const std::filesystem::path& path);  // links are followed

// In the folders of PATH.
std::optional<std::filesystem::path> find_on_search_path(const char* name);

}  // namespace orvan
