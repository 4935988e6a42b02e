#pragma once

#include <filesystem>
#include <vector>

namespace orvan {

// Where files that come with the program may lie: beside it, and in the folder "Resources" next to
// its own. The first that has a file counts.
std::vector<std::filesystem::path> program_folders();

}  // namespace orvan
