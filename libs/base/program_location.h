#pragma once

#include <filesystem>
#include <optional>
#include <string>
#include <vector>

namespace orvan {

// Where files that come with the program may lie: beside it, and in the folder "Resources" next to
// its own. The first that has a file counts.
std::vector<std::filesystem::path> program_folders();

// What an environment variable says; none when it is not set or not UTF-8.
std::optional<std::string> environment_text(const char* variable);

bool is_file(const std::filesystem::path& path);  // links are followed

// Where another program is, in the folders of PATH.
std::optional<std::filesystem::path> find_on_search_path(const char* name);

}  // namespace orvan
