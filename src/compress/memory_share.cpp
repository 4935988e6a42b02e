/*
 * Holds part of the pool's memory for as long as the object lives; the constructor blocks until
 * that much is free.
 */
#include "memory_share.h"

#include <algorithm>

namespace orvan::compress {

// Without the cap, a request above the pool's size would wait forever.
MemoryShare::MemoryShare(MemoryPool& pool, std::uint64_t size)
    : pool_(pool), size_(std::min(size, pool.size_)) {
    std::unique_lock lock(pool_.mutex_);
    pool_.changed_.wait(lock, [this] { return pool_.free_ >= size_; });
    pool_.free_ -= size_;
}

MemoryShare::~MemoryShare() {
    {
        const std::lock_guard lock(pool_.mutex_);
        pool_.free_ += size_;
    }
    // Waiters need different amounts, so all check again.
    pool_.changed_.notify_all();
}

}  // namespace orvan::compress
