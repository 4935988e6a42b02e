#include "wiping_delete.h"

#include <malloc.h>

#include <atomic>
#include <cstdlib>
#include <cstring>
#include <new>

namespace orvan {

namespace {

std::atomic<bool> is_wiping = false;

}  // namespace

void wipe_freed_memory() {
    is_wiping = true;
}

}  // namespace orvan

#if !defined(__SANITIZE_ADDRESS__)

void operator delete(void* memory) noexcept {
    // No copy of a password is larger, and whole pictures and files would take long.
    constexpr std::size_t largest_secret = 16 << 10;
    if (orvan::is_wiping.load(std::memory_order_relaxed)) {
        const std::size_t size = ::malloc_usable_size(memory);
        if (size <= largest_secret) ::explicit_bzero(memory, size);
    }
    std::free(memory);  // where the standard library's operator new has it from
}

void operator delete(void* memory, std::size_t) noexcept {
    ::operator delete(memory);
}

#endif
