#pragma once

#include <condition_variable>
#include <cstdint>
#include <mutex>

namespace orvan::compress {

// Memory that workers share. Each can hold one picture of an ordinary page at the same time; larger
// ones wait for each other.
class MemoryPool {
  public:
    explicit MemoryPool(std::uint64_t size) : size_(size), free_(size) {}

  private:
    friend class MemoryShare;

    const std::uint64_t size_;
    std::uint64_t free_;
    std::mutex mutex_;
    std::condition_variable changed_;
};

// Who needs more than there is gets everything, alone.
class MemoryShare {
  public:
    MemoryShare(MemoryPool& pool, std::uint64_t size);
    ~MemoryShare();
    MemoryShare(const MemoryShare&) = delete;
    MemoryShare& operator=(const MemoryShare&) = delete;

  private:
    MemoryPool& pool_;
    const std::uint64_t size_;
};

}  // namespace orvan::compress
