#pragma once

#include <filesystem>
#include <functional>
#include <stdexcept>
#include <string>

#include "bytes.h"

namespace orvan {

// what() is the system's own text, such as "No such file or directory"; callers put their words
// before it.
class FileError : public std::runtime_error {
  public:
    explicit FileError(int error_number);
    int error_number() const { return error_number_; }

  private:
    int error_number_;
};

// Calls `pause_point` before every 2 MiB; it may throw to stop.
Bytes read_file(const std::filesystem::path& path, const std::function<void()>& pause_point = {});

// The one way in which a user's file is written. The bytes go into a temporary file beside the
// target, are flushed to the disk and take the target's place in one step, so a full disk or a
// crash leaves the old file whole. Keeps the target's mode, writes through a symbolic link, and
// falls back to writing in place where the folder takes no new files but the file itself can be
// written.
void write_file(const std::filesystem::path& path, ByteView bytes);

// The same for parts that follow one another in the file, such as a document and what is added to
// it, without joining them in memory.
void write_joined_file(const std::filesystem::path& path, std::initializer_list<ByteView> parts);

}  // namespace orvan
