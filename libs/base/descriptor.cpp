/*
 * Owns a file descriptor and turns failed system calls into FileError. A Descriptor holds an open
 * file from construction until close() or its destructor.
 */
#include "descriptor.h"

#include <fcntl.h>
#include <unistd.h>

#include <cerrno>
#include <utility>

#include "file.h"

namespace orvan {

// Must come right after the failed call, before anything else can change errno.
void throw_file_error() {
    throw FileError(errno);
}

Descriptor::Descriptor(int fd) : fd_(fd) {
    if (fd_ < 0) throw_file_error();
}

Descriptor::Descriptor(const std::filesystem::path& path, int flags)
    : Descriptor(::open(path.c_str(), flags | O_CLOEXEC)) {}

Descriptor::~Descriptor() {
    if (fd_ >= 0) ::close(fd_);
}

void Descriptor::write_all(ByteView bytes) const {
    // write() may take only part: if 4 of 10 bytes are written, the next round offers the other 6.
    while (!bytes.empty()) {
        const ssize_t written = ::write(fd_, bytes.data(), bytes.size());
        if (written < 0 && errno == EINTR) continue;
        if (written < 0) throw_file_error();
        bytes = bytes.subspan(static_cast<std::size_t>(written));
    }
}

struct stat Descriptor::status() const {
    struct stat status {};
    if (::fstat(fd_, &status) != 0) throw_file_error();
    return status;
}

void Descriptor::close() {
    // The member is -1 before the result is known, so the destructor won't close the number again
    // if this throws.
    if (::close(std::exchange(fd_, -1)) != 0) throw_file_error();
}

std::optional<struct stat> regular_file_status(const std::filesystem::path& path) {
    // The system reads a name up to there only, and would take another file.
    if (path.native().find('\0') != std::string::npos) {
        throw FileError(EINVAL, "The file name is not valid");
    }
    struct stat status {};
    if (::stat(path.c_str(), &status) != 0) {
        // Only a missing file gives an empty result; other failures, such as a forbidden folder,
        // throw.
        if (errno == ENOENT) return std::nullopt;
        throw_file_error();
    }
    if (S_ISDIR(status.st_mode)) throw FileError(EISDIR);
    if (!S_ISREG(status.st_mode)) throw FileError(EINVAL, "Not a regular file");
    return status;
}

}  // namespace orvan
