#include <fcntl.h>
#include <sys/file.h>
#include <sys/xattr.h>
#include <unistd.h>

#include <cerrno>
#include <chrono>
#include <cstdlib>
#include <tuple>

#include "descriptor.h"
#include "file.h"

namespace orvan {

namespace fs = std::filesystem;

namespace {

using Parts = std::initializer_list<ByteView>;

constexpr std::string_view temporary_name = ".orvanpdf-XXXXXX";  // mkostemp replaces the X

class RemovedAtEnd {
  public:
    explicit RemovedAtEnd(const std::string& path) : path_(path) {}
    ~RemovedAtEnd() { ::unlink(path_.c_str()); }
    RemovedAtEnd(const RemovedAtEnd&) = delete;
    RemovedAtEnd& operator=(const RemovedAtEnd&) = delete;

  private:
    const std::string& path_;
};

void write_all(const Descriptor& file, Parts parts) {
    for (const ByteView bytes : parts)
        file.write_all(bytes);
}

void flush(const Descriptor& file) {
    if (::fsync(file.get()) != 0 && errno != EINVAL && errno != ENOTSUP) throw_file_error();
}

// Takes the room on the disk before the first byte changes.
void reserve(const Descriptor& file, off_t size) {
    const off_t old_size = file.status().st_size;
    int error = EINTR;
    while (error == EINTR)
        error = ::posix_fallocate(file.get(), 0, size);
    // Some file systems cannot reserve anything; writing will tell.
    if (error == 0 || error == EINVAL || error == ENOTSUP) return;
    if (::ftruncate(file.get(), old_size) != 0) throw_file_error();
    throw FileError(error);
}

void overwrite(const Descriptor& file, Parts parts) {
    if (::lseek(file.get(), 0, SEEK_SET) != 0) throw_file_error();
    write_all(file, parts);
    if (::ftruncate(file.get(), ::lseek(file.get(), 0, SEEK_CUR)) != 0) throw_file_error();
    flush(file);
}

void write_in_place(const fs::path& target, Parts parts) {
    const Bytes old = read_file(target);
    off_t size = 0;
    for (const ByteView part : parts)
        size += static_cast<off_t>(part.size());
    Descriptor file(target, O_RDWR);
    reserve(file, size);
    try {
        overwrite(file, parts);
    } catch (const FileError&) {
        overwrite(file, {old});
        throw;
    }
    file.close();
}

// The file that a chain of symbolic links ends at, which may not exist yet.
fs::path link_target(fs::path path) {
    for (int links = 0; links < 40; ++links) {
        std::error_code error;
        if (!fs::is_symlink(fs::symlink_status(path, error))) return path;
        const fs::path next = fs::read_symlink(path, error);
        if (error) throw FileError(error.value());
        path = next.is_absolute() ? next : path.parent_path() / next;
    }
    throw FileError(ELOOP);
}

mode_t mode_for_new_file() {
    // The mask can only be read by setting it, which other threads would see; /proc tells it.
    // 0600 is the safe answer where it does not.
    const std::string status = [] {
        try {
            return std::string(as_text(read_file("/proc/self/status")));
        } catch (const FileError&) {
            return std::string();
        }
    }();
    const std::size_t at = status.find("Umask:\t");
    if (at == std::string::npos) return 0600;
    return 0666 & ~static_cast<mode_t>(std::strtoul(status.c_str() + at + 7, nullptr, 8));
}

// The further users and groups that may read or write a file; most files have none.
constexpr const char* access_list_name = "system.posix_acl_access";

Bytes access_list(const fs::path& path) {
    Bytes list(64 << 10);  // the longest there can be
    const ssize_t size = ::getxattr(path.c_str(), access_list_name, list.data(), list.size());
    list.resize(size > 0 ? static_cast<std::size_t>(size) : 0);
    return list;
}

// Lets the same people at the new file as at the old one. False where the system refuses it, as
// network folders and containers may. Only the owner may change: somebody else's file becomes ours.
bool take_over_access(const fs::path& path, const Descriptor& file, const fs::path& old_path,
                      const struct stat& old) {
    const Bytes list = access_list(old_path);
    // What is refused here shows in the comparison.
    std::ignore = ::fchown(file.get(), static_cast<uid_t>(-1), old.st_gid);
    std::ignore = ::fchown(file.get(), old.st_uid, static_cast<gid_t>(-1));
    if (list.empty()) {
        ::fremovexattr(file.get(), access_list_name);  // the folder may have given one
    } else {
        ::fsetxattr(file.get(), access_list_name, list.data(), list.size(), 0);
    }
    std::ignore = ::fchmod(file.get(), old.st_mode & 07777);
    const struct stat now = file.status();
    return now.st_gid == old.st_gid && now.st_mode == old.st_mode && access_list(path) == list;
}

// Puts a new file at `target`, where `old` may stand. False where the old one cannot be replaced
// but perhaps written: the folder takes no new files or lets only owners rename, or the file is
// mounted by itself.
bool replace_file(const fs::path& target, const std::optional<struct stat>& old, Parts parts) {
    std::string name = target.parent_path() / temporary_name;
    const int fd = ::mkostemp(name.data(), O_CLOEXEC);
    if (fd < 0 && old) return false;
    Descriptor file(fd);
    const RemovedAtEnd temporary(name);
    ::flock(fd, LOCK_EX | LOCK_NB);  // tells that somebody is at it
    if (!old) {
        std::ignore = ::fchmod(fd, mode_for_new_file());
    } else if (!take_over_access(name, file, target, *old)) {
        return false;
    }
    write_all(file, parts);
    flush(file);
    file.close();
    if (::rename(name.c_str(), target.c_str()) == 0) return true;
    if (!old) throw_file_error();
    return false;
}

// Whether the save that made a temporary file has ended without removing it.
bool is_abandoned(const fs::directory_entry& file) {
    std::error_code error;
    const auto age = fs::file_time_type::clock::now() - file.last_write_time(error);
    if (error || age < std::chrono::minutes(1) || !file.is_regular_file(error)) return false;
    const int fd = ::open(file.path().c_str(), O_RDONLY | O_NOFOLLOW | O_CLOEXEC);
    if (fd < 0) return false;
    const Descriptor opened(fd);
    return ::flock(fd, LOCK_EX | LOCK_NB) == 0;
}

// Removes the temporary files of saves that were killed.
void remove_leftovers(const fs::path& folder) {
    std::error_code error;
    for (fs::directory_iterator entry(folder, error), end; !error && entry != end;
         entry.increment(error)) {
        const std::string name = entry->path().filename();
        const std::string_view prefix = temporary_name.substr(0, temporary_name.find('X'));
        if (!name.starts_with(prefix) || name.size() != temporary_name.size()) continue;
        std::error_code gone;
        if (is_abandoned(*entry)) fs::remove(entry->path(), gone);
    }
}

// Without this a crash right after saving could bring the old folder entry back.
void flush_folder(const fs::path& folder) {
    const int fd = ::open(folder.c_str(), O_RDONLY | O_DIRECTORY | O_CLOEXEC);
    if (fd < 0) return;
    ::fsync(fd);
    ::close(fd);
}

// Answers the folder that has got a new entry.
std::optional<fs::path> put_in_place(const fs::path& path, Parts parts) {
    const std::optional<struct stat> old = regular_file_status(path);
    const fs::path target = link_target(path);
    // Renaming would replace a file that the user has protected against writing.
    if (old && ::access(target.c_str(), W_OK) != 0) throw_file_error();
    if (replace_file(target, old, parts)) return target.parent_path();
    write_in_place(target, parts);
    return std::nullopt;
}

}  // namespace

void write_file(const fs::path& path, ByteView bytes) {
    write_joined_file(path, {bytes});
}

void write_joined_file(const fs::path& path, std::initializer_list<ByteView> parts) {
    if (const auto folder = put_in_place(path, parts)) finish_folder(*folder);
}

void write_one_of_many(const fs::path& path, ByteView bytes) {
    put_in_place(path, {bytes});
}

void finish_folder(const fs::path& folder) {
    const fs::path named = folder.empty() ? fs::path(".") : folder;
    remove_leftovers(named);
    flush_folder(named);
}

}  // namespace orvan
