/*
 * Makes private temporary folders that go with their objects, and sweeps up what killed processes
 * left. A shared flock, held through InUse, marks an entry as needed. The sweep deletes an entry
 * only if its name fits and it gets an exclusive lock, which the kernel refuses while another
 * descriptor holds a shared one. Locks end with their process, so a killed owner protects nothing.
 */
#include "work_folder.h"

#include <fcntl.h>
#include <sys/file.h>
#include <sys/stat.h>
#include <unistd.h>

#include <algorithm>
#include <cerrno>
#include <ctime>

#include "app_error.h"
#include "file.h"
#include "system_text.h"
#include "uuid.h"

namespace orvan {

namespace fs = std::filesystem;

namespace {

constexpr std::size_t uuid_size = 36;

// "orvanpdf-ocr-UUID", "orvanpdf-print-UUID.pdf"
bool has_private_name(const fs::path& path) {
    const std::string name = path.stem().string();
    if (!name.starts_with("orvanpdf-") || name.starts_with("orvanpdf-create-")) return false;
    // The stem has lost ".pdf", so both kinds of name must end in a dash and 36 characters.
    if (name.size() <= uuid_size || name[name.size() - uuid_size - 1] != '-') return false;
    const std::string_view id = std::string_view(name).substr(name.size() - uuid_size);
    return id.find_first_not_of("0123456789abcdef-") == id.npos;
}

// Its maker locks it a moment after making it.
constexpr std::time_t safe_age = 2;  // seconds

bool is_abandoned(const fs::path& path) {
    try {
        // O_NOFOLLOW refuses a symbolic link under a fitting name, and O_NONBLOCK keeps a FIFO
        // from stalling the sweep.
        const Descriptor entry(path, O_RDONLY | O_NOFOLLOW | O_NONBLOCK);
        const struct stat status = entry.status();
        return status.st_uid == ::geteuid() && status.st_mtime + safe_age < std::time(nullptr) &&
               ::flock(entry.get(), LOCK_EX | LOCK_NB) == 0;
    } catch (const FileError&) {
        return false;  // somebody else's, or gone
    }
}

}  // namespace

InUse::InUse(const fs::path& path) : locked_(path, O_RDONLY) {
    if (::flock(locked_.get(), LOCK_SH | LOCK_NB) != 0) throw_file_error();
}

WorkFolder::WorkFolder(const std::string& name, const std::string& failure) {
    std::error_code error;
    path_ = fs::temp_directory_path(error) / (name + random_uuid());
    if (error || ::mkdir(path_.c_str(), 0700) != 0) {
        throw AppError(failure + system_text(error ? error.value() : errno));
    }
    try {
        in_use_.emplace(path_);
    } catch (const FileError& unusable) {
        ::rmdir(path_.c_str());
        throw AppError(failure + unusable.what());
    }
}

WorkFolder::~WorkFolder() {
    std::error_code ignored;
    // Members are destroyed after this body, so the lock still holds while the files go.
    fs::remove_all(path_, ignored);
}

void clear_leftovers() {
    std::error_code error;
    const fs::path folder = fs::temp_directory_path(error);
    for (fs::directory_iterator entry(folder, error), end; !error && entry != end;
         entry.increment(error)) {
        const fs::path& path = entry->path();
        std::error_code ignored;
        if (has_private_name(path) && is_abandoned(path)) fs::remove_all(path, ignored);
    }
}

}  // namespace orvan
