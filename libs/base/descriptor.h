#pragma once

#include <sys/stat.h>

#include <filesystem>
#include <optional>

#include "bytes.h"

namespace orvan {

// Throws what the last system call has failed with.
[[noreturn]] void throw_file_error();

// An open file.
class Descriptor {
  public:
    explicit Descriptor(int fd);
    Descriptor(const std::filesystem::path& path, int flags);
    Descriptor(const Descriptor&) = delete;
    Descriptor& operator=(const Descriptor&) = delete;
    ~Descriptor();

    int get() const { return fd_; }
    void write_all(ByteView bytes) const;
    struct stat status() const;

    // Network file systems report a failed write only here.
    void close();

  private:
    int fd_;
};

// None when there is no such file. Throws for everything that is no regular file: a device may have
// no end, and opening a pipe may wait for ever.
std::optional<struct stat> regular_file_status(const std::filesystem::path& path);

}  // namespace orvan
