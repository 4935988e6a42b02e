/*
 * Names, writes and deletes the temporary files that new documents begin as. The prefix ties the
 * two ends together: temp_create_path puts it before a random name, and discard_temp_pdf deletes
 * nothing without it.
 */
#include "temp_files.h"

#include <fcntl.h>
#include <unistd.h>

#include <algorithm>
#include <cerrno>
#include <cstdlib>

#include "base/app_error.h"
#include "base/descriptor.h"
#include "base/file.h"
#include "base/system_text.h"
#include "base/uuid.h"

namespace orvan::create {

namespace {

constexpr std::string_view prefix = "orvanpdf-create-";

[[noreturn]] void fail(int error) {
    throw AppError("File error: " + system_text(error));
}

bool lies_in(const std::filesystem::path& path, const std::filesystem::path& folder) {
    const auto [in_folder, in_path] =
        std::mismatch(folder.begin(), folder.end(), path.begin(), path.end());
    // A folder written as "/tmp/" ends in an empty element that "/tmp/a.pdf" has no match for.
    // Stopping at that last element counts as inside too.
    return in_folder == folder.end() ||
           (in_folder->empty() && std::next(in_folder) == folder.end());
}

}  // namespace

std::filesystem::path temp_folder() {
    const char* folder = std::getenv("TMPDIR");
    return folder && *folder ? folder : "/tmp";
}

std::filesystem::path temp_create_path(const char* extension) {
    return temp_folder() / (std::string(prefix) + random_uuid() + "." + extension);
}

void write_private_file(const std::filesystem::path& path, ByteView contents) {
    // O_EXCL refuses a name that is taken, even by a symbolic link, and the mode holds from the
    // file's first moment.
    const int fd = ::open(path.c_str(), O_WRONLY | O_CREAT | O_EXCL | O_CLOEXEC, 0600);
    if (fd < 0) fail(errno);
    Descriptor file(fd);
    try {
        file.write_all(contents);
        file.close();
    } catch (const FileError& error) {
        ::unlink(path.c_str());
        // The number comes from the exception, since unlink may have changed errno.
        fail(error.error_number());
    }
}

std::filesystem::path store_temp_pdf(ByteView pdf) {
    const std::filesystem::path path = temp_create_path("pdf");
    write_private_file(path, pdf);
    return path;
}

void discard_temp_pdf(const std::filesystem::path& path) {
    // lies_in compares names only, so "/tmp/../etc" would pass for a path in "/tmp".
    const bool climbs = std::find(path.begin(), path.end(), "..") != path.end();
    const bool is_ours = path.filename().string().starts_with(prefix);
    if (climbs || !is_ours || !lies_in(path, temp_folder())) {
        throw AppError("Not a OrvanPDF temporary file.");
    }
    if (::unlink(path.c_str()) != 0 && errno != ENOENT) fail(errno);
}

}  // namespace orvan::create
