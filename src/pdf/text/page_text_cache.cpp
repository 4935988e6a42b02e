#include "page_text_cache.h"

#include "base/forked_server.h"

namespace orvan::pdf {

SharedBytes PageTextCache::find(std::uint64_t version, std::size_t page) {
    std::unique_lock lock(mutex_, std::try_to_lock);
    // A copy of the process lacks the thread that would let go of it.
    if (!lock && ForkedServer::is_here()) return nullptr;
    if (!lock) lock.lock();
    if (!is_present(version)) return nullptr;
    const auto found = pages_.find(page);
    return found == pages_.end() ? nullptr : found->second;
}

void PageTextCache::keep(std::uint64_t version, std::size_t page, SharedBytes text) {
    const std::lock_guard lock(mutex_);
    if (!is_present(version) || size_ + text->size() > most_bytes) return;
    if (pages_.try_emplace(page, text).second) size_ += text->size();
}

// False for the version before a change, which a slow reader may still come with.
bool PageTextCache::is_present(std::uint64_t version) {
    if (version > version_) {
        pages_.clear();
        size_ = 0;
        version_ = version;
    }
    return version == version_;
}

}  // namespace orvan::pdf
