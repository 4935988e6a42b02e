/*
 * Turns a gzipped tar into a version folder of the engine and has the marker name it. Entries pass
 * one by one from libarchive's reader to its disk writer; on the way their places, link targets
 * and permissions are checked or rewritten. All of it goes into a staging folder beside the
 * versions, which is then renamed into its place, and the marker is written last. Failures while
 * unpacking, renaming or writing the marker come out as AppError.
 */
#include "engine_archive.h"

#include <sys/stat.h>

#include <stdexcept>

#include "base/app_error.h"
#include "base/archive.h"
#include "base/file.h"
#include "base/json_writer.h"
#include "base/system_text.h"
#include "base/uuid.h"
#include "engine.h"

namespace orvan::office {

namespace fs = std::filesystem;

namespace {

// Begins the names of staging folders and, since put_in_place appends "-former" to such a name,
// those of engines set aside. remove_leftovers finds both by it.
constexpr std::string_view staging_name = ".staging-";
constexpr std::size_t read_size = 32 << 10;

// Where an entry lies below the folder; empty when it would lead out of it, or holds nothing but
// what another system notes about a file ("._name").
fs::path safe_place(const char* name) {
    fs::path place;
    if (name == nullptr) return place;
    // relative_path() drops a leading slash, so "/opt/./x" becomes "opt/x". A ".." refuses the
    // whole name, even in "a/../b", which would end up inside.
    for (const fs::path& part : fs::path(name).relative_path()) {
        if (part == ".." || part.native().starts_with("._")) return {};
        if (!part.empty() && part != ".") place /= part;
    }
    return place;
}

// Steps up are counted before anything else: behind another link nobody knows where they lead.
bool stays_inside(const fs::path& link, const fs::path& target) {
    if (target.empty() || target.is_absolute()) return false;
    // The link's own name is no level: "a/b/c" leaves two, so "../../x" passes and "../../../x"
    // does not. This count needs a link path without "." or empty parts, as safe_place builds it.
    auto levels = std::distance(link.begin(), link.end()) - 1;
    bool has_gone_down = false;
    for (const fs::path& part : target) {
        if (part == "..") {
            // The count is tested before it is lowered, so a link at the top, with no levels, may
            // not go up at all. "lib/../x" is refused because "lib" may itself be a link.
            if (has_gone_down || levels-- == 0) return false;
        } else if (!part.empty() && part != ".") {
            has_gone_down = true;
        }
    }
    return true;
}

// Puts the entry's places below `folder`. False for what must not be written.
bool place_entry(archive_entry* entry, const fs::path& folder) {
    const fs::path place = safe_place(archive_entry_pathname(entry));
    if (place.empty()) return false;
    // A hard link names its original from the root of the archive, not from its own folder, so
    // that name is checked and moved below the folder like the entry's own. A symbolic link keeps
    // its target as written, because it is resolved from where the link lies.
    if (const char* original = archive_entry_hardlink(entry)) {
        const fs::path original_place = safe_place(original);
        if (original_place.empty()) return false;
        archive_entry_set_hardlink(entry, (folder / original_place).c_str());
    } else if (archive_entry_filetype(entry) == AE_IFLNK) {
        const char* target = archive_entry_symlink(entry);
        if (target == nullptr || !stays_inside(place, target)) return false;
    } else if (archive_entry_filetype(entry) == AE_IFDIR) {
        // Or the engine could not be removed again.
        archive_entry_set_perm(entry, (archive_entry_perm(entry) & 0777) | S_IRWXU);
    } else if (archive_entry_filetype(entry) == AE_IFREG) {
        // The mask drops the set-user-ID, set-group-ID and sticky bits: 04755 becomes 0755.
        archive_entry_set_perm(entry, archive_entry_perm(entry) & 0777);
    } else {
        // Devices, pipes and sockets end here; unpack skips them and goes on.
        return false;
    }
    archive_entry_set_pathname(entry, (folder / place).c_str());
    return true;
}

// Each block is written at the offset it was read with, so holes in a sparse file need no data.
// Anything but ARCHIVE_OK from the reader, a warning included, goes to fail.
void copy_contents(archive* in, archive* out) {
    const void* data = nullptr;
    std::size_t size = 0;
    la_int64_t offset = 0;
    for (;;) {
        const int result = archive_read_data_block(in, &data, &size, &offset);
        if (result == ARCHIVE_EOF) return;
        if (result != ARCHIVE_OK) fail(in);
        if (archive_write_data_block(out, data, size, offset) < 0) fail(out);
    }
}

void unpack(const fs::path& path, const fs::path& folder) {
    const Archive in(archive_read_new());
    const Archive out(archive_write_disk_new());
    if (!in || !out) throw std::bad_alloc();
    archive_read_support_filter_gzip(in.get());
    archive_read_support_format_tar(in.get());
    // With ARCHIVE_EXTRACT_PERM the modes apply as the archive has them, whatever the umask;
    // place_entry has masked them before.
    archive_write_disk_set_options(out.get(), ARCHIVE_EXTRACT_PERM | ARCHIVE_EXTRACT_TIME |
                                                  ARCHIVE_EXTRACT_SECURE_SYMLINKS |
                                                  ARCHIVE_EXTRACT_SECURE_NODOTDOT);
    require(archive_read_open_filename(in.get(), path.c_str(), read_size), in.get());
    for (archive_entry* entry = nullptr;;) {
        const int result = archive_read_next_header(in.get(), &entry);
        if (result == ARCHIVE_EOF) break;
        require(result, in.get());
        // The contents of a skipped entry need no reading, as the next call for a header passes
        // over them.
        if (!place_entry(entry, folder)) continue;
        require(archive_write_header(out.get(), entry), out.get());
        copy_contents(in.get(), out.get());
        require(archive_write_finish_entry(out.get()), out.get());
    }
    // libarchive sets the final times and modes of folders when it closes, so errors can still
    // turn up here.
    require(archive_write_close(out.get()), out.get());
}

// Runs before the new staging folder is made, which would otherwise match the prefix too. What
// cannot be removed stays and does not stop the install.
void remove_leftovers(const fs::path& engine_folder) {
    std::error_code error;
    for (fs::directory_iterator entry(engine_folder, error), end; !error && entry != end;
         entry.increment(error)) {
        std::error_code ignored;
        if (entry->path().filename().string().starts_with(staging_name) &&
            entry->is_directory(ignored)) {
            fs::remove_all(entry->path(), ignored);
        }
    }
}

// The former engine steps aside, and comes back when its successor cannot take the place.
void put_in_place(const fs::path& staging, const fs::path& target) {
    std::error_code error;
    const fs::path former = staging.string() + "-former";
    // symlink_status does not follow links, so a dangling one in the target's place is moved aside
    // as well.
    const bool has_former = fs::exists(fs::symlink_status(target, error));
    if (has_former) fs::rename(target, former, error);
    // The status call may leave an error for a target that does not exist. Without a former engine
    // that is no failure, hence both conditions.
    if (has_former && error) {
        throw AppError("Could not replace the old engine: " + system_text(error.value()));
    }
    fs::rename(staging, target, error);
    std::error_code ignored;
    if (error) {
        // The way back reports into `ignored`, so that the message below still tells why the first
        // rename failed.
        if (has_former) fs::rename(former, target, ignored);
        throw AppError("Could not finalize the engine install: " + system_text(error.value()));
    }
    fs::remove_all(former, ignored);
}

}  // namespace

void unpack_component(const fs::path& engine_folder, const fs::path& archive,
                      const std::string& version) {
    remove_leftovers(engine_folder);
    // Lies in the engine folder itself, because a rename cannot cross file systems.
    const fs::path staging = engine_folder / (std::string(staging_name) + random_uuid());
    try {
        fs::create_directory(staging);
        // Unpacking trusts no link on its way, and the user's folder may stand behind one.
        unpack(archive, fs::canonical(staging));
    } catch (const std::exception& error) {
        std::error_code ignored;
        fs::remove_all(staging, ignored);
        throw AppError(std::string("Could not unpack the component: ") + error.what());
    }
    put_in_place(staging, engine_folder / version);

    // Written once the folder is in place: an install that breaks off while unpacking leaves the
    // marker as it was.
    const std::string marker = JsonWriter().object({{"version", version}}).text();
    try {
        write_file(engine_folder / marker_name, as_bytes(marker));
    } catch (const FileError& error) {
        throw AppError(std::string("Could not write the engine marker: ") + error.what());
    }
}

}  // namespace orvan::office
