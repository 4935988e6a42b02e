#include <fcntl.h>
#include <sys/file.h>
#include <sys/xattr.h>
#include <unistd.h>

#include <algorithm>
#include <cerrno>
#include <chrono>
#include <cstdlib>
#include <tuple>
#include <utility>

#include "descriptor.h"
#include "file.h"
#include "parallel.h"

namespace orvan {

namespace fs = std::filesystem;

namespace {

using Parts = std::initializer_list<ByteView>;

constexpr std::string_view temporary_name = ".orvanpdf-XXXXXX";  // mkostemp replaces the X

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
    const ssize_t size = ::getxattr(path.c_str(), access_list_name, nullptr, 0);
    Bytes list(static_cast<std::size_t>(std::max<ssize_t>(size, 0)));
    if (size > 0) ::getxattr(path.c_str(), access_list_name, list.data(), list.size());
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

}  // namespace

// A new file beside the place that it is going to take.
class FileSeries::NewFile {
  public:
    explicit NewFile(fs::path target)
        : target_(std::move(target)),
          name_(target_.parent_path() / temporary_name),
          fd_(::mkostemp(name_.data(), O_CLOEXEC)) {}
    ~NewFile() {
        if (!name_.empty()) ::unlink(name_.c_str());
    }
    NewFile(const NewFile&) = delete;
    NewFile& operator=(const NewFile&) = delete;

    const fs::path& target() const { return target_; }
    const std::string& name() const { return name_; }

    // `old` may stand in the place. False where that one cannot be replaced but perhaps written:
    // the folder takes no new files, or somebody else's file would become ours.
    bool write(const std::optional<struct stat>& old, Parts parts) {
        if (fd_ < 0 && old) return false;
        file_.emplace(fd_);
        has_old_ = old.has_value();
        ::flock(fd_, LOCK_EX | LOCK_NB);  // tells that somebody is at it
        if (!old) {
            std::ignore = ::fchmod(fd_, mode_for_new_file());
        } else if (!take_over_access(name_, *file_, target_, *old)) {
            return false;
        }
        write_all(*file_, parts);
        return true;
    }

    void begin_to_flush() const { ::sync_file_range(fd_, 0, 0, SYNC_FILE_RANGE_WRITE); }

    void finish() {
        flush(*file_);
        file_->close();
    }

    // False as above: the folder lets only owners rename, or the old file is mounted by itself.
    bool take_place() {
        if (::rename(name_.c_str(), target_.c_str()) == 0) {
            name_.clear();
            return true;
        }
        if (!has_old_) throw_file_error();
        return false;
    }

  private:
    fs::path target_;
    std::string name_;
    int fd_;
    std::optional<Descriptor> file_;
    bool has_old_ = false;
};

namespace {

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

void finish_folder(const fs::path& folder) {
    const fs::path named = folder.empty() ? fs::path(".") : folder;
    remove_leftovers(named);
    flush_folder(named);
}

// Where a file is to be written, and what stands there.
struct Place {
    explicit Place(const fs::path& path)
        : old(regular_file_status(path)), target(link_target(path)) {
        // Renaming would replace a file that the user has protected against writing.
        if (old && ::access(target.c_str(), W_OK) != 0) throw_file_error();
    }
    std::optional<struct stat> old;
    fs::path target;
};

}  // namespace

void write_file(const fs::path& path, ByteView bytes) {
    write_joined_file(path, {bytes});
}

void write_joined_file(const fs::path& path, std::initializer_list<ByteView> parts) {
    const Place place(path);
    {
        FileSeries::NewFile file(place.target);
        if (file.write(place.old, parts)) {
            file.finish();
            if (file.take_place()) return finish_folder(place.target.parent_path());
        }
    }
    write_in_place(place.target, parts);
}

FileSeries::FileSeries() = default;
FileSeries::~FileSeries() = default;

void FileSeries::write(const fs::path& path, ByteView bytes) {
    const Place place(path);
    auto file = std::make_unique<NewFile>(place.target);
    if (!file->write(place.old, {bytes})) {
        file.reset();
        return write_in_place(place.target, {bytes});
    }
    file->begin_to_flush();
    constexpr std::size_t most_waiting = 400;  // all of them are open
    NewFiles full;
    {
        const std::lock_guard lock(mutex_);
        folders_.insert(place.target.parent_path());
        waiting_.push_back(std::move(file));
        if (waiting_.size() >= most_waiting) full.swap(waiting_);
    }
    put_in_place(std::move(full));
}

void FileSeries::put_in_place(NewFiles files) {
    // Changes to the folder meanwhile would hold up the disk.
    run_parallel(files.size(), [&](std::size_t index, std::size_t) { files[index]->finish(); });
    for (std::unique_ptr<NewFile>& file : files) {
        if (file->take_place()) continue;
        const Bytes bytes = read_file(file->name());
        const fs::path target = file->target();
        file.reset();
        write_in_place(target, {bytes});
    }
}

void FileSeries::finish() {
    put_in_place(std::exchange(waiting_, {}));
    for (const fs::path& folder : folders_)
        finish_folder(folder);
}

}  // namespace orvan
