#pragma once

#include <algorithm>
#include <cstdint>
#include <map>
#include <mutex>
#include <vector>

#include "base/bytes.h"

namespace orvan::app {

// Byte arrays of answers, such as undo snapshots. The page only ever hands them back to a command,
// and a document of 100 MB takes seconds on its way into the web view: so they stay here, and the
// page holds their number.
class KeptBytes {
  public:
    std::uint64_t keep(SharedBytes bytes) {
        const std::lock_guard lock(mutex_);
        kept_.emplace(++last_, std::move(bytes));
        return last_;
    }

    SharedBytes find(std::uint64_t number) {  // null: none, or released
        const std::lock_guard lock(mutex_);
        const auto entry = kept_.find(number);
        return entry == kept_.end() ? nullptr : entry->second;
    }

    void release(std::uint64_t number) {
        const std::lock_guard lock(mutex_);
        kept_.erase(number);
    }

    void release_all_but(const std::vector<std::uint64_t>& numbers) {
        const std::lock_guard lock(mutex_);
        std::erase_if(kept_, [&](const auto& entry) {
            return std::ranges::find(numbers, entry.first) == numbers.end();
        });
    }

  private:
    std::mutex mutex_;
    std::map<std::uint64_t, SharedBytes> kept_;
    std::uint64_t last_ = 0;
};

}  // namespace orvan::app
