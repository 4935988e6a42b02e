#pragma once

#include <sys/types.h>

#include <cstdint>

namespace orvan {

// What requests to copies of this process take together. A page that takes half a gigabyte is
// drawn, but eight of them side by side would leave the machine nothing: then the oldest request
// goes on, and the others that take much end and begin again after it. Those that take little,
// which nearly all do, are never held up.
class CopyMemory {
  public:
    // Of a request that begins now.
    explicit CopyMemory(pid_t copy);
    ~CopyMemory();
    CopyMemory(const CopyMemory&) = delete;
    CopyMemory& operator=(const CopyMemory&) = delete;

    // To be called all the while. False when the copy has to end for others.
    bool may_go_on();

    // Once it has ended: returns when another one can be asked.
    void wait_for_room();

    // For a copy, which knows those of the process that it comes from.
    static void begin_anew();

    // That a copy can take without a thought for others.
    static constexpr std::uint64_t small_share = std::uint64_t{32} << 20;

  private:
    bool is_after_a_large_one() const;

    const pid_t copy_;
    const std::uint64_t before_;
    std::uint64_t taken_ = 0;
};

}  // namespace orvan
