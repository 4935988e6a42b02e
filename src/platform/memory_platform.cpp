/*
 * Gives MemoryPlatform a temporary data folder, made at the first request and removed with the
 * object, and a page capture that always fails.
 */
#include <cerrno>
#include <system_error>

#include "base/app_error.h"
#include "platform.h"

namespace orvan::platform {

namespace fs = std::filesystem;

MemoryPlatform::~MemoryPlatform() {
    // A destructor must not throw, so a folder that can't be removed stays behind silently.
    std::error_code ignored;
    if (!data_folder_.empty()) fs::remove_all(data_folder_, ignored);
}

fs::path MemoryPlatform::data_folder() {
    // Keeps two threads that ask first at the same time from making a folder each.
    const std::lock_guard lock(mutex_);
    if (data_folder_.empty()) {
        // mkdtemp() replaces the six X in place, so afterwards this text is the folder's real
        // path.
        std::string name = fs::temp_directory_path() / "orvanpdf-data-XXXXXX";
        if (::mkdtemp(name.data()) == nullptr) {
            throw fs::filesystem_error("mkdtemp", std::error_code(errno, std::generic_category()));
        }
        data_folder_ = name;
    }
    return data_folder_;
}

bool MemoryPlatform::capture_page(const std::string&, const std::filesystem::path&,
                                  const std::atomic<bool>&) {
    throw AppError("Could not open the capture window.");
}

}  // namespace orvan::platform
