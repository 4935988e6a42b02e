#pragma once

#include <archive.h>

#include <memory>
#include <stdexcept>

namespace orvan {

// For libraries that link libarchive.

struct ArchiveCloser {
    void operator()(archive* handle) const { archive_free(handle); }
};
using Archive = std::unique_ptr<archive, ArchiveCloser>;

// Throws what libarchive has to say. Warnings are about times and the like.
inline void require(int result, archive* handle) {
    if (result == ARCHIVE_OK || result == ARCHIVE_WARN) return;
    const char* reason = archive_error_string(handle);
    throw std::runtime_error(reason ? reason : "the archive is damaged");
}

}  // namespace orvan
