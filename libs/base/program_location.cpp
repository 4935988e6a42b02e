/*
 * Looks up what lies around the program: its own folders through /proc/self/exe, environment
 * variables, and other programs along PATH. Failures come back as an empty list, nullopt or false.
 */
#include "program_location.h"

#include <algorithm>
#include <cstdlib>

#include "unicode.h"

namespace orvan {

namespace fs = std::filesystem;

std::vector<fs::path> program_folders() {
    std::error_code error;
    const fs::path program = fs::read_symlink("/proc/self/exe", error);
    if (error) return {};
    const fs::path folder = program.parent_path();
    return {folder, folder.parent_path() / "Resources"};
}

std::optional<std::string> environment_text(const char* variable) {
    const char* value = std::getenv(variable);
    if (value == nullptr || !is_utf8(value)) return std::nullopt;
    return value;
}

bool is_file(const fs::path& path) {
    std::error_code error;
    return fs::is_regular_file(path, error);
}

std::optional<fs::path> find_on_search_path(const char* name) {
    const char* variable = std::getenv("PATH");
    std::string_view rest = variable == nullptr ? "" : variable;
    while (!rest.empty()) {
        // "/usr/bin::/bin" gives "/usr/bin", "" and "/bin"; the empty one is skipped, not taken
        // for the current folder. No colon follows the last one, hence the min.
        const std::string_view folder = rest.substr(0, rest.find(':'));
        rest.remove_prefix(std::min(folder.size() + 1, rest.size()));
        if (!folder.empty() && is_file(fs::path(folder) / name)) return fs::path(folder) / name;
    }
    return std::nullopt;
}

}  // namespace orvan
