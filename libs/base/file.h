#pragma once

#include <filesystem>
#include <functional>
#include <memory>
#include <mutex>
#include <set>
#include <stdexcept>
#include <string>
#include <vector>

#include "bytes.h"

namespace orvan {

// what() is the system's own text, such as "No such file or directory"; callers put their words
// before it.
class FileError : public std::runtime_error {
  public:
    explicit FileError(int error_number);
    FileError(int error_number, const std::string& text);  // where the system has no fitting text
    int error_number() const { return error_number_; }

  private:
    int error_number_;
};

// Only of regular files. Calls `pause_point` before every 2 MiB; it may throw to stop.
Bytes read_file(const std::filesystem::path& path, const std::function<void()>& pause_point = {});

// The one way in which a user's file is written. The bytes go into a temporary file beside the
// target, are flushed to the disk and take the target's place in one step, so a full disk or a
// crash leaves the old file whole. Writes through a symbolic link.
//
// Where that cannot be done, or would change who may read the file, the bytes go into the file
// itself. Then, too, a full disk leaves the old contents; only a crash in that moment does not.
void write_file(const std::filesystem::path& path, ByteView bytes);

// The same for parts that follow one another in the file, such as a document and what is added to
// it, without joining them in memory.
void write_joined_file(const std::filesystem::path& path, std::initializer_list<ByteView> parts);

// Many files, written from any threads. Each is as safe as with write_file(), but the disk takes
// many at once, which is much faster. Those that have not got their places by the end are gone.
class FileSeries {
  public:
    FileSeries();
    ~FileSeries();
    void write(const std::filesystem::path& path, ByteView bytes);
    void finish();  // then all are in place

    class NewFile;

  private:
    using NewFiles = std::vector<std::unique_ptr<NewFile>>;
    static void put_in_place(NewFiles files);

    std::mutex mutex_;
    NewFiles waiting_;
    std::set<std::filesystem::path> folders_;  // that have got new files
};

}  // namespace orvan
