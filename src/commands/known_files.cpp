/*
 * Marks a file by what stat tells of it, and decides by mark, then size, then bytes whether
 * another one has taken its place.
 */
#include "known_files.h"

#include <sys/stat.h>

#include "base/file.h"

namespace orvan::commands {

std::optional<FileMark> FileMark::of(const std::filesystem::path& path) {
    struct stat status {};
    if (::stat(path.c_str(), &status) != 0) return std::nullopt;
    return FileMark{status.st_dev, status.st_ino, status.st_size,
                    status.st_ctim.tv_sec * 1'000'000'000 + status.st_ctim.tv_nsec};
}

bool is_replaced(const KnownFile& file, const std::filesystem::path& path) {
    const std::optional<FileMark> now = FileMark::of(path);
    // A path that cannot be examined does not count as replaced.
    if (!now || now == file.mark) return false;
    const SharedBytes contents = file.contents.lock();
    // Once the document has let go of the bytes, nothing is left to compare.
    if (!contents || contents->size() != static_cast<std::size_t>(now->size)) return true;
    try {
        return read_file(path) != *contents;
    } catch (const FileError&) {
        return true;
    }
}

}  // namespace orvan::commands
