/*
 * Checks, keeps or discards a captured PDF, turning file errors into AppError.
 */
#include "captured_pdf.h"

#include <unistd.h>

#include <cerrno>

#include "base/app_error.h"
#include "base/file.h"
#include "base/system_text.h"

namespace orvan::print {

namespace {

template <typename Work>
auto with_file_errors(Work work) {
    try {
        return work();
    } catch (const FileError& error) {
        throw AppError(std::string("File error: ") + error.what());
    }
}

}  // namespace

void validate_captured_pdf(const std::filesystem::path& path) {
    const Bytes file = with_file_errors([&] { return read_file(path); });
    // Only the first five bytes are looked at; a file that begins so may still be damaged further
    // on.
    if (!as_text(file).starts_with("%PDF-")) throw AppError(AppError::InvalidPdf);
}

void finalize_print_capture(const std::filesystem::path& captured,
                            const std::filesystem::path& target) {
    // Like every file of the user's: what stood there before is whole until the new one is.
    with_file_errors([&] { write_file(target, read_file(captured)); });
    std::error_code same_file;
    // If both paths name the same file, unlinking would delete what was just saved. A failure to
    // remove the capture is ignored, since the target is already written.
    if (!std::filesystem::equivalent(captured, target, same_file)) ::unlink(captured.c_str());
}

void discard_print_capture(const std::filesystem::path& captured) {
    // A file that is already gone counts as discarded.
    if (::unlink(captured.c_str()) != 0 && errno != ENOENT) {
        throw AppError("File error: " + system_text(errno));
    }
}

}  // namespace orvan::print
