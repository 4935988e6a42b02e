/*
 * Follows the link /proc/self/exe to find the program's own folder; when it cannot be read, the
 * list is empty.
 */
#include "program_folders.h"

namespace orvan {

namespace fs = std::filesystem;

std::vector<fs::path> program_folders() {
    std::error_code error;
    const fs::path program = fs::read_symlink("/proc/self/exe", error);
    if (error) return {};
    const fs::path folder = program.parent_path();
    return {folder, folder.parent_path() / "Resources"};
}

}  // namespace orvan
