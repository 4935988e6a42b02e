#pragma once

#include <cstdint>
#include <mutex>
#include <unordered_map>

#include "base/bytes.h"

namespace orvan::pdf {

// The packed texts of a document's pages, for the next search. They hold for one version of the
// document; asking for another empties the cache. For any thread.
class PageTextCache {
  public:
    // Null when it is not here.
    SharedBytes find(std::uint64_t version, std::size_t page);

    // Once it is full it stays as it is: a search walks over all pages, and would otherwise drop
    // each one shortly before the next search comes to it.
    void keep(std::uint64_t version, std::size_t page, SharedBytes text);

  private:
    static constexpr std::size_t most_bytes = std::size_t{96} << 20;  // some 10,000 full pages

    bool is_present(std::uint64_t version);

    std::mutex mutex_;
    std::unordered_map<std::size_t, SharedBytes> pages_;
    std::size_t size_ = 0;
    std::uint64_t version_ = 0;
};

}  // namespace orvan::pdf
