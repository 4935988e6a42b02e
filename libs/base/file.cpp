#include "file.h"

#include <fcntl.h>
#include <sys/mman.h>
#include <sys/stat.h>
#include <unistd.h>

#include <algorithm>
#include <cerrno>
#include <cstdlib>
#include <system_error>
#include <utility>

#include "system_text.h"

namespace orvan {

namespace fs = std::filesystem;

namespace {

[[noreturn]] void fail() {
    throw FileError(errno);
}

class Descriptor {
  public:
    explicit Descriptor(int fd) : fd_(fd) {
        if (fd_ < 0) fail();
    }
    Descriptor(const Descriptor&) = delete;
    Descriptor& operator=(const Descriptor&) = delete;
    ~Descriptor() {
        if (fd_ >= 0) ::close(fd_);
    }
    int get() const { return fd_; }

    // Network file systems report a failed write only here.
    void close() {
        if (::close(std::exchange(fd_, -1)) != 0) fail();
    }

  private:
    int fd_;
};

using Parts = std::initializer_list<ByteView>;

void write_all(int fd, Parts parts) {
    for (ByteView bytes : parts) {
        while (!bytes.empty()) {
            const ssize_t written = ::write(fd, bytes.data(), bytes.size());
            if (written < 0 && errno == EINTR) continue;
            if (written < 0) fail();
            bytes = bytes.subspan(static_cast<std::size_t>(written));
        }
    }
    if (::fsync(fd) != 0 && errno != EINVAL && errno != ENOTSUP) fail();
}

void write_in_place(const fs::path& target, Parts parts) {
    Descriptor file(::open(target.c_str(), O_WRONLY | O_CREAT | O_TRUNC | O_CLOEXEC, 0666));
    write_all(file.get(), parts);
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

// The system hands memory out page by page, which for a long document takes longer than reading it.
// Large pages make it quick.
void prefer_large_pages(const Bytes& bytes) {
    constexpr std::uintptr_t page = 2 << 20;
    const auto begin = reinterpret_cast<std::uintptr_t>(bytes.data());
    const std::uintptr_t first = (begin + page - 1) / page * page;
    const std::uintptr_t end = (begin + bytes.capacity()) / page * page;
    if (first < end) ::madvise(reinterpret_cast<void*>(first), end - first, MADV_HUGEPAGE);
}

}  // namespace

FileError::FileError(int error_number)
    : std::runtime_error(system_text(error_number)), error_number_(error_number) {}

Bytes read_file(const fs::path& path, const std::function<void()>& pause_point) {
    const Descriptor file(::open(path.c_str(), O_RDONLY | O_CLOEXEC));
    struct stat status {};
    if (::fstat(file.get(), &status) != 0) fail();
    if (S_ISDIR(status.st_mode)) throw FileError(EISDIR);
    // The size is a hint only: files of /proc state none, and a file may grow meanwhile.
    Bytes bytes;
    bytes.reserve(static_cast<std::size_t>(status.st_size) + 1);
    prefer_large_pages(bytes);
    std::size_t used = 0;
    for (;;) {
        // In steps that stay in the processor's cache between being zeroed and being filled.
        constexpr std::size_t step = 256 << 10;
        if (used == bytes.capacity()) bytes.reserve(bytes.capacity() * 2 + 4096);
        if (used == bytes.size()) bytes.resize(std::min(used + step, bytes.capacity()));
        if (pause_point) pause_point();
        const ssize_t got = ::read(file.get(), bytes.data() + used, bytes.size() - used);
        if (got < 0 && errno == EINTR) continue;
        if (got < 0) fail();
        if (got == 0) break;
        used += static_cast<std::size_t>(got);
    }
    bytes.resize(used);
    return bytes;
}

void write_file(const fs::path& path, ByteView bytes) {
    write_joined_file(path, {bytes});
}

void write_joined_file(const fs::path& path, std::initializer_list<ByteView> parts) {
    const fs::path target = link_target(path);
    struct stat old {};
    const bool exists = ::stat(target.c_str(), &old) == 0;
    if (exists && S_ISDIR(old.st_mode)) throw FileError(EISDIR);
    if (exists && !S_ISREG(old.st_mode)) return write_in_place(target, parts);
    // Renaming would replace a file that the user has protected against writing.
    if (exists && ::access(target.c_str(), W_OK) != 0) fail();

    std::string temporary = (target.parent_path() / ".orvanpdf-XXXXXX").string();
    const int fd = ::mkostemp(temporary.data(), O_CLOEXEC);
    if (fd < 0) {
        if (exists && (errno == EACCES || errno == EPERM || errno == EROFS)) {
            return write_in_place(target, parts);
        }
        fail();
    }
    try {
        Descriptor file(fd);
        write_all(fd, parts);
        // A file of another owner keeps its mode at least; only root could give the owner back.
        if (exists && ::fchown(fd, old.st_uid, old.st_gid) != 0 && errno != EPERM) fail();
        if (::fchmod(fd, exists ? old.st_mode & 07777 : mode_for_new_file()) != 0) fail();
        file.close();
        if (::rename(temporary.c_str(), target.c_str()) != 0) fail();
    } catch (...) {
        ::unlink(temporary.c_str());
        throw;
    }
    // Without this a crash right after saving could bring the old folder entry back.
    const fs::path folder = target.has_parent_path() ? target.parent_path() : fs::path(".");
    const int folder_fd = ::open(folder.c_str(), O_RDONLY | O_DIRECTORY | O_CLOEXEC);
    if (folder_fd < 0) return;
    ::fsync(folder_fd);
    ::close(folder_fd);
}

}  // namespace orvan
