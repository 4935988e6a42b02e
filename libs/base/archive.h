/*
 * Makes libarchive's C functions fit for C++: the functions in use are listed with the library
 * that holds them, a smart pointer owns the handle, and result codes become exceptions. The list
 * covers reading archives and writing entries to disk. An error's text belongs to its handle, so
 * fail() and require() have to be called while the handle is still alive.
 */
#pragma once

#include <archive.h>
#include <archive_entry.h>

#include <memory>
#include <stdexcept>

#include "late_function.h"

namespace orvan {

LATE("libarchive.so.13", archive_entry_filetype);
LATE("libarchive.so.13", archive_entry_hardlink);
LATE("libarchive.so.13", archive_entry_pathname);
LATE("libarchive.so.13", archive_entry_pathname_utf8);
LATE("libarchive.so.13", archive_entry_perm);
LATE("libarchive.so.13", archive_entry_set_hardlink);
LATE("libarchive.so.13", archive_entry_set_pathname);
LATE("libarchive.so.13", archive_entry_set_perm);
LATE("libarchive.so.13", archive_entry_symlink);
LATE("libarchive.so.13", archive_error_string);
LATE("libarchive.so.13", archive_free);
LATE("libarchive.so.13", archive_read_data_block);
LATE("libarchive.so.13", archive_read_new);
LATE("libarchive.so.13", archive_read_next_header);
LATE("libarchive.so.13", archive_read_open_filename);
LATE("libarchive.so.13", archive_read_open_memory);
LATE("libarchive.so.13", archive_read_support_filter_bzip2);
LATE("libarchive.so.13", archive_read_support_filter_gzip);
LATE("libarchive.so.13", archive_read_support_filter_xz);
LATE("libarchive.so.13", archive_read_support_filter_zstd);
LATE("libarchive.so.13", archive_read_support_format_7zip);
LATE("libarchive.so.13", archive_read_support_format_rar);
LATE("libarchive.so.13", archive_read_support_format_rar5);
// Raw takes input that no other format claims as one single entry, such as a lone file that was
// merely compressed.
LATE("libarchive.so.13", archive_read_support_format_raw);
LATE("libarchive.so.13", archive_read_support_format_tar);
LATE("libarchive.so.13", archive_read_support_format_zip);
LATE("libarchive.so.13", archive_write_close);
LATE("libarchive.so.13", archive_write_data_block);
// This handle creates files and folders on disk; it doesn't write an archive.
LATE("libarchive.so.13", archive_write_disk_new);
LATE("libarchive.so.13", archive_write_disk_set_options);
LATE("libarchive.so.13", archive_write_finish_entry);
LATE("libarchive.so.13", archive_write_header);

// archive_free() takes handles for reading and for writing alike, so one deleter does for both.
struct ArchiveCloser {
    void operator()(archive* handle) const { archive_free(handle); }
};
using Archive = std::unique_ptr<archive, ArchiveCloser>;

// The exception copies the reason, which may therefore outlive the handle. libarchive gives null
// when it has set no error text, hence the fallback.
[[noreturn]] inline void fail(archive* handle) {
    const char* reason = archive_error_string(handle);
    throw std::runtime_error(reason ? reason : "the archive is damaged");
}

// Throws what libarchive has to say. Not for data: here warnings are about times and the like,
// there about bytes that are wrong.
inline void require(int result, archive* handle) {
    // ARCHIVE_EOF throws here as well, so a loop over the headers has to look for the end before
    // it calls this.
    if (result != ARCHIVE_OK && result != ARCHIVE_WARN) fail(handle);
}

}  // namespace orvan
