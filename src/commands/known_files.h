#pragma once

#include <sys/types.h>

#include <cstdint>
#include <filesystem>
#include <memory>
#include <optional>
#include <string>
#include <unordered_map>

#include "base/bytes.h"

namespace orvan::commands {

// Tells a file on the disk from another one in its place, and from itself after a change.
struct FileMark {
    dev_t device = 0;
    ino_t number = 0;
    off_t size = 0;
    std::int64_t changed_ns = 0;  // in whatever way: contents, rights or name

    static std::optional<FileMark> of(const std::filesystem::path& path);  // none: no such file
    bool operator==(const FileMark&) const = default;
};

// A file as it was when a document was read from it or written to it.
struct KnownFile {
    std::optional<FileMark> mark;
    std::weak_ptr<const Bytes> contents;  // as long as the document itself needs them
};

// The files of one document by path: it may have been saved under several names.
using KnownFiles = std::unordered_map<std::string, KnownFile>;

// Whether something else stands at `path` now. When only the file's mark is another one, as after a
// change of rights, the contents decide.
bool is_replaced(const KnownFile& file, const std::filesystem::path& path);

}  // namespace orvan::commands
