#include "stack_room.h"

#include <pthread.h>

#include <algorithm>
#include <cstddef>
#include <cstdint>

namespace orvan {

namespace {

constexpr std::size_t needed_room = 512 * 1024;  // to catch the exception and go on

// The lowest address that recursions may come to.
std::uintptr_t find_floor() {
    pthread_attr_t attributes;
    if (::pthread_getattr_np(::pthread_self(), &attributes) != 0) return 0;
    void* lowest = nullptr;
    std::size_t size = 0;
    const bool is_known = ::pthread_attr_getstack(&attributes, &lowest, &size) == 0;
    ::pthread_attr_destroy(&attributes);
    if (!is_known) return 0;
    return reinterpret_cast<std::uintptr_t>(lowest) + std::min(needed_room, size / 2);
}

}  // namespace

bool stack_is_nearly_full() {
    thread_local const std::uintptr_t floor = find_floor();
    return reinterpret_cast<std::uintptr_t>(__builtin_frame_address(0)) < floor;
}

}  // namespace orvan
