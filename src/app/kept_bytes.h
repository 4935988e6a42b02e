#pragma once

#include <cstdint>
#include <map>
#include <mutex>
#include <optional>
#include <vector>

#include "base/bytes.h"

namespace orvan::app {

// Byte arrays of answers, such as undo snapshots. The page only ever hands them back to a command,
// and a document of 100 MB takes seconds on its way into the web view: so they stay here, and the
// page holds their number.
//
// Small changes are appended to a document, so that its earlier states are beginnings of the later
// ones. These share the memory of the longest.
class KeptBytes {
  public:
    struct Kept {
        std::uint64_t number = 0;
        std::size_t memory = 0;  // that it takes beside what was kept already
    };

    Kept keep(const SharedBytes& bytes);

    std::optional<Bytes> copy(std::uint64_t number) const;  // none: never kept, or released
    void release(std::uint64_t number);
    void release_all_but(const std::vector<std::uint64_t>& numbers);

  private:
    struct Beginning {
        SharedBytes of;
        std::size_t size = 0;
    };

    mutable std::mutex mutex_;
    std::map<std::uint64_t, Beginning> kept_;
    std::uint64_t last_ = 0;
};

}  // namespace orvan::app
