/*
 * Keeps byte arrays under rising numbers and lets those that begin alike share one buffer. keep()
 * compares the new bytes with the buffers in use and moves entries to the longest that fits;
 * copy() cuts an entry's own length out again. One mutex guards the entries and the counter.
 */
#include "kept_bytes.h"

#include <algorithm>
#include <cstring>

namespace orvan::app {

namespace {

// How many bytes both begin with.
std::size_t common_size(const Bytes& a, const Bytes& b) {
    constexpr std::size_t step = 1 << 16;
    const std::size_t size = std::min(a.size(), b.size());
    std::size_t at = 0;
    // Compares 64 KiB at a time, and the loop below finds the exact byte. The subtraction cannot
    // wrap, since at stays within size.
    while (size - at >= step && std::memcmp(&a[at], &b[at], step) == 0)
        at += step;
    while (at < size && a[at] == b[at])
        ++at;
    return at;
}

}  // namespace

KeptBytes::Kept KeptBytes::keep(const SharedBytes& bytes) {
    const std::lock_guard lock(mutex_);
    std::map<SharedBytes, std::size_t> common;  // with what is kept
    for (const auto& [number, kept] : kept_)
        if (!common.contains(kept.of)) common[kept.of] = common_size(*kept.of, *bytes);

    Beginning added{bytes, bytes->size()};
    // A kept buffer that begins with all the new bytes serves the new entry too.
    for (const auto& [longer, size] : common)
        if (size == bytes->size()) added.of = longer;

    std::size_t known = 0;  // the largest kept state that it begins with
    for (auto& [number, kept] : kept_) {
        // The entry's own length counts, not its buffer's: if 80 bytes are common, an entry of 70
        // moves and one of 90 stays.
        if (kept.size > common[kept.of]) continue;
        kept.of = added.of;
        known = std::max(known, kept.size);
    }
    kept_.emplace(++last_, added);
    // After a kept state of 100 bytes, a new one of 120 that begins with it reports 20.
    return {last_, added.of == bytes ? bytes->size() - known : 0};
}

std::optional<Bytes> KeptBytes::copy(std::uint64_t number) const {
    const std::lock_guard lock(mutex_);
    const auto entry = kept_.find(number);
    if (entry == kept_.end()) return std::nullopt;
    const auto& [of, size] = entry->second;
    return Bytes(of->begin(), of->begin() + static_cast<std::ptrdiff_t>(size));
}

void KeptBytes::release(std::uint64_t number) {
    const std::lock_guard lock(mutex_);
    kept_.erase(number);
}

void KeptBytes::release_all_but(const std::vector<std::uint64_t>& numbers) {
    const std::lock_guard lock(mutex_);
    std::erase_if(kept_, [&](const auto& entry) {
        return std::ranges::find(numbers, entry.first) == numbers.end();
    });
}

}  // namespace orvan::app
