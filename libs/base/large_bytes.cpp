/*
 * Reserves the room, then asks for large pages over the aligned part of it.
 */
#include "large_bytes.h"

#include <sys/mman.h>

namespace orvan {

void reserve_for_file(Bytes& bytes, std::size_t size) {
    constexpr std::size_t large_page = std::size_t{2} << 20;
    bytes.reserve(size);
    // From twice the size on, one whole large page fits wherever the block begins; with less, last
    // - first could wrap around.
    if (size < 2 * large_page) return;
    const auto begin = reinterpret_cast<std::uintptr_t>(bytes.data());
    const std::uintptr_t first = (begin + large_page - 1) / large_page * large_page;
    const std::uintptr_t last = (begin + bytes.capacity()) / large_page * large_page;
    // A wish only: without it everything works as well.
    ::madvise(reinterpret_cast<void*>(first), last - first, MADV_HUGEPAGE);
}

}  // namespace orvan
