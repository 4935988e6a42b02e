/*
 * Keeps the state shared between commands: cancel flags of jobs, cleanup of print copies, and the
 * check whether a file was replaced. A job holds its flag by shared pointer, so cancelling through
 * the registry reaches it, and finish only drops the registry's share.
 */
#include "app_state.h"

#include <sys/stat.h>

#include "base/file.h"

namespace orvan::commands {

CancelFlag JobRegistry::start(std::uint64_t job_id) {
    auto flag = std::make_shared<std::atomic<bool>>(false);
    flags_.with([&](auto& flags) { flags.insert_or_assign(job_id, flag); });
    return flag;
}

void JobRegistry::finish(std::uint64_t job_id) {
    flags_.with([&](auto& flags) { flags.erase(job_id); });
}

bool JobRegistry::cancel(std::uint64_t job_id) {
    return flags_.with([&](auto& flags) {
        const auto entry = flags.find(job_id);
        if (entry == flags.end()) return false;
        entry->second->store(true, std::memory_order_relaxed);
        return true;
    });
}

void JobRegistry::cancel_all() {
    flags_.with([](auto& flags) {
        for (const auto& [id, flag] : flags)
            flag->store(true, std::memory_order_relaxed);
    });
}

AppState::~AppState() {
    // Moved out first, so that the two locks are not held together; the entries live on in this
    // local until the files are deleted.
    const auto copies = print_docs.with([](auto& open) { return std::move(open); });
    docs.with([&](const auto& paths) {
        for (const auto& [id, in_use] : copies) {
            const auto path = paths.find(id);
            std::error_code ignored;
            if (path != paths.end()) std::filesystem::remove(path->second, ignored);
        }
    });
}

std::optional<FileMark> FileMark::of(const std::filesystem::path& path) {
    struct stat status {};
    if (::stat(path.c_str(), &status) != 0) return std::nullopt;
    // One count of nanoseconds: 2 s and 5 ns become 2000000005.
    return FileMark{status.st_dev, status.st_ino, status.st_size,
                    status.st_ctim.tv_sec * 1'000'000'000 + status.st_ctim.tv_nsec};
}

bool is_replaced(const KnownFile& file, const std::filesystem::path& path) {
    const std::optional<FileMark> now = FileMark::of(path);
    // A missing file does not count as replaced, and an equal mark spares reading the contents.
    if (!now || now == file.mark) return false;
    // Once the document has let go of its bytes there is nothing to compare, and the file counts
    // as replaced.
    const SharedBytes contents = file.contents.lock();
    if (!contents || contents->size() != static_cast<std::size_t>(now->size)) return true;
    try {
        return read_file(path) != *contents;
    } catch (const FileError&) {
        return true;
    }
}

}  // namespace orvan::commands
