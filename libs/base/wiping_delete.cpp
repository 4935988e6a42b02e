// Passwords pass through many hands: the text of a command, its parser, QPDF, which makes dozens of
// copies to derive a key. None of them wipes its memory, so what is given back is wiped here, for
// the whole program and the C++ libraries that it loads.

#include <malloc.h>

#include <cstdlib>
#include <cstring>
#include <new>

#if !defined(__SANITIZE_ADDRESS__)

void operator delete(void* memory) noexcept {
    // No copy is larger, and wiping whole pictures and files would take time.
    constexpr std::size_t largest_secret = 16 << 10;
    const std::size_t size = ::malloc_usable_size(memory);
    if (size <= largest_secret) ::explicit_bzero(memory, size);
    std::free(memory);  // where the standard library's operator new has it from
}

void operator delete(void* memory, std::size_t) noexcept {
    ::operator delete(memory);
}

#endif
